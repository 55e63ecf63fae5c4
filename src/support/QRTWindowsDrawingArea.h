#pragma once

#include "support/QRTAccessibleImpl.h"
#include "window/CWnd.h"

class QRTGraphicWindow;

/// The native window of a graphic window: turns its messages into input, painting and draw jobs.
///
/// Requests to draw: the first one sets a timer of 0 ms and joins the queue of idle work. Whichever comes first posts one
/// message to the area, and that one runs the draw job. So many requests give one job.
class QRTWindowsDrawingArea : public CWnd
{
public:
    explicit QRTWindowsDrawingArea(QRTGraphicWindow& window);
    ~QRTWindowsDrawingArea() override; ///< the graphic window doesn't hear of it

    int IsDrawNeeded() const;                    ///< 0: nobody could see what is drawn
    HDC GetPtrClientDC() { return GetDevice(); } ///< null: there is no native window
    void RegainFocus();

    void DrawWhenSeen() { _isOutdated = true; } ///< what changes while nobody looks is drawn with the next painting

    void SendDoUpdateInEventQueue();       ///< asks for a draw job
    void OnIdle();                         ///< the application has nothing else to do
    void OnUpdateDisplayRequest(unsigned); ///< draws at once
    int IsDrawing() const;                 ///< 1: a draw job is due, or frames are under way

    static std::uint32_t _uDoUpdateMessage; ///< to an area: run the draw job
    static void RegisterMessage();          ///< when the library is loaded
    static int _NbMouseButtons;             ///< for hosts, from the first area on. 0: there is no mouse
    QRTAccessibleImpl& GetAccessible() { return _accessible; }

protected:
    bool PreTranslateMessage(QRTMessage& message) override;
    std::int64_t OnMessage(const QRTMessage& message) override;

private:
    friend class QRTGraphicWindow;

    unsigned AddTimer(unsigned ms); ///< runs the graphic window's delayed call of that number once
    void ChangeFocusMagnifier(int x, int y, int w, int h);
    void RepostWithheldPress();

    void PostUpdate();
    void OnPaint();
    void OnButtonDown(int button, int kind, const QRTMessage& message);
    void OnButtonUp(int button, const QRTMessage& message);
    void OnMouseMove(const QRTMessage& message);
    void OnKeyDown(int key, bool repeats);
    void OnKeyUp(int key);
    void OnChar(char16_t character);
    void PostAs(std::uint32_t message, const QRTMessage& rightButton);

    QRTGraphicWindow* _window;
    QRTAccessibleImpl _accessible;
    bool _hasFocus = false, _isPainting = false, _isOutdated = false, _isClosed = false;
    bool _rightIsMiddle = false; // between an Alt + right press and its release
    unsigned _updateTimer = 0;   // 0: no draw job is asked for
    unsigned _nextTimer = 256;
};
