#pragma once

#include "system/QRTEventSubscriber.h"

/// Keeps the subscriptions to its publisher and calls them.
class QRTCallbackManager : public QRTEventSubscriber
{
    QRTDeclareClass(QRTCallbackManager, QRTEventSubscriber)
public:
    QRTCallbackManager() = default;
    QRTCallbackManager(const QRTCallbackManager& other) : QRTEventSubscriber(other) {} ///< nobody listens to a copy yet
    QRTCallbackManager& operator=(const QRTCallbackManager&) { return *this; }         ///< its listeners stay its own
    ~QRTCallbackManager() override;

    QRTCallbackManager* GetCallbackManager() override { return this; }
    bool HasCallbackManager() const override { return true; }

    /// Synchronous, on the calling thread, in order of subscription. Callbacks may subscribe (called from the next
    /// dispatch on), unsubscribe themselves or others (no longer called), and destroy subscriber or publisher. A
    /// subscriber whose last reference goes while it is called, on any thread, ends when its callback returns.
    void DispatchCallbacks(const char* event, QRTNotification* notification = nullptr, void* data = nullptr);
    void RemoveSubscriberCallbacks(QRTEventSubscriber* subscriber);

private:
    friend class QRTInternal::Dispatch;
    friend class QRTInternal::Subscriptions;

    std::atomic<QRTInternal::Subscription*> _listeners = nullptr; // in order of subscription
};
