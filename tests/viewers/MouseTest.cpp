// What the user's mouse and keys do to the parts of a scene and to its camera.
#include "ToldSteps.h"
#include "command/QRTDragNotification.h"
#include "input/QRTKeybdEvent.h"
#include "input/QRTViewerEvent.h"
#include "navigation/QRT2DViewpointEditor.h"
#include "navigation/QRTBasic3DViewpointEditor.h"
#include "opengl/Boxes.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/PlainWindow.h"
#include "support/QRTWindowsDrawingArea.h"
#include "support/l_QRTSupport.h"
#include "viewers/QRT3DIndicator.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTManipulatorUpdate.h"
#include "viewers/QRTMouseDevice.h"
#include "viewers/QRTViz2DWebViewer.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTMessageLoop.h"
#include "window/QRTTestInput.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <tuple>

namespace {

// Size in pixels of the viewers made here. Several tests use half of it, (200, 150), as the middle
// of the window.
constexpr int Width = 400, Height = 300;

/// Two boxes side by side, each with its manipulator, before the background of a window that nobody sees.
struct Stage
{
    // The camera has to stand before the pixels in places are computed, and the window has to
    // exist before the user gets its drawing area. The last wait keeps a test's first input apart
    // from this set-up.
    Stage()
    {
        GivePlainWindowsToViewers();
        QRTSetMouseSpeedValue(0);
        viewer = QRTMake<QRTViz3DWebViewer>("Viewer", Width, Height);
        viewer->SetFather(&host);
        viewer->Create(nullptr);
        scene = new QRT3DBagRep;
        for (int i = 0; i < 2; ++i) {
            boxes[i] = Boxes::MakeStoredBox();
            boxes[i]->SetGraphicAttributeSet(Boxes::faceLook); // hits have a depth
            // With a radius of 6.2 the spheres span x from -6.2 to 6.2 and from 13.8 to 26.2 once
            // the boxes are in place, so they don't overlap.
            boxes[i]->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
            // The matrix sits on a bag around the box, so a path to a box has three elements:
            // scene, place, box. TellsAllThatLiesUnderItOneAfterTheOther counts on that.
            auto* const place = new QRT3DBagRep;
            place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(i * 20.f, 0, 0)));
            place->AddChild(*boxes[i]);
            scene->AddChild(*place);
            manipulators[i] = new QRTManipulator(&steps[i], "Box", boxes[i]);
        }
        viewer->AddRep(scene);
        QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
        // Midway between the boxes at x = 0 and x = 20, looking straight down. With the focus of
        // 60 the target is (10, 0, 0), in the plane of their centres.
        camera.Set(QRTMathPointf(10, 0, 60), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(60);
        // These are the pixels of (1, 1, 0) and (21, 1, 0), a little off the centres. They fit
        // this camera alone: a test that moves it has to put it back or call GetPixel again.
        for (int i = 0; i < 2; ++i)
            places[i] = GetPixel(QRTMathPointf(i * 20.f + 1, 1, 0));
        Turn();
        user = std::make_unique<QRTTestInput>(*GetWindow().GetDrawingArea());
        user->Wait(1000);
    }
    // Goes from the user back to what the user acts on: first the input, which works on the
    // viewer's drawing area, then the viewer, then the manipulators and at last the scene with its
    // boxes. A test may already have emptied viewer or set a manipulator to null, and both are
    // accepted.
    ~Stage()
    {
        user.reset();
        viewer = {};
        for (QRTManipulator* const manipulator : manipulators)
            if (manipulator)
                manipulator->Destroy();
        scene->Destroy();
        Turn();
    }

    QRTGraphicWindow& GetWindow() { return static_cast<QRTGraphicWindow&>(*viewer->GetSupport()); }
    // Projects with the camera as it is at the moment of the call, so the same point gives another
    // pixel after a zoom or a move.
    QRTMathPoint2Df GetPixel(const QRTMathPointf& point)
    {
        QRTMathPoint2Df pixel;
        viewer->GetMain3DViewpoint()->ComputePixelFromModel(point, pixel, Width, Height, viewer->GetMMInSupportUnit(),
                                                            1);
        return pixel;
    }
    // Runs several rounds, so that what is posted during one of them still gets its turn in a
    // later one.
    static void Turn()
    {
        for (int i = 0; i < 5; ++i)
            QRTMessageLoop::RunOnce(0);
    }
    // Cuts the place to whole pixels before adding dx, so the cursor may stand up to a pixel
    // beside the computed place.
    void MoveTo(const QRTMathPoint2Df& place, int dx = 0)
    {
        user->Move(static_cast<int>(place.x) + dx, static_cast<int>(place.y));
    }

    // Declared before the viewer and so destroyed after it: the viewer has host as its father, and
    // manipulator i reports to steps[i].
    ToldSteps host, steps[2];
    QRTRef<QRTViz3DWebViewer> viewer;
    QRT3DBagRep* scene;
    QRT3DRep* boxes[2];
    // Whoever destroys one of them has to leave null here, or the destructor would destroy it a
    // second time.
    QRTManipulator* manipulators[2];
    QRTMathPoint2Df places[2];
    // A pointer, because it can be made only when the window exists and has to go before the
    // viewer does.
    std::unique_ptr<QRTTestInput> user;
};

// Stage is kept apart from the fixture so that MayDoAnything can make a new one for each
// combination within a single test.
struct Mouse : testing::Test, Stage
{};

} // namespace

TEST_F(Mouse, DrivesTheManipulatorUnderIt)
{
    // The gestures build on each other, so their order counts: each starts with the cursor and the
    // active part that the one before has left. Going from 5 to 7 pixels is too little to be told,
    // while going from 0 to 5 is told as a Move. The second click follows the first without a wait
    // and therefore becomes an Edit. During the drag the other box hears nothing until the
    // release, which finds the cursor on it.
    const struct
    {
        const char* what;
        std::function<void()> make;
        const char *told, *toldOther;
    } gestures[] = {
        {"it comes over a part", [&] { MoveTo(places[0]); }, "Preactivate", ""},
        {"it moves on it", [&] { MoveTo(places[0], 5); }, "Move", ""},
        {"it trembles", [&] { MoveTo(places[0], 7); }, "", ""},
        {"it comes over the other one", [&] { MoveTo(places[1]); }, "EndPreactivate", "Preactivate"},
        {"and back", [&] { MoveTo(places[0]); }, "Preactivate", "EndPreactivate"},
        {"a drag across the other one",
         [&] { user->Press(1), MoveTo(places[0], 20), MoveTo(places[1]), user->Release(1); },
         "Activate BeginManipulate Manipulate Manipulate EndManipulate", "Preactivate"},
        {"a click", [&] { user->Click(); }, "EndActivate", "Activate BeginManipulate EndManipulate Preactivate"},
        {"a second one", [&] { user->Click(); }, "", "Edit"},
        {"into the void", [&] { user->Move(5, 5); }, "", "EndPreactivate"},
    };
    // Take hands over what was told since the last Take, so both texts belong to this gesture
    // alone.
    for (const auto& [what, make, told, toldOther] : gestures) {
        make();
        EXPECT_EQ(steps[0].Take(), told) << what;
        EXPECT_EQ(steps[1].Take(), toldOther) << what;
    }
}

