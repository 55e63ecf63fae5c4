/*
 * Creates, moves, paints and closes windows on an X server over two connections, one for requests
 * and events, one for drawing. Get opens both once and publishes them in opened, so the functions
 * that only look never open a display. Open and Wrap enter a window in the map of known windows;
 * Close, Move, IsVisible and HearKeys look there first, since the server may have ended it. The
 * connections have no common order, so XSync must finish what drawing depends on. A lost server
 * sets isLost, and Get gives null from then on.
 */
#include "window/XDisplay.h"

#include "command/QRTApplication.h"
#include "system/Log.h"
#include "window/WindowState.h"
#include "window/XConnection.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

#include <X11/XKBlib.h>
#include <X11/Xcursor/Xcursor.h>
#include <X11/cursorfont.h>

namespace QRTInternal {

namespace {

/// A window may be gone on the server before we hear of it, and the server may end: neither ends the process. What
/// happens to other connections goes to who handled it before.
class Errors
{
public:
    // Xlib has one handler of each sort for the whole process, so the former ones are kept for
    // displays that aren't ours. The own displays are stored first, since the handlers decide by
    // them. A second call would store our handler as the former one, which would then call itself
    // without end for a foreign display.
    static void Handle(Display* input, Display* drawing)
    {
        _own = {input, drawing};
        _formerHandler = XSetErrorHandler([](Display* display, XErrorEvent* error) {
            if (!IsOwn(display))
                return _formerHandler ? _formerHandler(display, error) : 0;
            char text[200];
            XGetErrorText(display, error->error_code, text, sizeof text);
            QRTLog("Display", text);
            return 0;
        });
        // After this returns, Xlib calls the display's exit handler. The default one ends the
        // process; the constructor of Connection replaces it for both displays.
        _formerEnd = XSetIOErrorHandler([](Display* display) {
            if (!IsOwn(display))
                return _formerEnd ? _formerEnd(display) : 0;
            QRTLog("Display", "the X server is gone");
            return 0;
        });
    }

private:
    static bool IsOwn(Display* display) { return std::find(_own.begin(), _own.end(), display) != _own.end(); }

