/*
 * Runs the program's loop, or single turns of it for a host with a loop of its own. ProcessEvents
 * has DoWhatWaits handle posted calls, input and time-outs in that order; if there were none, it
 * calls the idle subscribers, then sleeps in poll and tries again until something was done, the
 * time is over or somebody quits. Post and Quit change the shared state first and ring the Alarm
 * afterwards, which ends the sleep. For hosts, a Watch bundles the descriptors and the next due
 * time into one, and TellWatch brings it up to date after the outermost turn.
 */
#include "command/QRTApplication.h"

#include "command/QRTCommand.h"
#include "command/Transactions.h"
#include "command/WalkedList.h"
#include "threads/QRTClock.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <deque>
#include <limits>
#include <map>
#include <mutex>
#include <optional>

#include <poll.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>
#include <unistd.h>

using namespace QRTInternal;

using SteadyClock = std::chrono::steady_clock;

namespace {

// After so long, time-outs get their turn although input still waits.
constexpr std::chrono::milliseconds LongestInput{50};

constexpr int WithoutLimit = -1;

// How long a loop sleeps that nobody can wake, in milliseconds.
constexpr int DeafSleep = 10;

/// The shorter of two waits in milliseconds.
int GetShorterWait(int a, int b)
{
    // Negative means without limit, so the larger one is the real limit here: -1 and 200 give 200,
    // and twice -1 stays -1.
    if (a < 0 || b < 0)
        return std::max(a, b);
    return std::min(a, b);
}

/// Lets other threads end the loop's sleep.
class Alarm
{
public:
    /// False: up to now nobody could ring, for the process had no descriptor to spare.
    bool IsReady()
    {
        if (_descriptor != None)
            return true;
        // Tries again for a descriptor. The answer stays false this once, since a ring before now
        // was lost.
        _descriptor = Make();
        return false;
    }
    void Ring()
    {
        const std::uint64_t one = 1;
        [[maybe_unused]] const auto written = write(_descriptor, &one, sizeof one); // full: it rings already
    }
    void Silence()
    {
        std::uint64_t rings;
        [[maybe_unused]] const auto taken = read(_descriptor, &rings, sizeof rings);
    }
    int GetDescriptor() const { return _descriptor; }

private:
    static constexpr int None = -1;
    static int Make() { return eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC); }

    std::atomic<int> _descriptor = Make(); // lives as long as the process
};

/// One descriptor for a host that has a loop of its own: readable when one of several others is, or a time has come.
class Watch
{
public:
    int GetDescriptor()
    {
        if (_descriptor == None) {
            _descriptor = epoll_create1(EPOLL_CLOEXEC);
            _timer = timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC);
            Add(_timer);
        }
        return _descriptor;
    }
    bool IsAsked() const { return _descriptor != None; }
    void Follow(const std::vector<int>& descriptors)
    {
        for (const int former : _followed)
            if (std::find(descriptors.begin(), descriptors.end(), former) == descriptors.end())
                epoll_ctl(_descriptor, EPOLL_CTL_DEL, former, nullptr);
        for (const int one : descriptors)
            Add(one); // again: the number may stand for another file by now
        _followed = descriptors;
    }
    void SetTime(int milliseconds) const ///< until it is over; none, for ever
    {
        itimerspec time = {};
        // 2500 gives 2 s and 500,000,000 ns. Zero or less leaves the time at zero, which stops the
        // timer; for a wait of 0 TellWatch rings the alarm instead.
        if (milliseconds > 0)
            time.it_value = {milliseconds / 1000, milliseconds % 1000 * 1'000'000L};
        timerfd_settime(_timer, 0, &time, nullptr);
    }

private:
    static constexpr int None = -1;
    void Add(int descriptor) const
    {
        epoll_event event = {};
        event.events = EPOLLIN;
        if (descriptor != None)
            epoll_ctl(_descriptor, EPOLL_CTL_ADD, descriptor, &event);
    }

    int _descriptor = None, _timer = None; // live as long as the process
    std::vector<int> _followed;
};

} // namespace