/// It may be gone before the picture stands that a drag has asked for.
TEST_F(Mouse, LeavesNoPartHighlighted)
{
    const struct
    {
        const char* what;
        std::function<void()> leave;
    } ways[] = {
        {"to the background", [&] { user->Move(5, 5); }},
        {"to another window", [&] { user->Leave(); }},
    };
    for (const auto& [what, leave] : ways) {
        // Coming to rest on the box first makes sure that it is highlighted before the drag
        // starts.
        MoveTo(places[0]);
        user->Wait(1000);
        user->Press(1);
        MoveTo(places[0], 20);
        // Makes a picture due just before the release, so that the button goes up and the cursor
        // leaves while it is still outstanding. The wait after leaving gives the viewer time to
        // catch up.
        viewer->Draw();
        user->Release(1);
        leave();
        user->Wait(1000);
        EXPECT_EQ(manipulators[0]->GetInteractiveState(), QRTManipIdle) << what;
    }
    // The steps were not taken during the loop, so the text holds both rounds, and just its end is
    // compared. A highlight that had not been ended would lack the EndPreactivate before the last
    // Preactivate.
    MoveTo(places[0]);
    EXPECT_THAT(steps[0].Take(), testing::EndsWith("EndPreactivate Preactivate")) << "it comes back to the same place";
}

/// Who hides part after part need not move the mouse.
TEST_F(Mouse, ClicksOnWhatIsThereNow)
{
    // Without such a pause the next click would count as the second half of a double click and
    // bring an Edit.
    constexpr int LongerThanADoubleClick = 1000;
    MoveTo(places[0]);
    user->Click();
    steps[0].Take();
    // Hides the box under the resting cursor. The click that follows hits the background, so the
    // box loses first its highlight and then its activation.
    boxes[0]->SetShowMode(1, 0);
    viewer->Draw();
    user->Wait(LongerThanADoubleClick);
    user->Click();
    EXPECT_EQ(steps[0].Take(), "EndPreactivate EndActivate");
    // Shows the box again. Preactivate has to come before Activate although no move has announced
    // the part.
    boxes[0]->SetShowMode(0, 0);
    viewer->Draw();
    user->Wait(LongerThanADoubleClick);
    user->Click();
    EXPECT_THAT(steps[0].Take(), testing::StartsWith("Preactivate Activate"));
}

/// The hand rests on one part, trembles onto its neighbour, and clicks there.
TEST_F(Mouse, ClicksOnThePartUnderItAfterTheShortestWay)
{
    // Asks the viewer directly whether a pick at column x, in the row of the first box, would
    // choose that box's manipulator. It requests a new pick afterwards, so that the probe's result
    // doesn't serve for the user's next event.
    const auto isOnBox = [&](int x) {
        QRTPickPathList hits;
        QRTPickPath path;
        viewer->IncrementPick(static_cast<float>(x), places[0].y, hits, 0);
        const bool isOn = viewer->ChooseManipulator(hits, path) == manipulators[0];
        viewer->DoPickNextTime();
        return isOn;
    };
    // Walks to the right pixel by pixel. It ends because there is a gap between the boxes, where
    // the first manipulator is no longer chosen.
    int border = static_cast<int>(places[0].x); // the first pixel beside the box
    while (isOnBox(border))
        ++border;
    const auto y = static_cast<int>(places[0].y);
    // The two places are two pixels apart, on either side of the border, which is as little as the
    // tremble in DrivesTheManipulatorUnderIt. The move alone may thus go unnoticed, and the click
    // has to look again.
    const struct
    {
        const char* what;
        int from, to;
        bool isTaken;
    } cases[] = {
        {"off the part", border - 1, border + 1, false},
        {"onto the part", border + 1, border - 1, true},
    };
    for (const auto& [what, from, to, isTaken] : cases) {
        // Goes by way of the background and rests there, so that the case before leaves neither a
        // highlight nor half a double click.
        user->Move(5, 5);
        user->Wait(1000);
        user->Move(from, y);
        user->Wait(1000);
        user->Move(to, y);
        user->Wait(1000);
        // Drops what the moves told, so that the text below comes from the click.
        steps[0].Take();
        user->Click();
        // The blank keeps EndActivate from matching. It also requires a step before Activate, as
        // in "Preactivate Activate": the click itself has to find the part first.
        EXPECT_EQ(steps[0].Take().find(" Activate") != std::string::npos, isTaken) << what;
    }
}

/// The first move came before the picture that was due, the second one is no more than a tremble.
TEST_F(Mouse, FindsThePartOnWhichItTremblesOnceThePictureStands)
{
    // Makes a picture due, so that the move in the next line comes too early for it. Turn then
    // lets it be drawn.
    viewer->Draw();
    MoveTo(places[0]);
    Turn();
    // One pixel alone would count as a tremble. It has to be looked at nevertheless, because the
    // move before it found nothing, and the part must be told of it exactly once.
    MoveTo(places[0], 1);
    user->Wait(100);
    EXPECT_EQ(steps[0].Take(), "Preactivate");
}

/// It asks for the next frame before the hand moves on.
TEST_F(Mouse, DragsAPartWhileTheHostAnimatesAnother)
{
    MoveTo(places[0]);
    user->Press(1);
    // Drops the steps of the move and the press, so that what remains to be counted comes from the
    // drag.
    steps[0].Take();
    // A frame is due at each of the six moves, from 10 to 60 pixels. They come out as three
    // Manipulate: moves may be merged while frames are due, but the drag doesn't starve until the
    // host stops drawing.
    for (int i = 1; i <= 6; ++i) {
        viewer->Draw();
        MoveTo(places[0], 10 * i);
    }
    EXPECT_EQ(steps[0].Take(), "Manipulate Manipulate Manipulate");
    user->Release(1);
}

/// A move that came while a frame was due elects nothing until the button is pressed.
TEST_F(Mouse, MayEndItsViewerWhileAPressRepeatsTheMoveBeforeIt)
{
    // As the father of a manipulator it takes the first notification as the order to close the
    // viewer.
    struct Closer : QRTCommand
    {
        explicit Closer(QRTRef<QRTViz3DWebViewer>& viewer) : viewer(viewer) {}
        int AnalyseNotification(QRTCommand*, QRTNotification*) override
        {
            viewer = {};
            return 1;
        }
        // Refers to the reference held by Stage, not to a copy, so emptying it here lets go of the
        // viewer that the test looks at.
        QRTRef<QRTViz3DWebViewer>& viewer;
    } closer(viewer);
    // From now on closer hears the first manipulator instead of steps[0].
    manipulators[0]->SetFather(&closer);
    viewer->Draw();
    MoveTo(places[0]);
    // The move has not reached the manipulator yet, because a frame is due. Were the viewer gone
    // here, the press below would not be what ends it, hence an assertion that stops the test.
    ASSERT_TRUE(viewer);
    // The press first repeats the move, which notifies closer, so the viewer disappears while the
    // window is still handling the press.
    user->Press(1);
    EXPECT_FALSE(viewer);
}

