// 3D mice: played devices and a played driver, which move the views of real viewers.
#include "Sandbox.h"
#include "support/PlainWindow.h"

#include "devices3d/QRTSpaceCalibration.h"
#include "devices3d/QRTSpaceDetection.h"
#include "devices3d/QRTSpaceDevice.h"
#include "devices3d/QRTSpaceHiddenWndCov.h"
#include "devices3d/QRTSpaceNotification.h"
#include "devices3d/QRTSpaceThrMessage.h"
#include "navigation/QRTSpaceExamine.h"
#include "system/QRTCallbackManager.h"
#include "threads/QRTThreads.h"
#include "viewers/QRTViz2DWebViewer.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTMessageLoop.h"
#include "window/QRTRawInput.h"
#include "window/QRTSpaceDriverLink.h"
#include "window/QRTTestInput.h"

#include <gtest/gtest.h>

#include <bit>
#include <chrono>
#include <cstring>
#include <functional>
#include <thread>

namespace {

/// On a busy machine a turn may handle a single message.
void RunFor(int milliseconds)
{
    // Whatever the time asked for, at least eight turns are made. RunFor(5) therefore takes 16
    // milliseconds or more, as each turn sleeps for 2.
    constexpr int FewestTurns = 8;
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    for (int turn = 0; turn < FewestTurns || std::chrono::steady_clock::now() < end; ++turn) {
        QRTMessageLoop::RunOnce(0);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

/// A device without a driver.
struct Puck
{
    enum Change { Came = 1, Went = 2 };
    // Names the device in its reports and in the messages about its coming and going, so the same
    // number has to be used in all of them.
    static constexpr std::uint64_t Handle = 77;

    Puck()
    {
        device = {Handle, 0x256F, 0xC635, QRTRawDevice::MultiAxisPage, QRTRawDevice::MultiAxisUsage};
        target = 0;
        // A table of plain functions, so the lambdas cannot capture and work on static members
        // instead. It is static itself because its address is still in use after the constructor
        // has returned.
        static constexpr QRTRawInputSource source = {
            [](QRTRawDevice* out, int capacity) {
                // Answers 1 even when there is no room, so a caller can first ask for the number
                // of devices and then fetch them.
                if (capacity > 0)
                    *out = device;
                return 1;
            },
            [](std::uint16_t, std::uint16_t, HWND window) {
                // The window that registers is remembered, and all played messages go to it. It is
                // 0 as long as nobody listens.
                target = window;
                return true;
            },
            [](HWND) { target = 0; },
            [](std::int64_t number, QRTRawReport& out) {
                // The number is the index that Report posted with its message. An index that does
                // not exist throws.
                out = reports.at(number);
                return true;
            },
        };
        QRTSetRawInputSource(&source);
    }
    ~Puck() { QRTSetRawInputSource(nullptr); }

    // Stores the report and posts only its index, so the bytes are read when the message is
    // handled, as with a real device. The bytes must fit into report.bytes, since the copy does
    // not check.
    void Report(const std::vector<std::uint8_t>& bytes, bool isInBackground = false)
    {
        QRTRawReport report{device.handle, 0, static_cast<std::uint32_t>(bytes.size()), {}};
        std::copy(bytes.begin(), bytes.end(), report.bytes);
        reports.push_back(report);
        QRTMessageLoop::PostMessage(target, QRTWindowMessage::Input, isInBackground,
                                    static_cast<std::int64_t>(reports.size()) - 1);
    }
    // Builds a motion report: the number 1, then six signed values with the low byte first. 300
    // becomes 2C 01 and -300 becomes D4 FE. An empty list gives six zeros, which means that the
    // hand has let go.
    void Push(const std::array<std::int16_t, 6>& values, bool isInBackground = false)
    {
        std::vector<std::uint8_t> bytes{1};
        for (const std::int16_t value : values) {
            bytes.push_back(static_cast<std::uint8_t>(value));
            bytes.push_back(static_cast<std::uint8_t>(value >> 8));
        }
        Report(bytes, isInBackground);
    }
    // Report 3 holds one bit for each button that is down, so button 3 sets 1 << 2 = 4, and 0
    // stands for all released. Only buttons 1 to 8 fit into this first byte.
    void Press(int button) { Report({3, static_cast<std::uint8_t>(button ? 1 << (button - 1) : 0), 0, 0, 0}); }
    void Change(Change change)
    {
        QRTMessageLoop::PostMessage(target, QRTWindowMessage::InputDeviceChange, change, Handle);
    }

    // Static for the sake of the function table, so only one Puck can exist at a time. Reports are
    // kept from test to test, which does no harm, as each index is taken from the current size.
    static inline QRTRawDevice device;
    static inline HWND target;
    static inline std::vector<QRTRawReport> reports;
};

struct SpaceMouse : testing::Test
{
    // Settings go into folders of the test's own. This has to be done before a viewer or the
    // listener is made, because they may read them.
    SpaceMouse()
    {
        folders.Set("XDG_CONFIG_HOME", folders.Path("config"));
        folders.Set("XDG_DATA_HOME", folders.Path("data"));
        GivePlainWindowsToViewers();
    }
    // Handles what is still waiting while the folders exist, since members are destroyed only
    // after this body.
    ~SpaceMouse() override { QRTMessageLoop::RunOnce(0); }

    static QRTRef<QRTViz3DWebViewer> MakeViewer()
    {
        auto viewer = QRTMake<QRTViz3DWebViewer>("Viewer", 400, 300);
        viewer->Create(nullptr);
        RunFor(10);
        return viewer;
    }
    static QRTMathPointf GetEye(QRTViz3DViewer& viewer) { return viewer.GetMain3DViewpoint()->GetOrigin(); }

    Sandbox folders;
};

using RawSpaceMouse = SpaceMouse;

TEST_F(RawSpaceMouse, MovesTheViewUntilItRests)
{
    // Made before the viewer, so that the device is there when the viewer looks for it, and
    // destroyed after it, so that the window can still be unregistered.
    Puck puck;
    const auto viewer = MakeViewer();
    ASSERT_NE(puck.target, 0u);
    const QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();

    // Four ways in which a movement ends. Each starts from the same push, and none may leave the
    // view gliding on.
    struct
    {
        const char* what;
        std::function<void()> rest;
    } const cases[] = {
        {"let go", [&] { puck.Push({}); }},
        {"another application comes in front",
         [&] {
             // The values still say "moving", but the report is marked as meant for another
             // application, so the view has to stop.
             puck.Push({300, 0, 0, 0, 0, 0}, true);
         }},
        {"the application is left, and the device says nothing more",
         [&] { QRTMessageLoop::PostMessage(puck.target, QRTWindowMessage::ActivateApplication, 0, 0); }},
        {"the device is pulled out", [&] { puck.Change(Puck::Went); }},
    };
    for (const auto& [what, rest] : cases) {
        const QRTMathPointf start = GetEye(*viewer);
        puck.Push({300, 0, 0, 0, 0, 0});
        // A single report is enough: the view goes on moving until something tells it to rest.
        RunFor(100);
        EXPECT_NE(GetEye(*viewer), start) << what;
        EXPECT_TRUE(view.IsAnimated()) << what;
        rest();
        RunFor(50);
        const QRTMathPointf end = GetEye(*viewer);
        EXPECT_FALSE(view.IsAnimated()) << what;
        // Waits once more after the view has stopped, which would show a slow drift that
        // IsAnimated does not report.
        RunFor(50);
        EXPECT_EQ(GetEye(*viewer), end) << what;
    }
}

/// The scene follows the hand, so the eye goes the other way.
TEST_F(RawSpaceMouse, MovesTheSceneAsTheHandMoves)
{
    Puck puck;
    const auto viewer = MakeViewer();
    const QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    QRTTestInput clock(*static_cast<QRTGraphicWindow*>(viewer->GetSupport())->GetDrawingArea());
    const struct
    {
        const char* hand;
        std::array<std::int16_t, 6> values;
        float right, up, ahead; // where the eye goes
    } cases[] = {
        {"to the right", {300, 0, 0, 0, 0, 0}, -1, 0, 0},
        {"lifts", {0, 0, -300, 0, 0, 0}, 0, -1, 0},
        {"pulls", {0, 300, 0, 0, 0, 0}, 0, 0, 1},
        {"tilts towards the user", {0, 0, 0, 300, 0, 0}, 0, 1, 0},
        {"turns clockwise, seen from above", {0, 0, 0, 0, 0, 300}, 1, 0, 0},
    };
    for (const auto& [hand, values, right, up, ahead] : cases) {
        const QRTMathPointf start = GetEye(*viewer);
        // Taken before the push, because turning changes the directions of the view. Each row has
        // a single 1 or -1, so this vector has length 1.
        const QRTMathVectorf way =
            view.GetRightDirection() * right + view.GetUpDirection() * up + view.GetSightDirection() * ahead;
        puck.Push(values);
        clock.Wait(100);
        QRTMathVectorf move = GetEye(*viewer) - start;
        // Lets go only after the move was measured. The next row starts from wherever this one has
        // left the view.
        puck.Push({});
        clock.Wait(20);
        // Checked before Normalize, since the direction of a move of almost no length would mean
        // nothing.
        EXPECT_GT(move.Length(), 1e-3) << hand;
        move.Normalize();
        // Both vectors have length 1, so the product is the cosine of the angle between them. 0.7
        // allows about 45 degrees.
        EXPECT_GT(move * way, 0.7) << hand; // a long turn is a bow
    }
}

TEST_F(RawSpaceMouse, MovesSheetsToo)
{
    Puck puck;
    const auto viewer = QRTMake<QRTViz2DWebViewer>("Sheet", 400, 300);
    viewer->Create(nullptr);
    RunFor(10);
    const QRT2DViewpoint& view = *viewer->GetMain2DViewpoint();
    const QRTMathPoint2Df start = view.GetOrigin();
    const float zoom = view.GetZoom();
    puck.Push({300, 0, 0, 0, 0, 0});
    RunFor(50);
    EXPECT_LT(view.GetOrigin().x, start.x); // the sheet follows the hand
    EXPECT_NEAR(view.GetOrigin().y, start.y, 1e-4);
    // Compared exactly, because a push to the side must not touch the zoom at all.
    EXPECT_EQ(view.GetZoom(), zoom);
    // A sheet has no depth, so the value that moves the eye ahead in 3D changes the zoom here.
    puck.Push({0, 300, 0, 0, 0, 0});
    RunFor(50);
    EXPECT_NE(view.GetZoom(), zoom);
    puck.Push({});
    RunFor(20);
    EXPECT_FALSE(view.IsAnimated());
}

TEST_F(RawSpaceMouse, CanZoomToWhatLiesUnderTheCursorAlone)
{
    Puck puck;
    const auto viewer = MakeViewer();
    const QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
    int x = 0, y = 0;
    // Read once, so both rays go through the same pixel, even if the cursor moves during the test.
    viewer->GetMousePosition(&x, &y);
    const auto getRay = [&] {
        QRTMathPointf nearPoint, farPoint;
        viewer->GetViewpointCoordinatesFromPixel(nearPoint, farPoint, view, static_cast<float>(x),
                                                 static_cast<float>(y));
        return std::pair(nearPoint, QRTMathDirectionf(farPoint - nearPoint));
    };
    const QRTMathPointf start = GetEye(*viewer);
    const QRTMathVectorf sight = view.GetSightDirection();
    const auto [place, way] = getRay();

    // A setting for all viewers. It is switched off again before the checks, so a failure there
    // cannot leave it on for other tests.
    QRTSpaceExamine::SetFastZoom(1);
    puck.Push({0, 300, 0, 0, 0, 300}); // pulls and turns
    RunFor(100);
    puck.Push({});
    RunFor(20);
    QRTSpaceExamine::SetFastZoom(0);
    EXPECT_GT((GetEye(*viewer) - start).Length(), 1e-3);
    // The push also asked for a turn. The product of the two sight directions stays at 1 only if
    // that part was ignored.
    EXPECT_NEAR(sight * view.GetSightDirection(), 1, 1e-6);
    const auto [newPlace, newWay] = getRay();
    // The length of this cross product is the distance of the new point from the old ray, as way
    // has length 1. Zero means that the eye slid along the ray under the cursor.
    EXPECT_NEAR(((newPlace - place) ^ way).Length(), 0, 1e-3);
    EXPECT_NEAR(way * newWay, 1, 1e-6);
}

TEST_F(RawSpaceMouse, MayBeSwitchedOffByTheUser)
{
    const Puck puck;
    const struct
    {
        std::map<const char*, const char*> variables;
        int isUsed;
    } cases[] = {
        {{}, 1},
        {{{"Vis_SpaceDevice_RawInput", "1"}}, 0}, // only with a driver
        {{{"Vis_SpaceDevice_RawInput", "2"}}, 0},
        {{{"QRTVRDoNotStartSpaceDaemon", ""}}, 0},
        {{{"QRTVRDoNotStartSpaceDaemon", ""}, {"QRTVRStartSpaceDaemon", ""}}, 1},
    };
    for (const auto& [variables, isUsed] : cases) {
        // A new one for each row, so no variable stays set for the next: the last row expects 1
        // and would fail if the values above it were still there.
        Sandbox environment;
        for (const auto& [name, value] : variables)
            environment.Set(name, value);
        EXPECT_EQ(QRTSpaceIsDriverInstalled(nullptr), isUsed) << testing::PrintToString(variables);
    }
}

TEST_F(RawSpaceMouse, MovesOnlyTheViewerThatWasUsedLast)
{
    Puck puck;
    const auto first = MakeViewer(), second = MakeViewer();
    // Runs both ways round, so that neither the viewer made first nor the one made last can pass
    // by chance.
    for (const auto& [used, other] : {std::pair(first, second), std::pair(second, first)}) {
        // Stands for input of another kind in this viewer, which makes it the one that the device
        // moves.
        used->GetSpaceDevice()->OnOtherInput();
        const QRTMathPointf usedStart = GetEye(*used), otherStart = GetEye(*other);
        puck.Push({300, 0, 0, 0, 0, 0});
        RunFor(100);
        EXPECT_NE(GetEye(*used), usedStart);
        EXPECT_EQ(GetEye(*other), otherStart);
        // Brings the used viewer to rest, or it would still be moving when it has to stand still
        // in the second round.
        puck.Push({});
        RunFor(20);
    }
}

TEST_F(RawSpaceMouse, RunsTheFunctionsOfItsButtons)
{
    constexpr int TopButton = 3, ViewModeButton = 13, TooMany = 127;
    Puck puck;
    const auto viewer = MakeViewer();
    // Pressed and released before any turn, so both reports wait together and the press must not
    // get lost.
    puck.Press(TopButton);
    puck.Press(0);
    RunFor(1500); // the view glides there
    // A z of -1 means looking straight down.
    EXPECT_NEAR(viewer->GetMain3DViewpoint()->GetSightDirection().z, -1, 1e-3);

    const int mode = viewer->ViewMode(65535);
    // Button 13 lies in the second byte, which Press cannot reach: bit 13 - 9 = 4, so the byte is
    // 16.
    puck.Report({3, 0, 1 << (ViewModeButton - 9), 0, 0});
    puck.Press(0);
    RunFor(20);
    EXPECT_NE(viewer->ViewMode(65535), mode);

    QRTSpaceCalibration* const calibration = QRTSpaceCalibration::GetInstance();
    // Known and unknown functions alike, each with a viewer and without one. Nothing is compared;
    // the calls just have to return.
    for (const int function : {0, -1, 2, 3, 5, 6, 7, 8, 10, 16, 17, 18, 31, 101, 102, 103, 104, TooMany}) {
        calibration->OnButton(function, viewer.Get());
        calibration->OnButton(function, nullptr);
        RunFor(5);
    }
    // Each GetInstance needs its Release. A forgotten one would keep the calibration alive and
    // fail the test that expects it to be gone with the last viewer.
    calibration->Release();
}

TEST_F(RawSpaceMouse, SurvivesReportsThatAreCutOff)
{
    Puck puck;
    const auto viewer = MakeViewer();
    const QRTMathPointf start = GetEye(*viewer);
    // Tries the report numbers 0 to 4 with sizes of 0 to 6 bytes. A whole motion report has 1 + 6
    // * 2 = 13, so none of these may move the view.
    for (std::uint8_t number = 0; number < 5; ++number)
        for (std::size_t size = 0; size < 7; ++size) {
            std::vector<std::uint8_t> bytes(size, 0xFF);
            // An empty report has no byte for the number.
            if (size > 0)
                bytes[0] = number;
            // Report 3 is left out, because its set bits would press real buttons and could move
            // the view.
            if (number != 3)
                puck.Report(bytes);
        }
    // Claims far more bytes than the report can hold. It is built by hand, as Report takes the
    // size from the bytes it is given.
    QRTRawReport huge{Puck::Handle, 0, 0xFFFFFFFF, {3}};
    puck.reports.push_back(huge);
    QRTMessageLoop::PostMessage(puck.target, QRTWindowMessage::Input, 0, puck.reports.size() - 1);
    RunFor(50);
    EXPECT_EQ(GetEye(*viewer), start);
}

TEST_F(RawSpaceMouse, MayCloseTheLastViewer)
{
    Puck puck;
    QRTRef<QRTViz3DWebViewer> viewer = MakeViewer();
    struct Closer : QRTEventSubscriber
    {
        // Gives up the last reference, so the viewer is destroyed while the device's event is
        // still being handed round.
        void Close(const char*, void*, QRTNotification*, void*, int) { *viewer = {}; }
        QRTRef<QRTViz3DWebViewer>* viewer;
    };
    const auto closer = QRTMake<Closer>();
    closer->viewer = &viewer;
    QRTSpaceListenerBase* const listener = QRTSpaceListenerBase::GetInstance();
    closer->AddCallback(listener->GetCallbackManager(), QRTSpaceListenerBase::DEVICE_EVENT(), &Closer::Close);
    // Released before the button is pressed, so that only the viewer keeps the listener. Otherwise
    // the window would stay registered and target would not return to 0.
    listener->Release();
    puck.Press(1);
    RunFor(30);
    EXPECT_FALSE(viewer);
    EXPECT_EQ(puck.target, 0u);
    EXPECT_FALSE(QRTSpaceCalibration::IsInstantiated());
}

TEST_F(RawSpaceMouse, TellsTheMakersToolsWhatItDoes)
{
    Puck puck;
    {
        // Lives only in this block. Its end removes the settings file, so everything about the
        // file is checked before the brace.
        const QRTSpaceHiddenWndCov window;
        QRTSpaceListenerBase* const listener = QRTSpaceListenerBase::GetInstance();
        // Has characters with a meaning in XML, which must be escaped in the file.
        listener->SetDriverButtonText(1, "A < B & C");
        listener->SetDriverButtonText(2, "Fit");
        listener->SetDriverSensitivity(0.25f);
        // The percent sign must not be taken for a format, and the letters beyond ASCII must
        // arrive unchanged.
        listener->SetDriverInfoLineText("100% Größe");
        listener->Release();
        const std::string settings = folders.Path("data/Kestrova/3dmouse/settings");
        // Stops the test here, because the directory_iterator below throws when the folder is
        // missing.
        ASSERT_TRUE(std::filesystem::exists(settings));
        const std::filesystem::path path = std::filesystem::directory_iterator(settings)->path();
        // The file's name is the number of the thread, written in hexadecimal.
        EXPECT_EQ(std::stoul(path.stem(), nullptr, 16), QRTGetSystemThreadId()) << "each program has a file of its own";
        std::ifstream file(path);
        const std::string text{std::istreambuf_iterator<char>(file), {}};
        for (const char* const part :
             {"<name>100% Größe</name>", "<speed>0.25</speed>", "<id>V3DK_MENU</id>", "<text>A &lt; B &amp; C</text>"})
            EXPECT_NE(text.find(part), std::string::npos) << part << " in\n" << text;
        // The entries do not follow the button numbers: button 2 stands before button 1.
        EXPECT_LT(text.find("V3DK_FIT"), text.find("V3DK_MENU"));
    }
    EXPECT_TRUE(std::filesystem::is_empty(folders.Path("data/Kestrova/3dmouse/settings")));

    // The settings file is gone by now, so the 0.25 has to come from what the program itself has
    // stored.
    const QRTSpaceHiddenWndCov again; // remembers the speed
    QRTSpaceCalibration* const calibration = QRTSpaceCalibration::GetInstance();
    EXPECT_EQ(calibration->GetSensitivity(), 0.25f);
    calibration->Release();
}

// --- A driver --------------------------------------------------------------------------------------------------------

struct Driver : CWnd
{
    // Plays the other side of the link: a window that receives the program's messages, and a table
    // of functions in place of the driver's library. The window is created first, because the
    // table hands out its handle.
    Driver()
    {
        Create(nullptr, "Driver", 0, 0, 1, 1, 0, false);
        handle = GetHandle();
        static constexpr QRTSpaceDriverLink link = {
            [] { return 0; },
            [] {},
            [](std::uint32_t& window) {
                window = handle;
                return 0;
            },
            [](std::int16_t* out) {
                std::copy(values.begin(), values.end(), out);
                return 0;
            },
            [](const std::uint32_t* challenge, std::uint32_t& answer) {
                // The right answer is the XOR of the three words. When isGenuine is false,
                // !isGenuine is 1 and flips the lowest bit, so the answer is wrong.
                answer = challenge[0] ^ challenge[1] ^ challenge[2] ^ !isGenuine;
                return 0;
            },
        };
        QRTSetSpaceDriverLink(&link);
    }
    ~Driver() override { QRTSetSpaceDriverLink(nullptr); }

    // Counts the questions and keeps the packets, then passes every message on to the base class.
    // The upper half of a question's wParam is the connection it belongs to.
    std::int64_t OnMessage(const QRTMessage& message) override
    {
        static const std::uint32_t syncGet = QRTMessageLoop::RegisterWindowMessage("SyncGetEvent");
        if (message.message == syncGet) {
            ++questions;
            connection = static_cast<int>(message.wParam >> 16);
        } else if (message.message == QRTWindowMessage::CopyData) {
            const auto& data = *reinterpret_cast<const QRTCopyData*>(message.lParam);
            const auto* const bytes = static_cast<const std::uint8_t*>(data.data);
            // Copied at once, since the data belongs to the sender and is valid only during the
            // message.
            packets.emplace_back(bytes, bytes + data.size);
        }
        return CWnd::OnMessage(message);
    }

    // Static, because the functions of the link cannot capture. Tests change values and isGenuine
    // through the class, and the fixture sets isGenuine back at its end.
    static inline HWND handle;
    static inline std::array<std::int16_t, 6> values{};
    static inline bool isGenuine = true;
    int questions = 0, connection = 0;
    std::vector<std::vector<std::uint8_t>> packets;
};

struct Events : QRTEventSubscriber
{
    explicit Events(QRTSpaceListenerBase& listener)
    {
        AddCallback(listener.GetCallbackManager(), QRTSpaceListenerBase::DEVICE_EVENT(), &Events::Take);
    }
    void Take(const char*, void*, QRTNotification* event, void*, int)
    {
        // The event is copied out of the notification, so that tests can look at it after the
        // delivery. The cast relies on DEVICE_EVENT bringing a QRTSpaceNotification.
        events.push_back(static_cast<QRTSpaceNotification*>(event)->event);
    }
    std::vector<QRTTypeSpaceEvent_s> events;
};

struct DrivenSpaceMouse : SpaceMouse
{
    DrivenSpaceMouse() : listener(QRTSpaceListenerBase::GetInstance()), events(QRTMake<Events>(*listener)) {}
    ~DrivenSpaceMouse() override
    {
        // The members are destroyed after this body, so the listener is given back while the
        // driver's link is still in place.
        listener->Release();
        Driver::isGenuine = true;
    }
    // Posts to the listener's hidden window, as a driver would. Nothing happens until the test
    // runs some turns.
    void Tell(const char* message, std::uint64_t wParam, std::int64_t lParam)
    {
        QRTMessageLoop::PostMessage(listener->GetQRTSpaceHiddenWnd()->GetHandle(),
                                    QRTMessageLoop::RegisterWindowMessage(message), wParam, lParam);
    }

    // Must stay before listener: members are made in this order, and the link has to be set when
    // the listener looks for a driver. The events in turn need the listener.
    Driver driver;
    QRTSpaceListenerBase* const listener;
    const QRTRef<Events> events;
};

TEST_F(DrivenSpaceMouse, GivesOneEventForAllMotionThatWaits)
{
    Driver::values = {100, 0, -50, 0, 0, 0};
    // Three messages wait together, but the values are read from the driver when they are handled,
    // so one event tells all.
    for (int i = 0; i < 3; ++i)
        Tell("MotionEvent", 1, 0);
    RunFor(20);
    ASSERT_EQ(events->events.size(), 1u);
    // Values are scaled by 8 / 300, so 100 gives about 2.667 and -50 about -1.333. They stand in
    // the matrix's row of the translation.
    EXPECT_NEAR(events->events[0].motion[3][0], 100 * 8.0 / 300, 1e-9);
    EXPECT_NEAR(events->events[0].motion[3][2], -50 * 8.0 / 300, 1e-9);

    Driver::isGenuine = false;
    Tell("ButtonReleaseEvent", 4, 0); // asks who it is
    Tell("ButtonPressEvent", 4, 0);
    RunFor(20);
    // One event came from the motion, so just one of the two button messages has added another.
    EXPECT_EQ(events->events.size(), 2u);
}

TEST_F(DrivenSpaceMouse, AnswersADriverThatConnects)
{
    constexpr int Questions = 5 + 32;
    // Set twice before anyone is connected. Only the last text is sent later, and in a single
    // packet.
    listener->SetDriverButtonText(3, "first");
    listener->SetDriverButtonText(3, "Top");
    RunFor(20);
    EXPECT_EQ(driver.questions, 0);
    EXPECT_TRUE(driver.packets.empty());

    // The upper half of the number is the connection, 7, which must come back in every question;
    // the lower half is the command, 2.
    Tell("SyncCommandEvent", 7 << 16 | 2, 0);
    RunFor(100);
    EXPECT_EQ(driver.questions, Questions);
    EXPECT_EQ(driver.connection, 7);
    ASSERT_EQ(driver.packets.size(), 1u);
    // Three characters of 2 bytes and 24 more make 30. The text starts at byte 20, and the 8 bytes
    // compared below include its closing zero.
    ASSERT_EQ(driver.packets[0].size(), 2 * 3 + 24u);
    EXPECT_EQ(std::memcmp(driver.packets[0].data() + 20, u"Top", 8), 0);
}

TEST_F(DrivenSpaceMouse, TakesValuesAndButtonsOfTheDriver)
{
    enum Code { FunctionCount = 4, Button = 6, Filter = 11, Sensitivity = 14 };
    QRTSpaceCalibration* const calibration = QRTSpaceCalibration::GetInstance();
    // Packs two numbers into one, the low one in the lower 16 bits: button 32 with function 103
    // becomes 103 * 65536 + 32 = 6750240.
    const auto tell = [&](Code code, std::int64_t low, std::int64_t high) {
        Tell("SyncSetEvent", code, high << 16 | low);
        RunFor(5);
    };
    // The low number picks the filter: 1 for translation, 2 for rotation, 3 for the dominant axis.
    // The high one switches it, so 0 for translation means that it no longer moves.
    tell(Filter, 1, 0);
    EXPECT_TRUE(calibration->GetTranslationOff());
    tell(Filter, 1, 1);
    EXPECT_FALSE(calibration->GetTranslationOff());
    tell(Filter, 2, 0);
    EXPECT_TRUE(calibration->GetRotationOff());
    tell(Filter, 3, 1);
    EXPECT_TRUE(calibration->GetDominant());
    // The bits of the float fill all 32 bits, so this value cannot go through tell, which puts two
    // numbers together. The turns of the next call handle it.
    Tell("SyncSetEvent", Sensitivity, std::bit_cast<std::int32_t>(2.5f));
    tell(Button, 32, 103);
    tell(Button, 33, 103); // there are 32
    EXPECT_EQ(calibration->GetSensitivity(), 2.5f);
    EXPECT_EQ(calibration->GetButtonAssignment(32), 103);
    EXPECT_EQ(calibration->GetButtonAssignment(33), 0);

    Tell("SyncCommandEvent", 7 << 16 | 2, 0);
    RunFor(50);
    // Connecting has asked questions of its own, so the count starts afresh here.
    driver.questions = 0;
    tell(FunctionCount, 3, 0);
    EXPECT_EQ(driver.questions, 3); // one for each function

    Tell("CommandEvent", 27705, 29); // which device it is: one with numbers of its own
    Tell("CommandEvent", 27704, 0);  // asks for a new link
    RunFor(20);
    // Not 0, so the check below shows that the second number was really written.
    int second = -1;
    EXPECT_EQ(calibration->GetSpaceDeviceID(&second), 29);
    EXPECT_EQ(second, 0);
    Tell("ButtonPressEvent", 4, 0);
    RunFor(20);
    // None of the settings above may count as an event of the device.
    EXPECT_EQ(events->events.size(), 1u);
    calibration->Release();
}

TEST_F(DrivenSpaceMouse, TakesFunctionsFromWholePacketsOfTheDriver)
{
    QRTSpaceHiddenWnd& window = *listener->GetQRTSpaceHiddenWnd();
    QRTSpaceCalibration* const calibration = QRTSpaceCalibration::GetInstance();
    // The first word is the length of the whole packet in bytes, 8 * 4 = 32. The text holds two
    // 16-bit characters in one word, the first in its lower half.
    std::uint32_t packet[] = {32, 0, 3, 5, 12, 4, 'F' | 'i' << 16, 0};
    // The second one hands over only 20 bytes of a packet that says it has 32.
    const QRTCopyData whole{27711, sizeof packet, packet}, cut{27711, 20, packet};
    // Any window but the driver's own must be ignored, even with a whole packet.
    window.OnCopyData(Driver::handle + 1000, &whole);
    window.OnCopyData(Driver::handle, &cut);
    window.OnCopyData(Driver::handle, nullptr);
    // Neither too short a length nor one beyond the 32 bytes handed over may be believed. The
    // packet is changed in place, because whole only points to it.
    for (const std::uint32_t length : {0u, 27u, 33u, 0xFFFFFFFFu}) {
        packet[0] = length;
        window.OnCopyData(Driver::handle, &whole);
    }
    EXPECT_EQ(calibration->GetFunctionCount(), 0);
    // The same packet with its right length is taken, which shows that the refusals above were not
    // due to anything else in it.
    packet[0] = 32;
    window.OnCopyData(Driver::handle, &whole);
    QRTUnicodeString text;
    EXPECT_EQ(calibration->GetFunctionTitle(4, text), 1);
    EXPECT_EQ(text, QRTUnicodeString("Fi"));
    calibration->Release();
}

TEST_F(DrivenSpaceMouse, TellsTheDriverWhatTheButtonsOfItsModelDo)
{
    constexpr std::size_t Texts = 32 + 1; // and the info line
    Tell("SyncCommandEvent", 7 << 16 | 2, 0);
    RunFor(50);
    // The same button does different things on different models: button 2 switches the translation
    // on model 0 and fits the view on model 50729. An unassigned button still gets a packet, with
    // an empty text.
    const struct
    {
        int model, button;
        const char* does;
    } cases[] = {
        {0, 2, "Translation On/Off"},
        {0, 31, "Fit All In"},
        {29, 6, "Translation On/Off"},
        {29, 4, "Next View"},
        {50729, 2, "Fit All In"},
        {50729, 13, "View Mode"},
        {50729, 20, ""},
    };
    for (const auto& [model, button, does] : cases) {
        listener->SetSpaceDeviceID(model, 0);
        driver.packets.clear();
        // Sends all texts again for the new model. The packets of the model before were dropped
        // just above, so the count starts at zero.
        listener->InitBase();
        // Texts arrive over several turns, so this waits for all 33 but gives up after 200 rounds.
        for (int i = 0; i < 200 && driver.packets.size() < Texts; ++i)
            RunFor(5);
        ASSERT_EQ(driver.packets.size(), Texts);
        // Packets come in the order of the buttons, which start at 1. The info line comes after
        // them.
        const std::vector<std::uint8_t>& packet = driver.packets[button - 1];
        std::string text;
        // Takes the lower byte of each 16-bit character up to the closing zero, which is enough
        // for these plain English texts.
        for (std::size_t i = 20; i < packet.size() && packet[i]; i += 2)
            text += static_cast<char>(packet[i]);
        EXPECT_EQ(text, does) << button << " of " << model;
    }
}

TEST_F(DrivenSpaceMouse, ButtonsChangeWhatMovesAndHowMuch)
{
    enum Function { Translation = 2, Rotation, Dominant = 5, More, Less, Reset };
    QRTSpaceCalibration* const calibration = QRTSpaceCalibration::GetInstance();
    // The rows build on each other. Switching the rotation off while the translation is off brings
    // the translation back, and the sensitivity goes 1, 2, 4, 2 and back to 1. Reset leaves the
    // filters alone.
    const struct
    {
        Function function;
        bool moves, turns, isDominant;
        float sensitivity;
    } cases[] = {
        {Translation, false, true, false, 1}, {Rotation, true, false, false, 1}, // something must move
        {Translation, false, true, false, 1}, {Dominant, false, true, true, 1},  {More, false, true, true, 2},
        {More, false, true, true, 4},         {Less, false, true, true, 2},      {Reset, false, true, true, 1},
    };
    for (const auto& [function, moves, turns, isDominant, sensitivity] : cases) {
        // These functions change only the calibration, so they work without a viewer.
        calibration->OnButton(function, nullptr);
        EXPECT_EQ(!calibration->GetTranslationOff(), moves) << function;
        EXPECT_EQ(!calibration->GetRotationOff(), turns) << function;
        EXPECT_EQ(calibration->GetDominant(), isDominant) << function;
        EXPECT_EQ(calibration->GetSensitivity(), sensitivity) << function;
    }
    calibration->Release();
}

TEST_F(DrivenSpaceMouse, TellsOtherThreadsOnceTheyAreConnected)
{
    QRTTypeSpaceEvent_s press = {};
    press.kind = QRTTypeSpaceEvent_s::Button;
    press.button = {4, 1};
    // Reaches the subscribers on this thread, but the queue for other threads stays empty until
    // Connect is called.
    listener->OnEvent(&press);
    EXPECT_EQ(listener->GetMessageQueue()->GetMsg(0), nullptr);
    listener->Connect();
    listener->OnEvent(&press);
    // Take adopts the reference that GetMsg hands out, so the message is released with this
    // variable.
    const auto message = QRTRef<QRTThrMessage>::Take(listener->GetMessageQueue()->GetMsg(0));
    ASSERT_TRUE(message);
    EXPECT_EQ(static_cast<const QRTSpaceThrMessage&>(*message).event.button.number, 4);
    // Both presses count here, as the subscribers were told before and after Connect.
    EXPECT_EQ(events->events.size(), 2u);
}

// --- Values ----------------------------------------------------------------------------------------------------------

TEST(SpaceCalibration, FiltersWhatMoves)
{
    QRTSpaceCalibration* const calibration = QRTSpaceCalibration::GetInstance();
    // As whole numbers 0.4 and 0.9 are both 0. In this tie the first axis wins, although the
    // second value is greater.
    const double six[] = {0.4, 0.9, 0, 0, 0, 0};
    double matrix[16];
    calibration->SetDominant(1);
    EXPECT_EQ(calibration->Calibrate(six, matrix), 1);
    EXPECT_GT(matrix[12], 0); // whole numbers are compared
    EXPECT_EQ(matrix[13], 0);
    calibration->SetTranslationOff(1);
    // With the translation off and no rotation in the input, nothing is left but the identity
    // matrix, whose ones are at 0, 5, 10 and 15.
    calibration->Calibrate(six, matrix);
    for (int i = 0; i < 16; ++i)
        EXPECT_EQ(matrix[i], i % 5 == 0) << i;
    EXPECT_EQ(calibration->Calibrate(nullptr, matrix), 0);
    calibration->Release();
}

TEST(SpaceDevice, ReadsAnyRotation)
{
    // All four axes have length 1, the last because 0.36 + 0.64 = 1, so axis * angle carries the
    // angle as its length.
    for (const QRTMathVectorf axis :
         {QRTMathVectorf(1, 0, 0), QRTMathVectorf(0, 1, 0), QRTMathVectorf(0, 0, 1), QRTMathVectorf(0.6f, 0, 0.8f)})
        for (const float angle : {0.001f, 0.5f, 2.0f, 3.1415927f}) {
            const QRT4x4Matrix matrix(axis * angle, QRTMathPointf());
            double quaternion[4], found = 0;
            QRTMathVectorf translation, about;
            QRTSpaceDevice::QRT4x4MatrixToQuaternion(matrix, translation, quaternion);
            EXPECT_EQ(QRTSpaceDevice::QuaternionToRotation(quaternion, about, found), 1);
            const QRT4x4Matrix again(-about * static_cast<float>(found), QRTMathPointf()); // which turns the other way
            // Compares the matrices and not axis and angle, because half a turn about an axis
            // equals half a turn about its opposite.
            for (int i = 0; i < 16; ++i)
                EXPECT_NEAR(again.GetMatrix()[i], matrix.GetMatrix()[i], 2e-4) << angle << " element " << i;
        }
}

} // namespace
