// The life of windows, what they hear of the user, and the order of messages. All of it also runs on an X server.
#include "window/LoggingWindow.h"

#include "command/QRTApplication.h"
#include "window/QRTTestInput.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include <poll.h>

namespace {

namespace Message = QRTWindowMessage;

// A host window with the child area at 10, 20. Set-up uses up the messages of creation, so that
// each test starts with empty logs and sees only what it causes itself.
struct Windows : testing::Test
{
    void SetUp() override
    {
        ASSERT_TRUE(host.Create(nullptr, "Host", 100, 50, 300, 200, 1));
        ASSERT_TRUE(area.Create(&host, "Area", 10, 20, 200, 100, 1));
        area.Listen("create; size 200,100; paint");
        host.log.clear();
        host.notesPainting = area.notesPainting = false; // a window manager causes some at any time
    }

    LoggingWindow host, area;
};

} // namespace

TEST(WindowLife, MessagesComeInTheirOrder)
{
    LoggingWindow host, area;
    ASSERT_TRUE(host.Create(nullptr, "Host", 0, 0, 300, 200, 1));
    const QRTTestInput noRealPointer(host);
    ASSERT_TRUE(area.Create(&host, "Area", 0, 0, 200, 100, 1));
    // Creation and size are told while Create still runs, before any turn of the loop; painting
    // comes only when Listen turns it. Listen returns the whole log since it was last taken, so
    // the earlier entries show again.
    EXPECT_EQ(area.log, "create; size 200,100");
    EXPECT_EQ(area.Listen("create; size 200,100; paint"), "create; size 200,100; paint");

    area.MoveWindow(0, 0, 150, 80);
    EXPECT_EQ(area.log, "size 150,80");
    EXPECT_EQ(area.Listen("size 150,80; paint"), "size 150,80; paint");

    // Kept because GetHandle gives 0 once the window is destroyed, and the old number has to be
    // tried afterwards.
    const HWND handle = area.GetHandle();
    EXPECT_EQ(CWnd::FromHandle(handle), &area);
    // Destroying the host takes the child along. Its handle then leads to no window, and posting
    // to it fails.
    host.DestroyWindow();
    EXPECT_EQ(area.log, "destroy");
    EXPECT_EQ(area.GetHandle(), 0u);
    EXPECT_EQ(CWnd::FromHandle(handle), nullptr);
    EXPECT_FALSE(QRTMessageLoop::PostMessage(handle, Message::Null, 0, 0));
}

TEST(WindowLife, ARefusedCreationLeavesNothing)
{
    LoggingWindow window;
    // Leaves a timer and a posted message behind and then refuses with -1. Both have to vanish
    // with the window: if either arrived, the first check in this handler would fail.
    window.onMessage = [&](const QRTMessage& message) {
        EXPECT_EQ(message.message, Message::Create);
        EXPECT_NE(window.GetDevice(), nullptr);
        window.SetTimer(1, 0);
        QRTMessageLoop::PostMessage(window.GetHandle(), Message::FirstRegistered, 0, 0);
        return -1;
    };
    EXPECT_FALSE(window.Create(nullptr, "", 0, 0, 10, 10, 1));
    EXPECT_EQ(window.GetHandle(), 0u);
    EXPECT_EQ(window.GetDevice(), nullptr);
    // Turns the loop once more to show that nothing follows, not even "destroy".
    EXPECT_EQ(window.Listen("create"), "create");
}

TEST(WindowLife, AWindowMayEndInItsOwnHandler)
{
    // The points at which the handler deletes its window: twice within Create, then on a press,
    // and at last while it is being destroyed.
    for (const std::uint32_t end : {Message::Create, Message::Size, Message::LeftDown, Message::Destroy}) {
        auto* const window = new LoggingWindow;
        // Deleting the window also destroys this function and its captured copies, so nothing
        // captured may be used after the delete.
        window->onMessage = [=](const QRTMessage& message) {
            if (message.message == end)
                delete window;
            return 0;
        };
        // If the window was deleted within Create, the pointer dangles and false is the only sign
        // of it.
        if (!window->Create(nullptr, "", 0, 0, 10, 10, 1))
            continue;
        const HWND handle = window->GetHandle();
        QRTTestInput(*window).Press(1);
        // Looked up by handle, since the object may be gone after the press. It is still there
        // when the end is Destroy, and this call brings that about.
        if (CWnd* const left = CWnd::FromHandle(handle))
            left->DestroyWindow();
        EXPECT_EQ(CWnd::FromHandle(handle), nullptr) << end;
    }
}

