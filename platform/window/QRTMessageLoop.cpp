/*
 * Gives the program one way in to the window messages, whatever thread it is on. Messages to a
 * window go to the queue that WindowState finds for it, while taking, answering and waiting
 * concern the calling thread's own MessageQueue. On the main thread, running and quitting go
 * through QRTApplication instead. Key state, focus and the making of messages belong to UserInput.
 */
#include "window/QRTMessageLoop.h"

#include "threads/QRTClock.h"
#include "window/MessageQueue.h"
#include "window/WindowState.h"
#include "window/XDisplay.h"

#include <map>

using namespace QRTInternal;

namespace QRTMessageLoop {

bool RunOnce(int waitMs)
{
    if (!MessageQueue::IsMainThread())
        return MessageQueue::GetOwn()->Turn(waitMs);
    QRTApplication* const application = QRTApplication::MainApplication();
    // Quitting is asked about after the events, so a handler that calls Quit ends the loop with
    // this very turn.
    application->ProcessEvents(waitMs);
    return !application->HasQuit();
}

void Quit()
{
    if (MessageQueue::IsMainThread())
        QRTApplication::MainApplication()->Quit();
    else
        MessageQueue::GetOwn()->Quit();
}

int GetFileDescriptor()
{
    MessageQueue::GetOwn();
    return QRTApplication::MainApplication()->GetDescriptor();
}

bool HasInput()
{
    return MessageQueue::GetOwn()->HasInput() || XDisplay::HasEvents();
}

bool PostMessage(HWND window, std::uint32_t message, std::uint64_t wParam, std::int64_t lParam)
{
    // The shared pointer keeps the queue alive during Post, even if the window goes in the
    // meantime.
    const std::shared_ptr<MessageQueue> queue = WindowState::FindQueue(window);
    if (queue)
        queue->Post(UserInput::Get().MakeMessage(window, message, wParam, lParam));
    return queue != nullptr;
}

bool PeekMessage(QRTMessage& out, HWND window, std::uint32_t message)
{
    return MessageQueue::GetOwn()->Take(out, window, message);
}

bool SendMessageTimeout(HWND window, std::uint32_t message, std::uint64_t wParam, std::int64_t lParam, unsigned ms,
                        std::int64_t* answer)
{
    const std::shared_ptr<MessageQueue> queue = WindowState::FindQueue(window);
    if (!queue)
        return false;
    const QRTMessage sent = UserInput::Get().MakeMessage(window, message, wParam, lParam);
    std::int64_t value = 0;
    // A thread that waited for itself would never get to answer, so its own windows are called
    // directly, and ms has no effect on them.
    if (queue == MessageQueue::GetOwn())
        value = WindowState::Find(window)->Handle(sent);
    else if (!queue->Send(sent, ms, value))
        return false;
    // Written only on success: after false the caller's value is as it was.
    if (answer)
        *answer = value;
    return true;
}

void ReplyMessage(std::int64_t answer)
{
    MessageQueue::Reply(answer);
}

HWND FindWindow(const char* className)
{
    return className ? WindowState::FindClass(className) : 0;
}

std::uint32_t RegisterWindowMessage(const char* name)
{
    struct Names
    {
        std::mutex mutex;
        std::map<std::string, std::uint32_t> numbers;
    };
    static Names& names = *new Names; // static initialisers call this
    if (!name || !*name)
        return 0;
    const std::lock_guard lock(names.mutex);
    const auto known = names.numbers.find(name);
    if (known != names.numbers.end())
        return known->second;
    // Names are never removed, so the count gives the next number: with three known, a fourth gets
    // FirstRegistered + 3. Past the last number nothing is stored, and known names still keep
    // theirs.
    const std::size_t number = QRTWindowMessage::FirstRegistered + names.numbers.size();
    if (number > QRTWindowMessage::LastRegistered)
        return 0;
    return names.numbers[name] = static_cast<std::uint32_t>(number);
}

int GetKeyState(int virtualKey)
{
    return UserInput::Get().GetKeyState(virtualKey);
}

HWND GetActiveWindow()
{
    const UserInput& input = UserInput::Get();
    // A 0 from the input counts as an answer only if the display has windows and players is unset.
    // Otherwise the focus decides, then the first visible window of this thread.
    if (input.GetActiveWindow() || (XDisplay::HasWindows() && !input.players))
        return input.GetActiveWindow();
    return input.GetFocus() ? input.GetFocus() : MessageQueue::GetOwn()->GetFirstVisibleWindow();
}

void SetDoubleClickTime(unsigned ms)
{
    UserInput::Get().SetDoubleClickTime(ms);
}

} // namespace QRTMessageLoop

void QRTSetWindowClass(HWND window, const char* className)
{
    WindowState::SetClass(window, className ? className : "");
}

void QRTSendKey(int virtualKey, bool isDown)
{
    const UserInput& input = UserInput::Get();
    InputEvent event{isDown ? InputEvent::Kind::KeyDown : InputEvent::Kind::KeyUp, QRTMessageLoop::GetActiveWindow()};
    event.screen = input.GetPointer();
    event.held = input.GetHeld();
    event.code = virtualKey;
    // One reading of the clock serves both fields, so they agree.
    event.time = event.stamp = static_cast<std::uint32_t>(QRTGetClock());
    MessageQueue::GetOwn()->AddInput(event);
}
