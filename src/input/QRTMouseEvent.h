#pragma once

#include "input/QRTDeviceEvent.h"
#include "mathematics/QRTMathPoint.h"

/// Tells where the mouse does something over a view, and what is held meanwhile. Each kind of action has a class that derives from
/// it.
class QRTMouseEvent : public QRTDeviceEvent
{
    QRTDeclareClass(QRTMouseEvent, QRTDeviceEvent)
public:
    /// The bits of `combination`. The other buttons are the two beside the one that was pressed first, in the order left, middle,
    /// right.
    static constexpr std::uint32_t FirstOtherButton = 1, SecondOtherButton = 2, LeftArrow = 4, RightArrow = 8;

    QRTMathPoint2Df position{1, 1};   ///< the upper left corner of the pixel. To pick what the pixel shows, add 0.5
    QRTMathPoint2Df inViewport{0, 0}; ///< the position in the view under the cursor
    std::uint32_t combination = 0;    ///< what else is held
};
