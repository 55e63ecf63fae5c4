// From the user's gestures to what the devices of a viewer are told.
#include "support/PlainWindow.h"

#include "devices3d/QRTSpaceDevice.h"
#include "frames/QRTVisualizationScheduler.h"
#include "input/QRTDeviceEvent.h"
#include "input/QRTDoubleClick.h"
#include "input/QRTIncrementEvent.h"
#include "input/QRTKeybdEvent.h"
#include "input/QRTLongPressEvent.h"
#include "input/QRTLongReleaseEvent.h"
#include "input/QRTMotionEvent.h"
#include "input/QRTPressEvent.h"
#include "input/QRTReleaseEvent.h"
#include "input/QRTViewerEvent.h"
#include "input/QRTWheelEvent.h"
#include "settings/QRTVisualizationSettings.h"
#include "system/QRTRef.h"
#include "viewers/QRTKeyboardDevice.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTMessageLoop.h"
#include "window/QRTTestInput.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

/// Writes down what a window tells of its devices.
class Subscriber : public QRTEventSubscriber
{
public:
    explicit Subscriber(QRTGraphicWindow& window)
    {
        AddCallback(&window, QRTGraphicWindow::DEVICE_ACTION(), &Subscriber::OnDevice);
        AddCallback(&window, QRTGraphicWindow::KEYBD_EVENT(), &Subscriber::OnKey);
    }

    std::string Take() { return std::exchange(heard, {}); }

    std::string heard;
    QRTMathPoint2Df inViewport; // of the last move
    std::function<void()> onDevice;

private:
    void Note(const std::string& text) { heard += (heard.empty() ? "" : "; ") + text; }
    static std::string Number(float number) { return std::to_string(static_cast<int>(number)); }
    static std::string Name(const QRTDevice* device)
    {
        if (!device)
            return "nobody's ";
        return device->IsAKindOf(QRTKeyboardDevice::MetaObject()) ? "key "
               : device->IsAKindOf(QRTSpaceDevice::MetaObject())  ? "space "
                                                                  : "";
    }

    void OnDevice(const char*, void*, QRTNotification* event, void*, int)
    {
        const auto tellButton = [&](const char* what) {
            const auto& button = static_cast<const QRTButtonEvent&>(*event);
            const std::string place = " at " + std::to_string(button.x) + "," + std::to_string(button.y);
            const std::string name = Name(button.device);
            Note(name + what + " " + std::to_string(button.button) + (name.empty() ? place : ""));
        };
        if (event->IsAKindOf("QRTPressEvent"))
            tellButton("press");
        else if (event->IsAKindOf("QRTReleaseEvent"))
            tellButton("release");
        else if (event->IsAKindOf("QRTDoubleClick"))
            tellButton("double");
        else if (event->IsAKindOf("QRTLongPressEvent"))
            tellButton("long press");
        else if (event->IsAKindOf("QRTLongReleaseEvent"))
            tellButton("long release");
        else if (event->IsAKindOf("QRTWheelEvent"))
            Note("wheel " + Number(static_cast<QRTWheelEvent*>(event)->delta));
        else if (event->IsAKindOf("QRTIncrementEvent"))
            Note(Name(static_cast<QRTIncrementEvent*>(event)->device) + "motion");
        else if (event->IsAKindOf("QRTLongMotionEvent"))
            Note("long move");
        else if (event->IsAKindOf("QRTMotionEvent")) {
            const auto& motion = static_cast<const QRTMotionEvent&>(*event);
            inViewport = motion.inViewport;
            Note("move " + Number(motion.position.x) + "," + Number(motion.position.y) +
                 (motion.buttons ? " with " + std::to_string(motion.buttons) : "") +
                 (motion.mayElect ? "" : " too fast") + (motion.arrivedWhileDrawing ? " while drawing" : "") +
                 (motion.isReplayed ? " again" : "") + (motion.hasLeft ? " away" : ""));
        }
        if (onDevice)
            onDevice();
    }
    void OnKey(const char*, void*, QRTNotification* event, void*, int)
    {
        const auto& key = static_cast<const QRTKeybdEvent&>(*event);
        char code[20];
        std::snprintf(code, sizeof code, "%X", key.GetCode());
        const std::string name = key.GetText() ? std::string("'") + key.GetText() + "'" : code;
        Note(name + (key.GetType() == QRTKeyIsUp ? " up" : "") +
             (key.GetModifiers() ? " with " + std::to_string(key.GetModifiers()) : ""));
    }
};

struct GraphicWindowInput : testing::Test
{
    void SetUp() override
    {
        window->Create(nullptr);
        window->AddDevice(&mouse);
        window->AddDevice(&keyboard);
        window->AddDevice(&space);
        QRTSetMouseSpeedValue(0);
    }

