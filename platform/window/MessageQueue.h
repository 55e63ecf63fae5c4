#pragma once

#include "command/QRTApplication.h"
#include "window/UserInput.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

namespace QRTInternal {

using TimerProcedure = void (*)(HWND window, std::uint32_t message, std::uint32_t id, std::uint32_t time);

/// What waits for the windows of one thread. Posted messages come first. Then there are rounds: the input that had come
/// when the round began, the timers due at that moment, painting; so neither holds up the others for long. The main
/// thread's queue is a source of the application's loop.
class MessageQueue : public QRTEventSource
{
public:
    static const std::shared_ptr<MessageQueue>& GetOwn(); ///< the calling thread's
    static bool IsMainThread();

    // From any thread.
    void Post(const QRTMessage& message);
    bool Send(const QRTMessage& message, unsigned ms, std::int64_t& answer); ///< waits; not to the own queue

    // From the queue's thread.
    bool Take(QRTMessage& out, HWND window, std::uint32_t message);
    void AddInput(const InputEvent& event);
    void AddApplicationState(bool isActive); ///< for all outermost windows, also those that nobody sees
    bool HasInput() const { return !_input.empty(); }
    void AddWindow(WindowState& window) { _windows.push_back(&window); }
    void RemoveWindow(WindowState& window);
    HWND GetFirstVisibleWindow() const;
    void SetTimer(HWND window, std::uint32_t id, unsigned ms, TimerProcedure procedure);
    void KillTimer(HWND window, std::uint32_t id);
    std::uint64_t GetNextTimer() const; ///< when it is due; the largest number: there is none
    bool Turn(int waitMs);              ///< for threads without the application's loop; false after Quit
    void Quit() { _hasQuit = true; }
    void Wake();                            ///< something waits that the queue didn't hand out itself
    static void Reply(std::int64_t answer); ///< to the message that the calling thread is handling

    bool HandleNext() override;
    void PauseAfterWaiting(); ///< seems empty for once when what waits now is handled, whatever has come meanwhile
    int GetDescriptor() const override;
    int GetWait() const override;

private:
    struct SentMessage;
    struct Timer
    {
        HWND window;
        std::uint32_t id;
        std::uint64_t due;
        unsigned period;
        TimerProcedure procedure;
        std::uint64_t lastRound; ///< in which it was set, or called
    };
    enum class Stage { Read, Input, Timers, Painting };

    bool HandleSent();
    bool HandlePosted();
    bool HandleStage();
    bool HandleInput();
    bool HandleTimer();
    bool HandlePainting();

    std::mutex _mutex; // of what other threads hand in
    std::condition_variable _wakes;
    std::deque<QRTMessage> _posted;
    std::deque<std::shared_ptr<SentMessage>> _sent;

    std::deque<InputEvent> _input;
    std::vector<WindowState*> _windows;
    std::vector<Timer> _timers; // in the order they were set
    Stage _stage = Stage::Read;
    std::uint64_t _round = 0, _roundBegin = 0; // its number, and when it began
    std::optional<std::size_t> _countToPause;
    bool _hasQuit = false;
    bool _isMain = false;
};

} // namespace QRTInternal