/// The fourth button of a device, and releases that another window took.
TEST_F(Mouse, LeavesNothingHeldWhenAReleaseGetsLost)
{
    QRTMouseDevice& mouse = *viewer->GetMouseDevice();
    MoveTo(places[0]);
    user->Press(1);
    MoveTo(places[0], 20);
    steps[0].Take();
    // The place where the drag stands. The events below go straight to the window from here, past
    // the simulated user.
    const auto x = static_cast<int>(places[0].x) + 20, y = static_cast<int>(places[0].y);
    // Another button during the drag breaks it off: the part hears EndManipulate, and the device
    // turns to navigating.
    GetWindow().HandleMouseButtonEvent(4, 0, 1, x, y);
    EXPECT_EQ(steps[0].Take(), "EndManipulate Preactivate");
    EXPECT_EQ(mouse.GetState(), QRTMouseNavigates);
    // No release has come for either button. This move, with zeros after its place, has to be
    // enough to bring the device to rest.
    GetWindow().HandleMouseMove(x + 10, y, 0, 0, 0);
    EXPECT_EQ(mouse.GetState(), QRTMouseIdle);
    EXPECT_EQ(mouse.IsUsed(), 0);
    // The simulated user still holds the first button from the beginning of the test, so this
    // release arrives late, at a device that is already idle.
    user->Release(1);
}

TEST_F(Mouse, LooksRoundWithTheMiddleButton)
{
    // A copy, because the viewpoint itself moves during the drag.
    const QRTMathPointf eye = viewer->GetMain3DViewpoint()->GetOrigin();
    MoveTo(places[0]);
    user->Press(2);
    for (int i = 1; i < 5; ++i)
        MoveTo(places[0], 10 * i);
    user->Release(2);
    EXPECT_GT((viewer->GetMain3DViewpoint()->GetOrigin() - eye).Length(), 1);
    EXPECT_EQ(viewer->GetMouseDevice()->GetState(), QRTMouseIdle);
}

/// Whoever has added that one ends it then, with its editor.
TEST_F(Mouse, MovesTheViewBeforeOnceAnotherOneIsRemoved)
{
    // Stays with the viewer throughout, while the two others come and go in front of it.
    QRT3DViewpoint& own = *viewer->GetMain3DViewpoint();
    const auto inset = QRTMake<QRT3DViewpoint>(own);
    const auto sheet = QRTMake<QRT2DViewpoint>();
    using Mode3D = QRTBasic3DViewpointEditorMode;
    // Not const, because the loop empties each editor. One view is a copy of the viewer's camera
    // and the other is a drawing, so both kinds of editors have their turn.
    struct
    {
        QRTViewpoint* view;
        QRTRef<QRTViewpointEditor> editor;
    } others[] = {
        {inset.Get(), QRTRef<QRTViewpointEditor>::Take(new QRTBasic3DViewpointEditor("Inset", *inset, Mode3D::Pan))},
        {sheet.Get(),
         QRTRef<QRTViewpointEditor>::Take(new QRT2DViewpointEditor("Sheet", *sheet, QRT2DViewpointEditor::Pan2D))},
    };
    // Drags with the middle button and tells whether the viewer's own camera has moved, whichever
    // view is the main one at that time.
    const auto movesOwn = [&] {
        const QRTMathPointf before = own.GetOrigin();
        user->Move(100, 100), user->Press(2), user->Move(150, 120), user->Move(180, 120), user->Release(2);
        return own.GetOrigin() != before;
    };
    for (auto& [view, editor] : others) {
        viewer->AddViewpoint(view, QRTPlacedInFront);
        viewer->SetViewpointEditor(view, editor.Get());
        viewer->SetMainViewpoint(view);
        EXPECT_FALSE(movesOwn());
        // The view goes while it is still the main one, and its editor right after it. The next
        // drag must then reach the viewer's own camera and not the editor that was let go.
        viewer->RemoveViewpoint(view);
        editor = {};
        EXPECT_TRUE(movesOwn());
        // The next round starts with the viewer's own camera as the main view again.
        viewer->SetMainViewpoint(&own);
    }
}

/// A command ends, or another style is chosen, while the button is down.
TEST_F(Mouse, LeavesNothingMovingWhenADragIsBrokenOff)
{
    using Viewer = QRTViz3DViewer;
    // The numbers that SetNavigationStyle takes for the two styles used below.
    constexpr int TurnAround = 0, Fly = 2;
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // Looks at the camera twice with a pause between, because a movement that goes on by itself
    // would not show in a single look. The animation and the dynamic mode have to be over as well.
    const auto expectRest = [&](const char* what) {
        user->Wait(100);
        const QRTMathPointf eye = camera.GetOrigin();
        user->Wait(100);
        EXPECT_EQ(camera.GetOrigin(), eye) << what;
        EXPECT_FALSE(camera.IsAnimated()) << what;
        EXPECT_EQ(l_QRTSupport::IsDynamicMode(), 0u) << what;
    };
    for (const auto& [type, what] :
         {std::pair(Viewer::Rotate, "turning"), std::pair(Viewer::Pan, "panning"), std::pair(Viewer::Tilt, "tilting"),
          std::pair(Viewer::ZoomArea, "framing"), std::pair(Viewer::DefineViewpoint, "placing a camera"),
          std::pair(Viewer::Fly, "flying")}) {
        // Starts each kind of manipulation, drags it part of the way and stops it with the button
        // still down.
        viewer->StartViewpointManipulation(type);
        user->Move(100, 100), user->Press(1), user->Move(120, 110), user->Move(150, 120);
        viewer->StopViewpointManipulation();
        // Taken after the stop: what the drag did until then may stay, but the rest of the move
        // and the release must add nothing.
        const QRTMathPointf eye = camera.GetOrigin();
        user->Move(200, 200), user->Release(1);
        EXPECT_EQ(camera.GetOrigin(), eye) << what;
        expectRest(what);
    }
    viewer->SetNavigationStyle(Fly);
    // In this style a click of the first button while the middle one is held sets the camera
    // going, as the check below confirms before the style is changed.
    user->Press(2), user->Click(1), user->Move(150, 100);
    EXPECT_TRUE(camera.IsAnimated());
    viewer->SetNavigationStyle(TurnAround);
    expectRest("another style");
    // The button pressed under the old style goes up under the new one, which must not start the
    // movement again.
    user->Release(2);
    expectRest("and the release");
    user->Move(100, 100), user->Press(2), user->Move(150, 120);
    EXPECT_TRUE(camera.IsAnimated());
    // Here the main view changes in the middle of the drag, so the last move and the release come
    // while the drawing is the main one. The camera has to be at rest when it comes back.
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    user->Move(180, 120), user->Release(2);
    viewer->SetMainViewpoint(&camera);
    expectRest("another view");
}

