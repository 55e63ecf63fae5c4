#pragma once

#include "window/QRTMessage.h"
#include "window/QRTNativeDevice.h"

#include <memory>

namespace QRTInternal {
struct WindowState;
}

enum class QRTPointerShape { Arrow, Hand, Move, Zoom, Target, Forward, Backward, Turn, Grab, Refused };

/// A window: the host's, a drawing area, a hidden helper. With a display, a visible window without parent stands on the
/// desktop and its children in it; all others exist only in the process, with messages, timers and painting. Coordinates
/// are pixels from the upper left corner of the client area. A window belongs to the thread that created it; only the
/// program's main thread opens windows on the display.
class CWnd
{
public:
    CWnd();
    CWnd(const CWnd&) = delete;
    CWnd& operator=(const CWnd&) = delete;
    virtual ~CWnd(); ///< destroys the window it created; a class that wants to hear of it calls DestroyWindow earlier

    static CWnd* FromNative(std::uint64_t xWindow); ///< a window of another toolkit as parent; the caller deletes the
                                                    ///< wrapper, null without a display
    static CWnd* FromHandle(HWND window);           ///< null when gone

    /// Gives the messages Create and Size before it returns, Paint later. False when the answer to Create was -1.
    bool Create(CWnd* parent, const char* name, int x, int y, int w, int h, std::uint32_t id, bool visible = true);
    void DestroyWindow(); ///< its children go with it; queued messages and timers are dropped
    HWND GetHandle() const;
    QRTNativeDevice* GetDevice(); ///< never null from Create to Destroy

    void MoveWindow(int x, int y, int w, int h, bool repaint = true);
    void EnableWindow(bool enable); ///< a disabled window and its children get no input
    void Invalidate();
    bool IsClientVisible() const; ///< true for a window that exists only in the process
    void GetClientSize(int& w, int& h) const;
    void ClientToScreen(int& x, int& y) const;
    void ScreenToClient(int& x, int& y) const;

    bool SetFocus();
    void WaitForKeys(); ///< they come here as long as no window beside it has been given the focus
    void SetCapture();  ///< mouse messages go to this window, also from outside, until released
    static void ReleaseCapture();
    void BeginPaint(); ///< what becomes invalid from here on gives another Paint
    void EndPaint();

    /// Repeats until killed; the same identifier replaces. After 0 ms means as soon as nothing else waits. With a
    /// procedure that one is called instead of a Timer message. 0: there is no timer, the caller does the job at once.
    std::uint32_t SetTimer(std::uint32_t id, unsigned ms,
                           void (*procedure)(HWND, std::uint32_t message, std::uint32_t id,
                                             std::uint32_t time) = nullptr);
    void KillTimer(std::uint32_t id);

    /// Lowest row first; for drivers that cannot draw into the window.
    void PutPicture(const std::uint8_t* rgba, int w, int h);
    void SetCursor(QRTPointerShape shape); ///< shown while the pointer is over this window; stays until changed
    static bool GetCursorPosition(int& x,
                                  int& y); ///< on the screen, now; without a display where the test player left it

protected:
    virtual bool PreTranslateMessage(QRTMessage& message);     ///< true: consumed
    virtual std::int64_t OnMessage(const QRTMessage& message); ///< base: the default answer of every message

private:
    friend struct QRTInternal::WindowState;
    std::unique_ptr<QRTInternal::WindowState> _state; // from Create to Destroy
};
