// What one turn does and in which order, sleeping and waking, callbacks that change the loop under its feet.
#include "../SecondProcess.h"
#include "command/QRTApplication.h"
#include "system/QRTRef.h"
#include "threads/QRTClock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include <sys/syscall.h>
#include <unistd.h>

// Switched by the second process below. Atomic, because eventfd may be called on any thread.
static std::atomic<bool> isDescriptorFree = true;

/// Stands before the system's own.
extern "C" int eventfd(unsigned count, int flags)
{
    // Goes straight to the kernel, since a call to eventfd would end up here again. The -1 is how
    // eventfd reports failure.
    return isDescriptorFree ? static_cast<int>(syscall(SYS_eventfd2, count, flags)) : -1;
}

namespace {

std::string history;
// The time in milliseconds that the loop sees. It moves only when a test sets it, which makes due
// times exact.
std::uint64_t testTime;

QRTApplication& App()
{
    return *QRTApplication::MainApplication();
}

/// A call with its data, for time-outs.
void Note(void* text)
{
    history += static_cast<const char*>(text);
}
// The text is not copied here, so it must live until the time-out has run or been removed;
// literals do. Note only reads it, which makes the const_cast harmless.
int AddNote(int milliseconds, const char* text)
{
    return App().AddTimeOut(milliseconds, Note, const_cast<char*>(text));
}

struct Keyboard : QRTEventSource
{
    Keyboard() { App().AddSource(this); }
    ~Keyboard() override { App().RemoveSource(this); }
    // Takes one character for each call and says whether there was one, so "ab" counts as two
    // handled events in a turn.
    bool HandleNext() override
    {
        if (typed.empty())
            return false;
        history += typed.front();
        history += " ";
        typed.erase(0, 1);
        return true;
    }
    int GetDescriptor() const override { return -1; }
    // Zero keeps the loop from sleeping while characters wait.
    int GetWait() const override { return typed.empty() ? -1 : 0; }

    std::string typed;
};

struct Listener : QRTEventSubscriber
{
    void OnIdle(void* data)
    {
        history += data ? "idle with data " : "idle ";
        if (onIdle)
            onIdle();
    }
    std::function<void()> onIdle;
};

class Loop : public testing::Test
{
protected:
    void SetUp() override
    {
        history.clear();
        testTime = 1000;
        // The lambda captures nothing, as testTime is a global. TearDown gives the real clock
        // back, or later tests would run with time standing still.
        QRTSetClock([] { return testTime; });
    }
    void TearDown() override { QRTSetClock(nullptr); }
};

} // namespace

TEST_F(Loop, ATurnHasItsOrder)
{
    Keyboard keyboard;
    Listener first, second;
    App().Subscribe(&first, QRTApplication::Idle, &Listener::OnIdle);
    App().Subscribe(&second, QRTApplication::Idle, &Listener::OnIdle, &second);

    // Due at 1020, 1010, 1010 and 1000. They are added out of order on purpose: the due time
    // decides, and for equal times the order of adding.
    AddNote(20, "late ");
    AddNote(10, "equal ");
    AddNote(10, "equal too ");
    AddNote(0, "at once ");
    keyboard.typed = "ab";
    // What a callback posts or schedules during a turn waits for the next one, even with a delay
    // of 0.
    App().Post([] {
        history += "posted ";
        App().Post([] { history += "posted later "; });
        AddNote(0, "at once later ");
    });

    // The count covers posted calls, inputs and time-outs: 1 + 2 + 1 = 4 in the first row. Idle
    // calls come only when nothing was handled, and do not count. A time-out is due at exactly its
    // time, so "late " runs at 1020 and not at 1019.
    struct Step
    {
        std::uint64_t time;
        int done;
        const char* happened;
    } const steps[] = {
        {1000, 4, "posted a b at once "},
        {1000, 2, "posted later at once later "},
        {1000, 0, "idle idle with data "},
        {1019, 2, "equal equal too "},
        {1020, 1, "late "},
        {1021, 0, "idle idle with data "},
    };
    for (const Step& step : steps) {
        testTime = step.time;
        history.clear();
        EXPECT_EQ(App().ProcessEvents(), step.done) << step.happened;
        EXPECT_EQ(history, step.happened);
    }
    App().RemoveSubscribe(&first, QRTApplication::Idle);
    history.clear();
    App().ProcessEvents();
    EXPECT_EQ(history, "idle with data ");
}

