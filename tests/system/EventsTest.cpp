// Subscriptions: order, what callbacks get, what they may do to either side during a dispatch, what its death ends.
#include "system/QRTCallbackManager.h"
#include "system/QRTNotification.h"
#include "system/QRTRef.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace {

struct Listener : QRTEventSubscriber
{
    Listener(std::vector<std::string>& log, const char* name) : log(log), name(name) {}
    void Hear(const char* event, void* from, QRTNotification*, void*, int)
    {
        log.push_back(name + ":" + event);
        lastFrom = from;
        if (react)
            react();
    }
    int Listen(QRTEventSubscriber* publisher, const char* event)
    {
        return AddCallback(publisher, event, &Listener::Hear);
    }

    std::vector<std::string>& log;
    std::string name;
    void* lastFrom = nullptr;
    std::function<void()> react;
};

using Log = std::vector<std::string>;

struct Events : testing::Test
{
    Log log;
    std::unique_ptr<QRTEventSubscriber> publisher = std::make_unique<QRTEventSubscriber>();
    std::unique_ptr<Listener> a = std::make_unique<Listener>(log, "a");
    std::unique_ptr<Listener> b = std::make_unique<Listener>(log, "b");
    std::unique_ptr<Listener> c = std::make_unique<Listener>(log, "c");

    void Send(const char* event = "Changed", void* data = nullptr)
    {
        publisher->GetCallbackManager()->DispatchCallbacks(event, nullptr, data);
    }
};

} // namespace

TEST_F(Events, ReachWhoAskedForThemInOrder)
{
    EXPECT_FALSE(publisher->HasCallbackManager());
    {
        const std::string temporaryName = "Changed";
        a->Listen(publisher.get(), temporaryName.c_str());
    }
    b->Listen(publisher.get(), "Other");
    const int twice = a->Listen(publisher.get(), "Changed");
    EXPECT_TRUE(publisher->HasCallbackManager());
    Send();
    EXPECT_EQ(log, (Log{"a:Changed", "a:Changed"}));
    EXPECT_EQ(a->lastFrom, publisher.get());

    int data = 0;
    a->RemoveCallback(twice);
    a->RemoveCallback(0);
    Send("Changed", &data);
    EXPECT_EQ(log.size(), 3u);
    EXPECT_EQ(a->lastFrom, &data);
    EXPECT_EQ(a->Listen(nullptr, "Changed"), 0);

    a->RemoveCallbacks(publisher.get());
    Send();
    EXPECT_EQ(log.size(), 3u);
}

TEST_F(Events, CallbacksMayChangeEverythingDuringADispatch)
{
    const int ownCallback = a->Listen(publisher.get(), "Changed");
    b->Listen(publisher.get(), "Changed");
    c->Listen(publisher.get(), "Changed");
    Listener late(log, "late");
    a->react = [&] {
        a->RemoveCallback(ownCallback);
        late.Listen(publisher.get(), "Changed"); // called from the next dispatch on
        b.reset();                               // no longer called
    };
    Send();
    EXPECT_EQ(log, (Log{"a:Changed", "c:Changed"}));

    log.clear();
    c->react = [&] { c.reset(); }; // ends itself while it is called
    late.react = [&] { publisher.reset(); };
    a->Listen(publisher.get(), "Changed");
    Send();
    EXPECT_EQ(log, (Log{"c:Changed", "late:Changed"})) << "with the publisher gone the dispatch ends";
}

TEST_F(Events, SubscriptionsDoNotOutliveEitherSide)
{
    const int identifier = a->Listen(publisher.get(), "Changed");
    QRTRef<QRTCallbackManager> manager(publisher->GetCallbackManager()); // somebody keeps the manager alone
    publisher.reset();
    manager->DispatchCallbacks("Changed");
    EXPECT_TRUE(log.empty());
    a->RemoveCallback(identifier);

    a->Listen(manager.Get(), "Direct");
    b->Listen(manager.Get(), "Direct");
    a.reset();
    manager->RemoveSubscriberCallbacks(b.get());
    manager->DispatchCallbacks("Direct");
    EXPECT_TRUE(log.empty());
}

TEST_F(Events, AListenerMayHoldAPublisherThatEnds)
{
    struct Dying : QRTEventSubscriber
    {
        ~Dying() override { GetCallbackManager()->DispatchCallbacks("Dying"); }
    };
    auto dying = QRTMake<Dying>();
    a->Listen(dying.Get(), "Dying");
    a->react = [&] { QRTRef held(static_cast<QRTEventSubscriber*>(a->lastFrom)); };
    dying = nullptr;
    EXPECT_EQ(log, (Log{"a:Dying"}));
}

TEST_F(Events, ManyCanLeaveQuickly)
{
    constexpr int count = 100'000;
    std::vector<int> identifiers;
    for (int i = 0; i < count; ++i)
        identifiers.push_back(a->Listen(publisher.get(), "Changed"));
    a.reset();
    b->Listen(publisher.get(), "Changed");
    Send();
    EXPECT_EQ(log, (Log{"b:Changed"}));
}