    QRTDeviceEvent mouseInput, keyboardInput;
    QRTViewerEvent mouseEvent{&mouseInput}, keyboardEvent{&keyboardInput};
    QRTMouseDevice mouse{nullptr, &mouseEvent};
    QRTKeyboardDevice keyboard{nullptr, &keyboardEvent};
    QRTSpaceDevice space{nullptr, nullptr};
    QRTRef<PlainWindow> window = QRTMake<PlainWindow>();
    Subscriber subscriber{*window};
};

} // namespace

TEST_F(GraphicWindowInput, GesturesReachTheDevices)
{
    QRTTestInput user(*window->GetDrawingArea());
    const struct
    {
        const char* what;
        std::function<void()> make;
        const char* heard;
    } gestures[] = {
        {"a move", [&] { user.Move(5, 6); }, "move 5,6"},
        {"a double click", [&] { user.Click(), user.Click(); },
         "press 1 at 5,6; release 1 at 5,6; double 1 at 5,6; release 1 at 5,6"},
        {"a drag", [&] { user.Press(2), user.Move(7, 8), user.Release(2); },
         "press 2 at 5,6; move 7,8 with 2; release 2 at 7,8"},
        {"the right button opens a menu", [&] { user.Press(3); }, ""},
        {"but hears its release", [&] { user.Release(3); }, "release 3 at 7,8"},
        {"beside another one it counts", [&] { user.Press(1), user.Press(3), user.Release(3), user.Release(1); },
         "press 1 at 7,8; press 3 at 7,8; release 3 at 7,8; release 1 at 7,8"},
        {"Alt makes it the middle one",
         [&] { user.KeyDown(QRTKey::Alt), user.Press(3), user.Release(3), user.KeyUp(QRTKey::Alt); },
         "80000000 with 4; key press 15; press 2 at 7,8; release 2 at 7,8; 80000000 up"},
        {"the wheel", [&] { user.Wheel(-2); }, "wheel -2"},
        {"a letter", [&] { user.Type(u"q"); }, "'Q'"},
        {"signs that have the numbers of keys", [&] { user.Type(u".(-"); }, "'.'; '('; '-'"},
        {"a key that gives a character is told once", [&] { user.KeyDown(QRTKey::Tab), user.KeyUp(QRTKey::Tab); },
         "D00000; D00000 up"},
        {"an arrow", [&] { user.KeyDown(QRTKey::Left), user.KeyUp(QRTKey::Left); },
         "900000; key press 1; 900000 up; key release 1"},
        {"Shift and a click",
         [&] { user.KeyDown(QRTKey::Shift), user.KeyDown(QRTKey::Shift), user.Click(), user.KeyUp(QRTKey::Shift); },
         "80000000 with 2; key press 12; key press 12; press 1 at 7,8; release 1 at 7,8; key release 12; 80000000 up; "
         "key release 12"},
        {"P with Control, which has the number of Shift", [&] { user.Type(u"\x10"); }, "'\x10'"},
        {"it leaves the window", [&] { user.Leave(); }, "move 7,8 too fast away"},
    };
    for (const auto& [what, make, heard] : gestures) {
        user.Wait(1000);
        make();
        EXPECT_EQ(subscriber.Take(), heard) << what;
    }
    user.KeyDown(QRTKey::Control);
    user.Press(1);
    EXPECT_EQ(mouseInput.modifiers, QRTDeviceEvent::Control);
    EXPECT_EQ(keyboardInput.modifiers, QRTDeviceEvent::Control);
    user.Move(1, 1);
    EXPECT_EQ(QRTMouseDevice::_sModifier, 4);
}

TEST_F(GraphicWindowInput, FastMovesComeAgainWhenTheMouseRests)
{
    QRTSetMouseSpeedValue(50);
    QRTTestInput user(*window->GetDrawingArea());
    user.Wait(100);
    user.Move(1, 1);
    user.Wait(10);
    user.Move(2, 2);
    EXPECT_EQ(subscriber.Take(), "move 1,1; move 2,2 too fast");
    user.Wait(49);
    EXPECT_EQ(subscriber.Take(), "");
    user.Wait(1);
    EXPECT_EQ(subscriber.Take(), "move 2,2 again");
    user.Wait(60);
    user.Move(3, 3);
    user.Press(1);
    user.Move(4, 4);
    EXPECT_EQ(subscriber.Take(), "move 3,3; press 1 at 3,3; move 4,4 with 1");
}

