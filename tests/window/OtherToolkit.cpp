#include "OtherToolkit.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

static Window Open(Display* display, int width, int height)
{
    XSetWindowAttributes attributes = {};
    attributes.override_redirect = True; // no window manager moves it
    const Window window = XCreateWindow(display, DefaultRootWindow(display), 20, 30, width, height, 0, CopyFromParent,
                                        InputOutput, nullptr, CWOverrideRedirect, &attributes);
    XMapRaised(display, window);
    XSync(display, False);
    return window;
}

OtherToolkit::OtherToolkit(int width, int height)
    : _display(XOpenDisplay(nullptr)), _window(Open(static_cast<Display*>(_display), width, height))
{}

OtherToolkit::~OtherToolkit()
{
    XCloseDisplay(static_cast<Display*>(_display));
}

unsigned long OtherToolkit::GetPixel(int x, int y) const
{
    XImage* const picture = XGetImage(static_cast<Display*>(_display), _window, x, y, 1, 1, AllPlanes, ZPixmap);
    const unsigned long pixel = XGetPixel(picture, 0, 0);
    XDestroyImage(picture);
    return pixel;
}

void OtherToolkit::DestroyWindow() const
{
    XDestroyWindow(static_cast<Display*>(_display), _window);
    XFlush(static_cast<Display*>(_display));
}
