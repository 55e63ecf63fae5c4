#pragma once

#include "system/QRTEventSubscriber.h"

/// Keeps the subscriptions to its publisher and calls them.
class QRTCallbackManager : public QRTEventSubscriber
{
    QRTDeclareClass(QRTCallbackManager, QRTEventSubscriber)
public:
    QRTCallbackManager();
    ~QRTCallbackManager() override;

    QRTCallbackManager* GetCallbackManager() override { return this; }
    bool HasCallbackManager() const override { return true; }

    /// Synchronous, on the calling thread, in order of subscription. Callbacks may subscribe (called from the next
    /// dispatch on), unsubscribe themselves or others (no longer called), and destroy subscriber or publisher.
    void DispatchCallbacks(const char* event, QRTNotification* notification = nullptr, void* data = nullptr);
    void RemoveSubscriberCallbacks(QRTEventSubscriber* subscriber);

private:
    friend class QRTEventSubscriber;
    struct Subscription;
    class SubscriptionList;

    std::shared_ptr<SubscriptionList> _subscriptions; // a dispatch under way keeps it beyond the manager
};
