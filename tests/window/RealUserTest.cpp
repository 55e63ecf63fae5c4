// What comes from an X server reads like what the test player gives. Skipped without a display; see tools/screen.
#include "window/LoggingWindow.h"
#include "window/OtherToolkit.h"

#include "window/QRTTestInput.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include <unistd.h>

namespace {

// A host window with a child, area, that has the focus, while xdotool plays the user on the real X
// server. Every test starts with the pointer outside both windows and an empty log for area.
struct RealUser : testing::Test
{
    void SetUp() override
    {
        // No mouse buttons means that there is no display to test on.
        if (QRTGetMouseButtonCount() == 0)
            GTEST_SKIP() << "no display";
        // The host lies at 100, 50, so the pointer starts outside and no chance move gets into the
        // log.
        Do("mousemove 5 5");
        ASSERT_TRUE(host.Create(nullptr, "Host", 100, 50, 300, 200, 1));
        ASSERT_TRUE(area.Create(&host, "Area", 10, 20, 200, 100, 1));
        host.notesPainting = area.notesPainting = false;
        // The window manager decides when the host becomes active, and xdotool's keys go to
        // whichever window has the keyboard then.
        WaitUntilActive(host);
        area.SetFocus();
        area.log.clear();
    }

    // Returns when xdotool has ended, which doesn't mean that our windows have heard of it yet;
    // callers turn the loop afterwards, mostly through Listen. Static, so that tests without the
    // fixture can use it.
    static void Do(const std::string& commands)
    {
        ASSERT_EQ(std::system(("xdotool " + commands).c_str()), 0) << commands;
    }

    // Has no time limit: a window that is never activated keeps the test here.
    static void WaitUntilActive(const CWnd& window)
    {
        while (QRTMessageLoop::GetActiveWindow() != window.GetHandle())
            QRTMessageLoop::RunOnce(-1);
    }

    // ClientToScreen changes its arguments in place, here the copies that belong to this call. The
    // space at the end lets callers append the next xdotool command.
    std::string At(int x, int y) const
    {
        area.ClientToScreen(x, y);
        return std::to_string(x) + " " + std::to_string(y) + " ";
    }

    LoggingWindow host, area;
};

} // namespace

TEST_F(RealUser, IsHeardLikeThePlayedOne)
{
    // One gesture in two forms, as xdotool commands and as calls of the test player, with the
    // single log text that both have to produce.
    struct Gesture
    {
        const char* what;
        std::string real;
        std::function<void(QRTTestInput&)> played;
        const char* heard;
    } const gestures[] = {
        {"a move", "mousemove " + At(5, 6), [](auto& user) { user.Move(5, 6); }, "move 5,6"},
        {"a click", "click 1", [](auto& user) { user.Click(); }, "left 5,6 with 1; left up 5,6"},
        {"a quick second one", "click 1", [](auto& user) { user.Click(); }, "left double 5,6 with 1; left up 5,6"},
        {"two middle clicks", "mousemove " + At(9, 9) + "click --repeat 2 --delay 50 2",
         [](auto& user) { user.Move(9, 9), user.Click(2), user.Click(2); },
         "move 9,9; middle 9,9 with 16; middle up 9,9; message 521 16; middle up 9,9"},
        {"the wheel", "click 4 click 5", [](auto& user) { user.Wheel(1), user.Wheel(-1); },
         "wheel 120 9,9; wheel -120 9,9"},
        {"a drag with Shift to the outside",
         "keydown shift mousedown 1 mousemove " + At(250, 9) + "mouseup 1 keyup shift",
         [](auto& user) {
             // The player has to tell of leaving itself. For the real pointer it follows from the
             // release outside, which ends the drag that held the mouse.
             user.KeyDown(QRTKey::Shift), user.Press(1), user.Move(250, 9), user.Release(1), user.Leave();
             user.KeyUp(QRTKey::Shift);
         },
         "key 16; left 9,9 with 5; move 250,9 with 5; left up 250,9 with 4; leave; key up 16"},
        {"back, and the menu", "mousemove " + At(1, 2) + "click 3", [](auto& user) { user.Move(1, 2), user.Click(3); },
         "move 1,2; right 1,2 with 2; right up 1,2; menu"},
        {"a letter", "key a", [](auto& user) { user.Type(u"a"); }, "key 65; character 97; key up 65"},
        {"special keys", "key Left key F1 key Delete key Return",
         [](auto& user) {
             for (const int key : {int{QRTKey::Left}, int{QRTKey::F1}, int{QRTKey::Delete}, int{QRTKey::Return}})
                 user.KeyDown(key), user.KeyUp(key);
         },
         "key 37; key up 37; key 112; key up 112; key 46; key up 46; key 13; character 13; key up 13"},
        {"Control and a letter", "keydown ctrl key z keyup ctrl",
         [](auto& user) {
             // The letter's key is 90, and with Control it gives the character 26, its place in
             // the alphabet.
             user.KeyDown(QRTKey::Control), user.KeyDown('Z'), user.KeyUp('Z'), user.KeyUp(QRTKey::Control);
         },
         "key 17; key 90; character 26; key up 90; key up 17"},
        {"Alt and a letter", "keydown alt key x keyup alt",
         [](auto& user) { user.KeyDown(QRTKey::Alt), user.KeyDown('X'), user.KeyUp('X'), user.KeyUp(QRTKey::Alt); },
         "alt key 18; alt key 88; alt key up 88; alt key up 18"},
    };
    // The order matters, since each gesture starts where the last one left the pointer and the
    // clicks: the second click is a double one only because it quickly follows the first. Numbers
    // after "with" are sums, 1 for the left button and 4 for Shift, so the drag shows 5 and its
    // release 4.
    for (const Gesture& gesture : gestures) {
        Do(gesture.real);
        // Real events arrive some time later, so Listen is told what to wait for; the played ones
        // below are in the log at once.
        EXPECT_EQ(area.Listen(gesture.heard), gesture.heard) << gesture.what;
    }
    QRTTestInput user(area);
    for (const Gesture& gesture : gestures) {
        gesture.played(user);
        EXPECT_EQ(area.TakeLog(), gesture.heard) << gesture.what << ", played";
    }
}

