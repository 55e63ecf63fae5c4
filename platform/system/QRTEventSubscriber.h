#pragma once

#include "system/QRTBaseUnknown.h"

#include <memory>

class QRTCallbackManager;
class QRTNotification;

namespace QRTInternal {
class Dispatch;
struct Subscription;
class Subscriptions;
} // namespace QRTInternal

/// Listens to publishers and is one itself: subscribers name a publisher and an event, and the publisher's callback
/// manager calls them when it dispatches that event. The death of either side drops the subscription, on any thread; an
/// object whose last reference has gone hears nothing more.
class QRTEventSubscriber : public QRTBaseUnknown
{
    QRTDeclareClass(QRTEventSubscriber, QRTBaseUnknown)
public:
    using Callback = void (QRTEventSubscriber::*)(const char* event, void* from, QRTNotification* notification,
                                                  void* clientData, int identifier);

    QRTEventSubscriber() = default;
    QRTEventSubscriber(const QRTEventSubscriber& other) : QRTBaseUnknown(other) {} ///< without any subscription
    QRTEventSubscriber& operator=(const QRTEventSubscriber&) { return *this; }     ///< subscriptions stay as they are
    ~QRTEventSubscriber() override;

    virtual QRTCallbackManager* GetCallbackManager(); ///< where subscriptions to this object land; made on first use
    virtual bool HasCallbackManager() const;          ///< made already; before that nobody can listen
    std::weak_ptr<const void> GetLife();              ///< expires when the object ends: for who keeps a bare pointer

    /// An identifier that is never 0 and never used twice; 0 only for a null publisher. The event name may be a
    /// temporary. In the callback `from` is the dispatch's data, or the publisher named here when there is none.
    template <class T>
    int AddCallback(QRTEventSubscriber* publisher, const char* event,
                    void (T::*method)(const char*, void*, QRTNotification*, void*, int), void* clientData = nullptr)
    {
        return Subscribe(publisher, event, static_cast<Callback>(method), clientData);
    }
    void RemoveCallback(int identifier); ///< looks into this subscriber's own list: the publisher may be gone
    void RemoveCallback(QRTEventSubscriber*, int identifier) { RemoveCallback(identifier); }
    void RemoveCallbacks(QRTEventSubscriber* publisher, const char* event = nullptr); ///< null event: all of them

private:
    friend class QRTInternal::Dispatch;
    friend class QRTInternal::Subscriptions;

    int Subscribe(QRTEventSubscriber* publisher, const char* event, Callback method, void* clientData);

    std::atomic<bool> _isWatched = false; // somebody asked for its life
    std::atomic<QRTInternal::Subscription*> _subscriptions = nullptr;
    std::atomic<QRTCallbackManager*> _manager = nullptr;
};