TEST_F(Loop, CallbacksChangeWhatFollows)
{
    // Static, because a time-out takes a plain function pointer and its lambda cannot capture.
    static int second;
    App().AddTimeOut(
        0, [](void*) { App().RemoveTimeOut(second); }, nullptr);
    // Due in the same turn as the one that removes it. The count of 1 below shows that it was
    // dropped even so.
    second = AddNote(0, "never ");
    App().RemoveTimeOut(0);
    EXPECT_NE(second, 0);
    EXPECT_EQ(App().ProcessEvents(), 1);

    // A subscriber that ends another one, and one that ends itself.
    Listener killer;
    auto victim = QRTMake<Listener>();
    App().Subscribe(&killer, QRTApplication::Idle, &Listener::OnIdle);
    App().Subscribe(victim.Get(), QRTApplication::Idle, &Listener::OnIdle);
    // Destroys the next subscriber while the idle calls are being made. Its entry must be skipped,
    // which leaves a single "idle ".
    killer.onIdle = [&] { victim = nullptr; };
    App().ProcessEvents();
    EXPECT_EQ(history, "idle ");

    // A source that leaves while its input is handled.
    struct Once : QRTEventSource
    {
        bool HandleNext() override
        {
            // The loop may not touch the source after this call returns, and its list changes
            // while it is being walked, because the destructor removes the source.
            delete this;
            return true;
        }
        ~Once() override { App().RemoveSource(this); }
        int GetDescriptor() const override { return -1; }
    };
    App().AddSource(new Once);
    EXPECT_EQ(App().ProcessEvents(), 1);
}

TEST_F(Loop, StaysUsableAfterAnException)
{
    // The exception reaches the caller of ProcessEvents. The call that threw is used up, while the
    // one behind it stays for the next turn.
    App().Post([] { throw std::runtime_error("from a callback"); });
    App().Post([] { history += "next "; });
    EXPECT_THROW(App().ProcessEvents(), std::runtime_error);
    EXPECT_EQ(App().ProcessEvents(), 1);
    EXPECT_EQ(history, "next ");
}

TEST_F(Loop, TurnsInsideItsCallbacks)
{
    // The inner Run also handles "meanwhile ", which was posted for the outer loop. Quit(1) ends
    // only the inner Run, and Quit(2) then ends the outer one.
    App().Post([] {
        history += "dialog opens ";
        App().Post([] { App().Quit(1); });
        EXPECT_EQ(App().Run(), 1);
        history += "dialog closes ";
        App().Quit(2);
    });
    App().Post([] { history += "meanwhile "; });
    EXPECT_EQ(App().Run(), 2);
    EXPECT_EQ(history, "dialog opens meanwhile dialog closes ");
    EXPECT_FALSE(App().HasQuit());
}

TEST_F(Loop, SleepsUntilSomethingComes)
{
    // The real clock is needed here: with testTime standing still, the 30 milliseconds would never
    // pass.
    QRTSetClock(nullptr);
    const std::uint64_t start = QRTGetClock();
    EXPECT_EQ(App().ProcessEvents(30), 0);
    EXPECT_GE(QRTGetClock(), start + 30);

    AddNote(20, "due ");
    EXPECT_EQ(App().ProcessEvents(-1), 1);
    EXPECT_EQ(history, "due ");

    history.clear();
    // Both calls come from another thread and have to wake a loop that is sleeping. The pauses
    // give it time to fall asleep before each.
    std::thread other([] {
        QRTSleep(20);
        App().Post([] { history += "posted "; });
        QRTSleep(20);
        App().Quit(3);
    });
    EXPECT_EQ(App().Run(), 3);
    other.join();
    EXPECT_EQ(history, "posted ");
}

namespace {

// Runs in a process of its own, because the application is made once and earlier tests here have
// already made it with a descriptor.
const SecondProcess withoutDescriptors("withoutDescriptors", [] {
    const auto quitFromOutside = [](int code) {
        std::thread other([=] {
            QRTSleep(50);
            // If the loop did not wake for this, Run would not return. The pause before it lets
            // the loop go to sleep first.
            App().Post([=] { App().Quit(code); });
        });
        EXPECT_EQ(App().Run(), code);
        other.join();
    };
    isDescriptorFree = false; // while the loop is made
    quitFromOutside(4);
    isDescriptorFree = true;
    quitFromOutside(5);
});

} // namespace

TEST_F(Loop, WakesAlsoWhenNoDescriptorWasFree)
{
    EXPECT_EQ(withoutDescriptors.Run(), 0);
}