TEST_F(RealUser, KeysRepeatByThemselves)
{
    // Held for 0.9 seconds, long enough for the server to begin repeating the key.
    Do("keydown Right sleep 0.9 keyup Right");
    while (!area.log.ends_with("key up 39"))
        QRTMessageLoop::RunOnce(-1);
    EXPECT_TRUE(area.log.starts_with("key 39; key 39 again; ")) << area.log;
    // "up 39" has five characters, so the first "up" must be the one at the very end. X may tell
    // of a repeat as a release and a press; such releases must not show.
    EXPECT_EQ(area.log.find("up"), area.log.size() - 5) << area.log;
}

TEST_F(RealUser, AnotherWindowTakesTheKeyboard)
{
    LoggingWindow second;
    ASSERT_TRUE(second.Create(nullptr, "Second", 600, 50, 100, 100, 1));
    EXPECT_EQ(area.Listen("focus lost"), "focus lost");
    WaitUntilActive(second);
    // When the second window is gone the host becomes active again, and area must still have the
    // focus inside it without asking for it.
    second.DestroyWindow();
    WaitUntilActive(host);
    Do("key Home");
    EXPECT_EQ(area.Listen("key 36; key up 36"), "key 36; key up 36");
}

TEST(OtherToolkits, HoldOurWindows)
{
    if (QRTGetMouseButtonCount() == 0)
        GTEST_SKIP() << "no display";
    QRTMessageLoop::RunOnce(0); // the windows of former tests have left the front
    const OtherToolkit toolkit(300, 200);
    // Wraps a window that this program didn't create, so that it can serve as a parent.
    const std::unique_ptr<CWnd> parent(CWnd::FromNative(toolkit.GetWindow()));
    ASSERT_TRUE(parent);
    int width, height;
    parent->GetClientSize(width, height);
    EXPECT_EQ(width, 300);
    EXPECT_EQ(height, 200);

    LoggingWindow view;
    ASSERT_TRUE(view.Create(parent.get(), "View", 10, 20, 100, 80, 1));
    EXPECT_EQ(view.Listen("create; size 100,80; paint"), "create; size 100,80; paint");
    // Four bytes a pixel, all zero at first, with the lowest row stored first; the loop sets the
    // first byte, red, in that row alone.
    std::vector<std::uint8_t> picture(100 * 80 * 4); // its lowest row is red
    for (std::size_t x = 0; x < 100; ++x)
        picture[4 * x] = 255;
    view.PutPicture(picture.data(), 100, 80);
    // The view starts at row 20 of the parent and is 80 high, so its lowest row is 20 + 79 = 99.
    // The wait ends after 500 turns if the pixel stays black.
    for (int turn = 0; turn < 500 && toolkit.GetPixel(50, 99) == 0; ++turn) // it comes on another connection
        QRTMessageLoop::RunOnce(10);
    // The mask drops the bits above the 24 of the colour, which the test doesn't care about.
    EXPECT_EQ(toolkit.GetPixel(50, 99) & 0xFFFFFF, 0xFF0000u);
    EXPECT_EQ(toolkit.GetPixel(50, 98) & 0xFFFFFF, 0u);

    // The parent is destroyed from the other connection and takes the view with it; our side has
    // to hear of it and give up its handle.
    toolkit.DestroyWindow();
    EXPECT_EQ(view.Listen("destroy"), "destroy");
    EXPECT_EQ(view.GetHandle(), 0u);
}

