#pragma once

#include "basics/QRTTimeStampedEvent.h"
#include "mathematics/QRTMathPoint.h"

class QRTDevice;

/// The mouse moved, or left the window. Positions are pixels, from the upper left corner.
class QRTMotionEvent : public QRTTimeStampedEvent
{
    QRTDeclareClass(QRTMotionEvent, QRTTimeStampedEvent)
public:
    QRTDevice* device = nullptr;
    int buttons = -1;            ///< held: 1 left, 2 middle, 4 right
    QRTMathPoint2Df position;    ///< in the window
    QRTMathPoint2Df inViewport;  ///< in the view under the cursor, as large as the window
    int arrivedWhileDrawing = 0; ///< a redraw is due
    int mayElect = 1;            ///< 0: moves come fast, and the last one will be replayed
    int isReplayed = 0;
    int hasLeft = 0; ///< it is over another window; all else is as it was, but such a move elects nothing
};
