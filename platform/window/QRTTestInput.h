#pragma once

#include "window/CWnd.h"

/// Plays the user of a window, such as the GetDrawingArea() of a viewer's window. Each call makes one gesture, and returns when the
/// program has handled it, so that a test reads as a list of gestures. Positions are pixels from the upper left corner of the
/// window. While a player exists, real mouse and keys are ignored, and the clock of the library stands still except in Wait.
class QRTTestInput
{
public:
    explicit QRTTestInput(CWnd& window);
    QRTTestInput(const QRTTestInput&) = delete;
    QRTTestInput& operator=(const QRTTestInput&) = delete;
    ~QRTTestInput(); ///< the clock goes on as ever

    void Move(int x, int y); ///< the buttons that are pressed stay so
    void Leave();            ///< moves the mouse out of the window
    void Press(int button);  ///< 1 left, 2 middle, 3 right; two quick presses make a double click, as by hand
    void Release(int button);
    void Click(int button = 1);
    void Wheel(int notches); ///< positive: turned away from the user

    void KeyDown(int virtualKey); ///< GetKeyState tells it too, and mouse messages tell Shift and Control
    void KeyUp(int virtualKey);
    void Type(const char16_t* text);

    /// Lets so much time pass, and runs the timers that are due. A view that moves by itself draws a frame for every 30
    /// milliseconds, and ten at least.
    void Wait(unsigned ms);

private:
    const HWND _window;
    int _x = 0, _y = 0;
};
