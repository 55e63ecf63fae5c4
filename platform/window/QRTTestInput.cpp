/*
 * Turns the calls of a test into input events in the window's own queue, and runs the message loop
 * until that queue has no input left. While at least one player exists, the library's clock reads
 * playedTime, which only Wait moves on. UserInput counts the players, so several can share the
 * stopped clock.
 */
#include "window/QRTTestInput.h"

#include "threads/QRTClock.h"
#include "window/MessageQueue.h"
#include "window/QRTMessageLoop.h"
#include "window/WindowState.h"

#include <algorithm>
#include <atomic>
#include <cctype>

using namespace QRTInternal;

namespace {

std::atomic<std::uint64_t> playedTime = 0;

/// What the key types on its own, on a keyboard with plain letters.
std::u16string GetTyped(int key, std::uint32_t held)
{
    if (key >= 'A' && key <= 'Z') {
        // Control goes before Shift and Caps Lock: 'C' gives 3 with either of them or without.
        if (held & QRTHeld::Control)
            return {static_cast<char16_t>(key - 'A' + 1)};
        // Each mask is made a bool first, so that != works as an exclusive or: Shift while Caps
        // Lock is on gives a small letter.
        const bool isCapital = !(held & QRTHeld::Shift) != !(held & Held::CapsLock);
        return {static_cast<char16_t>(isCapital ? key : std::tolower(key))};
    }
    const bool types = (key >= '0' && key <= '9') || key == QRTKey::Blank || key == QRTKey::Backspace ||
                       key == QRTKey::Tab || key == QRTKey::Return || key == QRTKey::Escape;
    return types ? std::u16string{static_cast<char16_t>(key)} : std::u16string();
}

void Play(HWND window, InputEvent::Kind kind, int x, int y, int code, std::u16string text = {})
{
    WindowState* const state = WindowState::Find(window);
    // A gesture for a window that is gone does nothing.
    if (!state)
        return;
    Place screen{x, y};
    state->window.ClientToScreen(screen.x, screen.y);
    const auto time = static_cast<std::uint32_t>(QRTGetClock());
    MessageQueue& queue = *state->queue;
    queue.AddInput({kind, window, {x, y}, screen, UserInput::Get().GetHeld(), code, time, time, std::move(text)});
    while (queue.HasInput())
        QRTMessageLoop::RunOnce(0);
}

} // namespace

QRTTestInput::QRTTestInput(CWnd& window) : _window(window.GetHandle())
{
    // Only the first player stops the clock, at the present time; a second one must not set it
    // back or forward.
    if (UserInput::Get().players++ == 0) {
        playedTime = QRTGetClock();
        QRTSetClock([] { return playedTime.load(); });
    }
}

QRTTestInput::~QRTTestInput()
{
    if (--UserInput::Get().players > 0)
        return;
    // Keys and buttons that the test left pressed would otherwise stay so for the real input that
    // follows.
    UserInput::Get().LetGo();
    QRTSetClock(nullptr);
}

void QRTTestInput::Move(int x, int y)
{
    _x = x;
    _y = y;
    Play(_window, InputEvent::Kind::Move, _x, _y, 0);
}

void QRTTestInput::Leave()
{
    Play(_window, InputEvent::Kind::Leave, _x, _y, 0);
}

void QRTTestInput::Press(int button)
{
    Play(_window, InputEvent::Kind::Press, _x, _y, button);
}

void QRTTestInput::Release(int button)
{
    Play(_window, InputEvent::Kind::Release, _x, _y, button);
}

void QRTTestInput::Click(int button)
{
    Press(button);
    Release(button);
}

void QRTTestInput::Wheel(int notches)
{
    Play(_window, InputEvent::Kind::Wheel, _x, _y, notches);
}

void QRTTestInput::KeyDown(int virtualKey)
{
    Play(_window, InputEvent::Kind::KeyDown, _x, _y, virtualKey, GetTyped(virtualKey, UserInput::Get().GetHeld()));
}

void QRTTestInput::KeyUp(int virtualKey)
{
    Play(_window, InputEvent::Kind::KeyUp, _x, _y, virtualKey);
}

void QRTTestInput::Type(const char16_t* text)
{
    for (; *text; ++text) {
        const char16_t character = *text;
        const int capital = character < 0x80 ? std::toupper(character) : 0;
        // 'a' is played as the key 'A' with the text "a". '%' types nothing as a key, so it goes
        // as Other, and only its text tells which character it is. Shift is not played for
        // capitals.
        const int key = GetTyped(capital, 0).empty() ? QRTKey::Other : capital;
        Play(_window, InputEvent::Kind::KeyDown, _x, _y, key, {character});
        Play(_window, InputEvent::Kind::KeyUp, _x, _y, key);
    }
}

/// From one due timer to the next, so that what repeats does so as often as in real time.
void QRTTestInput::Wait(unsigned ms)
{
    constexpr int MostTurns = 20;            // a program that draws without end never runs dry …
    constexpr std::uint64_t TurnLength = 15; // … and time goes by meanwhile: a frame takes two turns
    const std::uint64_t end = playedTime + ms;
    for (int turns = 0;;) {
        MessageQueue::GetOwn()->PauseAfterWaiting();
        const bool hasRunDry = QRTApplication::MainApplication()->ProcessEvents() == 0;
        turns = hasRunDry ? 0 : turns + 1;
        if (!hasRunDry && turns < MostTurns)
            continue;
        // Tested after the events have been processed, so timers due exactly at the end still run,
        // and Wait(0) handles what is pending.
        if (playedTime == end)
            return;
        // When nothing is left to do, time jumps to the next timer. After 20 busy turns in a row
        // it makes up for them with 300 ms at once, and then goes on by 15 ms for each further
        // busy turn.
        const std::uint64_t next = hasRunDry            ? MessageQueue::GetOwn()->GetNextTimer()
                                   : turns == MostTurns ? playedTime + MostTurns * TurnLength
                                                        : playedTime + TurnLength;
        // The lower bound keeps an overdue timer from turning the clock back, the upper one keeps
        // a far timer from passing the end.
        playedTime = std::clamp(next, playedTime.load(), end);
    }
}
