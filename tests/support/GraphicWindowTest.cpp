// How graphic windows come, show each other's pictures, call later and go.
#include "support/PlainWindow.h"

#include "command/QRTApplication.h"
#include "devices3d/QRTISpaceDriver.h"
#include "devices3d/QRTSpaceDetection.h"
#include "foundation/QRTRepPath.h"
#include "frames/QRTFrameManager.h"
#include "frames/QRTVisualizationScheduler.h"
#include "system/QRTRef.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTMessageLoop.h"
#include "window/QRTRawInput.h"
#include "window/QRTScreen.h"
#include "window/QRTTestInput.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

// Puts graphic windows through creation, resizing, locking, slaving, delayed calls and minimising,
// and then checks the search for a space mouse against a made-up device list. Counter is the probe
// for callbacks: Count adds the integer its argument points to and CountEvent adds one, so sum
// tells which calls came and how often. Native effects show only after messages are handled, so
// some tests turn the message loop before they look. Counts of living and ended windows are static
// and outlast a test, so they are compared with values noted beforehand. The window lock and the
// raw input source are global too and are put back at the end.
class Counter : public QRTEventSubscriber
{
public:
    void Count(void* by) { sum += *static_cast<int*>(by); }
    void CountEvent(const char*, void*, QRTNotification*, void*, int) { ++sum; }
    int sum = 0;
};

} // namespace

TEST(GraphicWindow, IsPaintedAndEndsWithItsHost)
{
    CWnd host;
    ASSERT_TRUE(host.Create(nullptr, "Host", 0, 0, 400, 300, 1, false));
    const auto window = QRTMake<PlainWindow>();
    window->Create(&host);
    // Handles events until none is left, so that whatever Create queued is done before exposed is
    // read.
    while (QRTApplication::MainApplication()->ProcessEvents() > 0) {
    }
    EXPECT_EQ(window->exposed, 1);
    EXPECT_TRUE(window->GetDrawingArea()->GetPtrClientDC());
    EXPECT_EQ(window->IsDrawDiscarded(), 0);
    host.DestroyWindow();
    // The reference still holds the window after its host has gone, so the window and its drawing
    // area can be asked. Only the native side has ended, which shows as a null device context.
    EXPECT_EQ(window->areasDestroyed, 1);
    EXPECT_FALSE(window->GetDrawingArea()->GetPtrClientDC());
}

TEST(GraphicWindow, IsAsLargeAsItsArea)
{
    const auto window = QRTMake<PlainWindow>(300, 200);
    window->Create(nullptr);
    Counter resized;
    // Subscribing after Create keeps anything that creation announces out of the count.
    resized.AddCallback(window.Get(), QRTGraphicWindow::GRAPHICWINDOW_RESIZE(), &Counter::CountEvent);
    // Compares the window's own size with its area's, as either could change without the other.
    // The events argument is the running total since the subscription, not the number for one
    // step.
    const auto expectSize = [&](int width, int height, int events) {
        float windowWidth, windowHeight;
        int areaWidth, areaHeight;
        window->GetWidthAndHeight(windowWidth, windowHeight);
        window->GetDrawingArea()->GetClientSize(areaWidth, areaHeight);
        EXPECT_EQ(windowWidth, width);
        EXPECT_EQ(windowHeight, height);
        EXPECT_EQ(areaWidth, width);
        EXPECT_EQ(areaHeight, height);
        EXPECT_EQ(resized.sum, events);
    };
    expectSize(300, 200, 0);
    window->GetDrawingArea()->MoveWindow(0, 0, 100, 50);
    expectSize(100, 50, 1);
    // The size is already 100 by 50, so no event may come and the total stays at 1. The next call
    // really changes it and brings the total to 2.
    static_cast<QRTGraphicWindow&>(*window).ResizeWindow(100, 50);
    expectSize(100, 50, 1);
    static_cast<QRTGraphicWindow&>(*window).ResizeWindow(80, 40);
    expectSize(80, 40, 2);
}

TEST(GraphicWindow, HighlightsLeaveItsModes)
{
    const auto window = QRTMake<PlainWindow>(100, 100); // too small to leave out what is hidden
    window->Create(nullptr);
    // The window takes over the reference from new, so the test keeps a bare pointer and must not
    // release it.
    auto* const view = new QRT3DViewpoint;
    window->AddViewpoint(view, 1);
    window->SetOcclusionMode(1);
    const auto path = QRTMake<QRTRepPath>();
    path->SetViewpoint(view);
    window->DrawRepPath(*path, 0);
    static_cast<QRTGraphicWindow&>(*window).ResizeWindow(400, 300);
    // Neither drawing a highlighted path nor growing from 100x100 to 400x300 may switch off the
    // mode set above.
    EXPECT_EQ(window->GetOcclusionMode(), 1);
}