struct QRTApplication::Loop
{
    struct PostedCall
    {
        std::uint64_t number;
        std::function<void()> call;
    };
    struct TimeOut
    {
        void (*callback)(void*);
        void* data;
    };
    struct IdleSubscription
    {
        QRTEventSubscriber* subscriber;
        std::weak_ptr<const void> life;
        IdleMethod method;
        void* data;
    };
    using DueTime = std::pair<std::uint64_t, int>; // equal ones in the order they were set

    Watch watch;

    // From any thread.
    Alarm alarm;
    std::mutex postMutex;
    std::deque<PostedCall> posted;
    std::uint64_t lastPosted = 0;
    std::atomic<bool> hasQuit = false;
    std::atomic<int> code = 0;

    std::map<DueTime, TimeOut> timeOuts;
    int lastTimeOut = 0;
    WalkedList<QRTEventSource*> sources;
    WalkedList<IdleSubscription> idle;
    int turns = 0; // one inside the other

    int DoWhatWaits();
    int DoPosted();
    int DoInput();
    int DoTimeOuts(std::uint64_t now, int lastSet);
    void CallIdle();
    void Sleep(int milliseconds);
    void CleanUp();
    void TellWatch(bool hasRunDry);

    std::optional<PostedCall> TakePosted(std::uint64_t last);
    int GetWaitForTimeOut() const;
    bool HasSource(QRTEventSource* source) const
    {
        return sources.HasAny([=](QRTEventSource* other) { return other == source; });
    }
};

int QRTApplication::Loop::DoWhatWaits()
{
    // Both are taken before anything runs, so time-outs set by the calls below wait for the next
    // round. With lastSet 5, a callback that sets time-out 6 for 0 ms can't keep DoTimeOuts busy
    // for ever.
    const std::uint64_t now = QRTGetClock();
    const int lastSet = lastTimeOut;
    int done = DoPosted();
    done += DoInput();
    done += DoTimeOuts(now, lastSet);
    return done;
}

std::optional<QRTApplication::Loop::PostedCall> QRTApplication::Loop::TakePosted(std::uint64_t last)
{
    std::lock_guard lock(postMutex);
    if (posted.empty() || posted.front().number > last)
        return {};
    PostedCall first = std::move(posted.front());
    posted.pop_front();
    return first;
}

int QRTApplication::Loop::DoPosted()
{
    std::uint64_t last;
    {
        std::lock_guard lock(postMutex);
        // Calls posted from now on are left for the next round: if call 3 is the last and posts
        // call 4, TakePosted answers nothing for 4. The lock is free while a call runs, so posting
        // there can't block.
        last = lastPosted;
    }
    int done = 0;
    while (const auto posted = TakePosted(last)) {
        ++done;
        const SeparateTransaction transaction;
        posted->call();
    }
    return done;
}

int QRTApplication::Loop::DoInput()
{
    int done = 0;
    sources.ForEach([&](QRTEventSource* const source) {
        const auto end = SteadyClock::now() + LongestInput;
        const auto handleNext = [=] {
            const SeparateTransaction transaction;
            return source->HandleNext();
        };
        // Asked before every input, for the one before may have removed the source, which then
        // must not be called any more.
        while (HasSource(source) && handleNext()) {
            ++done;
            if (SteadyClock::now() > end)
                break;
        }
    });
    return done;
}

int QRTApplication::Loop::DoTimeOuts(std::uint64_t now, int lastSet)
{
    const auto isDue = [=](const auto& timeOut) {
        return timeOut.first.first <= now && timeOut.first.second <= lastSet;
    };
    int done = 0;
    for (;;) {
        // Searched from the start every time, and erased before the call: the callback may set or
        // remove time-outs, turn the loop again or throw.
        const auto first = std::find_if(timeOuts.begin(), timeOuts.end(), isDue);
        if (first == timeOuts.end())
            return done;
        const TimeOut timeOut = first->second;
        timeOuts.erase(first);
        ++done;
        const SeparateTransaction transaction;
        timeOut.callback(timeOut.data);
    }
}

