#pragma once

#include "system/QRTNotification.h"

/// The user starts to look for what lies behind.
class QRTDrillStartNotif : public QRTNotification
{
    QRTDeclareClass(QRTDrillStartNotif, QRTNotification)
public:
    QRTDrillStartNotif() = default;
};