TEST(WindowLife, WindowsComeAndGoByTheHundred)
{
    // Each round ends with a timer, the focus and the capture still set, and the destructors have
    // to clear them. The loop turns only in every tenth round, so what windows leave behind can
    // pile up.
    for (int i = 0; i < 300; ++i) {
        LoggingWindow host, area;
        ASSERT_TRUE(host.Create(nullptr, "Host", 0, 0, 300, 200, 1));
        ASSERT_TRUE(area.Create(&host, "Area", 0, 0, 200, 100, 1));
        area.SetTimer(1, 0);
        area.SetFocus();
        area.SetCapture();
        if (i % 10 == 0)
            QRTMessageLoop::RunOnce(0);
    }
}

TEST_F(Windows, HearTheUser)
{
    QRTTestInput user(area);
    struct Gesture
    {
        const char* what;
        std::function<void()> make;
        const char* heard;
    } const gestures[] = {
        {"a move", [&] { user.Move(5, 6); }, "move 5,6"},
        {"a click", [&] { user.Click(); }, "left 5,6 with 1; left up 5,6"},
        {"a quick second one", [&] { user.Click(); }, "left double 5,6 with 1; left up 5,6"},
        {"the third is a press again", [&] { user.Click(); }, "left 5,6 with 1; left up 5,6"},
        {"a slow one", [&] { user.Wait(501), user.Click(); }, "left 5,6 with 1; left up 5,6"},
        {"with Shift", [&] { user.KeyDown(QRTKey::Shift), user.Move(7, 6); }, "key 16; move 7,6 with 4"},
        {"Shift repeats", [&] { user.KeyDown(QRTKey::Shift); }, "key 16 again"},
        {"a capital", [&] { user.KeyDown('Q'), user.KeyUp('Q'); }, "key 81; character 81; key up 81"},
        {"without Shift", [&] { user.KeyUp(QRTKey::Shift), user.Move(8, 6); }, "key up 16; move 8,6"},
        {"typed text", [&] { user.Type(u"a\u00E9"); },
         "key 65; character 97; key up 65; key 255; character 233; key up 255"},
        {"the wheel", [&] { user.Wheel(-2); }, "wheel -240 8,6"},
        {"a right click opens the menu", [&] { user.Click(3); }, "right 8,6 with 2; right up 8,6; menu"},
        {"Alt and a key", [&] { user.KeyDown(QRTKey::Alt), user.KeyDown('A'), user.KeyUp(QRTKey::Alt); },
         "alt key 18; alt key 65; alt key up 18"},
    };
    // The gestures build on each other: place, held keys and the last click carry over. Clicks one
    // to three are quick, and the third isn't a double one because the second has used up the
    // pair. The slow one follows that third click and would be double without the wait of 501 ms.
    for (const Gesture& gesture : gestures) {
        gesture.make();
        EXPECT_EQ(area.TakeLog(), gesture.heard) << gesture.what;
    }
    // Of all this only the request for a menu went on from area to its parent.
    EXPECT_EQ(host.log, "menu");
}

TEST_F(Windows, APressComesFromAPlaceThatIsKnown)
{
    QRTTestInput user(area);
    // The player hasn't moved yet, so the press is preceded by a move to 0, 0.
    user.Press(2);
    EXPECT_EQ(area.TakeLog(), "move 0,0; middle 0,0 with 16");
}

