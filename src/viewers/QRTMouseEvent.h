#pragma once

#include "mathematics/QRTMathPoint.h"
#include "viewers/QRTDeviceEvent.h"

class QRTMouseEvent : public QRTDeviceEvent
{
    QRTDeclareClass(QRTMouseEvent, QRTDeviceEvent)
public:
    QRTMathPoint2Df position{1, 1};   ///< pixels of the window
    QRTMathPoint2Df inViewport{0, 0}; ///< in the view under the cursor
    std::uint32_t combination = 0;    ///< the buttons held beside the first one, and arrow keys
};
