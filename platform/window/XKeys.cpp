/*
 * Finds the key number and the text for a keyboard event. GetText asks the window's input context,
 * which MakeInputContext creates on demand, or falls back on a plain look-up, and turns the result
 * into UTF-16. It also fills in the symbol that GetVirtualKey needs for the keypad; other keys are
 * found there by their keycode, through FindKey and its table.
 */
#include "system/QRTCodePage.h"
#include "window/XConnection.h"

#include <algorithm>

#include <X11/XKBlib.h>
#include <X11/keysym.h>

namespace QRTInternal {

namespace {

struct KeyRow
{
    KeySym symbol;
    int key;
};

// clang-format off
constexpr KeyRow KeyRows[] = {
    {XK_BackSpace, QRTKey::Backspace}, {XK_Tab, QRTKey::Tab}, {XK_ISO_Left_Tab, QRTKey::Tab},
    {XK_Return, QRTKey::Return}, {XK_KP_Enter, QRTKey::Return}, {XK_Escape, QRTKey::Escape}, {XK_space, QRTKey::Blank},
    {XK_Shift_L, QRTKey::Shift}, {XK_Shift_R, QRTKey::Shift},
    {XK_Control_L, QRTKey::Control}, {XK_Control_R, QRTKey::Control},
    {XK_Alt_L, QRTKey::Alt}, {XK_Alt_R, QRTKey::Alt}, {XK_Meta_L, QRTKey::Alt}, {XK_Meta_R, QRTKey::Alt},
    {XK_Pause, QRTKey::Pause}, {XK_Caps_Lock, QRTKey::CapsLock}, {XK_Num_Lock, QRTKey::NumLock},
    {XK_Scroll_Lock, QRTKey::ScrollLock}, {XK_Select, QRTKey::Select}, {XK_Print, QRTKey::Print},
    {XK_Page_Up, QRTKey::PageUp}, {XK_KP_Page_Up, QRTKey::PageUp},
    {XK_Page_Down, QRTKey::PageDown}, {XK_KP_Page_Down, QRTKey::PageDown},
    {XK_End, QRTKey::End}, {XK_KP_End, QRTKey::End}, {XK_Home, QRTKey::Home}, {XK_KP_Home, QRTKey::Home},
    {XK_Left, QRTKey::Left}, {XK_KP_Left, QRTKey::Left}, {XK_Up, QRTKey::Up}, {XK_KP_Up, QRTKey::Up},
    {XK_Right, QRTKey::Right}, {XK_KP_Right, QRTKey::Right}, {XK_Down, QRTKey::Down}, {XK_KP_Down, QRTKey::Down},
    {XK_Insert, QRTKey::Insert}, {XK_KP_Insert, QRTKey::Insert},
    {XK_Delete, QRTKey::Delete}, {XK_KP_Delete, QRTKey::Delete},
};
// clang-format on

/// 0: none.
int FindKey(KeySym symbol)
{
    // Both cases of a letter give the code of the capital, and both kinds of digit the code of the
    // digit: XK_c becomes 67, XK_KP_7 becomes 55.
    if (symbol >= XK_a && symbol <= XK_z)
        return static_cast<int>(symbol - XK_a + 'A');
    if ((symbol >= XK_A && symbol <= XK_Z) || (symbol >= XK_0 && symbol <= XK_9))
        return static_cast<int>(symbol);
    if (symbol >= XK_KP_0 && symbol <= XK_KP_9)
        return static_cast<int>(symbol - XK_KP_0 + '0');
    // Counts on QRTKey numbering its function keys in a row: XK_F3 gives F1 + 2.
    if (symbol >= XK_F1 && symbol <= XK_F12)
        return static_cast<int>(symbol - XK_F1 + QRTKey::F1);
    const auto row =
        std::find_if(std::begin(KeyRows), std::end(KeyRows), [=](const KeyRow& r) { return r.symbol == symbol; });
    return row == std::end(KeyRows) ? 0 : row->key;
}

} // namespace

/// A key keeps its number whatever Shift makes of it, and also where its layout gives other letters than ours.
int XDisplay::Connection::GetVirtualKey(const XKeyEvent& event, KeySym symbol) const
{
    if (event.keycode == 0) // text from an input method
        return 0;
    // On the keypad Num Lock decides what a key is, so the symbol counts and not the keycode: the
    // same key gives 7 as XK_KP_7 and Home as XK_KP_Home. Keys such as the keypad's plus have no
    // row and give Other.
    if (IsKeypadKey(symbol)) {
        const int key = FindKey(symbol);
        return key ? key : QRTKey::Other;
    }
    constexpr int Groups = 4, Levels = 2;
    // All groups are tried unshifted before any is tried with Shift. A Cyrillic letter is thus
    // found by the Latin one in a second group, and a French digit key, which gives its digit only
    // with Shift, in the second round.
    for (int level = 0; level < Levels; ++level)
        for (int group = 0; group < Groups; ++group)
            if (const int key = FindKey(XkbKeycodeToKeysym(input, static_cast<KeyCode>(event.keycode), group, level)))
                return key;
    return QRTKey::Other;
}

std::u16string XDisplay::Connection::GetText(XKeyEvent& event, KeySym& symbol)
{
    std::string bytes(64, '\0');
    int length = 0;
    if (const XIC context = MakeInputContext(event.window)) {
        int status;
        length = Xutf8LookupString(context, &event, bytes.data(), static_cast<int>(bytes.size()), &symbol, &status);
        // The call then returns the length it needs and has stored no text, so it is repeated with
        // a buffer of that size.
        if (status == XBufferOverflow) {
            bytes.resize(length);
            length = Xutf8LookupString(context, &event, bytes.data(), length, &symbol, &status);
        }
        // With these two the buffer holds no text, whatever the returned length says.
        if (status == XLookupKeySym || status == XLookupNone)
            length = 0;
    } else {
        // Without a context the bytes are Latin-1. There é is the single byte E9, which is no
        // UTF-8, so only plain ASCII gets through.
        length = XLookupString(&event, bytes.data(), static_cast<int>(bytes.size()), &symbol, nullptr);
        if (std::any_of(bytes.begin(), bytes.begin() + length, [](char c) { return c & 0x80; }))
            length = 0; // not UTF-8
    }
    // Delete would otherwise type the control character 127; it counts as a key only.
    if (symbol == XK_Delete || symbol == XK_KP_Delete)
        return {};
    // UTF-16 never needs more units than UTF-8 has bytes: three bytes for € become one unit, four
    // bytes for an emoji two. So `length` is room enough, and the text is then cut to what was
    // written.
    std::u16string text(length, u'\0');
    text.resize(QRTSysTSCodePage::ConvertUTF8ToUCS2(bytes.data(), length, text.data()));
    return text;
}

/// Made when the window first gets the keyboard. Null: only plain keys.
XIC XDisplay::Connection::MakeInputContext(Window window)
{
    const auto known = windows.find(window);
    if (known == windows.end())
        return nullptr;
    // A failure isn't remembered: as long as there is no input method, each call for a known
    // window tries again.
    if (!inputMethod) {
        for (const char* const chosen : {"", "@im=none"}) // the desktop's, else the one that is built in
            if (!inputMethod && XSetLocaleModifiers(chosen))
                inputMethod = XOpenIM(input, nullptr, nullptr, nullptr);
    }
    if (!known->second.inputContext && inputMethod)
        known->second.inputContext = XCreateIC(inputMethod, XNInputStyle, XIMPreeditNothing | XIMStatusNothing,
                                               XNClientWindow, window, XNFocusWindow, window, nullptr);
    return known->second.inputContext;
}

} // namespace QRTInternal
