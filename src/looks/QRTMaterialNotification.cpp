/*
 * Makes a notification, has the sender's callback manager dispatch it, and releases it. A sender
 * without a manager is passed over.
 */
#include "looks/QRTMaterialNotification.h"

#include "system/QRTCallbackManager.h"

void QRTMaterialNotification::Send(QRTEventSubscriber& sender, QRTMaterialNotificationType type)
{
    if (!sender.HasCallbackManager())
        return;
    auto* const notification = new QRTMaterialNotification(type);
    sender.GetCallbackManager()->DispatchCallbacks("QRTMaterialNotification", notification, &sender);
    notification->Release();
}
