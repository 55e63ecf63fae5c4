#pragma once

#include "system/QRTNotification.h"

/// Tells that the user begins to look for parts behind others.
class QRTDrillStartNotif : public QRTNotification
{
    QRTDeclareClass(QRTDrillStartNotif, QRTNotification)
public:
    QRTDrillStartNotif() = default;
};
