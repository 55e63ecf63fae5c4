/*
 * Hands one thread's windows their messages, one step for each HandleNext: first what other
 * threads sent and wait for, then posted messages, then a stage of the current round. Other
 * threads hand in through the sent and posted queues, which _mutex guards; input, timers, windows
 * and stages belong to the queue's own thread and have no lock. The main thread is driven through
 * the application's loop, others by Turn. No lock is held while a window handles a message,
 * because handlers may post, send or remove windows themselves.
 */
#include "window/MessageQueue.h"

#include "threads/QRTClock.h"
#include "window/WindowState.h"
#include "window/XDisplay.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <optional>
#include <utility>

#include <unistd.h>

namespace QRTInternal {

namespace {

constexpr std::uint64_t Never = std::numeric_limits<std::uint64_t>::max();

} // namespace

/// A message whose sender waits in another thread. The sender's mutex guards the answer.
struct MessageQueue::SentMessage
{
    QRTMessage message;
    // Shared, so that the mutex and the condition still exist if the sender's thread has ended
    // before the answer comes.
    std::shared_ptr<MessageQueue> sender;
    QRTCopyData copy = {}; // the sender may have gone on when the data is read
    std::vector<std::uint8_t> bytes = {};
    bool isOver = false;
    std::optional<std::int64_t> answer = {};

    // The first answer counts. When a handler calls Reply, its sender goes on at once, and the
    // result that HandleSent passes later is dropped.
    void Answer(std::optional<std::int64_t> value) // none: the window is gone
    {
        const std::lock_guard lock(sender->_mutex);
        if (isOver)
            return;
        isOver = true;
        answer = value;
        sender->_wakes.notify_all();
    }