TEST_F(GraphicWindowInput, APressHitsWhatIsUnderTheMouseNow)
{
    QRTSetMouseSpeedValue(50);
    QRTTestInput user(*window->GetDrawingArea());
    user.Wait(100);
    user.Move(1, 1);
    user.Move(2, 2);
    user.Click();
    EXPECT_EQ(subscriber.Take(), "move 1,1; move 2,2 too fast; move 2,2 again; press 1 at 2,2; release 1 at 2,2");

    user.Wait(1000);
    QRTVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
    window->HandleMouseMove(3, 3, 0, window->GetDrawingArea()->IsDrawing(), 0);
    window->HandleMouseButtonEvent(1, 0, 1, 3, 3);
    EXPECT_EQ(subscriber.Take(), "move 3,3 while drawing; move 3,3 again; press 1 at 3,3");
}

TEST_F(GraphicWindowInput, ALongPressHasAMeaningOfItsOwn)
{
    window->SetLongMouseMode(1);
    QRTTestInput user(*window->GetDrawingArea());
    user.Move(5, 5);
    user.Press(1);
    EXPECT_EQ(subscriber.Take(), "move 5,5");
    user.Wait(800);
    user.Move(6, 6);
    user.Release(1);
    EXPECT_EQ(subscriber.Take(), "long press 1 at 5,5; long move; long release 1 at 6,6");
    user.Wait(1000);
    user.Click();
    EXPECT_EQ(subscriber.Take(), "press 1 at 6,6; release 1 at 6,6");
    user.Click();
    EXPECT_EQ(subscriber.Take(), "double 1 at 6,6; release 1 at 6,6");

    // A right press is held back; when it turns out to be a long one, the host hears it for its menu.
    user.Wait(1000);
    user.Press(3);
    EXPECT_EQ(subscriber.Take(), "");
    user.Wait(800);
    EXPECT_EQ(subscriber.Take(), "long press 3 at -1,-1");

    // One that the host gets back because long presses are over doesn't count for the next one.
    user.Release(3);
    user.Wait(1000);
    user.Press(3);
    window->SetLongMouseMode(0);
    QRTMessageLoop::PostMessage(window->GetDrawingArea()->GetHandle(), QRTWindowMessage::Null, 0, 0);
    QRTMessageLoop::RunOnce(0);
    window->SetLongMouseMode(1);
    user.Release(3);
    user.Wait(1000);
    subscriber.Take();
    user.Press(3);
    user.Wait(800);
    EXPECT_EQ(subscriber.Take(), "long press 3 at -1,-1");
}

/// As if the view under the mouse filled the window of 300 x 200 pixels.
TEST_F(GraphicWindowInput, MovesTellWhereTheMouseIsInAView)
{
    auto *const left = new QRT3DViewpoint, *const right = new QRT3DViewpoint;
    left->SetGLViewport(0, 0, 100, 100);
    right->SetGLViewport(100, 100, 200, 100);
    window->AddViewpoint(left, 1);
    window->AddViewpoint(right, 1);
    QRTVizViewer viewer("", 300, 200);
    viewer.SetMainViewpoint(right);
    QRTVizViewer::SetCurrentViewer(&viewer);

    QRTTestInput user(*window->GetDrawingArea());
    const struct
    {
        const char* what;
        int x, y, button;
        QRTMathPoint2Df inViewport;
    } cases[] = {
        {"in the middle of the left view", 50, 150, 0, {150, 100}},
        {"at its upper right corner", 99, 101, 0, {248, 2}},
        {"in the middle of the right one", 200, 50, 0, {150, 100}},
        {"outside", 50, 50, 0, {50, 50}},
        {"a drag that began in the main view leaves it", 50, 150, 1, {-150, 300}},
    };
    for (const auto& [what, x, y, button, inViewport] : cases) {
        if (button)
            user.Press(button);
        user.Move(x, y);
        EXPECT_EQ(subscriber.inViewport, inViewport) << what;
    }
}

TEST_F(GraphicWindowInput, TheSpaceMouseIsHeardToo)
{
    QRT4x4Matrix motion;
    for (const int kind : {1, 2, 3})
        window->HandleSpaceEvent(motion, 7, 1, kind);
    EXPECT_EQ(subscriber.Take(), "space motion; space press 7");
}

TEST_F(GraphicWindowInput, TheWindowMayEndWhileItIsHeard)
{
    CWnd& area = *window->GetDrawingArea();
    const int ended = PlainWindow::ended;
    subscriber.onDevice = [&] { window = {}; };
    QRTTestInput user(area);
    user.KeyDown(QRTKey::Shift); // its release would follow the press
    EXPECT_EQ(PlainWindow::ended, ended + 1);
    user.Press(1);
    EXPECT_EQ(subscriber.Take(), "80000000 with 2; key press 12");
}