TEST(GraphicWindow, WaitsForItsEndWhileWindowsAreLocked)
{
    // Going by the checks below, _initDone counts living windows: it is one higher while this
    // window waits and back to the noted value afterwards.
    const int ended = PlainWindow::ended, live = QRTGraphicWindow::_initDone;
    // Held by a bare pointer because the test gives up the only reference itself and looks at what
    // Release returns.
    auto* const window = new PlainWindow;
    // While this is set, the last Release returns 0 but the destructor doesn't run. It is shared
    // by all windows, so it has to go back to 0 or windows of later tests would wait as well.
    QRTGraphicWindow::_nb_lock = 1;
    EXPECT_EQ(window->Release(), 0u);
    EXPECT_EQ(PlainWindow::ended, ended);
    EXPECT_EQ(QRTGraphicWindow::_initDone, live + 1);
    QRTGraphicWindow::_nb_lock = 0;
    // Ends the windows whose destruction was put off. The pointer is dead from here on.
    PlainWindow::DestroyLockedGraphicWindow();
    EXPECT_EQ(PlainWindow::ended, ended + 1);
    EXPECT_EQ(QRTGraphicWindow::_initDone, live);
}

TEST(GraphicWindow, SlavesShowOneMaster)
{
    const int ended = PlainWindow::ended;
    {
        const auto master = QRTMake<PlainWindow>(), other = QRTMake<PlainWindow>(), slave = QRTMake<PlainWindow>();
        master->AddSlaveWindow(slave.Get());
        EXPECT_EQ(slave->GetVirtualWindow(), master.Get());
        // Slave mode holds for both ends of the tie, the master included, and not for a window
        // without a tie.
        EXPECT_TRUE(master->GetSlaveMode() && slave->GetSlaveMode() && !other->GetSlaveMode());
        // A window can't become its own slave. The call is ignored, so index 0 still gives slave
        // and index 1 gives nothing.
        master->AddSlaveWindow(master.Get());
        slave->AddSlaveWindow(other.Get()); // it shows another window itself
        EXPECT_EQ(slave->GetNbSlaveWindow(), 0);
        EXPECT_EQ(master->GetSlaveWindow(0), slave.Get());
        // An index outside the list gives null, whether it is past the end or negative.
        EXPECT_EQ(master->GetSlaveWindow(1), nullptr);
        EXPECT_EQ(master->GetSlaveWindow(-1), nullptr);
        master->RemoveSlaveWindow(slave.Get());
        EXPECT_EQ(slave->GetVirtualWindow(), nullptr);
    }
    // All three windows end with the block, so ties between them must not keep any of them alive.
    EXPECT_EQ(PlainWindow::ended, ended + 3);
}

TEST(GraphicWindow, CallsLaterOnce)
{
    Counter counter;
    // Passed by address, so they have to outlive the calls. Their different sizes let the sum name
    // the calls that came: 11 is one and ten, while any unwanted hundred would stand out.
    int one = 1, ten = 10, hundred = 100;
    auto first = QRTMake<PlainWindow>();
    const auto second = QRTMake<PlainWindow>();
    EXPECT_EQ(second->SetDelayedCall(5, &counter, &Counter::Count, &one), 0u); // it has no native window yet
    first->Create(nullptr);
    second->Create(nullptr);
    QRTTestInput user(*second->GetDrawingArea());

    // Calls of different windows don't mix, though each counts its own.
    first->SetDelayedCall(20, &counter, &Counter::Count, &one);
    second->SetDelayedCall(10, &counter, &Counter::Count, &ten);
    user.Wait(10);
    // After 10 only the second window's call is due. The first one's, set for 20, is still
    // waiting.
    EXPECT_EQ(counter.sum, 10);
    const unsigned cancelled = second->SetDelayedCall(10, &counter, &Counter::Count, &hundred);
    second->CancelDelayedCall(cancelled);
    // Cancels for the second window only. The first window's waiting call still comes and brings
    // the sum from 10 to 11.
    second->CancelAllDelayedCall();
    user.Wait(100);
    EXPECT_EQ(counter.sum, 11);

    first->SetDelayedCall(10, &counter, &Counter::Count, &hundred);
    // Drops the test's reference while a call is waiting. That call must go with its window, so
    // the sum stays at 11.
    first = {};
    user.Wait(100);
    EXPECT_EQ(counter.sum, 11);
}