TEST_F(Windows, CaptureHoldsTheMouseAlsoOutside)
{
    QRTTestInput hostUser(host);
    area.SetCapture();
    hostUser.Move(250, 150);
    // The place is told from area's own corner: 250 - 10 = 240 and 150 - 20 = 130, both outside
    // its 200 by 100 pixels.
    EXPECT_EQ(area.TakeLog(), "move 240,130");
    hostUser.Press(1);
    EXPECT_EQ(area.TakeLog(), "left 240,130 with 1");
    CWnd::ReleaseCapture();
    hostUser.Release(1);
    EXPECT_EQ(area.log, "");
    // The host first hears where the pointer is, since the moves so far went to area, and gets the
    // release although it never had the press.
    EXPECT_EQ(host.log, "move 250,150 with 1; left up 250,150");

    int x, y, atX = 250, atY = 150;
    // The cursor's place follows the played mouse and is given in screen coordinates, so the
    // expected point is converted before comparing.
    ASSERT_TRUE(CWnd::GetCursorPosition(x, y));
    host.ClientToScreen(atX, atY);
    EXPECT_EQ(x, atX);
    EXPECT_EQ(y, atY);
}

TEST_F(Windows, ADisabledWindowGetsNoInput)
{
    // Disabling the host shuts out its child as well: area gets neither mouse nor keys and can't
    // take the focus.
    host.EnableWindow(false);
    QRTTestInput user(area);
    user.Click();
    user.Type(u"a");
    EXPECT_FALSE(area.SetFocus());
    host.EnableWindow(true);
    EXPECT_TRUE(area.SetFocus());
    // Checked after enabling again: the input was dropped, not kept for later.
    EXPECT_EQ(area.log, "");
}

/// Before the user has clicked anywhere, and when a window closes that had the focus.
TEST_F(Windows, KeysReachWhoWaitsForThem)
{
    LoggingWindow second;
    ASSERT_TRUE(second.Create(&host, "Second", 210, 20, 90, 100, 1));
    QRTTestInput hostUser(host);
    hostUser.KeyDown(QRTKey::Home);
    // No window has the focus or waits for keys yet, so the host itself gets them.
    EXPECT_EQ(host.TakeLog(), "key 36");
    area.WaitForKeys();
    // A second window that waits doesn't push the first one aside; area gets the key.
    second.WaitForKeys();
    hostUser.KeyUp(QRTKey::Home);
    EXPECT_EQ(area.TakeLog(), "key up 36");
    second.SetFocus();
    second.TakeLog();
    hostUser.KeyDown(QRTKey::End);
    EXPECT_EQ(second.TakeLog(), "key 35");
    // With the focused window gone, keys fall back to area, which still waits for them.
    second.DestroyWindow();
    hostUser.KeyUp(QRTKey::End);
    EXPECT_EQ(area.TakeLog(), "key up 35");
}

TEST_F(Windows, HearOnceThatTheMouseHasLeft)
{
    QRTTestInput user(area);
    // The mouse hasn't been over the window yet, so there is nothing to leave and nothing is told.
    // The same holds for the second Leave in a row.
    user.Leave();
    user.Move(5, 6);
    user.Leave();
    user.Leave();
    EXPECT_EQ(area.TakeLog(), "move 5,6; leave");
    // A press after leaving brings the mouse back to its last place, 5, 6, and tells of that
    // first.
    user.Press(1);
    EXPECT_EQ(area.TakeLog(), "move 5,6; left 5,6 with 1");
    area.SetCapture();
    // While area holds the mouse, going outside doesn't count as leaving.
    user.Leave();
    EXPECT_EQ(area.log, "");
    CWnd::ReleaseCapture();
}

