/*
 * Keeps the subscriptions of the process and walks through them when an event is sent. A record in
 * _all hangs in a list at its subscriber, and in one at its manager if it has one; a single mutex
 * guards records and lists. Ending only marks a record while a callback runs in it, so that
 * Dispatch can go on from there, and erases it afterwards. Dispatch gives up the mutex during the
 * callback but holds a reference to the subscriber.
 */
#include "system/Subscriptions.h"

#include "system/KeptText.h"
#include "system/Lasting.h"
#include "system/QRTReferences.h"

#include <cstring>
#include <utility>

namespace QRTInternal {

namespace {

bool IsSameEvent(const char* a, const char* b)
{
    return a == b || std::strcmp(a, b) == 0;
}

} // namespace

Subscriptions& Subscriptions::Get()
{
    static Lasting<Subscriptions> subscriptions;
    return *subscriptions;
}

// The head's `previous` points to the last element, whose `next` is null, so the end is found
// without a walk. Appending C to A and B links B with C and sets A's `previous` to C.
void Subscriptions::Append(List& list, Links Subscription::*links, Subscription& subscription)
{
    Subscription* const first = list;
    if (!first) {
        subscription.*links = {&subscription, nullptr};
        list = &subscription;
        return;
    }
    Subscription*& last = (first->*links).previous;
    subscription.*links = {last, nullptr};
    (last->*links).next = &subscription;
    last = &subscription;
}

void Subscriptions::Remove(List& list, Links Subscription::*links, Subscription& subscription)
{
    Subscription* const first = list;
    // The successor takes over `previous`; without one the head does, as it must point to the new
    // last element. If the head itself goes, its successor thus inherits the pointer to the last.
    const auto [previous, next] = subscription.*links;
    ((next ? next : first)->*links).previous = previous;
    if (&subscription == first)
        list = next; // the last touch: the owner of an empty list may end without the lock
    else
        (previous->*links).next = next;
}

template <class Condition>
void Subscriptions::EndIf(const List& list, Links Subscription::*links, Condition condition)
{
    for (Subscription *next, *subscription = list; subscription; subscription = next) {
        // Read before End, which may erase the record. A partner never hangs in the same list, so
        // `next` survives.
        next = (subscription->*links).next;
        if (condition(*subscription))
            End(*subscription);
    }
}

Subscription& Subscriptions::Make(QRTEventSubscriber& subscriber)
{
    // After the counter wraps, numbers still in use are skipped, and 0 is never given out.
    do
        ++_lastIdentifier;
    while (_lastIdentifier == 0 || _all.contains(_lastIdentifier));
    Subscription& made = _all.try_emplace(_lastIdentifier, Subscription{.identifier = _lastIdentifier}).first->second;
    made.subscriber = &subscriber;
    Append(subscriber._subscriptions, &Subscription::atSubscriber, made);
    return made;
}

std::uint32_t Subscriptions::Add(QRTEventSubscriber& subscriber, QRTCallbackManager& manager,
                                 QRTEventSubscriber& publisher, const char* event, QRTEventSubscriber::Callback method,
                                 void* clientData)
{
    const char* const keptEvent = QRTKeepText(event ? event : "");
    const std::lock_guard lock(_mutex);
    Subscription& made = Make(subscriber);
    made.event = keptEvent;
    made.manager = &manager;
    made.publisher = &publisher;
    made.method = method;
    made.clientData = clientData;
    Append(manager._listeners, &Subscription::atManager, made);

    // A publisher whose manager is somebody else's has a subscription of its own, to end this one with it.
    if (&manager != &publisher && &manager != publisher._manager && &subscriber != &publisher) {
        // The partner hangs only at the publisher and has no manager. When the publisher is
        // forgotten, End passes from the partner to this subscription.
        Subscription& partner = Make(publisher);
        partner.partner = made.identifier;
        made.partner = partner.identifier;
    }
    return made.identifier;
}

void Subscriptions::End(Subscription& subscription)
{
    if (subscription.isEnded)
        return;
    // Set before the partner is ended: the two name each other, and the mark stops the call that
    // comes back. The record may be gone on return.
    subscription.isEnded = true;
    if (const auto partner = _all.find(subscription.partner); partner != _all.end())
        End(partner->second);
    EraseWhenUnused(subscription);
}

void Subscriptions::EraseWhenUnused(Subscription& subscription)
{
    // While a callback runs the record stays in its lists, because Leave needs its `next`; Leave
    // then calls this again.
    if (!subscription.isEnded || subscription.calls > 0)
        return;
    if (subscription.subscriber)
        Remove(subscription.subscriber->_subscriptions, &Subscription::atSubscriber, subscription);
    if (subscription.manager)
        Remove(subscription.manager->_listeners, &Subscription::atManager, subscription);
    _all.erase(_all.find(subscription.identifier));
}

void Subscriptions::End(const QRTEventSubscriber& subscriber, std::uint32_t identifier)
{
    const std::lock_guard lock(_mutex);
    const auto found = _all.find(identifier);
    if (found != _all.end() && found->second.subscriber == &subscriber)
        End(found->second);
}

void Subscriptions::End(const QRTEventSubscriber& subscriber, const QRTEventSubscriber& publisher, const char* event)
{
    const std::lock_guard lock(_mutex);
    const auto isMeant = [&](const Subscription& subscription) {
        return subscription.subscriber == &subscriber && subscription.publisher == &publisher &&
               (!event || IsSameEvent(subscription.event, event));
    };
    // Whoever listens to a million parts leaves each at once. A publisher without subscriptions has all listeners here.
    const QRTCallbackManager* const manager = publisher._manager;
    if (manager && !publisher._subscriptions && AreFewerListeners(*manager, subscriber))
        EndIf(manager->_listeners, &Subscription::atManager, isMeant);
    else
        EndIf(subscriber._subscriptions, &Subscription::atSubscriber, isMeant);
}

bool Subscriptions::AreFewerListeners(const QRTCallbackManager& manager, const QRTEventSubscriber& subscriber)
{
    const Subscription* listener = manager._listeners;
    const Subscription* own = subscriber._subscriptions;
    // Both lists are walked in step, so the shorter one sets the cost: 3 listeners against a
    // million own subscriptions are settled after 3 steps.
    for (; listener && own; listener = listener->atManager.next)
        own = own->atSubscriber.next;
    return !listener;
}

void Subscriptions::End(const QRTCallbackManager& manager, const QRTEventSubscriber& subscriber)
{
    const std::lock_guard lock(_mutex);
    EndIf(manager._listeners, &Subscription::atManager,
          [&](const Subscription& subscription) { return subscription.subscriber == &subscriber; });
}

std::weak_ptr<const void> Subscriptions::GetLife(QRTEventSubscriber& object)
{
    const std::lock_guard lock(_mutex);
    object._isWatched = true;
    std::shared_ptr<const void>& life = _lives[&object];
    // The byte means nothing, only its ownership does. _lives holds the owning pointer, and when
    // Forget erases it the watchers' pointers expire.
    if (!life)
        life = std::make_shared<char>();
    return life;
}

void Subscriptions::Forget(QRTEventSubscriber& object)
{
    const std::lock_guard lock(_mutex);
    if (const QRTCallbackManager* const manager = object._manager) // others may hold it longer
        EndIf(manager->_listeners, &Subscription::atManager,
              [&](const Subscription& subscription) { return subscription.publisher == &object; });
    while (Subscription* const first = object._subscriptions) {
        // Taken off the list first, since End leaves a record with a running callback in place and
        // the loop would meet it forever.
        Remove(object._subscriptions, &Subscription::atSubscriber, *first);
        first->subscriber = nullptr;
        End(*first);
    }
    if (object._isWatched)
        _lives.erase(&object);
}

void Subscriptions::Forget(QRTCallbackManager& manager)
{
    const std::lock_guard lock(_mutex);
    while (Subscription* const first = manager._listeners) {
        Remove(manager._listeners, &Subscription::atManager, *first);
        first->manager = nullptr;
        End(*first);
    }
}

Dispatch::~Dispatch()
{
    if (!_current)
        return;
    std::unique_lock lock(_subscriptions._mutex); // an exception left the callback
    Leave(lock);
}

const Subscription* Dispatch::GetNext()
{
    std::unique_lock lock(_subscriptions._mutex);
    Subscription* next;
    if (_current)
        next = Leave(lock);
    else {
        next = _manager._listeners;
        // Subscriptions made from now on, perhaps by a callback, get later numbers and are left
        // out of this dispatch.
        _last = _subscriptions._lastIdentifier;
    }
    while (next && !Enter(*next))
        next = next->atManager.next;
    return _current = next;
}

bool Dispatch::Enter(Subscription& subscription)
{
    // The signed difference survives the wrap: with _last at 0xFFFFFFFE, number 1 is 3 ahead and
    // new, while 0xFFFFFFF0 is 14 behind and old.
    const bool isNew = static_cast<std::int32_t>(subscription.identifier - _last) > 0;
    // isEnded is asked first, as an ended record may have no subscriber left. The reference comes
    // last, so that a refusal leaves nothing to give back.
    if (subscription.isEnded || isNew || !IsSameEvent(subscription.event, _event) ||
        !QRTAddReferenceToLiving(subscription.subscriber->_references))
        return false;
    ++subscription.calls;
    return true;
}

Subscription* Dispatch::Leave(std::unique_lock<std::mutex>& lock)
{
    Subscription& left = *std::exchange(_current, nullptr);
    QRTEventSubscriber* const subscriber = left.subscriber;
    if (subscriber && !QRTDropReferenceUnlessLast(subscriber->_references)) {
        // The last Release may end the subscriber, and Forget needs this same mutex. `calls` still
        // counts the callback, so the record can't be erased meanwhile.
        lock.unlock();
        subscriber->Release();
        lock.lock();
    }
    // Read only now, since the list may have changed while the mutex was free. Without a manager
    // there is no list left, and the dispatch ends.
    Subscription* const next = left.manager ? left.atManager.next : nullptr;
    --left.calls;
    _subscriptions.EraseWhenUnused(left);
    return next;
}

} // namespace QRTInternal