    static inline std::array<Display*, 2> _own = {};
    static inline XErrorHandler _formerHandler = nullptr;
    static inline XIOErrorHandler _formerEnd = nullptr;
};

std::atomic<XDisplay*> opened = nullptr; // for who only looks

struct CursorNames
{
    const char* ofTheme;
    unsigned ofFont;
};
// The value of a QRTPointerShape is the index here and in the cursors of Connection, so the order
// follows that type and both arrays have the same length.
constexpr std::array<CursorNames, 10> NamesOfCursors = {{
    {"default", XC_left_ptr},
    {"pointer", XC_hand2},
    {"move", XC_fleur},
    {"zoom-in", XC_sizing},
    {"crosshair", XC_crosshair},
    {"n-resize", XC_sb_up_arrow},
    {"s-resize", XC_sb_down_arrow},
    {"alias", XC_exchange},
    {"grabbing", XC_hand1},
    {"not-allowed", XC_X_cursor},
}};

// Kept apart from the other events because HearKeys switches them while the window lives.
constexpr long KeyEvents = KeyPressMask | KeyReleaseMask;

/// Of a window that gets the keyboard by itself, or stands in one of ours.
long GetEvents(WindowState& window)
{
    constexpr long All = ButtonPressMask | ButtonReleaseMask | PointerMotionMask | EnterWindowMask | LeaveWindowMask |
                         ExposureMask | StructureNotifyMask | VisibilityChangeMask;
    const WindowState& root = window.GetRoot();
    // Only the root hears focus changes. If A stands in a foreign window and B in A, the root of
    // both is A, which is embedded, so neither starts with key events; HearKeys adds them to A
    // later.
    return All | (&root == &window ? FocusChangeMask : NoEventMask) | (root.isEmbedded ? NoEventMask : KeyEvents);
}

} // namespace

XDisplay::Connection::Connection(Display* input, Display* drawing)
    : input(input),
      drawing(drawing),
      protocols(XInternAtom(input, "WM_PROTOCOLS", False)),
      deleteWindow(XInternAtom(input, "WM_DELETE_WINDOW", False))
{
    Errors::Handle(input, drawing);
    const auto loseConnection = [](Display*, void* connection) {
        static_cast<Connection*>(connection)->isLost = true;
        QRTApplication::MainApplication()->Wake(); // a lost socket wakes nobody; the next turn closes all windows
    };
    // Xlib keeps this address, so the object must stay where it is while the connections are in
    // use.
    XSetIOErrorExitHandler(input, loseConnection, this);
    XSetIOErrorExitHandler(drawing, loseConnection, this);
    XSetAfterFunction(input, [](Display* display) { // events that came with an answer no longer show in the socket
        if (XQLength(display) > 0)
            QRTApplication::MainApplication()->Wake();
        return 0;
    });
    XkbSetDetectableAutoRepeat(input, True, nullptr); // keys that repeat come without releases
    ReadModifiers();
}

XDisplay::XDisplay(std::unique_ptr<Connection> connection) : _connection(std::move(connection)) {}

XDisplay* XDisplay::Get()
{
    // Tried once, even if several threads ask at the same time: after a failure every later call
    // gives null too. XInitThreads comes before the other Xlib calls here, since both connections
    // may be used from several threads.
    static XDisplay* const display = []() -> XDisplay* {
        XInitThreads();
        Display* const input = XOpenDisplay(nullptr);
        Display* const drawing = input ? XOpenDisplay(nullptr) : nullptr;
        if (!drawing) {
            if (input)
                XCloseDisplay(input);
            return nullptr;
        }
        return opened = new XDisplay(std::make_unique<Connection>(input, drawing));
    }();
    return display && !display->_connection->isLost ? display : nullptr;
}

int XDisplay::GetDescriptor()
{
    const XDisplay* const display = opened;
    return display && !display->_connection->isLost ? ConnectionNumber(display->_connection->input) : -1;
}

void XDisplay::ReadEvents(MessageQueue& queue)
{
    // A lost connection is passed on as well, unlike in HasEvents, so Read has its turn then too.
    if (const XDisplay* const display = opened)
        display->_connection->Read(queue);
}

bool XDisplay::HasEvents()
{
    const XDisplay* const display = opened;
    // XPending also counts events that Xlib has already taken from the socket, which waiting on
    // the descriptor would miss, and sends requests that are still buffered.
    return display && !display->_connection->isLost && XPending(display->_connection->input) > 0;
}

bool XDisplay::HasWindows()
{
    const XDisplay* const display = opened;
    return display && !display->_connection->windows.empty();
}

void* XDisplay::GetDrawing() const
{
    return _connection->drawing;
}

bool XDisplay::Open(WindowState& window, const char* name)
{
    Connection& c = *_connection;
    const int screen = DefaultScreen(c.input);
    const WindowState* const parent = window.parent;
    const Window root = RootWindow(c.input, screen);

    // A parent of another toolkit may have a depth of its own: ours is the screen's, which drawing contexts know.
    XSetWindowAttributes attributes = {};
    // Without a border pixel and a colormap of its own the window would take the parent's, and the
    // server refuses that when the depths differ.
    attributes.border_pixel = 0;
    attributes.colormap = DefaultColormap(c.input, screen);
    // Must be set before GetEvents, which reads it to decide about key events.
    window.isEmbedded = parent && parent->isForeign;
    attributes.event_mask = GetEvents(window);
    // The server refuses a width or height of 0, so an empty window is 1 by 1 there, while
    // WindowState keeps its 0.
    const Window created =
        XCreateWindow(c.input, parent ? parent->device.window : root, window.x, window.y, std::max(window.width, 1),
                      std::max(window.height, 1), 0, DefaultDepth(c.input, screen), InputOutput,
                      DefaultVisual(c.input, screen), CWBorderPixel | CWColormap | CWEventMask, &attributes);
    if (!parent) {
        XSizeHints size = {};
        // A place other than 0, 0 is passed on as the user's choice, so x = 0 with y = 40 counts.
        // At 0, 0 the window manager chooses.
        size.flags = window.x || window.y ? PSize | USPosition : PSize;
        size.x = window.x;
        size.y = window.y;
        size.width = window.width;
        size.height = window.height;
        XWMHints manager = {};
        manager.flags = InputHint | StateHint;
        manager.input = True;
        manager.initial_state = NormalState;
        Xutf8SetWMProperties(c.input, created, name, name, nullptr, 0, &size, &manager, nullptr);
        XChangeProperty(c.input, created, XInternAtom(c.input, "_NET_WM_NAME", False),
                        XInternAtom(c.input, "UTF8_STRING", False), 8, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(name), static_cast<int>(std::strlen(name)));
        // With this protocol the close button sends a message. Without it the window manager may
        // cut the whole connection.
        Atom protocol = c.deleteWindow;
        XSetWMProtocols(c.input, created, &protocol, 1);
    }
    if (window.isVisible)
        XMapWindow(c.input, created);
    XSync(c.input, False); // the drawing connection must find it
    // XSync has waited for the server, so a loss shows here, before the window is entered
    // anywhere: display stays null.
    if (c.isLost)
        return false;
    c.windows[created] = {window.handle};
    window.display = this;
    window.device = {c.drawing, created};
    return true;
}

// Asks for structure events only: they tell of the window's size and end, while clicks and keys
// stay with its toolkit. The server keeps event masks for each client, so what others have
// selected is unchanged. The size is taken over without a Size message, and isForeign is left to
// the caller.
bool XDisplay::Wrap(WindowState& window, std::uint64_t xWindow)
{
    Connection& c = *_connection;
    XWindowAttributes attributes;
    if (!XGetWindowAttributes(c.input, xWindow, &attributes))
        return false;
    XSelectInput(c.input, xWindow, StructureNotifyMask);
    c.windows[xWindow] = {window.handle};
    window.display = this;
    window.device = {c.drawing, xWindow};
    window.width = attributes.width;
    window.height = attributes.height;
    return true;
}

void XDisplay::Close(WindowState& window)
{
    Connection& c = *_connection;
    const auto known = c.windows.find(window.device.window);
    if (known == c.windows.end())
        return; // ended on the server
    if (known->second.inputContext)
        XDestroyIC(known->second.inputContext);
    if (c.active == window.handle)
        c.active = 0;
    // A wrapped window belongs to its toolkit: only our interest in its events ends.
    // XDestroyWindow also ends all windows inside on the server.
    if (window.isForeign)
        XSelectInput(c.input, known->first, NoEventMask);
    else
        XDestroyWindow(c.input, known->first);
    c.windows.erase(known);
    XFlush(c.input);
}

void XDisplay::Move(const WindowState& window, int w, int h)
{
    Connection& c = *_connection;
    const auto known = c.windows.find(window.device.window);
    if (known == c.windows.end())
        return;
    // The number of the request that comes next, so no other request may stand between this line
    // and the move.
    known->second.lastMove = NextRequest(c.input);
    XMoveResizeWindow(c.input, known->first, window.x, window.y, std::max(w, 1), std::max(h, 1));
}

/// What no paint handler covers doesn't show the window's former neighbours.
void XDisplay::Erase(const WindowState& window)
{
    Display* const input = _connection->input;
    // Black serves for this one clearing. With the background left in place, the server would
    // paint it at each exposure and the window would flicker before it is drawn.
    XSetWindowBackground(input, window.device.window, BlackPixel(input, DefaultScreen(input)));
    XClearWindow(input, window.device.window);
    XSetWindowBackgroundPixmap(input, window.device.window, None);
    XSync(input, False); // before the drawing connection draws
}

void XDisplay::Flush()
{
    XFlush(_connection->input);
}

bool XDisplay::IsVisible(const WindowState& window)
{
    const auto known = _connection->windows.find(window.device.window);
    XWindowAttributes attributes;
    // The round trip comes last, and only for a window that is known and not obscured. IsViewable
    // also needs every window around it to be mapped.
    return known != _connection->windows.end() && !known->second.isObscured &&
           XGetWindowAttributes(_connection->input, window.device.window, &attributes) &&
           attributes.map_state == IsViewable;
}

// Takes w * h * 4 bytes with the bottom row first and leaves out the alpha values.
void XDisplay::PutPicture(const WindowState& window, const std::uint8_t* rgba, int w, int h)
{
    if (_connection->isLost)
        return;
    Display* const drawing = _connection->drawing;
    const int screen = DefaultScreen(drawing);
    // The image only describes the layout; its memory is that of pixels below. The deleter unhooks
    // it, because XDestroyImage would free it too.
    const std::unique_ptr<XImage, void (*)(XImage*)> image(XCreateImage(drawing, DefaultVisual(drawing, screen),
                                                                        DefaultDepth(drawing, screen), ZPixmap, 0,
                                                                        nullptr, w, h, 32, 0),
                                                           [](XImage* i) {
                                                               i->data = nullptr; // ours
                                                               XDestroyImage(i);
                                                           });
    if (!image)
        return;
    // Rows are padded to 32 bits, so the division leaves no rest: 3 pixels of 24 bits take 9
    // bytes, padded to 12, which are 3 numbers.
    std::vector<std::uint32_t> pixels(static_cast<std::size_t>(image->bytes_per_line) / 4 * h);
    image->data = reinterpret_cast<char*>(pixels.data());

    struct Channel // the bits of an 8-bit value within a pixel
    {
        explicit Channel(unsigned long mask) : mask(mask)
        {
            // Ends when the mask fits into 8 bits: 0xFF0000 gives a shift of 16, so a red of 0x80
            // becomes 0x800000.
            while (mask >> shift > 0xFF)
                ++shift;
        }
        unsigned long Place(std::uint8_t value) const { return (static_cast<unsigned long>(value) << shift) & mask; }
        unsigned long mask;
        int shift = 0;
    };
    const Channel red(image->red_mask), green(image->green_mask), blue(image->blue_mask);
    // In this common layout a pixel is stored as one number; XPutPixel is slower but knows the
    // others.
    const bool isWord = image->bits_per_pixel == 32 && image->byte_order == LSBFirst;
    for (int y = 0; y < h; ++y) {
        // Turns the picture upside down: with w = 2 and h = 3, the top row y = 0 is read from byte
        // (3 - 1 - 0) * 2 * 4 = 16.
        const std::uint8_t* from = rgba + static_cast<std::size_t>(h - 1 - y) * w * 4;
        std::uint32_t* const row = pixels.data() + static_cast<std::size_t>(y) * (image->bytes_per_line / 4);
        for (int x = 0; x < w; ++x, from += 4) {
            const unsigned long pixel = red.Place(from[0]) | green.Place(from[1]) | blue.Place(from[2]);
            if (isWord)
                row[x] = static_cast<std::uint32_t>(pixel);
            else
                XPutPixel(image.get(), x, y, pixel);
        }
    }
    // Made at the first picture and used for all windows, which works because they share the
    // screen's depth.
    if (!_connection->pictures)
        _connection->pictures = XCreateGC(drawing, RootWindow(drawing, screen), 0, nullptr);
    XPutImage(drawing, window.device.window, _connection->pictures, image.get(), 0, 0, 0, 0, w, h);
    XFlush(drawing);
}

Cursor XDisplay::Connection::GetCursor(QRTPointerShape shape)
{
    // A reference into the cache, so the cursor loaded below is kept for the next call. The theme
    // may lack the name; the cursor font of X is then asked.
    Cursor& cursor = cursors[static_cast<std::size_t>(shape)];
    const CursorNames& names = NamesOfCursors[static_cast<std::size_t>(shape)];
    if (!cursor)
        cursor = XcursorLibraryLoadCursor(input, names.ofTheme);
    if (!cursor)
        cursor = XCreateFontCursor(input, names.ofFont);
    return cursor;
}

void XDisplay::SetCursor(const WindowState& window, QRTPointerShape shape)
{
    XDefineCursor(_connection->input, window.device.window, _connection->GetCursor(shape));
    Flush();
}

/// Our own outer windows get the keyboard from the window manager, and know themselves which window inside has the focus.
void XDisplay::SetFocus(WindowState& window)
{
    const WindowState& root = window.GetRoot();
    // The server refuses the focus to a window that isn't viewable. Roots that aren't embedded
    // need nothing here.
    if (!root.isEmbedded || !IsVisible(root))
        return;
    _connection->HearKeys(root.device.window, true);
    XSetInputFocus(_connection->input, root.device.window, RevertToParent, CurrentTime);
    Flush(); // the next key is meant for it
}

/// Keys go to the innermost window under the pointer that hears them, though another one around it has the focus. So those that
/// stand in windows of other toolkits do so only while it is theirs.
void XDisplay::Connection::HearKeys(Window window, bool on)
{
    const auto known = windows.find(window);
    WindowState* const state = known == windows.end() ? nullptr : WindowState::Find(known->second.handle);
    // XSelectInput replaces the whole mask, so the other events are given again each time. Windows
    // that aren't embedded keep the mask they were created with.
    if (state && state->isEmbedded)
        XSelectInput(input, window, GetEvents(*state) | (on ? KeyEvents : NoEventMask));
}

void XDisplay::Grab(const WindowState& window)
{
    // With False for the owner's events, all pointer events go to this window with places relative
    // to it, also outside it. The call waits for its answer, so it needs no flush, unlike Ungrab.
    XGrabPointer(_connection->input, window.device.window, False,
                 ButtonPressMask | ButtonReleaseMask | PointerMotionMask, GrabModeAsync, GrabModeAsync, None, None,
                 CurrentTime);
}

void XDisplay::Ungrab()
{
    XUngrabPointer(_connection->input, CurrentTime);
    Flush();
}

Place XDisplay::GetOrigin(const WindowState& window)
{
    Display* const input = _connection->input;
    // Stays 0, 0 if the window is gone on the server.
    Place origin;
    Window child;
    XTranslateCoordinates(input, window.device.window, DefaultRootWindow(input), 0, 0, &origin.x, &origin.y, &child);
    return origin;
}

bool XDisplay::GetPointer(Place& out)
{
    Window root, child;
    Place inWindow;
    unsigned state;
    // False when the pointer is on another screen. The places in the window and the state are
    // required by the call but not used.
    return XQueryPointer(_connection->input, DefaultRootWindow(_connection->input), &root, &child, &out.x, &out.y,
                         &inWindow.x, &inWindow.y, &state);
}

bool XDisplay::GetMeasures(int& width, int& height, int& widthMM, int& heightMM) const
{
    Display* const input = _connection->input;
    const int screen = DefaultScreen(input);
    // Xlib holds these values on our side, so no round trip is made and there is no failure to
    // tell.
    width = DisplayWidth(input, screen);
    height = DisplayHeight(input, screen);
    widthMM = DisplayWidthMM(input, screen);
    heightMM = DisplayHeightMM(input, screen);
    return true;
}

int XDisplay::CountButtons() const
{
    unsigned char mapping[256];
    // The result is the number of buttons, not of bytes filled in, and 0 if there are none.
    return XGetPointerMapping(_connection->input, mapping, sizeof mapping);
}

int XDisplay::GetTextDensity() const
{
    const char* const density = XGetDefault(_connection->input, "Xft", "dpi");
    // 0 means that the user's resources don't set it or that it isn't a number. Fractions are cut:
    // "96.5" gives 96.
    return density ? std::atoi(density) : 0;
}

} // namespace QRTInternal
