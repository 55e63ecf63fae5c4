#pragma once

#include "input/QRTButtonEvent.h"

/// Tells that a mouse button was released.
class QRTReleaseEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTReleaseEvent, QRTTimeStampedEvent)
public:
    /// Not 0: the user has moved the view, and the part under the cursor isn't looked for again.
    int keepsManipulator = 0;
};
