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

/// Listens to events of other objects, and may send events itself. Derive from it, and call AddCallback with the object, the name
/// of the event and the function to be called. When either object ends, the function isn't called any more.
class QRTEventSubscriber : public QRTBaseUnknown
{
    QRTDeclareClass(QRTEventSubscriber, QRTBaseUnknown)
public:
    using Callback = void (QRTEventSubscriber::*)(const char* event, void* from, QRTNotification* notification,
                                                  void* clientData, int identifier);

    QRTEventSubscriber() = default;
    QRTEventSubscriber(const QRTEventSubscriber& other) : QRTBaseUnknown(other) {} ///< the copy listens to nothing
    /// Both keep their own subscriptions.
    QRTEventSubscriber& operator=(const QRTEventSubscriber&) { return *this; }
    ~QRTEventSubscriber() override;

    virtual QRTCallbackManager* GetCallbackManager(); ///< knows who listens to this object, and sends its events
    virtual bool HasCallbackManager() const;          ///< false: nobody has ever listened to this object
    /// Expires when the object ends. Keep it beside a plain pointer to the object.
    std::weak_ptr<const void> GetLife();

    /// Lets a function of this object hear an event of the publisher. It answers a number for RemoveCallback, or 0 where the
    /// publisher is null. The function gets as `from` the data that come with the event, or the publisher where there are none.
    template <class T>
    int AddCallback(QRTEventSubscriber* publisher, const char* event,
                    void (T::*method)(const char*, void*, QRTNotification*, void*, int), void* clientData = nullptr)
    {
        return Subscribe(publisher, event, static_cast<Callback>(method), clientData);
    }
    void RemoveCallback(int identifier); ///< the publisher may have ended already
    void RemoveCallback(QRTEventSubscriber*, int identifier) { RemoveCallback(identifier); }
    /// A null event stands for all events of the publisher.
    void RemoveCallbacks(QRTEventSubscriber* publisher, const char* event = nullptr);

private:
    friend class QRTInternal::Dispatch;
    friend class QRTInternal::Subscriptions;

    int Subscribe(QRTEventSubscriber* publisher, const char* event, Callback method, void* clientData);

    std::atomic<bool> _isWatched = false; // somebody asked for its life
    std::atomic<QRTInternal::Subscription*> _subscriptions = nullptr;
    std::atomic<QRTCallbackManager*> _manager = nullptr;
};
