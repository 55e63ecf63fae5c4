// Subscriptions: order, what callbacks get, what they may do to either side during a dispatch, what its death ends, on
// any thread.
#include "system/QRTCallbackManager.h"
#include "system/QRTNotification.h"
#include "system/QRTRef.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <vector>

namespace {

// Writes each call to the log as name:event, so one comparison checks who was called, how often
// and in which order.
struct Listener : QRTEventSubscriber
{
    Listener(std::vector<std::string>& log, const char* name) : log(log), name(name) {}
    void Hear(const char* event, void* from, QRTNotification*, void*, int)
    {
        log.push_back(name + ":" + event);
        lastFrom = from;
        // This comes last because react may destroy the listener; no member may be touched after
        // it.
        if (react)
            react();
    }
    int Listen(QRTEventSubscriber* publisher, const char* event)
    {
        return AddCallback(publisher, event, &Listener::Hear);
    }

    // A reference to the fixture's log, so that entries remain after the listener has ended.
    std::vector<std::string>& log;
    std::string name;
    void* lastFrom = nullptr;
    std::function<void()> react;
};

using Log = std::vector<std::string>;

// The log is declared first and so is destroyed last, after everyone who writes to it. The others
// are held by pointers so that a test can end them in the middle of a dispatch.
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

/// Notes calls that come after its end has begun.
struct Mortal : QRTEventSubscriber
{
    // The flag falls before the base class is taken down, so a call that arrives during that time
    // is counted.
    ~Mortal() override { isAlive = false; }
    void Hear(const char*, void*, QRTNotification*, void*, int) { calledDead += !isAlive; }

    // Atomic, because one thread may dispatch while another ends the object.
    std::atomic<bool> isAlive = true;
    static inline std::atomic<int> calledDead = 0;
};

} // namespace

TEST_F(Events, ReachWhoAskedForThemInOrder)
{
    EXPECT_FALSE(publisher->HasCallbackManager());
    {
        // The text is gone before the event is sent, so the manager must not rely on the caller's
        // pointer.
        const std::string temporaryName = "Changed";
        a->Listen(publisher.get(), temporaryName.c_str());
    }
    b->Listen(publisher.get(), "Other");
    // The same subscription made twice gives two calls. Each has its own identifier, so removing
    // this one leaves the other and the log grows from 2 to 3.
    const int twice = a->Listen(publisher.get(), "Changed");
    EXPECT_TRUE(publisher->HasCallbackManager());
    Send();
    EXPECT_EQ(log, (Log{"a:Changed", "a:Changed"}));
    EXPECT_EQ(a->lastFrom, publisher.get());

    int data = 0;
    a->RemoveCallback(twice);
    // 0 is what a subscription without a publisher returns, and removing it does nothing.
    a->RemoveCallback(0);
    Send("Changed", &data);
    EXPECT_EQ(log.size(), 3u);
    // When data is sent, listeners get it in place of the publisher's address.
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
    // The first of three callbacks drops its own subscription, adds a listener and ends another.
    // The dispatch then skips b, does not reach late yet and goes on to c.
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
    // Now a stands last, behind c and late. It is missing from the log because late ends the
    // publisher before its turn comes.
    a->Listen(publisher.get(), "Changed");
    Send();
    EXPECT_EQ(log, (Log{"c:Changed", "late:Changed"})) << "with the publisher gone the dispatch ends";
}

TEST_F(Events, SubscriptionsDoNotOutliveEitherSide)
{
    const int identifier = a->Listen(publisher.get(), "Changed");
    // The reference keeps the manager alive after its publisher, yet the publisher's subscriptions
    // must be over. Removing the identifier afterwards must do nothing.
    QRTRef<QRTCallbackManager> manager(publisher->GetCallbackManager()); // somebody keeps the manager alone
    publisher.reset();
    manager->DispatchCallbacks("Changed");
    EXPECT_TRUE(log.empty());
    a->RemoveCallback(identifier);

    a->Listen(manager.Get(), "Direct");
    b->Listen(manager.Get(), "Direct");
    // Two ways to stop hearing: a ends, while b lives on and is taken out from the manager's side.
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
    // The publisher's last reference is already gone when the listener takes and drops a new one.
    // That must not start a second destruction, so the log has a single entry.
    a->react = [&] { QRTRef held(static_cast<QRTEventSubscriber*>(a->lastFrom)); };
    dying = nullptr;
    EXPECT_EQ(log, (Log{"a:Dying"}));
}

