#pragma once

#include "system/QRTCallbackManager.h"

#include <mutex>
#include <unordered_map>

namespace QRTInternal {

/// One callback of a subscriber at a manager. It hangs in a list of each, and in none of a side that is gone.
struct Subscription
{
    struct Links
    {
        Subscription* previous; // the first one's is the last one
        Subscription* next;
    };

    const std::uint32_t identifier;
    int calls = 0;             // under way: until they return, the record stays where it is
    bool isEnded = false;      // nobody is called by it any more
    std::uint32_t partner = 0; // the subscription that ends with this one
    const char* event = "";    // kept for ever
    QRTEventSubscriber* subscriber = nullptr;
    QRTCallbackManager* manager = nullptr;
    QRTEventSubscriber* publisher = nullptr;
    QRTEventSubscriber::Callback method = nullptr;
    void* clientData = nullptr;
    Links atSubscriber = {}, atManager = {};
};

/// All subscriptions of the process. One short lock guards them and every list, for either side may end on any thread;
/// nobody is called under it.
class Subscriptions
{
public:
    static Subscriptions& Get();

    std::uint32_t Add(QRTEventSubscriber& subscriber, QRTCallbackManager& manager, QRTEventSubscriber& publisher,
                      const char* event, QRTEventSubscriber::Callback method, void* clientData);
    void End(const QRTEventSubscriber& subscriber, std::uint32_t identifier);
    void End(const QRTEventSubscriber& subscriber, const QRTEventSubscriber& publisher, const char* event);
    void End(const QRTCallbackManager& manager, const QRTEventSubscriber& subscriber);

    std::weak_ptr<const void> GetLife(QRTEventSubscriber& object);

    void Forget(QRTEventSubscriber& object); ///< it ends, as subscriber and as publisher
    void Forget(QRTCallbackManager& manager);

private:
    friend class Dispatch;
    using List = std::atomic<Subscription*>; // written under the lock; others may look whether there is anything
    using Links = Subscription::Links;

    static void Append(List& list, Links Subscription::*links, Subscription& subscription);
    static void Remove(List& list, Links Subscription::*links, Subscription& subscription);
    template <class Condition>
    void EndIf(const List& list, Links Subscription::*links, Condition condition);

    static bool AreFewerListeners(const QRTCallbackManager& manager, const QRTEventSubscriber& subscriber);
    Subscription& Make(QRTEventSubscriber& subscriber);
    void End(Subscription& subscription);
    void EraseWhenUnused(Subscription& subscription);

    std::mutex _mutex;
    std::uint32_t _lastIdentifier = 0;
    std::unordered_map<std::uint32_t, Subscription> _all;
    std::unordered_map<const QRTEventSubscriber*, std::shared_ptr<const void>> _lives; // of objects that were asked
};

/// A walk along the subscriptions of a manager to one event. The one that is being called keeps its place in the list
/// and its subscriber alive, whatever the callback does.
class Dispatch
{
public:
    Dispatch(const QRTCallbackManager& manager, const char* event) : _manager(manager), _event(event) {}
    Dispatch(const Dispatch&) = delete;
    Dispatch& operator=(const Dispatch&) = delete;
    ~Dispatch();

    const Subscription* GetNext(); ///< null: that was the last one, or the manager has ended
private:
    Subscription* Leave(std::unique_lock<std::mutex>& lock); // the following one
    bool Enter(Subscription& subscription);

    Subscriptions& _subscriptions = Subscriptions::Get();
    const QRTCallbackManager& _manager; // until somebody is called
    const char* const _event;
    std::uint32_t _last = 0; // what is subscribed meanwhile waits for the next dispatch
    Subscription* _current = nullptr;
};

} // namespace QRTInternal
