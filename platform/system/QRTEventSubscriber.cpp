/*
 * Connects listeners with publishers through the shared Subscriptions object, which is asked to
 * add, end and forget subscriptions. A publisher gets its callback manager when one is first
 * requested, for instance by a subscription to it.
 */
#include "system/QRTEventSubscriber.h"

#include "system/QRTRef.h"
#include "system/Subscriptions.h"

using QRTInternal::Subscriptions;

QRTEventSubscriber::~QRTEventSubscriber()
{
    QRTCallbackManager* const manager = _manager;
    // An object that has no manager, no subscriptions and no watched life needn't touch the shared
    // object at all.
    if (manager || _subscriptions.load() || _isWatched)
        Subscriptions::Get().Forget(*this);
    if (manager)
        manager->Release();
}

QRTCallbackManager* QRTEventSubscriber::GetCallbackManager()
{
    QRTCallbackManager* manager = _manager;
    if (!manager) {
        auto made = QRTMake<QRTCallbackManager>();
        // Two threads may both make a manager, but one pointer gets in. A failed exchange writes
        // the winner's pointer into `manager`, and `made` keeps the surplus one to itself.
        if (_manager.compare_exchange_strong(manager, made.Get())) // else another thread was faster
            manager = made.Detach();
    }
    return manager;
}

bool QRTEventSubscriber::HasCallbackManager() const
{
    return _manager.load() != nullptr;
}

std::weak_ptr<const void> QRTEventSubscriber::GetLife()
{
    return Subscriptions::Get().GetLife(*this);
}

int QRTEventSubscriber::Subscribe(QRTEventSubscriber* publisher, const char* event, Callback method, void* clientData)
{
    QRTCallbackManager* const manager = publisher ? publisher->GetCallbackManager() : nullptr;
    if (!manager)
        return 0;
    return static_cast<int>(Subscriptions::Get().Add(*this, *manager, *publisher, event, method, clientData));
}

void QRTEventSubscriber::RemoveCallback(int identifier)
{
    if (_subscriptions.load())
        Subscriptions::Get().End(*this, static_cast<std::uint32_t>(identifier));
}

void QRTEventSubscriber::RemoveCallbacks(QRTEventSubscriber* publisher, const char* event)
{
    if (_subscriptions.load() && publisher)
        Subscriptions::Get().End(*this, *publisher, event);
}
