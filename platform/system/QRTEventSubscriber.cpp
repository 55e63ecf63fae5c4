#include "system/QRTEventSubscriber.h"
#include "system/QRTCallbackManager.h"

#include <algorithm>
#include <string>
#include <vector>

struct QRTCallbackManager::Subscription
{
    int identifier;
    std::string event;
    QRTEventSubscriber* subscriber;
    QRTEventSubscriber* publisher;
    SubscriptionList* manager;
    QRTEventSubscriber::Callback method;
    void* clientData;
    bool active = true; // as long as it is, subscriber, publisher and manager are alive
};

/// Subscriptions in the order they were made. Each stands in the lists of its subscriber, its publisher and its manager;
/// ended ones are cleared away when they are the greater part and no dispatch walks the list.
class QRTCallbackManager::SubscriptionList
{
public:
    using Entry = std::shared_ptr<Subscription>;

    ~SubscriptionList() { EndAll(); }

    std::size_t GetCount() const { return _entries.size(); }
    const Entry& operator[](std::size_t i) const { return _entries[i]; }
    bool IsClosed() const { return _closed; }

    void Add(const Entry& entry) { _entries.push_back(entry); }

    template <class Condition>
    void EndIf(Condition condition)
    {
        ++_walks;
        for (std::size_t i = 0; i < _entries.size(); ++i)
            if (_entries[i]->active && condition(*_entries[i]))
                End(*_entries[i]);
        --_walks;
        ClearEnded();
    }
    void EndAll()
    {
        EndIf([](const Subscription&) { return true; });
    }
    void Close()
    {
        _closed = true;
        EndAll();
    }

    void BeginWalk() { ++_walks; }
    void EndWalk()
    {
        --_walks;
        ClearEnded();
    }

private:
    static void End(Subscription& subscription);

    void NoteEnded()
    {
        ++_ended;
        ClearEnded();
    }
    void ClearEnded()
    {
        if (_walks > 0 || _ended * 2 <= _entries.size())
            return;
        std::erase_if(_entries, [](const Entry& entry) { return !entry->active; });
        _ended = 0;
    }

    std::vector<Entry> _entries;
    std::size_t _ended = 0;
    int _walks = 0;
    bool _closed = false;
};

struct QRTEventSubscriber::Links
{
    QRTCallbackManager::SubscriptionList asSubscriber, asPublisher;
    QRTCallbackManager* manager = nullptr;
    const std::shared_ptr<const void> life = std::make_shared<char>();
};

void QRTCallbackManager::SubscriptionList::End(Subscription& subscription)
{
    subscription.active = false;
    subscription.subscriber->_links->asSubscriber.NoteEnded();
    subscription.publisher->_links->asPublisher.NoteEnded();
    subscription.manager->NoteEnded();
}

QRTEventSubscriber::QRTEventSubscriber() = default;
QRTEventSubscriber::QRTEventSubscriber(const QRTEventSubscriber& other) : QRTBaseUnknown(other) {}

QRTEventSubscriber::~QRTEventSubscriber()
{
    if (!_links)
        return;
    _links->asSubscriber.EndAll();
    _links->asPublisher.EndAll();
    if (_links->manager)
        _links->manager->Release();
}

QRTEventSubscriber::Links& QRTEventSubscriber::GetLinks()
{
    if (!_links)
        _links = std::make_unique<Links>();
    return *_links;
}

QRTCallbackManager* QRTEventSubscriber::GetCallbackManager()
{
    Links& links = GetLinks();
    if (!links.manager)
        links.manager = new QRTCallbackManager;
    return links.manager;
}

bool QRTEventSubscriber::HasCallbackManager() const
{
    return _links && _links->manager;
}

std::weak_ptr<const void> QRTEventSubscriber::GetLife()
{
    return GetLinks().life;
}

int QRTEventSubscriber::Subscribe(QRTEventSubscriber* publisher, const char* event, Callback method, void* clientData)
{
    QRTCallbackManager* const manager = publisher ? publisher->GetCallbackManager() : nullptr;
    if (!manager)
        return 0;

    static std::atomic<int> lastIdentifier = 0;
    const int identifier = ++lastIdentifier;
    QRTCallbackManager::SubscriptionList& atManager = *manager->_subscriptions;
    const auto subscription = std::make_shared<QRTCallbackManager::Subscription>(
        identifier, event ? event : "", this, publisher, &atManager, method, clientData);
    GetLinks().asSubscriber.Add(subscription);
    publisher->GetLinks().asPublisher.Add(subscription);
    atManager.Add(subscription);
    return identifier;
}

void QRTEventSubscriber::RemoveCallback(int identifier)
{
    if (_links)
        _links->asSubscriber.EndIf([=](const auto& subscription) { return subscription.identifier == identifier; });
}

void QRTEventSubscriber::RemoveCallbacks(QRTEventSubscriber* publisher, const char* event)
{
    if (_links && publisher)
        _links->asSubscriber.EndIf([=](const auto& subscription) {
            return subscription.publisher == publisher && (!event || subscription.event == event);
        });
}

QRTCallbackManager::QRTCallbackManager() : _subscriptions(std::make_shared<SubscriptionList>()) {}

QRTCallbackManager::~QRTCallbackManager()
{
    _subscriptions->Close();
}

void QRTCallbackManager::DispatchCallbacks(const char* event, QRTNotification* notification, void* data)
{
    if (_subscriptions->GetCount() == 0 || !event)
        return;

    const std::shared_ptr<SubscriptionList> list = _subscriptions; // callbacks may end this manager
    struct Walk
    {
        explicit Walk(SubscriptionList& list) : list(list) { list.BeginWalk(); }
        ~Walk() { list.EndWalk(); }
        SubscriptionList& list;
    } walk(*list);

    const std::size_t count = list->GetCount(); // what is subscribed meanwhile waits for the next dispatch
    for (std::size_t i = 0; i < count && !list->IsClosed(); ++i) {
        const SubscriptionList::Entry entry = (*list)[i];
        if (entry->active && entry->event == event)
            (entry->subscriber->*entry->method)(event, data ? data : entry->publisher, notification, entry->clientData,
                                                entry->identifier);
    }
}

void QRTCallbackManager::RemoveSubscriberCallbacks(QRTEventSubscriber* subscriber)
{
    _subscriptions->EndIf([=](const Subscription& subscription) { return subscription.subscriber == subscriber; });
}
