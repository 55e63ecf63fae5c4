#pragma once

#include "system/QRTBaseUnknown.h"

/// Base of all that events bring to their listeners. Whoever made a notification ends it after the event, so listeners don't keep
/// it.
class QRTNotification : public QRTBaseUnknown
{
    QRTDeclareClass(QRTNotification, QRTBaseUnknown)
public:
    explicit QRTNotification(int = 0) {}
};
