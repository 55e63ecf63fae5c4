#pragma once

#include "devices3d/QRTTypeSpaceEvent_s.h"
#include "system/QRTNotification.h"

class QRTSpaceNotification : public QRTNotification
{
    QRTDeclareClass(QRTSpaceNotification, QRTNotification)
public:
    QRTTypeSpaceEvent_s event{}; ///< the next one takes its place
};