void QRTApplication::Loop::CallIdle()
{
    idle.ForEach([](const IdleSubscription& subscription) {
        if (subscription.life.expired())
            return;
        const SeparateTransaction transaction;
        (subscription.subscriber->*subscription.method)(subscription.data);
    });
}

int QRTApplication::Loop::GetWaitForTimeOut() const
{
    if (timeOuts.empty())
        return WithoutLimit;
    // The first key is the earliest. Being unsigned, due - now would wrap around for a time
    // already past, hence the comparison; due 1500 at 1200 gives 300.
    const std::uint64_t due = timeOuts.begin()->first.first, now = QRTGetClock();
    return due <= now ? 0 : static_cast<int>(std::min<std::uint64_t>(due - now, std::numeric_limits<int>::max()));
}

void QRTApplication::Loop::Sleep(int milliseconds)
{
    int wait = GetShorterWait(milliseconds, GetWaitForTimeOut());
    if (!alarm.IsReady())
        wait = GetShorterWait(wait, DeafSleep);
    std::vector<pollfd> descriptors{{alarm.GetDescriptor(), POLLIN, 0}};
    sources.ForEach([&](QRTEventSource* source) {
        wait = GetShorterWait(wait, source->GetWait());
        descriptors.push_back({source->GetDescriptor(), POLLIN, 0}); // negative ones are skipped
    });
    // What poll answers doesn't matter, since the caller tries everything again. The alarm is
    // silenced before that: a posted call was queued before its ring and is found then, and a ring
    // after this ends the next sleep.
    poll(descriptors.data(), descriptors.size(), wait);
    alarm.Silence();
}

/// After the outermost turn. A turn that did something may have left more, and idle work comes after it.
void QRTApplication::Loop::TellWatch(bool hasRunDry)
{
    if (!watch.IsAsked())
        return;
    int wait = GetWaitForTimeOut();
    std::vector<int> descriptors{alarm.GetDescriptor()};
    sources.ForEach([&](QRTEventSource* source) {
        wait = GetShorterWait(wait, source->GetWait());
        descriptors.push_back(source->GetDescriptor());
    });
    watch.Follow(descriptors);
    watch.SetTime(wait);
    // Rings so that the host comes back at once, since neither the descriptors nor the stopped
    // timer need show such work.
    if (!hasRunDry || wait == 0)
        alarm.Ring();
}

/// What the turn leaves behind: objects handed in outside any transaction, and commands that asked for their end.
void QRTApplication::Loop::CleanUp()
{
    Transactions& transactions = Transactions::GetCurrent();
    if (transactions.depth > 0)
        return; // turned inside a delivery, whose commands and notifications are in use
    // Even an inner turn does one round. Only the outermost ends commands, as callers further out
    // may still use them, and then it goes round again for what their end left behind.
    do {
        transactions.Open();
        transactions.Close();
    } while (turns == 1 && QRTCommand::EndDelayed());
}

QRTApplication::QRTApplication() : _loop(std::make_unique<Loop>()) {}

QRTApplication::~QRTApplication() = default;

QRTApplication* QRTApplication::MainApplication()
{
    static QRTApplication* const application = new QRTApplication;
    return application;
}

int QRTApplication::AddTimeOut(int milliseconds, void (*callback)(void* data), void* data)
{
    const int identifier = ++_loop->lastTimeOut;
    if (callback)
        _loop->timeOuts[{QRTGetClock() + std::max(milliseconds, 0), identifier}] = {callback, data};
    // A host's timer was set for the former time-outs; the ring gets the host to turn the loop,
    // after which TellWatch sets the new wait.
    Wake();
    return identifier;
}

void QRTApplication::RemoveTimeOut(int identifier)
{
    std::erase_if(_loop->timeOuts, [=](const auto& timeOut) { return timeOut.first.second == identifier; });
}