/// The next drag with the first button is the view's; then the parts have the mouse again.
TEST_F(Mouse, MovesTheViewOnceWhereTheHostAsksForIt)
{
    struct Listener : QRTEventSubscriber
    {
        // Counts the ends, so that a drag that ended twice would be noticed as well as one that
        // never ended.
        void Hear(const char*, void*, QRTNotification*, void*, int) { ++ends; }
        int ends = 0;
    } listener;
    listener.AddCallback(viewer.Get(), QRTViz3DViewer::NAVIGATION_VIEWPOINT_ACTION_ENDED(), &Listener::Hear);
    // Without animation the camera has reached its goal after Turn and can be measured at once.
    QRTSetViewpointAnimationMode(0);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // The last two columns say whether the sight direction leaves the vertical and whether the
    // focus distance shrinks. An area does both, and panning does neither.
    const struct
    {
        const char* what;
        QRTViz3DViewer::ViewpointManipulationType type;
        bool turns, comesNearer;
    } cases[] = {
        {"rotate", QRTViz3DViewer::Rotate, true, false},
        {"pan", QRTViz3DViewer::Pan, false, false},
        {"zoom", QRTViz3DViewer::Zoom, false, true},
        {"zoom area", QRTViz3DViewer::ZoomArea, true, true},
    };
    int ends = 0;
    for (const auto& [what, type, turns, comesNearer] : cases) {
        // Back to the first position, since the distances below are measured from it and places[0]
        // fits no other.
        camera.Set(QRTMathPointf(10, 0, 60), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(60);
        user->Wait(1000); // no second click
        MoveTo(places[0]);
        steps[0].Take();
        viewer->StartViewpointManipulation(type);
        user->Press(1);
        // Five moves, the last one 50 pixels to the right and 40 up from the part.
        for (int i = 1; i < 6; ++i)
            user->Move(static_cast<int>(places[0].x) + 10 * i, static_cast<int>(places[0].y) - 8 * i);
        user->Release(1);
        Turn();
        EXPECT_EQ(listener.ends, ++ends) << what;
        EXPECT_EQ(viewer->GetManipulatedViewpointEditor(), nullptr) << what;
        // The search also finds BeginManipulate and EndManipulate. The press happened on the part,
        // which must have been passed over from beginning to end.
        EXPECT_THAT(steps[0].Take(), testing::Not(testing::HasSubstr("Manipulate"))) << what;
        EXPECT_GT(camera.GetOrigin().DistanceTo({10, 0, 60}), 1) << what;
        // Looking straight down z is -1. It passes -0.999 once the camera has turned by more than
        // about 2.6 degrees.
        EXPECT_EQ(camera.GetSightDirection().z > -0.999f, turns) << what;
        EXPECT_EQ(camera.GetFocusDistance() < 59, comesNearer) << what;
    }
    // Walking may use a vertical of its own while it lasts. Afterwards the viewer has to have the
    // one from before.
    const QRTMathDirectionf vertical = viewer->GetVertical();
    viewer->StartViewpointManipulation(QRTViz3DViewer::Walk);
    user->Press(1), user->Move(100, 100), user->Release(1);
    EXPECT_EQ(viewer->GetVertical(), vertical) << "after a walk";
    camera.Set(QRTMathPointf(10, 0, 60), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    user->Wait(1000);
    // Enters the part anew from the background, with the camera back in place, to see that an
    // ordinary drag belongs to it again.
    user->Move(5, 5);
    MoveTo(places[0]);
    user->Press(1);
    MoveTo(places[0], 20);
    user->Release(1);
    EXPECT_THAT(steps[0].Take(), testing::HasSubstr("BeginManipulate Manipulate EndManipulate"));
}

TEST(SheetMouse, MovesTheDrawingOnceWhereTheHostAsksForIt)
{
    // There is no Stage here to do this, so it comes first, before the viewer is made.
    GivePlainWindowsToViewers();
    using Viewer = QRTViz2DWebViewer;
    const auto viewer = QRTMake<Viewer>("Sheet", Width, Height);
    viewer->Create(nullptr);
    QRTTestInput user(*static_cast<QRTGraphicWindow&>(*viewer->GetSupport()).GetDrawingArea());
    const QRT2DViewpoint& view = *viewer->GetMain2DViewpoint();
    const struct
    {
        const char* what;
        Viewer::ViewpointManipulationType type;
        bool moves, zooms;
    } cases[] = {
        {"pan", Viewer::Pan, true, false},
        {"zoom", Viewer::Zoom, false, true},
        {"an area", Viewer::ZoomArea, true, true},
        {"nothing", Viewer::Nothing, false, false},
    };
    for (const auto& [what, type, moves, zooms] : cases) {
        // The model point in the middle of the window tells a move from a zoom: zooming alone
        // keeps it there. Each case is measured from where the one before has left the drawing.
        const QRTMathPoint2Df middle = viewer->GetModelCoordinates({Width / 2, Height / 2});
        const float zoom = view.GetZoom();
        user.Wait(1000);
        user.Move(100, 100);
        viewer->SetViewpointManipulation(Viewer::Pan); // its place is taken
        viewer->SetViewpointManipulation(type);
        // The same drag twice: the first one belongs to the chosen manipulation, and the second
        // must leave the drawing where it is.
        for (const bool isFirst : {true, false}) {
            const QRTMathPoint2Df before = view.GetOrigin();
            user.Press(1), user.Move(130, 110), user.Move(150, 140), user.Release(1);
            EXPECT_TRUE(isFirst || view.GetOrigin() == before) << what;
        }
        // The tolerance is a length in the model and shrinks as the zoom grows: at a zoom of 2 it
        // is 0.0005.
        EXPECT_EQ(viewer->GetModelCoordinates({Width / 2, Height / 2}).DistanceTo(middle) > 1e-3f / zoom, moves)
            << what;
        EXPECT_EQ(view.GetZoom() != zoom, zooms) << what;
    }
}

/// A handle below a part that has one of its own.
TEST_F(Mouse, DrivesTheManipulatorOfAWay)
{
    ToldSteps hand;
    // The way leads from the viewpoint over the scene to the bag that places the first box. It
    // ends one step above the box, which has its own manipulator.
    auto* const path = new QRTRepPath(viewer->GetMain3DViewpoint());
    path->AddRep(*scene);
    path->AddRep(*(*scene->GetChildren())[0]);
    auto* const way = new QRTVizBasePathElementRep(path, 0);
    path->Release();
    auto* const handle = new QRTManipulator(&hand, "Handle", way);
    // The first round removes a way that was never added, which must do no harm. The last one
    // shows that the box gets the mouse back after a real removal.
    for (const bool isKnown : {false, true, false}) {
        if (isKnown)
            viewer->AddManipOnRepPath(way);
        else
            viewer->RemoveManipOnRepPath(way);
        user->Move(5, 5);
        // Empties all three texts after the cursor has left the parts, so that the next move is
        // judged alone.
        hand.Take(), steps[0].Take(), steps[1].Take();
        MoveTo(places[0]);
        // Once its way is known the handle wins over the box's own manipulator, although the box
        // lies deeper in the path.
        EXPECT_EQ(hand.Take(), isKnown ? "Preactivate" : "");
        EXPECT_EQ(steps[0].Take(), isKnown ? "" : "Preactivate");
        MoveTo(places[1]);
        // The second box hangs from the same scene but under another bag, so the handle's way
        // doesn't cover it.
        EXPECT_EQ(steps[1].Take(), "Preactivate") << "another way";
    }
    // The manipulator goes before the element that it was made for.
    handle->Destroy();
    way->Destroy();
}

TEST_F(Mouse, IsAllOfTheIndicatorInFront)
{
    ToldSteps hand;
    auto* const indicator = new QRT3DIndicator(&hand, "In front", *viewer->GetMain3DViewpoint());
    // The call hands back the indicator that was there before, and here there was none.
    EXPECT_EQ(viewer->SetForegroundIndicator(indicator), nullptr);
    MoveTo(places[0]);
    user->Click();
    // The cursor stands on the first box, yet the whole click goes to the indicator and the box
    // hears nothing.
    EXPECT_EQ(hand.Take(), "Preactivate Activate BeginManipulate EndManipulate Preactivate");
    EXPECT_EQ(steps[0].Take(), "");
    // Destroyed without being taken from the viewer first. The viewer has to forget it by itself,
    // and the box below reacts to the mouse again.
    indicator->Destroy();
    EXPECT_EQ(viewer->GetForegroundIndicator(), nullptr);
    user->Move(5, 5);
    MoveTo(places[0]);
    EXPECT_EQ(steps[0].Take(), "Preactivate");
}

/// Of the view and of its parts.
TEST_F(Mouse, HasItsViewerTellWhatItDoes)
{
    struct Ears : QRTEventSubscriber
    {
        void HearView(const char* event, void*, QRTNotification*, void*, int)
        {
            told += event == QRTVizViewer::VIEWER_BEGIN_VIEWPOINT_MANIPULATION() ? "begins " : "ends ";
        }
        // The type serves as an index into the seven names, so their order has to follow the
        // numbers of the types, and a new type needs a name here.
        void HearStep(const char*, void* data, QRTNotification*, void*, int)
        {
            // clang-format off
            static const char* const names[] = {"preactivate", "move over", "move", "end preactivate", "begin", "activate", "context"};
            // clang-format on
            const auto& update = *static_cast<const QRTManipulatorUpdate*>(data);
            told += std::string(names[update.GetType()]) + (update.GetManipulator() == part ? " the part, " : ", ");
        }
        // Set before the callbacks are added, because HearStep compares with it.
        const QRTManipulator* part;
        std::string told;
    } ears;
    ears.part = manipulators[0];
    ears.AddCallback(viewer.Get(), QRTVizViewer::VIEWER_BEGIN_VIEWPOINT_MANIPULATION(), &Ears::HearView);
    ears.AddCallback(viewer.Get(), QRTVizViewer::VIEWER_END_VIEWPOINT_MANIPULATION(), &Ears::HearView);
    user->Press(2), user->Move(100, 100), user->Release(2);
    EXPECT_EQ(ears.told, "begins ends ");
    // The drag has moved the camera, and places fits the first position only.
    viewer->GetMain3DViewpoint()->Set(QRTMathPointf(10, 0, 60), QRTMathDirectionf(0, 0, -1),
                                      QRTMathDirectionf(0, 1, 0));
    user->Move(5, 5);
    // Added after the drag, so that the steps from before are not heard.
    ears.AddCallback(viewer.Get(), QRTVizViewer::VIEWER_UPDATE_MANIPULATOR(), &Ears::HearStep);
    ears.told.clear();
    MoveTo(places[0]);
    user->Click();
    // The first entry names no part: what the cursor leaves in the background doesn't belong to
    // the first box's manipulator. A click ends with the part highlighted again, because the
    // cursor is still on it.
    EXPECT_EQ(ears.told,
              "end preactivate, preactivate the part, activate the part, begin the part, preactivate the part, ");
}

/// Where the host lets the user take hold of them.
TEST_F(Mouse, ShowsTheDrawingAfterAClickOnTheAxes)
{
    const float pixelsPerMillimetre = viewer->GetMMInSupportUnit();
    // The place is given in millimetres from the right and lower edges, so it follows the
    // resolution. At 4 pixels per millimetre 9.08 becomes 36 and 7.62 becomes 30, which gives the
    // pixel (364, 270).
    const int x = Width - int(9.08f * pixelsPerMillimetre), y = Height - int(7.62f * pixelsPerMillimetre);
    // The cases build on each other: a click without effect leaves the 3D view, the next one
    // changes to the drawing, and the last one changes back.
    for (const auto& [isPickable, shows3D] : {std::pair(0, 1), {1, 0}, {1, 1}}) {
        viewer->SetAxisPickable(isPickable);
        user->Wait(1000);
        // Comes from 30 pixels away, so that the step onto the axes is more than a tremble. The
        // wait before it keeps two clicks from becoming a double click.
        user->Move(x - 30, y - 30);
        user->Move(x, y);
        user->Click();
        EXPECT_EQ(viewer->GetMainViewpoint()->Is3D(), shows3D) << isPickable;
    }
}

/// What the cursor is on stays there when the wheel turns forward, in both kinds of views.
TEST_F(Mouse, ComesNearerWithTheWheel)
{
    QRTSetViewpointAnimationMode(0);
    // The first case zooms with the local transformation on, the others with it off and a variable
    // set in the environment. The factor holds for two notches: 0.5 makes 30 out of 60, and 0.81,
    // which is 0.9 times 0.9, makes 48.6.
    const struct
    {
        const char* variable;
        QRTProjectionType projection;
        float nearer; // in two notches
    } cases[] = {
        {nullptr, QRTPerspectiveProjection, 0.5f},
        {"QRT_Phase2_Local_Transfo", QRTParallelProjection, 0.5f},
        {"QRT_Phase2_Local_Transfo_2", QRTParallelProjection, 0.81f},
    };
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    MoveTo(places[1]);
    for (const auto& [variable, projection, nearer] : cases) {
        // Set for this round only and removed at its end, as the environment belongs to the whole
        // process and the next case would see it too.
        if (variable)
            setenv(variable, "1", 1);
        viewer->SetLocalTransformation(!variable);
        camera.SetProjectionType(projection);
        camera.Set(QRTMathPointf(10, 0, 60), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(60);
        // Two points on the line of sight through the cursor. The one tried below lies three
        // tenths of the way from the rear to the front one, so before the wheel turns it is seen
        // exactly at the cursor.
        QRTMathPointf under, behind;
        viewer->GetViewpointCoordinatesFromPixel(under, behind, camera, places[1].x, places[1].y);
        const QRTMathPointf seen = behind + (under - behind) * 0.3f;
        const QRTMathPoint2Df before = GetPixel(seen);
        user->Wheel(2);
        Turn();
        EXPECT_NEAR(camera.GetFocusDistance(), 60 * nearer, 0.1f) << projection;
        EXPECT_NEAR(GetPixel(seen).x, before.x, 1) << projection;
        // Three notches back after two forward leave the camera one notch farther away than it
        // started, hence above 60.
        user->Wheel(-3);
        Turn();
        EXPECT_GT(camera.GetOrigin().z, 60) << projection;
        if (variable)
            unsetenv(variable);
    }
    // Now the local transformation is off and no variable is set, so the wheel shifts the drawing
    // instead of zooming the scene.
    const QRTMathPoint2Df origin = viewer->GetMain2DViewpoint()->GetOrigin();
    user->Wheel(1);
    EXPECT_GT(viewer->GetMain2DViewpoint()->GetOrigin().y, origin.y);
}

/// The host shows the pictures in a window of its own, and tells the mouse by messages.
TEST_F(Mouse, ComesNearerToThePlaceThatTheHostTells)
{
    QRTSetViewpointAnimationMode(0);
    const HWND area = GetWindow().GetDrawingArea()->GetHandle();
    const auto x = static_cast<int>(places[1].x), y = static_cast<int>(places[1].y);
    // The cursor waits far from the place in the message, so a zoom around the cursor would miss
    // the part.
    user->Move(5, 5);
    std::int64_t answer = 0;
    // One notch is 120 in the upper half of the word, as Windows sends it. The lower half, which
    // tells of keys and buttons, stays zero.
    QRTMessageLoop::SendMessageTimeout(area, QRTWindowMessage::MouseWheel, std::uint64_t{120} << 16,
                                       QRTMessage::Pack(x, y), 0, &answer);
    Turn();
    EXPECT_LT(viewer->GetMain3DViewpoint()->GetFocusDistance(), 59);
    // The point from which places[1] was computed. Two pixels are allowed, because the message
    // carries whole pixels.
    const QRTMathPoint2Df now = GetPixel(QRTMathPointf(21, 1, 0));
    EXPECT_NEAR(now.x, places[1].x, 2);
    EXPECT_NEAR(now.y, places[1].y, 2);
}

/// As after all was framed with a part that lies far away: kilometres from the eye floats lose the pixels.
TEST_F(Mouse, TakesTheTargetAlongToTheZoomedPart)
{
    QRTSetViewpointAnimationMode(0);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetProjectionType(QRTParallelProjection);
    // Neighbouring floats are 0.125 apart near two million. With the focus of 60 the target starts
    // at z = 1999940, far from the parts at zero, and the zoom has to bring it down to them.
    camera.Set(QRTMathPointf(10, 0, 2e6f), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    camera.SetFocus(60);
    const QRTMathPointf part(21, 1, 0);
    // Computed anew, because places was made for another camera.
    const QRTMathPoint2Df before = GetPixel(part);
    MoveTo(before);
    user->Wheel(2);
    Turn();
    EXPECT_NEAR(camera.GetTarget().z, 0, 10);
    EXPECT_NEAR(camera.GetFocusDistance(), 30, 0.1f);
    EXPECT_NEAR(GetPixel(part).x, before.x, 1);
}

TEST_F(Mouse, TakesTheTargetAlongHoweverItZooms)
{
    const QRTMathPointf part(21, 1, 0);
    // Drags through the middle of the window from one side to the opposite one. For the area dx
    // and dy are 100 and 75, so the frame runs from (100, 75) to (300, 225). For the zoom dy is
    // -50, so the mouse goes up from 200 to 100.
    const auto drag = [&](QRTViz3DViewer::ViewpointManipulationType type, int dx, int dy) {
        viewer->StartViewpointManipulation(type);
        user->Move(Width / 2 - dx, Height / 2 - dy);
        user->Press(1);
        user->Move(Width / 2, Height / 2);
        user->Move(Width / 2 + dx, Height / 2 + dy);
        user->Release(1);
    };
    const struct
    {
        const char* what;
        std::function<void()> zoom;
    } ways[] = {
        {"command", [&] { viewer->ZoomIn(); }},
        {"drag", [&] { drag(QRTViz3DViewer::Zoom, 0, -50); }},
        {"area", [&] { drag(QRTViz3DViewer::ZoomArea, Width / 4, Height / 4); }},
        {"keys",
         [&] {
             const QRTKeybdEvent nearer(QRTKeybdEvent::PageUp, QRTKeybdEvent::Control, QRTKeyIsDown, 0);
             viewer->Get3DViewpointEditor()->HandleKeyboardEvent(&nearer, viewer.Get());
         }},
    };
    QRTSetViewpointAnimationMode(0);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetProjectionType(QRTParallelProjection);
    for (const auto& [what, zoom] : ways) {
        // This time the camera stands exactly above the part, which is therefore seen in the
        // middle and has to stay there, whichever way the zoom goes.
        camera.Set(QRTMathPointf(21, 1, 2e6f), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        camera.SetFocus(60);
        zoom();
        Turn();
        EXPECT_NEAR(camera.GetTarget().z, 0, 10) << what;
        EXPECT_LT(camera.GetFocusDistance(), 55) << what;
        EXPECT_NEAR(GetPixel(part).x, Width / 2, 1) << what;
        EXPECT_NEAR(GetPixel(part).y, Height / 2, 1) << what;
    }
}

/// Which of several views has the keys doesn't matter.
TEST_F(Mouse, ZoomsDrawingsWithControlAndTheWheel)
{
    const auto sheet = QRTMake<QRTViz2DWebViewer>("Sheet", Width, Height);
    sheet->Create(nullptr);
    const QRT2DViewpoint& view = *sheet->GetMain2DViewpoint();
    QRTTestInput overSheet(*static_cast<QRTGraphicWindow&>(*sheet->GetSupport()).GetDrawingArea());
    overSheet.Move(50, 50);
    // The click gives the keys to the 3D view, while the other cursor rests on the sheet. Control
    // thus goes down in one view and the wheel turns in the other.
    user->Click();
    user->KeyDown(QRTKey::Control);
    overSheet.Wheel(1);
    const float zoom = view.GetZoom();
    EXPECT_GT(zoom, 1);
    // With Control the wheel must zoom without scrolling, and without it the reverse: the zoom
    // stays and the origin moves.
    EXPECT_EQ(view.GetOrigin().y, 0);
    user->KeyUp(QRTKey::Control);
    overSheet.Wheel(1);
    EXPECT_EQ(view.GetZoom(), zoom);
    EXPECT_GT(view.GetOrigin().y, 0);
}

/// Also where a move comes again, because it was too fast.
TEST_F(Mouse, KeysCountWhileTheyAreHeld)
{
    QRTSetMouseSpeedValue(50);
    // Reads the keys from the viewer's latest mouse event, so each check has to follow right after
    // the input that it means.
    const auto getKeys = [&] { return viewer->GetMouseVEvent()->GetDeviceEvent()->modifiers; };
    for (const auto& [key, bit] :
         {std::pair(QRTKey::Control, QRTDeviceEvent::Control), std::pair(QRTKey::Shift, QRTDeviceEvent::Shift)}) {
        // A jump of 30 pixels directly after another input, quick enough for the speed that was
        // set above.
        MoveTo(places[0], -30);
        MoveTo(places[0]);
        user->KeyDown(key);
        user->Wheel(1);
        EXPECT_EQ(getKeys(), bit) << key;
        // The key goes up before the press, which must not carry over the key from the wheel
        // event.
        user->KeyUp(key);
        user->Press(1);
        EXPECT_EQ(getKeys(), 0u) << key << ", a click";
        user->Release(1);

        // Now the moves happen with the key down. Once it is up, the wait gives a move that was
        // held back time to come again, and it must then tell the keys as they are now.
        user->KeyDown(key);
        MoveTo(places[0], -30);
        MoveTo(places[0]);
        user->KeyUp(key);
        user->Wait(60);
        EXPECT_EQ(getKeys(), 0u) << key << ", at rest";
    }
    // The setting doesn't belong to this viewer, so it goes back to what Stage sets.
    QRTSetMouseSpeedValue(0);
}

/// What was under it before is highlighted no more, though the mouse rests.
TEST_F(Mouse, KnowsWhatTheWheelBroughtUnderIt)
{
    QRTSetViewpointAnimationMode(0);
    MoveTo(places[0], -30);
    user->Wait(1000);
    EXPECT_EQ(steps[0].Take(), "Preactivate");
    // Four notches back take the box away from under the resting cursor. No move follows, so the
    // end of the highlight has to come from the wheel.
    user->Wheel(-4);
    user->Wait(1000);
    EXPECT_EQ(steps[0].Take(), "EndPreactivate");
}

/// As a selection does that the user outlines.
TEST_F(Mouse, LeavesALockedViewWhereItIs)
{
    using Editor = QRTViewpointEditor;
    // The wheel zooms the scene when the local transformation is on. Otherwise it zooms the
    // drawing with Control and shifts it without, and the lock of each case matches that.
    const struct
    {
        const char* what;
        bool zoomsScene, hasControl;
        int lock;
    } cases[] = {
        {"zoom of the scene", true, false, Editor::LockZoom},
        {"zoom of the drawing", false, true, Editor::LockZoom},
        {"move of the drawing", false, false, Editor::LockTranslation},
    };
    QRTSetViewpointAnimationMode(0);
    // Gathers whatever the wheel can change in these cases, so a single comparison tells whether
    // anything has moved in either view.
    const auto getPlace = [&] {
        const QRT2DViewpoint& drawing = *viewer->GetMain2DViewpoint();
        return std::tuple(viewer->GetMain3DViewpoint()->GetFocusDistance(), drawing.GetZoom(), drawing.GetOrigin().y);
    };
    MoveTo(places[1]);
    for (const auto& [what, zoomsScene, hasControl, lock] : cases) {
        viewer->SetLocalTransformation(zoomsScene);
        if (hasControl)
            user->KeyDown(QRTKey::Control);
        // The second turn, without a lock, proves that the wheel would have had an effect, so that
        // the first one really shows the lock at work.
        for (const bool isLocked : {true, false}) {
            // Both editors get the lock, because the case decides which of them the wheel reaches.
            viewer->Get2DViewpointEditor()->SetTransformationsEventsLocks(isLocked ? lock : 0);
            viewer->Get3DViewpointEditor()->SetTransformationsEventsLocks(isLocked ? lock : 0);
            const auto before = getPlace();
            user->Wheel(1);
            Turn();
            EXPECT_EQ(getPlace() == before, isLocked) << what;
        }
        user->KeyUp(QRTKey::Control);
    }
}

/// However quickly they follow each other, also where one event brings several.
TEST_F(Mouse, CountsEachNotchOfTheWheel)
{
    // With animation the camera is still on its way when the next notch comes. The notches have to
    // add up on the goal, so that is what gets compared, and not the camera.
    QRTSetViewpointAnimationMode(1);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.Set(QRTMathPointf(10, 0, 60), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    camera.SetFocus(60);
    MoveTo(places[1]);
    // First six events with one notch each, then one event with six, forward and back for both.
    for (const int together : {1, 6})
        for (const int direction : {1, -1}) {
            for (int notch = 0; notch < 6; notch += together)
                user->Wheel(direction * together);
            // Two notches halve the distance, so six divide it by 8: 60 becomes 7.5, and six back
            // make it 60 again.
            EXPECT_NEAR(viewer->GetAnimationTarget().GetFocusDistance(), direction > 0 ? 60 / 8.f : 60, 0.1);
        }
    // Ends what is still moving before the setting goes back.
    viewer->AbortAllAnimations(1);
    QRTSetViewpointAnimationMode(0);
}

TEST_F(Mouse, ReachesWhatLiesBehindWithTheArrowKeys)
{
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // Looks along the row, so that the second box lies behind the first.
    camera.Set(QRTMathPointf(-40, 0, 0), QRTMathDirectionf(1, 0, 0), QRTMathDirectionf(0, 1, 0));
    Turn();
    // The line of sight from the eye through this point meets x = 20 at (20, 1.5, 0.75), so one
    // pixel covers both boxes.
    MoveTo(GetPixel(QRTMathPointf(0, 1, 0.5f)));
    EXPECT_EQ(steps[0].Take(), "Preactivate");
    const auto press = [&](int key) { user->KeyDown(key), user->KeyUp(key); };
    std::string told; // there may be more than one hit on the first part
    // Goes deeper key by key until the second box speaks. The limit of ten keeps the test from
    // running on if it never does.
    for (int i = 0; i < 10 && told.empty(); ++i) {
        press(QRTKey::Up);
        told = steps[1].Take();
    }
    EXPECT_EQ(told, "Preactivate");
    press(QRTKey::Down);
    EXPECT_EQ(steps[1].Take(), "EndPreactivate");
}

/// As a host does that asks for what lies under the cursor.
TEST_F(Mouse, TellsAllThatLiesUnderItOneAfterTheOther)
{
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.Set(QRTMathPointf(-40, 0, 0), QRTMathDirectionf(1, 0, 0), QRTMathDirectionf(0, 1, 0));
    Turn();
    // A device and an event apart from those of the viewer, each tied to the other by hand, so
    // that the test decides when something is looked for.
    QRTMouseEvent click;
    QRTViewerEvent event(&click);
    event.SetVizViewer(viewer.Get());
    QRTMouseDevice mouse(viewer.Get(), &event);
    event.SetDevice(&mouse);
    event.GetPickPathUnder();
    EXPECT_EQ(event.MoveToNextPickPath(), 0) << "nothing was looked for";
    const QRTMathPoint2Df place = GetPixel(QRTMathPointf(0, 1, 0.5f));
    mouse.SetCurrentEventMousePoint(place.x, place.y);

    // Asks for a new pick, because the place was set directly and no move has told the viewer of
    // it.
    viewer->DoPickNextTime();
    // A reference on purpose: the event changes this path as it goes on, and getBox reads the
    // current one.
    const QRTPickPath& under = *event.GetPickPathUnder();
    // A full path has the scene, the bag and the box. Whatever has another length counts as
    // background.
    const auto getBox = [&] { return under.Size() != 3 ? '-' : under[2] == boxes[0] ? '0' : '1'; };
    EXPECT_EQ(getBox(), '0');
    for (int round = 0; round < 2; ++round) {
        // Starts the list from the beginning, so the second round has to tell the same as the
        // first.
        event.InitPickPathList();
        std::string told;
        while (event.MoveToNextPickPath())
            told += getBox();
        EXPECT_EQ(told, "0011-") << "the front and the back of each, and the background";
        EXPECT_EQ(getBox(), '-') << "the last one stays";
    }

    // Sets out again from the first hit. StickToNextObject goes on from there, so the front of the
    // first box is missing from the text, and the background is no object to stop at.
    event.GetPickPathUnder();
    std::string told;
    while (mouse.StickToNextObject())
        told += getBox();
    EXPECT_EQ(told, "011");
}

TEST_F(Mouse, CarriesThingsOverParts)
{
    QRTMouseDevice& mouse = *viewer->GetMouseDevice();
    // The kind of the event is a plain number that travels in a pointer, with nothing behind it to
    // read.
    const auto drag = [&](std::intptr_t kind, const QRTMathPoint2Df& at) {
        QRTDragNotification where(static_cast<int>(at.x), static_cast<int>(at.y));
        mouse.DragAndDropInformation(nullptr, &where, reinterpret_cast<void*>(kind));
    };
    // Three calls at the same place bring BeginPreDrop and one PreDrop, so a repetition is not
    // told again. Going on to the other box brings EndPreDrop.
    drag(1, places[0]);
    drag(2, places[0]);
    drag(2, places[0]);
    drag(2, places[1]);
    EXPECT_EQ(steps[0].Take(), "BeginPreDrop PreDrop EndPreDrop");
    EXPECT_EQ(mouse.GetDraggedOverManipulator(), manipulators[1]);
    drag(4, places[1]);
    EXPECT_EQ(steps[1].Take(), "BeginPreDrop Drop Preactivate");

    drag(2, places[0]);
    // The part ends while something is held over it. The device has to forget it, and the last
    // call must get along with nothing below it.
    std::exchange(manipulators[0], nullptr)->Destroy();
    EXPECT_EQ(mouse.GetDraggedOverManipulator(), nullptr);
    drag(3, places[0]);
}

TEST_F(Mouse, IsOverWhatLiesThereOnceAMenuHasClosed)
{
    QRTNotification event;
    // Tells the device that a menu opens, with 1, or closes, with 0, without showing one.
    const auto menu = [&](int isOpen) {
        viewer->GetMouseDevice()->InterpretContextEvent(nullptr, &event, nullptr, isOpen);
    };
    MoveTo(places[0]);
    menu(1);
    // Moves while the menu is open. When it closes, the highlight has to go from the first box to
    // the one where the cursor is then.
    MoveTo(places[1]);
    menu(0);
    EXPECT_EQ(steps[0].Take(), "Preactivate EndPreactivate");
    EXPECT_EQ(steps[1].Take(), "Preactivate");
    menu(1);
    viewer->GetMain3DViewpoint()->SetOrigin({45, 0, 60}); // both lie beside the window
    const QRTMathPoint2Df beside = GetPixel(QRTMathPointf(21, 1, 0));
    // Makes sure that the point really lies to the left of the window, since otherwise the end of
    // the highlight below would prove nothing.
    EXPECT_LT(beside.x, 0);
    MoveTo(beside);
    menu(0);
    EXPECT_EQ(steps[1].Take(), "EndPreactivate");
}

/// A click closes the window, ends the part or asks for a drill.
TEST(MouseSteps, MayDoAnything)
{
    const std::pair<const char*, void (*)(Stage&)> actions[] = {
        {"drills", [](Stage& stage) { stage.viewer->GetMouseDevice()->StartDrill(); }},
        {"ends the manipulator", [](Stage& stage) { std::exchange(stage.manipulators[0], nullptr)->Destroy(); }},
        {"closes the viewer", [](Stage& stage) { stage.viewer = {}; }},
    };
    // Five steps with three actions make fifteen combinations, each on a new stage, because an
    // action may leave it without its viewer or its part.
    for (const char* const when : {"Preactivate", "Activate", "BeginManipulate", "Manipulate", "EndManipulate"})
        for (const auto& [what, act] : actions) {
            Stage stage;
            bool isDone = false;
            // Acts the first time that the step comes. The flag is set before the action runs, so
            // a step that the action itself brings about doesn't start it again.
            stage.steps[0].on = [&, act = act](const std::string& step) {
                if (step == when && !std::exchange(isDone, true))
                    act(stage);
            };
            // Enters the first box, drags it, lets go and moves to the second. The parts are
            // separate functions so that the loop can look between them whether the viewer is
            // still there.
            const std::function<void()> gesture[] = {
                [&] { stage.MoveTo(stage.places[0]); },     [&] { stage.user->Press(1); },
                [&] { stage.MoveTo(stage.places[0], 20); }, [&] { stage.user->Release(1); },
                [&] { stage.MoveTo(stage.places[1]); },
            };
            for (const auto& step : gesture)
                if (stage.viewer)
                    step();
            EXPECT_TRUE(isDone) << when << " " << what;
            if (stage.viewer) {
                // Whatever the action broke off, nothing may be left held, and the second box has
                // to be highlighted at the end as after an ordinary drag.
                EXPECT_EQ(stage.viewer->GetMouseDevice()->GetState(), QRTMouseIdle) << when << " " << what;
                EXPECT_TRUE(stage.steps[1].Take().ends_with("Preactivate")) << when << " " << what;
            }
        }
}