TEST_F(Windows, KeysFollowTheFocus)
{
    QRTTestInput hostUser(host);
    area.SetFocus();
    // The player was made for the host, but the key goes to the child with the focus.
    hostUser.KeyDown(QRTKey::Home);
    EXPECT_EQ(area.TakeLog(), "key 36");
    // 0x8000 says that the key is down now; the lowest bit says that it is switched on. Caps Lock,
    // pressed and released once, therefore gives 1 below.
    EXPECT_EQ(QRTMessageLoop::GetKeyState(QRTKey::Home), 0x8000);
    host.SetFocus();
    EXPECT_EQ(area.log, "focus lost");
    hostUser.KeyDown(QRTKey::CapsLock);
    hostUser.KeyUp(QRTKey::CapsLock);
    EXPECT_EQ(host.log, "key 20; key up 20");
    EXPECT_EQ(QRTMessageLoop::GetKeyState(QRTKey::CapsLock), 1);
}

TEST_F(Windows, KeysMayComeFromTheProgram)
{
    const QRTTestInput noRealUser(area);
    area.SetFocus();
    QRTSendKey(QRTKey::Control, true);
    QRTSendKey(QRTKey::Control, false);
    // These keys go through the loop, so the test has to listen instead of looking into the log at
    // once.
    EXPECT_EQ(area.Listen("key 17; key up 17"), "key 17; key up 17");
}

TEST_F(Windows, TimersRepeatUntilKilled)
{
    QRTTestInput user(area);
    area.SetTimer(7, 10);
    // At 10 ms a turn the timer is due at 10 and at 20, so twice within 25.
    user.Wait(25);
    EXPECT_EQ(area.TakeLog(), "timer 7; timer 7");
    area.SetTimer(7, 100); // replaces
    // The same number with 100 ms: had the old timer lived on, it would have been heard several
    // times in these 50.
    user.Wait(50);
    EXPECT_EQ(area.TakeLog(), "");
    area.KillTimer(7);
    user.Wait(200);
    EXPECT_EQ(area.TakeLog(), "");

    // The callback is a plain function pointer and can't capture, hence the static counter. It is
    // set apart from its declaration so that a repeated test starts at 0 again.
    static int calls;
    calls = 0;
    area.SetTimer(8, 0, [](HWND window, std::uint32_t, std::uint32_t id, std::uint32_t) {
        ++calls;
        // The timer ends itself from within its own call. It must run just once, and because it
        // has a callback no timer message reaches the log.
        CWnd::FromHandle(window)->KillTimer(id);
    });
    user.Wait(10);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(area.log, "");

    area.SetTimer(9, 0); // time goes by all the same
    user.Wait(50);
}

/// As a view does while somebody walks: each frame asks for the next one.
TEST_F(Windows, WhatGoesOnWithoutEndDoesSoForAsLongAsTheUserWaits)
{
    QRTTestInput user(area);
    int count = 0;
    area.onMessage = [&](const QRTMessage& message) {
        if (message.message == Message::FirstRegistered) {
            ++count;
            // Each message posts the next, so the queue never becomes empty; waiting until nothing
            // is left would not end.
            QRTMessageLoop::PostMessage(area.GetHandle(), Message::FirstRegistered, 0, 0);
        }
        return 0;
    };
    QRTMessageLoop::PostMessage(area.GetHandle(), Message::FirstRegistered, 0, 0);
    // The turns grow with the time waited, 1500 / 15 = 100 and 3000 / 15 = 200, but even 1 ms
    // gives about 20.
    for (const auto& [ms, turns] : {std::pair(1, 20), {1500, 100}, {3000, 200}}) {
        user.Wait(ms);
        // Reads the count and sets it back to 0 for the next wait.
        EXPECT_NEAR(std::exchange(count, 0), turns, 2) << ms;
    }
    // The window belongs to the fixture and outlives count, which the handler refers to.
    area.onMessage = {};
}

