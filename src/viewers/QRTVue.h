#pragma once

#include "system/QRTBaseUnknown.h"

class QRTNotificationDispatcher;

enum QRTVueInteractiveState : std::int32_t { QRTVueIdle };

/// What the views of the process have in common: whether the user is at work in any of them.
class QRTVue : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVue, QRTBaseUnknown)
public:
    static QRTNotificationDispatcher* GetDispatcher(); ///< made at the first call; nobody is told before
    static QRTVueInteractiveState GetInteractiveState();
    static void SetInteractiveState(QRTVueInteractiveState state); ///< told with a QRTInteractivityNotification
};
