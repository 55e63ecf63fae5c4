#pragma once

#include "system/QRTEventSubscriber.h"

/// Knows who listens to the events of an object, and calls the listeners.
class QRTCallbackManager : public QRTEventSubscriber
{
    QRTDeclareClass(QRTCallbackManager, QRTEventSubscriber)
public:
    QRTCallbackManager() = default;
    QRTCallbackManager(const QRTCallbackManager& other) : QRTEventSubscriber(other) {} ///< the copy has no listeners
    QRTCallbackManager& operator=(const QRTCallbackManager&) { return *this; }         ///< keeps its own listeners
    ~QRTCallbackManager() override;

    QRTCallbackManager* GetCallbackManager() override { return this; }
    bool HasCallbackManager() const override { return true; }

    /// Calls all who listen to this event, on the calling thread, in the order in which they subscribed. It returns after the last
    /// one.
    ///
    /// A listener may subscribe meanwhile, and hears the next event then. It may unsubscribe itself or others, which aren't called
    /// any more, and may end any listener or the object itself. A listener whose last reference goes while it is called ends when
    /// its function returns.
    void DispatchCallbacks(const char* event, QRTNotification* notification = nullptr, void* data = nullptr);
    void RemoveSubscriberCallbacks(QRTEventSubscriber* subscriber);

private:
    friend class QRTInternal::Dispatch;
    friend class QRTInternal::Subscriptions;

    std::atomic<QRTInternal::Subscription*> _listeners = nullptr; // in order of subscription
};
