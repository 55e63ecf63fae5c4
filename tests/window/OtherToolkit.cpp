/*
 * Opens a plain X11 window on an Xlib connection of its own and lets a test read its pixels, give
 * it the keyboard or put a modal dialog up. The constructor opens the connection and then makes
 * the window on it; the methods cast the stored pointer back to a Display and work on that same
 * connection. XSync stands where the server has to have carried out a request before the caller
 * goes on, because what happens on another connection isn't ordered against this one.
 */
#include "OtherToolkit.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <unistd.h>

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

// The window is made on the new connection, so _display has to stay declared before _window in the
// class: members are initialized in that order.
OtherToolkit::OtherToolkit(int width, int height)
    : _display(XOpenDisplay(nullptr)), _window(Open(static_cast<Display*>(_display), width, height))
{}

OtherToolkit::~OtherToolkit()
{
    // Closing the connection also makes the server destroy what was created on it, so the window
    // needs no call of its own.
    XCloseDisplay(static_cast<Display*>(_display));
}

unsigned long OtherToolkit::GetPixel(int x, int y) const
{
    // Reads from the server, child windows included, so a view that another connection has put
    // inside shows here too. The image is one pixel, hence 0, 0 below.
    XImage* const picture = XGetImage(static_cast<Display*>(_display), _window, x, y, 1, 1, AllPlanes, ZPixmap);
    const unsigned long pixel = XGetPixel(picture, 0, 0);
    XDestroyImage(picture);
    return pixel;
}

void OtherToolkit::DestroyWindow() const
{
    XDestroyWindow(static_cast<Display*>(_display), _window);
    // Sends the request without waiting for it; the caller learns of the end through its own
    // connection.
    XFlush(static_cast<Display*>(_display));
}

void OtherToolkit::TakeKeyboard() const
{
    auto* const display = static_cast<Display*>(_display);
    // Without this mask the server would send no key presses here, and WaitForKey would find
    // nothing.
    XSelectInput(display, _window, KeyPressMask);
    XSetInputFocus(display, _window, RevertToParent, CurrentTime);
    XSync(display, False);
}

bool OtherToolkit::WaitForKey() const
{
    // 300 turns of 10000 microseconds make about three seconds before it gives up.
    constexpr int MostTurns = 300, Turn = 10000; // microseconds
    XEvent event;
    for (int turn = 0; turn < MostTurns; ++turn) {
        if (XCheckWindowEvent(static_cast<Display*>(_display), _window, KeyPressMask, &event))
            return true;
        usleep(Turn);
    }
    return false;
}

unsigned long OtherToolkit::OpenModalDialog() const
{
    auto* const display = static_cast<Display*>(_display);
    const Window dialog = XCreateSimpleWindow(display, DefaultRootWindow(display), 600, 400, 50, 50, 0, 0, 0);
    // Xlib takes 32-bit property data as an array of long, also where a long has 64 bits, so the
    // value has to be an unsigned long.
    const auto set = [&](const char* name, Atom type, unsigned long value) {
        XChangeProperty(display, dialog, XInternAtom(display, name, False), type, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(&value), 1);
    };
    set("_NET_WM_PID", XA_CARDINAL, static_cast<unsigned long>(getpid()));
    set("_NET_WM_STATE", XA_ATOM, XInternAtom(display, "_NET_WM_STATE_MODAL", False));
    // Chosen before mapping, or the first Expose could be missed and the wait below would not end.
    XSelectInput(display, dialog, ExposureMask);
    XMapRaised(display, dialog);
    XEvent event;
    XWindowEvent(display, dialog, ExposureMask, &event); // the window manager has it by then
    return dialog;
}

void OtherToolkit::Close(unsigned long dialog) const
{
    XDestroyWindow(static_cast<Display*>(_display), dialog);
    XSync(static_cast<Display*>(_display), False);
}