/// Posted messages overtake input, timers and painting; those get their turn in every round.
TEST_F(Windows, NothingWaitsForEver)
{
    QRTTestInput user(area);
    int posted = 0;
    area.onMessage = [&](const QRTMessage& message) {
        // Sets the timer anew from within its own message, three times in all, so that something
        // is due again and again.
        if (message.message == Message::Timer && ++posted < 4)
            area.SetTimer(1, 0);
        return 0;
    };
    area.SetTimer(1, 0);
    area.notesPainting = true;
    area.Invalidate();
    QRTMessageLoop::PostMessage(area.GetHandle(), Message::FirstRegistered, 1, 0);
    QRTMessageLoop::PostMessage(area.GetHandle(), Message::FirstRegistered, 2, 0);
    user.Move(1, 1);
    user.Wait(1);
    // The two posted messages have 17 characters each and the move has 10, 44 together. What comes
    // after them is left open, except that painting must be among it.
    EXPECT_EQ(area.log.substr(0, 44), "message 49152 1; message 49152 2; move 1,1; ");
    EXPECT_NE(area.log.find("paint"), std::string::npos);
}

TEST_F(Windows, PeekTakesOnlyWhatWasAsked)
{
    // The lowest four bits become wParam, so each message shows in the log which one it was: 1, 2,
    // 1, 3.
    for (const std::uint32_t message : {0xC001, 0xC002, 0xC001, 0xC003})
        QRTMessageLoop::PostMessage(area.GetHandle(), message, message & 0xF, 0);
    // The same message for another window, which the two calls below must leave alone.
    QRTMessageLoop::PostMessage(host.GetHandle(), 0xC002, 9, 0);
    QRTMessage taken;
    // Passes over the 0xC001 that was posted earlier; the others keep their order. The second try
    // finds nothing, as the host's 0xC002 doesn't count.
    ASSERT_TRUE(QRTMessageLoop::PeekMessage(taken, area.GetHandle(), 0xC002));
    EXPECT_EQ(taken.wParam, 2u);
    EXPECT_FALSE(QRTMessageLoop::PeekMessage(taken, area.GetHandle(), 0xC002));
    const char* const left = "message 49153 1; message 49153 1; message 49155 3";
    EXPECT_EQ(area.Listen(left), left);
    EXPECT_EQ(host.log, "message 49154 9");
}

TEST_F(Windows, AreFoundByTheirClass)
{
    EXPECT_EQ(QRTMessageLoop::FindWindow("Driver"), 0u);
    QRTSetWindowClass(area.GetHandle(), "Driver");
    EXPECT_EQ(QRTMessageLoop::FindWindow("Driver"), area.GetHandle());
    // A destroyed window must not be found by its class any more.
    area.DestroyWindow();
    EXPECT_EQ(QRTMessageLoop::FindWindow("Driver"), 0u);
}

TEST_F(Windows, AnswerOtherThreads)
{
    const std::uint32_t question = QRTMessageLoop::RegisterWindowMessage("Question");
    // ReplyMessage answers the sender at once, so it gets 42; the 7 returned afterwards no longer
    // matters to it.
    area.onMessage = [&](const QRTMessage& message) -> std::int64_t {
        if (message.message == question)
            QRTMessageLoop::ReplyMessage(42);
        return 7;
    };
    std::int64_t answer = 0, late = 0;
    bool isLate = true, isDone = false;
    std::thread other([&] {
        LoggingWindow own;
        own.Create(nullptr, "", 0, 0, 0, 0, 1, false);
        QRTMessageLoop::SendMessageTimeout(area.GetHandle(), question, 0, 0, 10000, &answer);
        // A handle that belongs to no window: the call has to report failure instead of success.
        isLate = !QRTMessageLoop::SendMessageTimeout(own.GetHandle() + 1000, question, 0, 0, 1, &late);
        isDone = QRTMessageLoop::PostMessage(area.GetHandle(), Message::FirstRegistered, 0, 0);
    });
    // The question is answered only while this thread turns its loop. The posted message is the
    // other thread's last act, so it ends the waiting.
    while (area.log.find("message 49152") == std::string::npos)
        QRTMessageLoop::RunOnce(-1);
    // The results are written by the other thread and may be read only after it has been joined.
    other.join();
    EXPECT_EQ(answer, 42);
    EXPECT_TRUE(isLate && isDone);
    EXPECT_EQ(QRTMessageLoop::RegisterWindowMessage("Question"), question);
}