TEST_F(Events, CopiesHaveListenersOfTheirOwn)
{
    auto window = QRTMake<QRTCallbackManager>();
    a->Listen(window.Get(), "Changed");
    {
        QRTCallbackManager picture = *window, other;
        b->Listen(&other, "Changed");
        // Assigning copies no listeners and drops none: b stays with other, and a is heard only
        // through the window itself.
        other = *window;
        picture.DispatchCallbacks("Changed");
        EXPECT_EQ(log, Log{}) << "nobody listens to a copy";
        other.DispatchCallbacks("Changed");
    }
    window->DispatchCallbacks("Changed");
    EXPECT_EQ(log, (Log{"b:Changed", "a:Changed"}));
}

TEST_F(Events, APublisherMaySendThroughSomebodyElse)
{
    // Sends through the manager of a larger whole. Listeners still have to see the part as the
    // sender, and their subscriptions must end with the part although the manager lives on.
    struct Part : QRTEventSubscriber
    {
        explicit Part(QRTCallbackManager& whole) : whole(whole) {}
        QRTCallbackManager* GetCallbackManager() override { return &whole; }
        QRTCallbackManager& whole;
    };
    QRTCallbackManager whole;
    {
        Part gone(whole), silent(whole);
        a->Listen(&gone, "Changed");
        // Subscribed and removed at once, so b never appears in the log.
        b->RemoveCallback(b->Listen(&silent, "Changed"));
        whole.DispatchCallbacks("Changed");
        EXPECT_EQ(a->lastFrom, &gone);
    }
    whole.DispatchCallbacks("Changed");
    EXPECT_EQ(log, (Log{"a:Changed"}));
}

TEST_F(Events, WhoLosesItsLastReferenceWhileItIsCalledEndsAfterwards)
{
    auto held = QRTMake<Listener>(log, "held");
    // Watches the listener without holding it, to see when it really ends.
    const std::weak_ptr<const void> life = held->GetLife();
    held->Listen(publisher.get(), "Changed");
    held->react = [&] {
        // Drops the only reference during the call. The listener has to last until the callback
        // has returned and be gone once Send is over.
        held = nullptr;
        EXPECT_FALSE(life.expired());
    };
    Send();
    EXPECT_TRUE(life.expired());
    Send();
    EXPECT_EQ(log, (Log{"held:Changed"}));
}

TEST(EventsOnThreads, EitherSideMayEndAnywhere)
{
    constexpr int Rounds = 2000;
    const auto texture = QRTMake<QRTEventSubscriber>();
    std::atomic<int> running = 3;
    std::vector<std::thread> threads;
    // Three threads keep subscribing and ending objects on one shared texture while this thread
    // dispatches from it.
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([&] {
            for (int round = 0; round < Rounds; ++round) {
                const auto material = QRTMake<Mortal>(), holder = QRTMake<Mortal>();
                material->AddCallback(texture.Get(), "Changed", &Mortal::Hear);
                holder->AddCallback(texture.Get(), "Changed", &Mortal::Hear);
                holder->AddCallback(material.Get(), "Changed", &Mortal::Hear);
                // The holder leaves the texture by request but stays subscribed to material.
                // Locals end in reverse order, so it goes first, as a listener, and material
                // follows as both listener and publisher.
                holder->RemoveCallbacks(texture.Get());
            }
            --running;
        });
    // Dispatching goes on until the last thread has finished its rounds, so it overlaps with all
    // of them.
    while (running > 0)
        texture->GetCallbackManager()->DispatchCallbacks("Changed");
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(Mortal::calledDead, 0);
}

TEST_F(Events, ManyCanLeaveQuickly)
{
    constexpr int Count = 100'000;
    std::vector<int> identifiers;
    for (int i = 0; i < Count; ++i)
        identifiers.push_back(a->Listen(publisher.get(), "Changed"));
    // Half the subscriptions go one by one, the rest with their listener. If each removal searched
    // the whole list, 50,000 of them could take billions of steps. No time is measured, so that
    // would only show as a slow run.
    for (int i = 0; i < Count; i += 2)
        a->RemoveCallback(identifiers[i]);
    a.reset();
    b->Listen(publisher.get(), "Changed");
    Send();
    EXPECT_EQ(log, (Log{"b:Changed"}));
}
