/*
 * Keeps the tree of the process's windows and a table that turns their numbers into them. A window
 * enters the table at the end of its constructor and leaves it first in its destructor, so whoever
 * finds a number finds a window whose queue is there. The mutex guards the table, not the windows:
 * a found pointer is for the window's own thread, while others take the queue. Messages go through
 * Send and Handle to the CWnd, which may end its window, so the number is looked up again in
 * between.
 */
#include "window/WindowState.h"

#include "window/MessageQueue.h"
#include "window/UserInput.h"
#include "window/XDisplay.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace QRTInternal {

namespace {

struct KnownWindow
{
    WindowState* state;
    std::string className;
};

/// All windows of the process by their numbers.
struct WindowTable
{
    std::mutex mutex;
    HWND last = 0;
    std::map<HWND, KnownWindow> windows;

    static WindowTable& Get()
    {
        // Never deleted, so windows that end while static objects are being destroyed still find
        // the table and its mutex.
        static WindowTable& table = *new WindowTable;
        return table;
    }
};

// The first number is 1, which leaves 0 for no window. Numbers of ended windows aren't given out
// again.
HWND TakeNumber()
{
    WindowTable& table = WindowTable::Get();
    const std::lock_guard lock(table.mutex);
    return ++table.last;
}

} // namespace

WindowState::WindowState(CWnd& window, WindowState* parent)
    : window(window), handle(TakeNumber()), queue(MessageQueue::GetOwn()), parent(parent)
{
    if (parent)
        parent->children.push_back(this);
    queue->AddWindow(*this);
    WindowTable& table = WindowTable::Get();
    const std::lock_guard lock(table.mutex);
    table.windows[handle].state = this;
}

WindowState::~WindowState()
{
    {
        // Under the lock, FindQueue on another thread either copies the queue before this or finds
        // nothing.
        WindowTable& table = WindowTable::Get();
        const std::lock_guard lock(table.mutex);
        table.windows.erase(handle);
    }
    queue->RemoveWindow(*this);
    UserInput::Get().Forget(handle);
    if (display)
        display->Close(*this);
    if (parent)
        std::erase(parent->children, this);
    // Children outlive this object as outermost windows; their walks upwards must not reach it.
    for (WindowState* const child : children)
        child->parent = nullptr;
}

WindowState* WindowState::Find(HWND window)
{
    WindowTable& table = WindowTable::Get();
    const std::lock_guard lock(table.mutex);
    const auto found = table.windows.find(window);
    return found == table.windows.end() ? nullptr : found->second.state;
}

std::shared_ptr<MessageQueue> WindowState::FindQueue(HWND window)
{
    WindowTable& table = WindowTable::Get();
    const std::lock_guard lock(table.mutex);
    const auto found = table.windows.find(window);
    // The copy is made under the lock and keeps the queue alive even if the window ends right
    // after.
    return found == table.windows.end() ? nullptr : found->second.state->queue;
}

HWND WindowState::FindClass(const char* className)
{
    WindowTable& table = WindowTable::Get();
    const std::lock_guard lock(table.mutex);
    // The map is ordered by number: if windows 3 and 7 have the class, the result is 3, the older
    // one.
    const auto found = std::find_if(table.windows.begin(), table.windows.end(), [=](const auto& entry) {
        return !entry.second.className.empty() && entry.second.className == className;
    });
    return found == table.windows.end() ? 0 : found->first;
}

void WindowState::SetClass(HWND window, const char* className)
{
    WindowTable& table = WindowTable::Get();
    const std::lock_guard lock(table.mutex);
    const auto found = table.windows.find(window);
    if (found != table.windows.end())
        found->second.className = className;
}

std::int64_t WindowState::Handle(QRTMessage message)
{
    // Copied because PreTranslateMessage may end the window and this object with it.
    const HWND self = handle;
    CWnd& receiver = window;
    if (receiver.PreTranslateMessage(message))
        return 0;
    return Find(self) ? receiver.OnMessage(message) : 0;
}

std::int64_t WindowState::Send(std::uint32_t message, std::uint64_t wParam, std::int64_t lParam)
{
    return Handle(UserInput::Get().MakeMessage(handle, message, wParam, lParam));
}

void WindowState::SetSize(int newWidth, int newHeight)
{
    // This also ends the recursion when a Size handler sets the same size again.
    if (newWidth == width && newHeight == height)
        return;
    width = newWidth;
    height = newHeight;
    if (!display) // the display tells itself what is to be painted
        window.Invalidate();
    Send(QRTWindowMessage::Size, 0, QRTMessage::Pack(width, height));
}

bool WindowState::AcceptsInput() const
{
    for (const WindowState* state = this; state; state = state->parent)
        if (!state->isEnabled)
            return false;
    return true;
}

// A window is within itself. The number 0 gives false.
bool WindowState::IsWithin(HWND other) const
{
    for (const WindowState* state = this; state; state = state->parent)
        if (state->handle == other)
            return true;
    return false;
}

const WindowState* WindowState::FindWaitingForKeys() const
{
    if (waitsForKeys)
        return this;
    for (const WindowState* const child : children)
        if (const WindowState* const found = child->FindWaitingForKeys())
            return found;
    return nullptr;
}

WindowState& WindowState::GetRoot()
{
    WindowState* root = this;
    // If F is foreign, A stands in F and B in A, the root of B is A.
    while (root->parent && !root->parent->isForeign)
        root = root->parent;
    return *root;
}

} // namespace QRTInternal
