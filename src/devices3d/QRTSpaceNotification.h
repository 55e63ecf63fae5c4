#pragma once

#include "devices3d/QRTTypeSpaceEvent_s.h"
#include "system/QRTNotification.h"

/// Hands the events of 3D mice to subscribers, one after the other.
class QRTSpaceNotification : public QRTNotification
{
    QRTDeclareClass(QRTSpaceNotification, QRTNotification)
public:
    QRTTypeSpaceEvent_s event{}; ///< the event that is told now; the next one takes its place
};
