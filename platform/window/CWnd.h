#pragma once

#include "window/QRTMessage.h"
#include "window/QRTNativeDevice.h"

#include <memory>

namespace QRTInternal {
struct WindowState;
}

enum class QRTPointerShape { Arrow, Hand, Move, Zoom, Target, Forward, Backward, Turn, Grab, Refused };

/// A window. If there is a display, a visible window without a parent stands on the desktop, and its
/// children stand in it. All others exist only in the process: they have messages, timers and painting,
/// but nobody sees them. Coordinates are pixels from the upper left corner of the window. A window
/// belongs to the thread that created it, and only the main thread opens windows on the display.
class CWnd
{
public:
    CWnd();
    CWnd(const CWnd&) = delete;
    CWnd& operator=(const CWnd&) = delete;
    virtual ~CWnd(); ///< destroys the window it created; a class that wants to hear of it calls DestroyWindow earlier

    static CWnd* FromNative(std::uint64_t xWindow); ///< a window of another toolkit as parent; the caller deletes the
                                                    ///< wrapper, null without a display
    static CWnd* FromHandle(HWND window);           ///< null when the window is gone

    /// Gives the messages Create and Size before it returns, Paint later. False when the answer to Create was -1.
    bool Create(CWnd* parent, const char* name, int x, int y, int w, int h, std::uint32_t id, bool visible = true);
    void DestroyWindow(); ///< ends its children too; messages and timers that wait are dropped
    HWND GetHandle() const;
    QRTNativeDevice* GetDevice(); ///< never null while the window exists

    void MoveWindow(int x, int y, int w, int h, bool repaint = true);
    void EnableWindow(bool enable); ///< a disabled window and its children get no input
    void Invalidate();
    bool IsClientVisible() const; ///< true for a window that exists only in the process
    void GetClientSize(int& w, int& h) const;
    void ClientToScreen(int& x, int& y) const;
    void ScreenToClient(int& x, int& y) const;

    bool SetFocus();
    void WaitForKeys(); ///< keys come here until another window gets the focus
    void SetCapture();  ///< mouse messages come here, also from outside, until ReleaseCapture
    static void ReleaseCapture();
    void BeginPaint(); ///< whatever is invalidated from now on is painted once more
    void EndPaint();

    /// Sends a Timer message again and again, or calls the procedure, until KillTimer. A timer of the same identifier ends
    /// before. With 0 ms it comes as soon as nothing else waits. Answers 0 if there can be no timer: do the job at once.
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
    virtual bool PreTranslateMessage(QRTMessage& message);     ///< true: nobody else gets the message
    virtual std::int64_t OnMessage(const QRTMessage& message); ///< hears messages; call the base for all others

private:
    friend struct QRTInternal::WindowState;
    std::unique_ptr<QRTInternal::WindowState> _state; // from Create to Destroy
};