TEST_F(Windows, TwoThreadsMaySendToEachOther)
{
    std::int64_t answer = 0;
    // Runs in the main thread while the other one waits for its result. It asks the window whose
    // handle came in wParam, gets 5 and returns 5 + 1 = 6. If a waiting sender didn't answer
    // questions itself, both would stand still until the time-out.
    area.onMessage = [&](const QRTMessage& message) -> std::int64_t {
        // The sender waits for this answer and is asked itself meanwhile.
        if (message.message == Message::FirstRegistered)
            QRTMessageLoop::SendMessageTimeout(static_cast<HWND>(message.wParam), Message::FirstRegistered, 0, 0, 10000,
                                               &answer);
        return answer + 1;
    };
    std::int64_t answerToOther = 0;
    std::thread other([&] {
        LoggingWindow own;
        own.onMessage = [](const QRTMessage&) { return 5; };
        own.Create(nullptr, "", 0, 0, 0, 0, 1, false);
        QRTMessageLoop::SendMessageTimeout(area.GetHandle(), Message::FirstRegistered, own.GetHandle(), 0, 10000,
                                           &answerToOther);
        // Tells the main loop that it may stop; 0xC001 is the 49153 it looks for.
        QRTMessageLoop::PostMessage(area.GetHandle(), 0xC001, 0, 0);
    });
    while (area.log.find("message 49153") == std::string::npos)
        QRTMessageLoop::RunOnce(-1);
    other.join();
    EXPECT_EQ(answer, 5);
    EXPECT_EQ(answerToOther, 6);
}

/// It waits for one descriptor, and turns our loop when that is readable.
TEST_F(Windows, AHostWithALoopOfItsOwnMissesNothing)
{
    pollfd waiting{QRTMessageLoop::GetFileDescriptor(), POLLIN, 0};
    // Plays the foreign host: sleeps in poll for up to ms and turns our loop once whenever the
    // descriptor is readable. It stops when isOver says so, when nothing comes in time, or after
    // 100 turns.
    const auto turnWhileReadable = [&](int ms, const auto& isOver) {
        for (int turns = 0; turns < 100 && !isOver() && poll(&waiting, 1, ms) > 0; ++turns)
            QRTMessageLoop::RunOnce(0);
    };
    const auto never = [] { return false; };
    // Uses up what creation has left, so that the cases start at rest.
    turnWhileReadable(100, never);
    area.notesPainting = true;

    bool hasRun = false;
    // What is made, and the log it should leave. An empty text means that the case shows through
    // hasRun instead. The cases run in order: painting first kills the timer of the case before,
    // which would go on filling the log.
    const struct
    {
        const char* what;
        std::function<void()> make;
        const char* heard;
    } cases[] = {
        {"a message", [&] { QRTMessageLoop::PostMessage(area.GetHandle(), 0xC001, 1, 0); }, "message 49153 1"},
        {"a timer", [&] { area.SetTimer(1, 20); }, "timer 1"},
        {"painting", [&] { area.KillTimer(1), area.Invalidate(); }, "paint"},
        {"a call from another thread",
         [&] { std::thread([&] { QRTApplication::MainApplication()->Post([&] { hasRun = true; }); }).join(); }, ""},
        {"a time-out",
         [&] {
             QRTApplication::MainApplication()->AddTimeOut(
                 20, [](void* run) { *static_cast<bool*>(run) = true; }, &hasRun);
         },
         ""},
    };
    for (const auto& [what, make, heard] : cases) {
        hasRun = false;
        area.log.clear();
        make();
        // Ends as soon as the awaited sign is there; the 5000 ms run out only if the descriptor
        // fails to wake the host.
        turnWhileReadable(5000, [&, heard = heard] { return *heard ? area.log == heard : hasRun; });
        EXPECT_EQ(area.log, heard) << what;
        EXPECT_TRUE(*heard || hasRun) << what;
    }
    turnWhileReadable(100, never);
    // If the descriptor stayed readable with nothing to do, a host like this would turn without
    // rest.
    EXPECT_EQ(poll(&waiting, 1, 0), 0) << "it sleeps when nothing waits";
}