TEST(OtherToolkits, KeepTheirKeysAndDialogs)
{
    if (QRTGetMouseButtonCount() == 0)
        GTEST_SKIP() << "no display";
    const OtherToolkit toolkit(300, 200);
    const std::unique_ptr<CWnd> parent(CWnd::FromNative(toolkit.GetWindow()));
    LoggingWindow view;
    view.notesPainting = false;
    ASSERT_TRUE(view.Create(parent.get(), "View", 0, 0, 300, 200, 1));
    int x = 50, y = 60;
    view.ClientToScreen(x, y);
    RealUser::Do("mousemove " + std::to_string(x) + " " + std::to_string(y));
    // The result isn't checked; this only waits until the log has settled and empties it for what
    // follows.
    view.Listen("create; size 300,200; move 50,60");

    toolkit.TakeKeyboard();
    RealUser::Do("key a");
    // Asked on the toolkit's own connection, so it proves that the key went there and wasn't
    // merely lost.
    EXPECT_TRUE(toolkit.WaitForKey());
    EXPECT_EQ(view.Listen(""), "") << "the mouse rests over it, but it doesn't have the keyboard";
    view.SetFocus();
    EXPECT_EQ(view.Listen("application active; active"), "application active; active");
    RealUser::Do("key b");
    EXPECT_EQ(view.Listen("key 66; character 98; key up 66"), "key 66; character 98; key up 66");

    // The dialog carries this process's number and the modal state, and it lies at 600, 400, away
    // from the pointer. The click below is thus over the view and still must not be heard.
    const unsigned long dialog = toolkit.OpenModalDialog();
    view.Listen("inactive; focus lost; application inactive");
    RealUser::Do("click 1");
    EXPECT_EQ(view.Listen(""), "") << "behind a modal dialog";
    toolkit.Close(dialog);
    // The same click at the same place counts again once the dialog is closed.
    RealUser::Do("click 1");
    EXPECT_EQ(view.Listen("left 50,60 with 1; left up 50,60"), "left 50,60 with 1; left up 50,60");
}

TEST(Display, ClosesAllWindowsWhenItIsGone)
{
    if (QRTGetMouseButtonCount() == 0)
        GTEST_SKIP() << "no display";
    // This style starts the test program anew for the child instead of just forking, so the child
    // doesn't share the parent's X connection.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto lose = [] {
        // If the loop never notices the loss, the signal ends the child after 30 seconds, and the
        // expected exit code 0 is missed.
        alarm(30);
        CWnd window;
        window.Create(nullptr, "Host", 0, 0, 100, 100, 1);
        // The server's own number for the window, which xdotool needs. Its windowkill cuts the
        // client's whole connection, not just this window.
        const std::string id = std::to_string(window.GetDevice()->window);
        if (std::system(("(sleep 0.5; xdotool windowkill " + id + ") &").c_str()) == 0) // the loop rests by then
            while (window.GetHandle())
                QRTMessageLoop::RunOnce(-1);
        // Leaves at once, without destructors or exit handlers that might still want the lost
        // display.
        _exit(0);
    };
    EXPECT_EXIT(lose(), testing::ExitedWithCode(0), "");
}