/// What changes in a window that nobody can see is drawn when it comes back.
TEST(GraphicWindow, IsUpToDateWhenItIsSeenAgain)
{
    if (QRTGetMouseButtonCount() == 0)
        GTEST_SKIP() << "no display";
    CWnd host;
    ASSERT_TRUE(host.Create(nullptr, "Host", 0, 0, 300, 200, 1));
    const auto window = QRTMake<PlainWindow>();
    window->Create(&host);
    Counter frames;
    frames.AddCallback(window.Get(), QRTGraphicWindow::GRAPHICWINDOW_SWAP(), &Counter::CountEvent);
    // Turns the message loop until the condition holds, at most 1000 times. A condition that never
    // comes true therefore fails the test instead of hanging it.
    const auto wait = [](const auto& isOver) {
        for (int turn = 0; turn < 1000 && !isOver(); ++turn)
            QRTMessageLoop::RunOnce(10);
        return isOver();
    };
    // The native window's number in decimal, as xdotool expects it on its command line.
    const std::string native = std::to_string(host.GetDevice()->window);
    // The window must first count as visible. Otherwise the wait after minimising could be
    // satisfied by the state before the first showing.
    ASSERT_TRUE(wait([&] { return !window->IsDrawDiscarded(); }));
    ASSERT_EQ(std::system(("xdotool windowminimize " + native).c_str()), 0);
    ASSERT_TRUE(wait([&] { return window->IsDrawDiscarded() == 1; }));
    QRTVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
    // A request for a window that nobody sees must not leave a frame waiting.
    EXPECT_FALSE(QRTVisualizationScheduler::GetInstance()->GetFrameManager()->HasFrames());
    ASSERT_EQ(std::system(("xdotool windowmap " + native).c_str()), 0);
    EXPECT_TRUE(wait([&] { return frames.sum == 1; }));
}

/// The timer and the idle application race to post the message.
TEST(GraphicWindow, ManyRequestsGiveOneDrawJob)
{
    class Area : public QRTWindowsDrawingArea
    {
    public:
        using QRTWindowsDrawingArea::QRTWindowsDrawingArea;
        int jobs = 0;

    protected:
        // Counts the update messages and hands each one on, since the base class has to do the job
        // for IsDrawing to fall back.
        std::int64_t OnMessage(const QRTMessage& message) override
        {
            jobs += message.message == _uDoUpdateMessage;
            return QRTWindowsDrawingArea::OnMessage(message);
        }
    };
    const auto window = QRTMake<PlainWindow>();
    Area area(*window);
    area.Create(nullptr, "", 0, 0, 10, 10, 1, false);
    for (int frame = 1; frame <= 3; ++frame) {
        for (int request = 0; request < 10; ++request)
            area.SendDoUpdateInEventQueue();
        EXPECT_TRUE(area.IsDrawing());
        // Only the second frame lets the idle application join in. The others have to get their
        // message without it.
        if (frame == 2)
            area.OnIdle();
        // Several turns, so that a surplus message would also be handled and show up in jobs.
        for (int turn = 0; turn < 5; ++turn)
            QRTMessageLoop::RunOnce(0);
        EXPECT_EQ(area.jobs, frame);
        EXPECT_FALSE(area.IsDrawing());
    }
}

TEST(SpaceMouse, IsFoundByItsModelAndUsage)
{
    // Static, as is the source below, so that a lambda without captures can reach it and still
    // serve as a plain function pointer.
    static QRTRawDevice device;
    static const QRTRawInputSource source = {[](QRTRawDevice* out, int capacity) {
                                                 // Writes only if there is room but reports one
                                                 // device in any case, so a caller may ask for the
                                                 // number with a capacity of 0.
                                                 if (capacity > 0)
                                                     *out = device;
                                                 return 1;
                                             },
                                             nullptr, nullptr, nullptr};
    QRTSetRawInputSource(&source);
    // The second row differs from the first only in its product number, and the fourth from the
    // third only in its last number. Either difference alone has to be enough to turn a device
    // down.
    const struct
    {
        const char* what;
        QRTRawDevice device;
        int isFound;
    } cases[] = {
        {"the first maker's", {1, 0x046D, 0xC626, 1, 8}, 1},
        {"another of its products", {1, 0x046D, 0xC52B, 1, 8}, 0},
        {"the second maker's", {1, 0x256F, 0xC635, 1, 8}, 1},
        {"its keyboard", {1, 0x256F, 0xC635, 1, 6}, 0},
    };
    for (const auto& [what, found, isFound] : cases) {
        device = found;
        EXPECT_EQ(QRTSpaceIs3DMouseAttached(), isFound) << what;
        EXPECT_EQ(QRTSpaceIsDriverInstalled(nullptr), isFound) << what;
    }
    // The source holds for the whole process, so without this later tests would still be given the
    // made-up device.
    QRTSetRawInputSource(nullptr);
    EXPECT_EQ(QRTSpaceIs3DMouseAttached(), 0);
}