void QRTApplication::AddIdle(QRTEventSubscriber* subscriber, int kind, IdleMethod method, void* data)
{
    if (!subscriber || kind != Idle)
        return;
    _loop->idle.RemoveIf([](const Loop::IdleSubscription& other) { return other.life.expired(); });
    _loop->idle.Add({subscriber, subscriber->GetLife(), method, data});
    Wake();
}

void QRTApplication::RemoveSubscribe(QRTEventSubscriber* subscriber, int kind)
{
    if (kind == Idle)
        _loop->idle.RemoveIf([=](const Loop::IdleSubscription& other) { return other.subscriber == subscriber; });
}

void QRTApplication::Post(std::function<void()> call)
{
    if (!call)
        return;
    {
        // Number and place are given under one lock, so numbers rise along the queue and
        // TakePosted need look only at the front.
        std::lock_guard lock(_loop->postMutex);
        _loop->posted.push_back({++_loop->lastPosted, std::move(call)});
    }
    Wake();
}

void QRTApplication::Wake()
{
    _loop->alarm.Ring();
}

int QRTApplication::GetDescriptor()
{
    const bool isNew = !_loop->watch.IsAsked();
    const int descriptor = _loop->watch.GetDescriptor();
    // False makes it ring, so that work from before the first request gets its turn.
    if (isNew)
        _loop->TellWatch(false);
    return descriptor;
}

void QRTApplication::AddSource(QRTEventSource* source)
{
    if (source && !_loop->HasSource(source))
        _loop->sources.Add(source);
    Wake();
}

void QRTApplication::RemoveSource(QRTEventSource* source)
{
    _loop->sources.RemoveIf([=](QRTEventSource* other) { return other == source; });
}

int QRTApplication::ProcessEvents(int maxWait)
{
    struct Turn
    {
        explicit Turn(Loop& loop) : loop(loop) { ++loop.turns; }
        // Also runs when a function throws. hasRunDry is still false then, so the host is called
        // again for what was left.
        ~Turn()
        {
            if (--loop.turns == 0)
                loop.TellWatch(hasRunDry);
        }
        Loop& loop;
        bool hasRunDry = false;
    } turn(*_loop);

    int done = _loop->DoWhatWaits();
    if (done == 0) {
        _loop->CallIdle();
        // With maxWait 0 there is no sleep to silence the alarm, and the host's descriptor would
        // stay readable. No work gets lost, because DoWhatWaits runs once more below.
        if (_loop->watch.IsAsked())
            _loop->alarm.Silence(); // whatever it rang for is done now
        const auto end = SteadyClock::now() + std::chrono::milliseconds(maxWait);
        // With -1, left stays -1, so only work done or Quit ends the loop. With 0, one more round
        // is made without sleep, for what the idle calls brought. With 100, waking for nothing
        // after 30.2 ms leaves 69.8, rounded up to 70 so that it doesn't give up early.
        for (int left = maxWait; (done = _loop->DoWhatWaits()) == 0 && left != 0 && !HasQuit();) {
            _loop->Sleep(left);
            if (maxWait > 0)
                left = std::max<int>(0, std::chrono::ceil<std::chrono::milliseconds>(end - SteadyClock::now()).count());
        }
    }
    _loop->CleanUp();
    turn.hasRunDry = done == 0;
    return done;
}

int QRTApplication::Run()
{
    while (!HasQuit())
        ProcessEvents(WithoutLimit);
    // Taken back only on leaving: a Quit from before Run still ends it, and an inner Run uses up
    // the flag so that the outer one goes on.
    _loop->hasQuit = false;
    return _loop->code;
}

void QRTApplication::Quit(int code)
{
    // The code comes before the flag, so a Run that sees the flag finds the code set; the ring
    // comes last, so that a loop it wakes sees both.
    _loop->code = code;
    _loop->hasQuit = true;
    _loop->alarm.Ring();
}

bool QRTApplication::HasQuit() const
{
    return _loop->hasQuit;
}