    static thread_local SentMessage* current;
};
thread_local MessageQueue::SentMessage* MessageQueue::SentMessage::current = nullptr;

bool MessageQueue::IsMainThread()
{
    // On Linux the first thread's identifier equals that of the process. It is compared once for
    // each thread.
    thread_local const bool isMain = gettid() == getpid();
    return isMain;
}

const std::shared_ptr<MessageQueue>& MessageQueue::GetOwn()
{
    if (!IsMainThread()) {
        thread_local const auto own = std::make_shared<MessageQueue>();
        return own;
    }
    static const auto& main = *new const std::shared_ptr<MessageQueue>([] { // lives as long as the process
        auto queue = std::make_shared<MessageQueue>();
        queue->_isMain = true;
        QRTApplication::MainApplication()->AddSource(queue.get());
        return queue;
    }());
    return main;
}

// A thread may wait on the condition, in Turn or Send, or in the application's loop, which the
// condition can't reach; so the main queue wakes both.
void MessageQueue::Wake()
{
    _wakes.notify_all();
    if (_isMain)
        QRTApplication::MainApplication()->Wake();
}

void MessageQueue::Post(const QRTMessage& message)
{
    {
        const std::lock_guard lock(_mutex);
        _posted.push_back(message);
    }
    Wake();
}

// False when the window is gone or the time is over; answer is 0 in the first case and untouched
// in the second.
bool MessageQueue::Send(const QRTMessage& message, unsigned ms, std::int64_t& answer)
{
    const std::shared_ptr<MessageQueue>& own = GetOwn();
    const auto sent = std::make_shared<SentMessage>(SentMessage{message, own});
    const auto* const data = reinterpret_cast<const QRTCopyData*>(message.lParam);
    if (message.message == QRTWindowMessage::CopyData && data) {
        const auto* const bytes = static_cast<const std::uint8_t*>(data->data);
        if (bytes)
            sent->bytes.assign(bytes, bytes + data->size);
        sent->copy = {data->kind, data->size, bytes ? sent->bytes.data() : nullptr};
        // Must point into the shared object, not to the caller's data: after a timeout the
        // receiver may still be reading.
        sent->message.lParam = reinterpret_cast<std::int64_t>(&sent->copy);
    }
    {
        const std::lock_guard lock(_mutex);
        _sent.push_back(sent);
    }
    Wake();

    // Two threads may send to each other: what comes meanwhile is handled.
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(ms);
    // Both parts are guarded by the own queue's mutex, which wait_until holds whenever it asks.
    const auto hasNews = [&] { return sent->isOver || !own->_sent.empty(); };
    for (;;) {
        std::unique_lock lock(own->_mutex);
        const bool inTime = own->_wakes.wait_until(lock, end, hasNews);
        if (sent->isOver) {
            answer = sent->answer.value_or(0);
            return sent->answer.has_value();
        }
        // Released before the other queue is locked or a handler runs. Two threads that send to
        // each other would otherwise each hold one mutex and want the other's.
        lock.unlock();
        if (!inTime) {
            const std::lock_guard lockTheirs(_mutex);
            // Finds nothing if the receiver has already begun. The message then lives on in its
            // hands, and the late answer reaches nobody.
            std::erase(_sent, sent);
            return false;
        }
        own->HandleSent();
    }
}

void MessageQueue::Reply(std::int64_t answer)
{
    if (SentMessage::current)
        SentMessage::current->Answer(answer);
}

// Takes the oldest posted message that fits out of its turn; the others keep their order.
bool MessageQueue::Take(QRTMessage& out, HWND window, std::uint32_t message)
{
    const std::lock_guard lock(_mutex);
    const auto found = std::find_if(_posted.begin(), _posted.end(), [=](const QRTMessage& posted) {
        return posted.window == window && posted.message == message;
    });
    if (found == _posted.end())
        return false;
    out = *found;
    _posted.erase(found);
    return true;
}

void MessageQueue::AddInput(const InputEvent& event)
{
    // Only what directly follows each other is merged: never across a button, a wheel or a key.
    const bool isMerged = event.kind == InputEvent::Kind::Move || event.kind == InputEvent::Kind::Resize;
    // Two moves over one window leave the later one. Move, button, move stay three entries, so the
    // button keeps its place between the positions.
    if (isMerged && !_input.empty() && _input.back().kind == event.kind && _input.back().window == event.window)
        _input.back() = event;
    else
        _input.push_back(event);
    Wake();
}

void MessageQueue::AddApplicationState(bool isActive)
{
    for (const WindowState* const window : _windows)
        if (window->IsOutermost()) {
            InputEvent event{InputEvent::Kind::ActivateApplication, window->handle};
            event.code = isActive;
            AddInput(event);
        }
}

void MessageQueue::RemoveWindow(WindowState& window)
{
    const HWND gone = window.handle;
    const auto isOfWindow = [=](const auto& entry) { return entry.window == gone; };
    std::erase(_windows, &window);
    std::erase_if(_timers, isOfWindow);
    std::erase_if(_input, isOfWindow);
    std::deque<std::shared_ptr<SentMessage>> unheard;
    {
        const std::lock_guard lock(_mutex);
        std::erase_if(_posted, isOfWindow);
        const auto split = std::stable_partition(_sent.begin(), _sent.end(),
                                                 [=](const auto& sent) { return !isOfWindow(sent->message); });
        unheard.assign(split, _sent.end());
        _sent.erase(split, _sent.end());
    }
    // Done after _mutex is released, since Answer locks the mutex of the sender's queue. Without
    // this the senders would wait until their time is over.
    for (const auto& sent : unheard)
        sent->Answer({});
}

HWND MessageQueue::GetFirstVisibleWindow() const
{
    const auto found =
        std::find_if(_windows.begin(), _windows.end(), [](const auto* window) { return window->isVisible; });
    return found == _windows.end() ? 0 : (*found)->handle;
}

void MessageQueue::SetTimer(HWND window, std::uint32_t id, unsigned ms, TimerProcedure procedure)
{
    KillTimer(window, id);
    // Marked with the current round, so a timer set by a timer's procedure waits for the next
    // round even with 0 ms. Its period is then at least 1.
    _timers.push_back({window, id, QRTGetClock() + ms, std::max(ms, 1u), procedure, _round});
    Wake();
}

void MessageQueue::KillTimer(HWND window, std::uint32_t id)
{
    std::erase_if(_timers, [=](const Timer& timer) { return timer.window == window && timer.id == id; });
}

std::uint64_t MessageQueue::GetNextTimer() const
{
    std::uint64_t next = Never;
    for (const Timer& timer : _timers)
        next = std::min(next, timer.due);
    return next;
}

// With a count of 3, three calls do work and the fourth answers false and forgets the count.
// Running out of work earlier forgets it too.
bool MessageQueue::HandleNext()
{
    const bool isPause = _countToPause == 0, isHandled = !isPause && (HandleSent() || HandlePosted() || HandleStage());
    if (!isHandled)
        _countToPause.reset();
    else if (_countToPause)
        --*_countToPause;
    return isHandled;
}

void MessageQueue::PauseAfterWaiting()
{
    const std::uint64_t now = QRTGetClock();
    const auto timers = std::ranges::count_if(_timers, [=](const Timer& timer) { return timer.due <= now; });
    const std::lock_guard lock(_mutex);
    // Two posted messages, one input event and one due timer give 4. It is a number, not a list:
    // newer work that gets its turn earlier uses it up as well. At least 1, because 0 would pause
    // before any work.
    _countToPause = std::max<std::size_t>(_sent.size() + _posted.size() + _input.size() + timers, 1);
}

bool MessageQueue::HandleSent()
{
    std::shared_ptr<SentMessage> sent;
    {
        const std::lock_guard lock(_mutex);
        if (_sent.empty())
            return false;
        sent = std::move(_sent.front());
        _sent.pop_front();
    }
    // Handlers nest: one that sends to another thread may handle a further message while it waits.
    // Reply must then mean the inner one, and afterwards the outer one again.
    struct Current // a handler may throw
    {
        explicit Current(SentMessage* sent) : outer(std::exchange(SentMessage::current, sent)) {}
        ~Current() { SentMessage::current = outer; }
        SentMessage* const outer;
    } const current(sent.get());
    if (WindowState* const window = WindowState::Find(sent->message.window))
        sent->Answer(window->Handle(sent->message));
    else
        sent->Answer({});
    return true;
}

bool MessageQueue::HandlePosted()
{
    QRTMessage message;
    {
        const std::lock_guard lock(_mutex);
        if (_posted.empty())
            return false;
        message = _posted.front();
        _posted.pop_front();
    }
    if (WindowState* const window = WindowState::Find(message.window))
        window->Handle(message);
    // Also for a window that is gone: a message was used up, and more may wait behind it.
    return true;
}

/// A whole round without work: nothing waits.
bool MessageQueue::HandleStage()
{
    // The stage outlasts the call, so the next call goes on where this one found work. Coming to
    // Read a second time within one call means that a full round had nothing to do.
    for (bool hasRead = false;;) {
        switch (_stage) {
        case Stage::Read:
            if (std::exchange(hasRead, true))
                return false;
            if (_isMain)
                XDisplay::ReadEvents(*this);
            _roundBegin = QRTGetClock();
            ++_round;
            _stage = Stage::Input;
            break;
        case Stage::Input:
            if (HandleInput())
                return true;
            _stage = Stage::Timers;
            break;
        case Stage::Timers:
            if (HandleTimer())
                return true;
            _stage = Stage::Painting;
            break;
        case Stage::Painting:
            if (HandlePainting())
                return true;
            _stage = Stage::Read;
            break;
        }
    }
}

bool MessageQueue::HandleInput()
{
    if (_input.empty())
        return false;
    // Taken out before it is handled, as the handler may add input or remove a window and so
    // change the queue.
    const InputEvent event = std::move(_input.front());
    _input.pop_front();
    UserInput::Get().Handle(event);
    return true;
}

/// Each comes once in a round, so that input gets its turn between timers that set each other.
bool MessageQueue::HandleTimer()
{
    auto next = _timers.end();
    for (auto timer = _timers.begin(); timer != _timers.end(); ++timer)
        if (timer->lastRound != _round && timer->due <= _roundBegin &&
            (next == _timers.end() || timer->due < next->due))
            next = timer;
    if (next == _timers.end())
        return false;
    next->lastRound = _round;
    // Counts from now, so missed turns aren't made up: a timer of 10 ms due at 100 but called at
    // 135 comes next at 145.
    next->due = std::max(QRTGetClock(), _roundBegin) + next->period;
    // A copy, because the procedure may set or end timers, which moves or erases the entries of
    // _timers.
    const Timer timer = *next;
    const auto time = static_cast<std::uint32_t>(QRTGetClock());
    if (timer.procedure)
        timer.procedure(timer.window, QRTWindowMessage::Timer, timer.id, time);
    else if (WindowState* const window = WindowState::Find(timer.window))
        window->Send(QRTWindowMessage::Timer, timer.id);
    return true;
}

bool MessageQueue::HandlePainting()
{
    for (WindowState* const window : _windows) {
        // The mark is cleared before Paint is sent, so an Invalidate from within the handler
        // counts anew.
        if (!std::exchange(window->isInvalid, false) || !window->window.IsClientVisible())
            continue; // a window that is shown later is told then
        window->Send(QRTWindowMessage::Paint);
        // Leaves the loop at once: the handler may have created or destroyed windows, and the
        // iterators would no longer hold.
        return true;
    }
    return false;
}

int MessageQueue::GetDescriptor() const
{
    return XDisplay::GetDescriptor();
}

// -1 without a timer, 0 for one that is due, otherwise the milliseconds left, cut to what an int
// holds.
int MessageQueue::GetWait() const
{
    const std::uint64_t next = GetNextTimer(), now = QRTGetClock();
    if (next == Never)
        return -1;
    return next <= now ? 0 : static_cast<int>(std::min<std::uint64_t>(next - now, std::numeric_limits<int>::max()));
}

bool MessageQueue::Turn(int waitMs)
{
    bool hasWorked = false;
    while (!_hasQuit && HandleNext())
        hasWorked = true;
    if (!hasWorked && !_hasQuit && waitMs != 0) {
        const int timer = GetWait();
        // Negative means without end. A timer in 40 ms and waitMs -1 give 40, 40 and 100 give 40,
        // and -1 twice waits until a message comes.
        const int wait = timer < 0 || waitMs < 0 ? std::max(timer, waitMs) : std::min(timer, waitMs);
        const auto hasNews = [this] { return !_posted.empty() || !_sent.empty(); };
        {
            std::unique_lock lock(_mutex);
            if (wait < 0)
                _wakes.wait(lock, hasNews);
            else
                _wakes.wait_for(lock, std::chrono::milliseconds(wait), hasNews);
        }
        while (!_hasQuit && HandleNext()) {
        }
    }
    return !_hasQuit;
}

} // namespace QRTInternal
