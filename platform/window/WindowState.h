#pragma once

#include "window/CWnd.h"

#include <memory>
#include <string>
#include <vector>

namespace QRTInternal {

class MessageQueue;
class XDisplay;

/// What a window is from Create to Destroy. Only its own thread reads and changes it; others reach its queue.
struct WindowState
{
    WindowState(CWnd& window, WindowState* parent);
    WindowState(const WindowState&) = delete;
    WindowState& operator=(const WindowState&) = delete;
    ~WindowState();

    static WindowState* Find(HWND window); ///< null when gone
    static WindowState* Get(const CWnd* window) { return window ? window->_state.get() : nullptr; }
    static std::shared_ptr<MessageQueue> FindQueue(HWND window); ///< from any thread
    static HWND FindClass(const char* className);
    static void SetClass(HWND window, const char* className);

    /// The window may end in its handler: nothing of this object is touched after the call.
    std::int64_t Handle(QRTMessage message);
    std::int64_t Send(std::uint32_t message, std::uint64_t wParam = 0, std::int64_t lParam = 0);
    void SetSize(int newWidth, int newHeight); ///< tells the window when it changed

    bool AcceptsInput() const; ///< neither the window nor one around it is disabled
    bool IsWithin(HWND other) const;
    WindowState& GetRoot();                        ///< the outermost window of ours around it
    bool IsOutermost() const { return !isForeign && (!parent || parent->isForeign); }
    const WindowState* FindWaitingForKeys() const; ///< the window or the first one in it; null: none does

    CWnd& window;
    const HWND handle;
    const std::shared_ptr<MessageQueue> queue;
    WindowState* parent;
    std::vector<WindowState*> children;

    XDisplay* display = nullptr; // null: exists only in the process
    QRTNativeDevice device;
    int x = 0, y = 0, width = 0, height = 0;
    HWND focus = 0; // of an outermost window: who in there was given it last
    bool isVisible = false;
    bool isEnabled = true;
    bool waitsForKeys = false;
    bool isInvalid = false;
    bool isForeign = false;  // wraps a window of another toolkit
    bool isEmbedded = false; // stands in one; the wrapper may be gone
    bool isEnding = false;
};

} // namespace QRTInternal
