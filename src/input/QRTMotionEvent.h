#pragma once

#include "basics/QRTTimeStampedEvent.h"
#include "mathematics/QRTMathPoint.h"

class QRTDevice;

/// Tells that the mouse has moved, or left the window. Positions are pixels from the upper left corner.
class QRTMotionEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTMotionEvent, QRTTimeStampedEvent)
public:
    QRTDevice* device = nullptr;
    int buttons = -1;            ///< the buttons that are held. 1: left, 2: middle, 4: right
    QRTMathPoint2Df position;    ///< in the window
    QRTMathPoint2Df inViewport;  ///< in the view under the cursor, as if that were as large as the window
    int arrivedWhileDrawing = 0; ///< 1: the window has to be drawn again
    int mayElect = 1;            ///< 0: the mouse moves fast, and the last move will come once more
    int isReplayed = 0;
    int hasLeft = 0; ///< 1: the mouse is over another window now
};
