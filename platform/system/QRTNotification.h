#pragma once

#include "system/QRTBaseUnknown.h"

/// Base of every event object; plain ones are used too. Whoever made it frees it, nobody else keeps it.
class QRTNotification : public QRTBaseUnknown
{
    QRTDeclareClass(QRTNotification, QRTBaseUnknown)
public:
    explicit QRTNotification(int = 0) {}
};
