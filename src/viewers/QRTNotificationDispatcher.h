#pragma once

#include "system/QRTCallbackManager.h"

/// Hands notifications to whoever subscribed to its one event.
class QRTNotificationDispatcher : public QRTCallbackManager
{
    QRTDeclareClass(QRTNotificationDispatcher, QRTCallbackManager)
public:
    QRTDeclareEvent(QRTNotificationDispatcher, DISPATCHER_CONNEXION) ///< data: the dispatcher

    const char* GetConnexion() const { return DISPATCHER_CONNEXION(); }
    void Dispatch(QRTNotification& notification) { DispatchCallbacks(GetConnexion(), &notification, this); }
};
