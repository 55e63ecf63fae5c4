#pragma once

#include "support/QRTAccessibleImpl.h"
#include "window/CWnd.h"

class QRTGraphicWindow;

/// The native window of a QRTGraphicWindow. It makes input, painting and frames of the messages that it gets.
///
/// Many requests to draw make one frame. The first request starts a timer of 0 ms, and also waits for the application to be idle.
/// Whichever comes first posts a message to the area, and this message draws.
class QRTWindowsDrawingArea : public CWnd
{
public:
    explicit QRTWindowsDrawingArea(QRTGraphicWindow& window);
    ~QRTWindowsDrawingArea() override; ///< the graphic window isn't told

    int IsDrawNeeded() const;                    ///< 0: the window is hidden, so drawing would be useless
    HDC GetPtrClientDC() { return GetDevice(); } ///< null: there is no native window yet
    void RegainFocus();

    void DrawWhenSeen() { _isOutdated = true; } ///< draws the changes once the window is painted again

    void SendDoUpdateInEventQueue();       ///< asks for a frame
    void OnIdle();                         ///< the application calls it when it has nothing else to do
    void OnUpdateDisplayRequest(unsigned); ///< draws at once
    int IsDrawing() const;                 ///< 1: a frame is asked for, or being drawn

    static std::uint32_t _uDoUpdateMessage; ///< the number of the message that makes an area draw
    static void RegisterMessage();          ///< the library calls it when it is loaded
    static int _NbMouseButtons;             ///< known once there is an area. 0: there is no mouse
    QRTAccessibleImpl& GetAccessible() { return _accessible; }

protected:
    bool PreTranslateMessage(QRTMessage& message) override;
    std::int64_t OnMessage(const QRTMessage& message) override;

private:
    friend class QRTGraphicWindow;

    unsigned AddTimer(unsigned ms); ///< runs the delayed call with the answered number once, after that time
    void ChangeFocusMagnifier(int x, int y, int w, int h);
    void RepostWithheldPress();
    void FindMouse(int& x, int& y);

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
    int _mouseX = 0, _mouseY = 0; // as the last message told
    unsigned _updateTimer = 0;   // 0: no draw job is asked for
    unsigned _nextTimer = 256;
};
