/*
 * Finds out whether a modal dialog of this process stands before a window. It first gathers the
 * window and all windows around it, then goes through the window manager's list of clients and
 * tests state, process and owner of those outside that chain. Nothing is kept between calls, so
 * each answer is that of the moment and costs several round trips.
 */
#include "window/XConnection.h"

#include <algorithm>
#include <memory>
#include <vector>

#include <unistd.h>

namespace QRTInternal {

namespace {

/// Of a window, as 32-bit numbers.
std::vector<unsigned long> GetProperty(Display* display, Window window, const char* name)
{
    constexpr long Most = 1024;
    Atom type;
    int format;
    unsigned long count = 0, more;
    unsigned char* data = nullptr;
    const Atom atom = XInternAtom(display, name, False);
    XGetWindowProperty(display, window, atom, 0, Most, False, AnyPropertyType, &type, &format, &count, &more, &data);
    const std::unique_ptr<unsigned char, int (*)(void*)> held(data, XFree);
    const auto* const numbers = reinterpret_cast<const unsigned long*>(data);
    // Xlib hands out 32-bit items as longs, also where a long has 64 bits, hence the element type.
    // A missing property or a window that is gone gives an empty list.
    return data && format == 32 ? std::vector<unsigned long>(numbers, numbers + count) : std::vector<unsigned long>();
}

bool Contains(const std::vector<unsigned long>& numbers, unsigned long wanted)
{
    return std::ranges::find(numbers, wanted) != numbers.end();
}

} // namespace

/// Another toolkit keeps clicks from the windows behind its modal dialogs, but it doesn't see those on ours.
bool XDisplay::Connection::IsBehindDialog(Window window)
{
    std::vector<unsigned long> around;
    Window root = None;
    // XQueryTree replaces next with its parent, so the walk climbs until it meets the root, which
    // isn't added. For B in A in T, around is B, A, T, and a dialog owned by T counts.
    for (Window next = window; next != None && next != root;) {
        around.push_back(next);
        Window* children = nullptr;
        unsigned count;
        if (!XQueryTree(input, next, &root, &next, &children, &count))
            return false;
        if (children)
            XFree(children);
    }
    const Atom modal = XInternAtom(input, "_NET_WM_STATE_MODAL", False);
    return std::ranges::any_of(GetProperty(input, root, "_NET_CLIENT_LIST"), [&](Window other) {
        Window owner = None; // none, or the screen: it stands before all windows of its program
        return !Contains(around, other) && Contains(GetProperty(input, other, "_NET_WM_STATE"), modal) &&
               Contains(GetProperty(input, other, "_NET_WM_PID"), static_cast<unsigned long>(getpid())) &&
               (!XGetTransientForHint(input, other, &owner) || owner == None || owner == root ||
                Contains(around, owner));
    });
}

} // namespace QRTInternal
