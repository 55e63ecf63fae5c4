#pragma once

#include "system/QRTBaseUnknown.h"

class QRTNotificationDispatcher;

enum QRTVueInteractiveState : std::int32_t { QRTVueIdle };

/// Tells whether the user is working in any view of the process.
class QRTVue : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVue, QRTBaseUnknown)
public:
    /// Tells its subscribers when the state changes, from the first call on.
    static QRTNotificationDispatcher* GetDispatcher();
    static QRTVueInteractiveState GetInteractiveState();
    static void SetInteractiveState(QRTVueInteractiveState state); ///< subscribers get a QRTInteractivityNotification
};
