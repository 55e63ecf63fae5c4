#pragma once

#include "basics/QRTTimeStampedEvent.h"
#include "mathematics/QRTMathPoint.h"

class QRTDevice;

/// The mouse moved during a long press.
class QRTLongMotionEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTLongMotionEvent, QRTTimeStampedEvent)
public:
    QRTDevice* device = nullptr;
    int buttons = -1;         ///< held: 1 left, 2 middle, 4 right
    QRTMathPoint2Df position; ///< pixels of the window
    int arrivedWhileDrawing = 0;
};
