/*
 * Passes an event to its listeners one after the other, and signs listeners off. The list is kept
 * through Subscriptions, which is left alone while _listeners is null.
 */
#include "system/QRTCallbackManager.h"

#include "system/Subscriptions.h"

using namespace QRTInternal;

QRTCallbackManager::~QRTCallbackManager()
{
    if (_listeners.load())
        Subscriptions::Get().Forget(*this);
}

void QRTCallbackManager::DispatchCallbacks(const char* event, QRTNotification* notification, void* data)
{
    if (!event || !_listeners.load())
        return;
    Dispatch dispatch(*this, event);
    while (const Subscription* const next = dispatch.GetNext()) {
        // Without data of its own, an event hands each listener the publisher in that place.
        void* const from = data ? data : next->publisher;
        (next->subscriber->*next->method)(event, from, notification, next->clientData,
                                          static_cast<int>(next->identifier));
    }
}

void QRTCallbackManager::RemoveSubscriberCallbacks(QRTEventSubscriber* subscriber)
{
    if (subscriber && _listeners.load())
        Subscriptions::Get().End(*this, *subscriber);
}
