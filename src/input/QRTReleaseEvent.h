#pragma once

#include "input/QRTButtonEvent.h"

/// A mouse button comes up.
class QRTReleaseEvent : public QRTButtonEvent
{
    QRTDeclareClass(QRTReleaseEvent, QRTTimeStampedEvent)
public:
    int keepsManipulator = 0; ///< not 0: the end of a navigation elects no manipulator anew
};
