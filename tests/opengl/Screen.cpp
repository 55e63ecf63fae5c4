/*
 * Copies a window's pixels from the X server into bytes, and pumps messages until a window's
 * drawing is no longer discarded.
 */
#include "Screen.h"

#include "support/QRTGraphicWindow.h"
#include "window/QRTMessageLoop.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <chrono>

std::vector<unsigned char> ReadScreen(const QRTNativeDevice& device, int width, int height)
{
    const auto display = static_cast<Display*>(device.display);
    XSync(display, False);
    XImage* const picture = XGetImage(display, device.window, 0, 0, width, height, AllPlanes, ZPixmap);
    std::vector<unsigned char> pixels;
    // Rows go bottom first: with height 2, y runs 1, then 0.
    for (int y = height; y-- > 0;)
        for (int x = 0; x < width; ++x) {
            const unsigned long pixel = XGetPixel(picture, x, y);
            // 0x112233 is stored as 0x11, 0x22, 0x33.
            for (const int shift : {16, 8, 0})
                pixels.push_back(static_cast<unsigned char>(pixel >> shift));
        }
    XDestroyImage(picture);
    return pixels;
}

void WaitUntilSeen(const QRTGraphicWindow& window)
{
    // Gives up after about 30 seconds and returns normally, so callers cannot tell a timeout from
    // success.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (window.IsDrawDiscarded() && std::chrono::steady_clock::now() < end)
        QRTMessageLoop::RunOnce(10);
}
