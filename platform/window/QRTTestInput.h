#pragma once

#include "window/CWnd.h"

/// Plays the user of one window, such as a viewer's GetDrawingArea(): each call makes one gesture and turns the loop until it
/// is handled, so a test reads as a list of gestures. Positions are pixels of the window's client area. While a player exists,
/// the clock stands still but for Wait, and real input is ignored.
class QRTTestInput
{
public:
    explicit QRTTestInput(CWnd& window);
    QRTTestInput(const QRTTestInput&) = delete;
    QRTTestInput& operator=(const QRTTestInput&) = delete;
    ~QRTTestInput(); ///< gives the real clock back

    void Move(int x, int y); ///< with the buttons that are down
    void Leave();            ///< goes over another window
    void Press(int button);  ///< 1 left, 2 middle, 3 right; two quick presses make a double click, as by hand
    void Release(int button);
    void Click(int button = 1);
    void Wheel(int notches); ///< away from the user positive

    void KeyDown(int virtualKey); ///< also what GetKeyState answers; Shift and Control show in mouse messages
    void KeyUp(int virtualKey);
    void Type(const char16_t* text);

    /// Sets the clock on, and runs what falls due. A view that moves by itself draws a frame in 30 milliseconds, but at
    /// least ten.
    void Wait(unsigned ms);

private:
    const HWND _window;
    int _x = 0, _y = 0;
};
