#pragma once

#include "input/QRTDeviceEvent.h"
#include "mathematics/QRTMathPoint.h"

/// The mouse does something over a view: where, and what is held meanwhile. Its kinds derive from it.
class QRTMouseEvent : public QRTDeviceEvent
{
    QRTDeclareClass(QRTMouseEvent, QRTDeviceEvent)
public:
    /// Bits of the combination. The other buttons are the two beside the one that is held, in the order left, middle, right.
    static constexpr std::uint32_t FirstOtherButton = 1, SecondOtherButton = 2, LeftArrow = 4, RightArrow = 8;

    QRTMathPoint2Df position{1, 1};   ///< the upper left corner of its pixel: what that shows is picked 0.5 further on
    QRTMathPoint2Df inViewport{0, 0}; ///< in the view under the cursor
    std::uint32_t combination = 0;    ///< what is held beside the first button
};
