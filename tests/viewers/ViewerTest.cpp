// The life of viewers, what they tell, and the views that they remember.
#include "Sandbox.h"
#include "looks/ViewModes.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "opengl/Boxes.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTVizPickOptions.h"
#include "primitives2d/QRT2DQuadStripGP.h"
#include "primitives2d/Vis2DLineTypeServices.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DLineRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "settings/QRTLineSettings.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/PlainWindow.h"
#include "support/QRTEPickingAlgo.h"
#include "support/QRTSupport.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewers/QRT2DIndicator.h"
#include "viewers/QRT3DIndicator.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTNotificationDispatcher.h"
#include "viewers/QRTViz2DWebViewer.h"
#include "viewers/QRTViz3DWebViewer.h"
#include "viewers/QRTVizGetVizViewer.h"
#include "viewers/QRTVue.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTVPPriority.h"
#include "viewpoints/QRTVisuAnimation.h"
#include "viewpoints/QRTVisuAnimationWeakRef.h"
#include "window/QRTMessageLoop.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <string>
#include <vector>

namespace {

// Viewers are opened with this size, and the tests project model points to pixels with it too. The
// two uses have to agree, or the computed pixels miss the parts.
constexpr int Width = 400, Height = 300;

struct Viewers : testing::Test
{
    Viewers() { GivePlainWindowsToViewers(); }

    // Makes the viewer and opens its window without a parent. Tests that need a viewer before its
    // window exists call QRTMake themselves and Create later. The returned reference is the one
    // that keeps the viewer alive: whoever empties it ends the viewer.
    template <class Viewer>
    static QRTRef<Viewer> Open(const char* name = "Viewer", std::uint32_t style = 0)
    {
        const auto viewer = QRTMake<Viewer>(name, Width, Height, style);
        viewer->Create(nullptr);
        return viewer;
    }
};

/// Calls a function for every event of a viewer, with the event's own name.
class Listener : public QRTEventSubscriber
{
public:
    // Subscribes to the eight events listed here. The function is stored before the first callback
    // is added, and it is called from within the event, so it may end the viewer while the viewer
    // is still telling.
    Listener(QRTVizViewer& viewer, std::function<void(const std::string& event)> tell) : _tell(std::move(tell))
    {
        using V = QRTVizViewer;
        for (const char* const event :
             {V::VIEWER_BACKGROUND_CHANGED(), V::VIEWER_DESTROYED(), V::VIEWER_MAINVIEWPOINT_CHANGED(),
              V::VIEWER_UPDATE(), V::VIEWER_VIEWMODE_CHANGED(), V::VIEWER_VIEWPOINTEDITOR_SET(),
              V::VIEWER_BEGIN_VIEWPOINT_ANIMATION(), V::VIEWER_END_VIEWPOINT_ANIMATION()})
            AddCallback(&viewer, event, &Listener::Hear);
    }

private:
    void Hear(const char* event, void*, QRTNotification*, void*, int)
    {
        const std::string name(event);
        // Cuts 19 letters in front and 3 behind: "QRTVizViewerVIEWER_UPDATEEvt" has 28 letters, of
        // which 28 - 19 - 3 = 6 are left, "UPDATE". A name built in another way would come out
        // garbled, so the numbers follow the spelling of the events.
        constexpr int Front = 19, End = 3; // "QRTVizViewerVIEWER_" and "Evt"
        _tell(name.substr(Front, name.size() - Front - End));
    }

    const std::function<void(const std::string& event)> _tell;
};

// Lets the message loop run so often, for work that viewers put off until then. With a count of 0
// nothing runs.
void Turn(int count = 5)
{
    for (int i = 0; i < count; ++i)
        QRTMessageLoop::RunOnce(0);
}

} // namespace

TEST_F(Viewers, ComeAndGoByTheHundred)
{
    // The counter is shared by the whole program, so earlier tests may have raised it; the
    // difference is what counts.
    const int ended = PlainWindow::ended;
    auto* const scene = new QRT3DBagRep; // they share it
    for (int i = 0; i < 25; ++i) {
        // The array holds the sole references, so the four viewers end with each round: 25 rounds
        // of 4 make the 100 windows counted below.
        const QRTRef<QRTVizViewer> viewers[] = {QRTRef<QRTVizViewer>(Open<QRTVizViewer>().Get()),
                                                QRTRef<QRTVizViewer>(Open<QRTViz2DViewer>().Get()),
                                                QRTRef<QRTVizViewer>(Open<QRTViz3DWebViewer>().Get()),
                                                QRTRef<QRTVizViewer>(Open<QRTViz2DWebViewer>().Get())};
        for (const QRTRef<QRTVizViewer>& viewer : viewers) {
            viewer->AddRep(scene);
            viewer->Draw();
        }
        // Between 0 and 2 turns, so that some viewers end with their drawing still waiting in the
        // loop and others after it has been worked off.
        Turn(i % 3);
    }
    scene->Destroy();
    EXPECT_EQ(PlainWindow::ended, ended + 100);
    // Starts the walk over the living viewers anew. An immediate null means that the list has kept
    // none of the hundred.
    QRTVizViewer::InitViewerClassList();
    EXPECT_EQ(QRTVizViewer::GetNextClassElement(), nullptr);
}

/// A scene that others show too ends with the last bag that holds it, without a turn of the loop before.
TEST_F(Viewers, LeaveTheirScenesWhenTheyEnd)
{
    auto* const scene = new QRT3DBagRep;
    auto* const sheet = new QRT2DBagRep;
    {
        // Not opened, so the viewer has no window when it ends. Bags of both kinds go into the
        // same viewer, which sorts them into its 3D and its 2D view.
        const auto viewer = QRTMake<QRTViz3DViewer>("Viewer", 100, 100);
        viewer->AddRep(scene);
        viewer->AddRep(sheet);
        EXPECT_EQ(scene->GetNbParents() + sheet->GetNbParents(), 2);
    }
    // Read right after the scope ends and before the loop runs: the bags must have been let go by
    // the end of the viewer itself, since Destroy follows at once.
    EXPECT_EQ(scene->GetNbParents() + sheet->GetNbParents(), 0);
    scene->Destroy();
    sheet->Destroy();
}

TEST_F(Viewers, AreFoundInTheOrderInWhichTheyWereMade)
{
    const auto a = Open<QRTViz3DViewer>("a");
    auto b = Open<QRTViz2DViewer>("b");
    const auto c = Open<QRTVizViewer>("c");
    std::string found;
    // The walk has one shared position, which this call puts back to the start. The loop then
    // changes the set of viewers under the walk: after "b" is read, its last reference goes, and
    // the next call still has to find "c".
    QRTVizViewer::InitViewerClassList();
    while (const QRTVizViewer* const viewer = QRTVizViewer::GetNextClassElement()) {
        found += viewer->GetName().ConvertToChar();
        (new QRTManipulator(nullptr, "Part", nullptr))->Destroy(); // which all viewers hear of
        if (viewer == b.Get())
            b = {};
    }
    EXPECT_EQ(found, "abc");
    // The search by name finds a plain viewer as well, and no longer knows the one that ended
    // during the walk.
    EXPECT_EQ(QRTGetWebViewerByName("c"), c.Get());
    EXPECT_EQ(QRTGetWebViewerByName("b"), nullptr);
}

TEST_F(Viewers, AreFoundInWindowsOfTheApplication)
{
    // Static, because the access function is a lambda without captures and can reach nothing else
    // of this test.
    static QRTVizViewer* inside;
    const auto viewer = Open<QRTViz3DViewer>();
    inside = viewer.Get();
    EXPECT_EQ(QRTVizGetVizViewer(nullptr), nullptr);
    EXPECT_EQ(QRTVizSetViewerAccessFunc([](QRTViewer*) { return inside; }), 0);
    EXPECT_EQ(QRTVizGetVizViewer(nullptr), inside);
    // Taken out again before the viewer ends; otherwise later tests would be given a pointer to a
    // viewer that is gone.
    EXPECT_EQ(QRTVizSetViewerAccessFunc(nullptr), 0);
    EXPECT_EQ(QRTVizGetVizViewer(nullptr), nullptr);
}

TEST_F(Viewers, WriteTheirLinesOfLettersToAFileOnRequest)
{
    constexpr int Lettered = 40, Letters = 2;
    unsigned short pattern, ratio, type;
    // The line types are a table for the whole program. The old values of this entry are fetched
    // first and put back as soon as the file has been written, before the checks that may leave
    // the test early.
    QRTGetLinetype(Lettered, &pattern, &ratio, &type, nullptr);
    QRTSetLinetype(Lettered, 3, 1, Letters);
    Sandbox sandbox;
    sandbox.Set("QRTTemp", sandbox.folder);
    const auto viewer = Open<QRTViz2DViewer>();
    QRT2DLineRep* reps[2];
    for (const int i : {0, 1}) {
        reps[i] = new QRT2DLineRep(QRTMathPoint2Df(0, 0), QRTMathPoint2Df(3, 4));
        QRTGraphicAttributeSet look;
        // One line gets the ordinary type 1 and the other the lettered type. Just the lettered one
        // belongs in the file, hence the count of 1 below although two lines are shown.
        look.SetLineType(i ? Lettered : 1);
        reps[i]->SetGraphicAttributeSet(look);
        viewer->AddRep(reps[i]);
    }
    QRTVizViewer::SetCurrentViewer(viewer.Get());
    QRTSupport support(Width, Height, nullptr);
    Vis2DLineTypeServices::StreamGPWith2DLineTypeToFile(support);
    QRTSetLinetype(Lettered, pattern, ratio, type);
    const std::string written = sandbox.Read("Vis2DLineTypeServices_Input");
    // The file begins with two numbers of 32 bits: how many lines follow and how many bytes. A
    // file of 8 + n bytes must therefore say 1 and n.
    std::uint32_t header[2] = {};
    ASSERT_GT(written.size(), sizeof(header));
    // Copied, since the letters of a string need not be aligned for reading them as numbers.
    std::memcpy(header, written.data(), sizeof(header));
    EXPECT_EQ(header[0], 1u) << "lines";
    EXPECT_EQ(header[1], written.size() - sizeof(header));
    for (QRT2DLineRep* const rep : reps)
        rep->Destroy();
}

TEST_F(Viewers, MayEndInsideTheirOwnEvents)
{
    // Each step makes the viewer send the event named beside it. SetMainViewpoint stands there
    // twice, because it sends two events and the viewer may end in either.
    const std::pair<const char*, std::function<void(QRTVizViewer&)>> steps[] = {
        {"VIEWMODE_CHANGED", [](QRTVizViewer& viewer) { viewer.SetViewMode(1, 0); }},
        {"BACKGROUND_CHANGED", [](QRTVizViewer& viewer) { viewer.SetBackgroundColor(1, 0, 0, 1); }},
        {"MAINVIEWPOINT_CHANGED", [](QRTVizViewer& viewer) { viewer.SetMainViewpoint(viewer.GetMain2DViewpoint()); }},
        {"VIEWPOINTEDITOR_SET", [](QRTVizViewer& viewer) { viewer.SetMainViewpoint(viewer.GetMain2DViewpoint()); }},
        {"UPDATE", [](QRTVizViewer& viewer) { viewer.GenerateUpdateEvent(); }},
    };
    for (const auto& [name, step] : steps) {
        auto viewer = Open<QRTViz3DViewer>();
        std::string heard;
        // Emptying the reference ends the viewer inside its own call. That sends DESTROYED through
        // this same function once more, while the outer call is still running; the name differs
        // then, so nothing is emptied twice.
        const Listener listener(*viewer, [&](const std::string& event) {
            heard += event + " ";
            if (event == name)
                viewer = {};
        });
        step(*viewer);
        // Events that are put off until the loop runs get their chance here, so both kinds pass
        // through the same checks.
        Turn();
        EXPECT_FALSE(viewer) << name;
        // Nothing may be heard after DESTROYED, not even from the call that was under way when the
        // viewer ended.
        EXPECT_TRUE(heard.ends_with("DESTROYED ")) << name << ": " << heard;
    }

    // Ends the viewer from events that others send on its way: first its viewpoint, then its
    // window. The viewer's methods are still on the stack then and must not touch their object
    // when the event returns.
    struct Closer : QRTEventSubscriber
    {
        QRTRef<QRTViz3DViewer> viewer;
        void Close(const char*, void*, QRTNotification*, void*, int) { viewer = {}; }
    } closer;
    closer.viewer = Open<QRTViz3DViewer>();
    closer.AddCallback(closer.viewer->GetMain3DViewpoint(), QRTViewpoint::VIEWPOINT_ANIMATION_STARTED(),
                       &Closer::Close);
    closer.viewer->AnimateViewpoint(QRT3DViewpoint());
    // Checked without a turn of the loop, so the start of an animation is told from within
    // AnimateViewpoint.
    EXPECT_FALSE(closer.viewer);

    closer.viewer = Open<QRTViz3DViewer>();
    closer.AddCallback(closer.viewer->GetSupport(), QRTGraphicWindow::GRAPHICWINDOW_RESIZE(), &Closer::Close);
    closer.viewer->Resize(50, 70);
    EXPECT_FALSE(closer.viewer);
}

TEST_F(Viewers, AnswerTheirHostWhileTheyClose)
{
    // Takes over the last reference and gives it up while listening. The answers are asked for
    // inside the event, through a plain pointer that the caller has kept, so they show whether the
    // viewer is still whole when it tells of its end.
    const auto close = [](auto viewer, const std::function<bool()>& answers, const char* kind) {
        bool isRight = false;
        std::string heard;
        const Listener listener(*viewer, [&](const std::string& event) {
            heard += event + " ";
            isRight = answers();
        });
        viewer = {};
        EXPECT_TRUE(isRight) << kind;
        EXPECT_EQ(heard, "DESTROYED ") << kind;
    };
    QRTRef<QRTViz3DViewer> scenes[] = {Open<QRTViz3DViewer>(), QRTRef<QRTViz3DViewer>(Open<QRTViz3DWebViewer>().Get())};
    for (QRTRef<QRTViz3DViewer>& scene : scenes) {
        scene->SetNavigationStyle(2);
        // The pointer is taken before the move, which leaves the reference in the array empty. It
        // may be used inside the event but not after close has returned.
        QRTViz3DViewer* const asked = scene.Get();
        close(
            std::move(scene), [&] { return asked->GetNavigationStyle() == 2 && asked->IsReferenceAxis(); }, "3D");
    }
    auto sheet = Open<QRTViz2DWebViewer>();
    QRTViz2DWebViewer* const asked = sheet.Get();
    const auto answers = [&] {
        // The host may even change something at this moment, not just ask. The bounding box has no
        // finite part because nothing was added to the sheet.
        asked->SetViewpointManipulation(QRTViz2DWebViewer::Pan);
        return asked->Get2DViewpointEditor() && !asked->GetGlobal2DBoundingBox().HasFinitePart();
    };
    close(std::move(sheet), answers, "2D");
}

/// In 3D and in 2D, for as long as it lives.
class Parts
{
public:
    // Puts one box and one line into the viewer, so that there is something to frame in either
    // space. It has to be declared after the viewer that it refers to, so that it goes first and
    // can still take its parts out.
    explicit Parts(QRTVizViewer& viewer) : _viewer(viewer)
    {
        _box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(3, 1e4f, 7), 6.2f, 0));
        _viewer.AddRep(_box);
        _viewer.AddRep(_line);
    }
    // The parts leave the viewer before they are destroyed; it would otherwise be left with parts
    // that no longer exist.
    ~Parts()
    {
        _viewer.RemoveRep(_box);
        _viewer.RemoveRep(_line);
        _box->Destroy();
        _line->Destroy();
    }

private:
    static constexpr float Ends[] = {-3, -2, 5, 4};

    QRTVizViewer& _viewer;
    QRT3DRep* const _box = Boxes::MakeStoredBox();
    QRT2DRep* const _line = new QRT2DLineRep(Ends, 2, 1, QRT2DLineGP::Polyline, QRTTessOrdinary);
};

/// Who changes views in between loses those that he went back from.
TEST_F(Viewers, RememberTwentyViewsInEitherSpace)
{
    for (const bool is3D : {true, false}) {
        // The two viewers have different types, so they are brought to the common base by hand:
        // Detach gives up the reference without releasing it, and Take adopts it without counting
        // once more.
        const auto viewer = QRTRef<QRTVizViewer>::Take(
            is3D ? static_cast<QRTVizViewer*>(Open<QRTViz3DViewer>().Detach()) : Open<QRTViz2DViewer>().Detach());
        const Parts parts(*viewer);
        const auto show = [&](float zoom) { viewer->GetMainViewpoint()->SetZoom(zoom); };
        // Shows the zooms 1 to 21. With twenty remembered, 2 to 21 are left; going back from 21 to
        // 2 takes 19 steps.
        for (int i = 1; i <= 21; ++i)
            show(static_cast<float>(i));
        int steps = 0;
        for (; viewer->IsPreviousViewpoint(); ++steps)
            viewer->DisplayPreviousViewpoint();
        EXPECT_EQ(steps, 19) << is3D;
        EXPECT_FLOAT_EQ(viewer->GetMainViewpoint()->GetZoom(), 2) << is3D;
        // Goes on from 2 to 3. Showing 50 from there drops the zooms 4 to 21 that lay ahead, so
        // there is no next view, and one step back leads to 3 again.
        viewer->DisplayNextViewpoint();
        show(50);
        EXPECT_FALSE(viewer->IsNextViewpoint()) << is3D;
        viewer->DisplayPreviousViewpoint();
        EXPECT_FLOAT_EQ(viewer->GetMainViewpoint()->GetZoom(), 3) << is3D;
        // Asked in 3D alone: going back puts stored views into the main camera, and its mark as
        // the main one must survive that.
        EXPECT_TRUE(viewer->GetMain3DViewpoint()->IsMain3DViewpoint() || !is3D) << "ambiances find it no more";
    }
}

/// Opened, framed again and drawn, a view has nothing to go back to, whether its parts came first or later; nor does that
/// take away what one went back from.
TEST_F(Viewers, RememberOnlyWhatLooksDifferent)
{
    // Four combinations: 3D or 2D, and a window that opens before its parts come or after them.
    for (const auto& [is3D, isOpenFirst] : {std::pair(true, false), {true, true}, {false, false}, {false, true}}) {
        const auto viewer = QRTRef<QRTVizViewer>::Take(
            is3D ? static_cast<QRTVizViewer*>(QRTMake<QRTViz3DViewer>("Viewer", Width, Height).Detach())
                 : QRTMake<QRTViz2DViewer>("Viewer", Width, Height).Detach());
        // Framing, drawing and even a zoom come before there is a part. None of it may be
        // remembered, for an empty view looks the same from everywhere.
        if (isOpenFirst) {
            viewer->Create(nullptr);
            viewer->Reframe();
            viewer->Draw();
            viewer->ZoomIn();
            Turn();
        }
        const Parts parts(*viewer);
        if (!isOpenFirst)
            viewer->Create(nullptr);
        // Frames and draws three times. In 3D the far plane moves from 100 to 101 and 102, which
        // changes the camera but not the picture, so it must not count as a new view.
        const auto frame = [&] {
            for (int i = 0; i < 3; ++i) {
                viewer->Reframe();
                if (is3D)
                    viewer->GetMain3DViewpoint()->SetModelNearAndFarPlanes(1, 100.f + static_cast<float>(i));
                viewer->Draw();
                Turn();
            }
        };
        frame();
        EXPECT_FALSE(viewer->IsPreviousViewpoint()) << is3D;
        // One zoom and one step back leave a view lying ahead. Framing once more lands where the
        // view already is, so that view has to stay within reach.
        viewer->ZoomIn();
        viewer->DisplayPreviousViewpoint();
        frame();
        EXPECT_TRUE(viewer->IsNextViewpoint()) << is3D;
    }
}

/// However many steps set up the camera, with or without events. Later each counts, for a user may be faster than pictures.
TEST_F(Viewers, RememberNothingFromBeforeTheFirstPicture)
{
    for (const bool hasEvents : {true, false}) {
        const auto viewer = QRTMake<QRTViz3DViewer>("Viewer", Width, Height);
        const Parts parts(*viewer);
        QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
        // Four changes of the camera before the window is opened. They prepare the first view and
        // don't count as steps.
        viewer->SetGround({0, 0, 1}, {0, 1, 0});
        viewer->Reframe();
        camera.Set({50, 0, 0}, {0, 1, 0}, {0, 0, 1});
        camera.SetProjectionType(QRTParallelProjection);
        viewer->Create(nullptr);
        // The first picture comes either from the loop or from drawing the window directly, as a
        // host without events would do it. Both have to mark the start of the memory.
        if (hasEvents)
            Turn();
        else
            viewer->GetSupport()->Draw();
        EXPECT_FALSE(viewer->IsPreviousViewpoint()) << hasEvents;

        // No turn of the loop lies between the two zooms, and still they are two steps: after one
        // step back there is another to go, and the second one leads to the origin set above, (50,
        // 0, 0).
        viewer->ZoomIn();
        viewer->ZoomIn();
        Turn();
        viewer->DisplayPreviousViewpoint();
        EXPECT_TRUE(viewer->IsPreviousViewpoint()) << hasEvents;
        viewer->DisplayPreviousViewpoint();
        EXPECT_EQ(camera.GetOrigin(), QRTMathPointf(50, 0, 0)) << hasEvents;
        EXPECT_FALSE(viewer->IsPreviousViewpoint()) << hasEvents;
    }
}

TEST_F(Viewers, RememberATurnWithItsFramingAsOneStep)
{
    const auto viewer = QRTMake<QRTViz3DViewer>("Viewer", Width, Height);
    const Parts parts(*viewer);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    // Turning and framing are two changes of the camera. Without a picture in between, they have
    // to be remembered as one.
    const auto lookAlong = [&](const QRTMathDirectionf& sight) {
        camera.Set({0, 0, 0}, sight, {0, 0, 1});
        viewer->Reframe();
    };
    lookAlong({1, 0, 0});
    viewer->Create(nullptr);
    Turn();
    EXPECT_FALSE(viewer->IsPreviousViewpoint());
    const QRTMathPointf first = camera.GetOrigin();
    // One step back leads to the first view with nothing before it. Had the turn and its framing
    // been kept apart, the place between them would turn up here.
    lookAlong({0, 1, 0});
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(camera.GetOrigin(), first);
    EXPECT_FALSE(viewer->IsPreviousViewpoint());

    // A new focus doesn't change the picture, so it neither adds a step nor takes away the view
    // ahead. It isn't lost either: after going on and back again, the camera has the doubled
    // distance that was set last.
    const float farther = 2 * camera.GetFocusDistance();
    camera.SetFocus(farther); // the picture stays the same
    viewer->DisplayNextViewpoint();
    EXPECT_NE(camera.GetOrigin(), first);
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(camera.GetOrigin(), first);
    EXPECT_EQ(camera.GetFocusDistance(), farther);

    const QRTMathPointf shown(50, 0, 0);
    // Here the window is drawn between the move and the framing. The user has seen that picture,
    // so the framing becomes a step of its own and one step back leads to (50, 0, 0).
    camera.SetOrigin(shown);
    viewer->GetSupport()->Draw(); // as scripts do, without events
    viewer->Reframe();
    viewer->DisplayPreviousViewpoint();
    EXPECT_EQ(camera.GetOrigin(), shown);
}

/// Two cameras side by side, or one behind the other, of which the user moves one after the other.
TEST_F(Viewers, RememberTheViewsOfEachCamera)
{
    for (const bool isBeside : {true, false}) {
        const auto viewer = Open<QRTViz3DViewer>();
        const Parts parts(*viewer);
        QRT3DViewpoint& left = *viewer->GetMain3DViewpoint();
        QRT3DRep* const box = Boxes::MakeStoredBox();
        box->SetBoundingElement(QRT3DBoundingSphere({}, 6, 0));
        const auto right = QRTMake<QRT3DViewpoint>();
        right->AddRep(box);
        viewer->AddViewpoint(right.Get(), QRTPlacedInFront);
        // The right half of the window, which is 400 wide. Otherwise both cameras cover the whole
        // window, one in front of the other.
        if (isBeside)
            right->SetGLViewport(200, 0, 200, 300);
        // The moves of the two cameras are mixed on purpose: left, right, left. Each camera has to
        // find its own views again, whatever the other did in between.
        left.SetOrigin({1, 0, 0});
        right->SetOrigin({0, 1, 0});
        left.SetOrigin({2, 0, 0});
        viewer->SetMainViewpoint(right.Get());
        // The right camera has been placed once, but that was before it became the main one, so it
        // has nothing to go back to yet.
        EXPECT_FALSE(viewer->IsPreviousViewpoint());
        right->SetOrigin({0, 2, 0});
        viewer->DisplayPreviousViewpoint();
        EXPECT_EQ(right->GetOrigin(), QRTMathPointf(0, 1, 0));
        EXPECT_FALSE(viewer->IsPreviousViewpoint());
        viewer->SetMainViewpoint(&left);
        // The left camera goes from (2, 0, 0) back to (1, 0, 0), although the last moves were
        // those of the right one, which must stay where it is.
        viewer->DisplayPreviousViewpoint();
        EXPECT_EQ(left.GetOrigin(), QRTMathPointf(1, 0, 0));
        EXPECT_EQ(right->GetOrigin(), QRTMathPointf(0, 1, 0));
        // The second camera and its box were added by the test, so it takes them apart again in
        // the reverse order.
        viewer->RemoveViewpoint(right.Get());
        right->RemoveRep(box);
        box->Destroy();
    }
}

/// Also where it has taken the place of another one. Who goes back from it comes to where it began.
TEST_F(Viewers, RememberAFlightAsOneStep)
{
    // With mode 1 a move takes several frames; the other tests use 0, which gets there in one. The
    // mode holds for the whole program and is put back at the end.
    QRTSetViewpointAnimationMode(1);
    for (const bool is3D : {true, false}) {
        const auto viewer = QRTRef<QRTVizViewer>::Take(
            is3D ? static_cast<QRTVizViewer*>(Open<QRTViz3DViewer>().Detach()) : Open<QRTViz2DViewer>().Detach());
        const Parts parts(*viewer);
        QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
        QRT2DViewpoint& sheet = *viewer->GetMain2DViewpoint();
        const auto getPlace = [&] { return is3D ? camera.GetOrigin().x : sheet.GetOrigin().x; };
        // Starts a flight to the place and returns while it is under way: it runs the loop until
        // the view has moved by at least 1 from its start, and gives up after 1000 turns, so that
        // a flight which doesn't start can't hang the test.
        const auto begin = [&](float place) {
            if (is3D) {
                QRT3DViewpoint target(camera);
                target.SetOrigin({place, 0, 0});
                viewer->AnimateViewpoint(target);
            } else {
                QRT2DViewpoint target(sheet);
                target.SetOrigin({place, 0});
                viewer->AnimateViewpoint(target);
            }
            const float start = getPlace();
            for (int turn = 0; turn < 1000 && std::abs(getPlace() - start) < 1; ++turn)
                QRTMessageLoop::RunOnce(2);
            EXPECT_NE(getPlace(), place) << "it still flies";
        };
        begin(100);
        // With 1, the flight is cut short by jumping to its goal, as the check for 300 below
        // shows.
        viewer->AbortAllAnimations(1);
        // The flight to 300 starts while the one to 200 is under way and takes its place. One step
        // back leads to 100, where the first of the two began, and not to the spot in the air
        // where they changed over.
        begin(200);
        begin(300);
        viewer->AbortAllAnimations(1);
        EXPECT_EQ(getPlace(), 300) << is3D;
        viewer->DisplayPreviousViewpoint();
        EXPECT_EQ(getPlace(), 100) << is3D;
        begin(400);
        // The flight to 400 can be gone back from before it has arrived. Going on afterwards leads
        // to its goal, 400, although the view has not been there yet.
        EXPECT_TRUE(viewer->IsPreviousViewpoint()) << is3D;
        viewer->DisplayPreviousViewpoint();
        EXPECT_EQ(getPlace(), 100) << is3D;
        viewer->DisplayNextViewpoint();
        Turn();
        EXPECT_EQ(getPlace(), 400) << is3D;
    }
    QRTSetViewpointAnimationMode(0);
}

/// Whether its parts hang in groups or not, and also where the box leaves out all of them.
TEST_F(Viewers, FrameWhatACullingBoxHolds)
{
    // The first culling box is a small cube about the middle of the part; the second, 40 wide,
    // holds the part completely.
    for (const float halfSide : {0.5f, 20.f}) {
        const auto viewer = Open<QRTViz3DViewer>();
        QRT3DRep* const box = Boxes::MakeStoredBox();
        box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        viewer->AddRep(box);
        viewer->Reframe();
        // Framed without a culling box, as the measure for both cases.
        const float distance = viewer->GetMain3DViewpoint()->GetFocusDistance();
        float points[18] = {}, normals[18] = {};
        // Builds six planes, two for each axis, from a point and an outward normal. The index 3 *
        // i + i / 2 picks the coordinate: i = 3 gives 10, the y of the fourth plane, so that plane
        // passes through (0, halfSide, 0) with the normal (0, 1, 0).
        for (int i = 0; i < 6; ++i) {
            normals[3 * i + i / 2] = i % 2 ? 1.f : -1.f;
            points[3 * i + i / 2] = halfSide * normals[3 * i + i / 2];
        }
        viewer->AddCullingBox(6, points, normals);
        viewer->Reframe();
        EXPECT_FLOAT_EQ(viewer->GetMain3DViewpoint()->GetFocusDistance(), distance) << halfSide;
        viewer->RemoveRep(box);
        box->Destroy();
    }
}

TEST_F(Viewers, KeepTheirLensWhenTheyTurnToAPlane)
{
    QRTSetViewpointAnimationMode(0);
    const auto viewer = Open<QRTViz3DViewer>();
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetAngle(12);
    camera.SetProjectionType(QRTParallelProjection);
    // The three points are the origin of the plane and one point on each of its axes, x and y.
    // Their normal is +z, and the camera looks against it, along (0, 0, -1).
    viewer->AnimateViewpoint(QRTMathPointf(0, 0, 0), QRTMathPointf(20, 0, 0), QRTMathPointf(0, 20, 0));
    viewer->Draw();
    Turn();
    EXPECT_EQ(camera.GetSightDirection(), QRTMathDirectionf(0, 0, -1));
    // The move sets place and direction alone. Angle and projection were set before it and have to
    // come through unchanged.
    EXPECT_FLOAT_EQ(camera.GetAngle(), 12);
    EXPECT_EQ(camera.GetProjectionType(), QRTParallelProjection);
}

/// With each frame, from its time on, and no longer than it lasts.
TEST_F(Viewers, StepWhatMovesByItself)
{
    // Notes its progress at every step. The vector is only referred to, so it has to outlive the
    // animation; each round therefore waits for the end before its vector goes.
    struct Move : QRTVisuAnimation
    {
        Move(float delay, std::vector<float>& progress) : QRTVisuAnimation(0.1f, 0, 1, delay), progress(progress) {}
        void GoToStep() override { progress.push_back(GetProgress()); }
        std::vector<float>& progress;
    };
    const auto viewer = Open<QRTViz3DViewer>();
    for (const float delay : {0, 60}) {
        std::vector<float> progress;
        // The animation itself is handed over; the test keeps a weak reference, whose GetComponent
        // turns null once the animation has ended. That is how the loop below knows that it may
        // stop.
        const auto move = QRTRef<QRTVisuAnimationWeakRef>::Take((new Move(delay, progress))->GetWeakRef());
        viewer->AddAnimation(move.Get());
        for (int turn = 0; turn < 1000 && move->GetComponent(); ++turn)
            QRTMessageLoop::RunOnce(2);
        EXPECT_FALSE(move->GetComponent()) << delay;
        // At least two steps, the last at exactly 100: the end must not be left out, even if
        // frames come late.
        ASSERT_GE(progress.size(), 2u) << delay;
        EXPECT_EQ(progress.back(), 100) << delay;
    }
}

/// Each step tells the host, who may do anything.
TEST_F(Viewers, MoveTheirCameraByThemselves)
{
    QRT3DViewpoint target;
    target.Set(QRTMathPointf(10, 0, 0), QRTMathDirectionf(-1, 0, 0), QRTMathDirectionf(0, 0, 1));
    // The steps get the reference and not the viewer, so that one of them can end it.
    const std::pair<const char*, std::function<void(QRTRef<QRTViz3DViewer>&)>> steps[] = {
        {"nothing", [](QRTRef<QRTViz3DViewer>&) {}},
        {"another move", [&](QRTRef<QRTViz3DViewer>& viewer) { viewer->AnimateViewpoint(target); }},
        {"the end of all", [&](QRTRef<QRTViz3DViewer>& viewer) { viewer->AbortAllAnimations(1); }},
        {"another view",
         [](QRTRef<QRTViz3DViewer>& viewer) { viewer->SetMainViewpoint(viewer->GetMain2DViewpoint()); }},
        {"the end of the viewer", [](QRTRef<QRTViz3DViewer>& viewer) { viewer = {}; }},
    };
    for (const char* const when : {"BEGIN_VIEWPOINT_ANIMATION", "END_VIEWPOINT_ANIMATION"})
        for (const auto& [name, step] : steps) {
            auto viewer = Open<QRTViz3DViewer>();
            // Set anew for each viewer, before the move is begun.
            QRTSetViewpointAnimationMode(0); // in one step
            bool isDone = false;
            const Listener listener(*viewer, [&](const std::string& event) {
                // Works once per viewer. Without the guard "another move" would send the same
                // event again, and that would start the next move without end.
                if (event == when && !std::exchange(isDone, true))
                    step(viewer);
            });
            viewer->AnimateViewpoint(target);
            Turn(20);
            EXPECT_TRUE(isDone) << when << ": " << name;
            // One of the steps ends the viewer. In the other cases the camera still arrives, be it
            // by the first move, by the second, or by the jump to the end.
            if (viewer) {
                EXPECT_EQ(viewer->GetMain3DViewpoint()->GetOrigin(), target.GetOrigin()) << when << ": " << name;
            }
        }
}

/// The last one to ask is right, also before the first step.
TEST_F(Viewers, StayWhereTheyArePutAfterAMoveHasBegun)
{
    const auto viewer = Open<QRTViz3DViewer>();
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    for (const int mode : {0, 1}) {
        QRTSetViewpointAnimationMode(mode);
        QRT3DViewpoint target(camera);
        target.SetOrigin({10, 0, 0});
        viewer->AnimateViewpoint(target);
        // Another place for each mode, (0, 20, 0) and (0, 21, 0), so that the second round can't
        // succeed with what the first has left behind.
        const QRTMathPointf put(0, 20.f + static_cast<float>(mode), 0);
        // Comes after the move was asked for and before the loop has run. The move has to give
        // way, whether it takes one frame or many.
        camera.SetOrigin(put);
        Turn(20);
        EXPECT_EQ(camera.GetOrigin(), put) << mode;
    }
    QRTSetViewpointAnimationMode(0);
}

/// Pictures can be taken all the same.
TEST_F(Viewers, MoveAtOnceWithoutAWindowOnTheDesktop)
{
    // Without Create there is no window that could show frames. Even in mode 1 the camera is
    // therefore at its goal when AnimateViewpoint returns, with no turn of the loop.
    const auto viewer = QRTMake<QRTViz3DViewer>("Viewer", 100, 100);
    QRTSetViewpointAnimationMode(1);
    QRT3DViewpoint target;
    target.Set({10, 0, 0}, {-1, 0, 0}, {0, 0, 1});
    viewer->AnimateViewpoint(target);
    EXPECT_EQ(viewer->GetMain3DViewpoint()->GetOrigin(), target.GetOrigin());
    EXPECT_FALSE(viewer->GetMain3DViewpoint()->IsAnimated());
}

TEST_F(Viewers, MoveTheirDrawingByThemselves)
{
    const auto viewer = Open<QRTViz2DWebViewer>();
    QRTSetViewpointAnimationMode(0);
    QRT2DViewpoint& view = *viewer->GetMain2DViewpoint();
    QRT2DViewpoint target;
    // Once closer and once farther: the goals are (90, -10) at zoom 3 and (7.5, -10) at zoom 0.25.
    for (const float zoom : {3.f, 0.25f}) {
        target.SetOrigin({30 * zoom, -10});
        target.SetZoom(zoom);
        viewer->AnimateViewpoint(target);
        Turn(20);
        EXPECT_FLOAT_EQ(view.GetZoom(), zoom);
        EXPECT_EQ(view.GetOrigin(), target.GetOrigin());
    }
}

/// With the drawings that lie over the edge of the main one, but not with what has no place in them.
TEST_F(Viewers, FrameAllDrawingsOfTheirWindow)
{
    const auto viewer = Open<QRTViz2DWebViewer>();
    // The drawing covers 1000 to 1100 by -50 to 50. The mark lies on the overlay and would stretch
    // the frame to x = 10 if it were counted.
    const float offTheOrigin[] = {1000, -50, 1100, 50}, mark[] = {10, 10, 1050, 20};
    QRT2DLineRep* const drawing = new QRT2DLineRep(offTheOrigin, 2, 1, QRT2DLineGP::Polyline, QRTTessOrdinary);
    QRT2DLineRep* const onTheGlass = new QRT2DLineRep(mark, 2, 1, QRT2DLineGP::Polyline, QRTTessOrdinary);
    viewer->AddRep(drawing);
    viewer->AddRepOverlay(onTheGlass);
    viewer->ReframeAllViewpoints();
    // The height of 100 decides, for the window has 4 to 3: it shows about 133 units across,
    // centred on 1050, so its left border lies at 1050 - 67 = 983.
    EXPECT_NEAR(viewer->GetModelCoordinates({0, 0}).x, 983, 1);
    viewer->RemoveRep(drawing);
    viewer->RemoveRepOverlay(onTheGlass);
    drawing->Destroy();
    onTheGlass->Destroy();

    const auto overlay = QRTMake<QRT2DViewpoint>();
    // The main drawing is 40 by 30, just the shape of the window. The second lies in a view of its
    // own and reaches from 30 to 90.
    const float lines[][4] = {{0, 0, 40, 30}, {30, 20, 90, 25}};
    QRT2DLineRep* reps[2];
    for (int i = 0; i < 2; ++i)
        reps[i] = new QRT2DLineRep(lines[i], 2, 1, QRT2DLineGP::Polyline, QRTTessOrdinary);
    viewer->AddRep(reps[0]);
    overlay->AddRep(reps[1]);
    viewer->AddViewpoint(overlay.Get(), QRTPlacedInFront);
    // The model x at the right border of the window, in the main view. It tells how far the frame
    // reaches.
    const auto getRight = [&] {
        QRTMathPointf point, ignored;
        viewer->GetViewpointCoordinatesFromPixel(point, ignored, *viewer->GetMain2DViewpoint(), Width, Height / 2);
        return point.x;
    };
    // Reframe looks at the main drawing alone and ends near 40, so the line up to 90 is cut off.
    // ReframeAllViewpoints takes both, so the border has to lie at 90 or a little beyond.
    viewer->Reframe();
    EXPECT_LT(getRight(), 60);
    viewer->ReframeAllViewpoints();
    EXPECT_GE(getRight(), 90);
    EXPECT_LT(getRight(), 110);
    viewer->RemoveViewpoint(overlay.Get());
    viewer->RemoveRep(reps[0]);
    overlay->RemoveRep(reps[1]);
    for (QRT2DLineRep* const rep : reps)
        rep->Destroy();
}

TEST_F(Viewers, MoveOnAfterTheirHostHasThrown)
{
    QRT3DViewpoint target;
    target.SetOrigin(QRTMathPointf(10, 0, 0));
    for (const char* const when : {"BEGIN_VIEWPOINT_ANIMATION", "END_VIEWPOINT_ANIMATION"}) {
        const auto viewer = Open<QRTViz3DViewer>();
        QRTSetViewpointAnimationMode(0); // in one step
        int thrown = 0;
        const Listener listener(*viewer, [&](const std::string& event) {
            // Throws the first time and just counts the second time.
            if (event == when && ++thrown == 1)
                throw std::runtime_error(when);
        });
        viewer->AnimateViewpoint(target);
        // The exception leaves through the loop that was running the move. The viewer has to be
        // ready for another move afterwards.
        EXPECT_THROW(Turn(20), std::runtime_error) << when;
        // Back to the start, so that reaching the goal below is the work of the second move and
        // not a rest of the first.
        viewer->GetMain3DViewpoint()->SetOrigin(QRTMathPointf());
        viewer->AnimateViewpoint(target);
        Turn(20);
        EXPECT_EQ(viewer->GetMain3DViewpoint()->GetOrigin(), target.GetOrigin()) << when;
        EXPECT_EQ(thrown, 2) << when;
    }
}

/// The same part by a point of the window, in a mirrored one, and on a ray.
TEST_F(Viewers, HaveWindowsThatFindWhatLiesUnderAPoint)
{
    const auto viewer = Open<QRTViz3DViewer>();
    auto& window = static_cast<QRTGraphicWindow&>(*viewer->GetSupport());
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    auto* const scene = new QRT3DBagRep;
    QRT3DRep* const box = Boxes::MakeStoredBox();
    // The box reaches 5, 3 and 2 from its middle. Its corners are the root of 25 + 9 + 4, about
    // 6.16, away, so a radius of 6.2 holds it closely.
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    scene->AddChild(*box);
    viewer->AddRep(scene);
    viewer->Reframe();

    const QRTMathPointf corner(5, 3, 2); // seen from where cameras stand at first
    QRTMathPoint2Df pixel;
    // A point at nine tenths of the way to the corner, (4.5, 2.7, 1.8), lies inside the box, so
    // the pixel is sure to be covered by it.
    camera.ComputePixelFromModel(QRTMathPointf() + QRTMathVectorf(corner) * 0.9f, pixel, Width, Height,
                                 window.GetMMInSupportUnit(), 1);
    // Runs a pick given as a function and puts the best hit into words, so that picks by pixel and
    // by ray can be compared alike. The path has to be exactly scene, then box; whether it also
    // names a viewpoint is told apart.
    const auto getHit = [&](auto pick) {
        QRTPickPathList hits;
        pick(hits);
        const QRTPickPath* const best = hits.GetPathCount() ? (*hits.GetPickPathList())[0] : nullptr;
        if (!best)
            return std::string("nothing");
        const bool isWhole = best->Size() == 2 && (*best)[0] == scene && (*best)[1] == box;
        return std::string(isWhole ? "box" : "another path") + (best->GetViewpoint() ? " in a view" : "");
    };
    const auto at = [&](float x, float y) {
        return getHit(
            [&](QRTPickPathList& hits) { window.Pick(QRTPickSimple, x, y, 4, 4, hits, nullptr, nullptr, 0, 0); });
    };
    EXPECT_EQ(at(pixel.x, pixel.y), "box in a view");
    EXPECT_EQ(at(2, 2), "nothing");
    // Mirrored in both directions, the same part is found at (400 - x, 300 - y).
    window.SetMirror(3);
    EXPECT_EQ(at(Width - pixel.x, Height - pixel.y), "box in a view");
    window.SetMirror(0);

    // From (0, 0, 50) towards the scene or away from it. A hit on a ray carries no viewpoint,
    // unlike one from a pixel.
    const auto along = [&](const QRTMathDirectionf& direction) {
        return getHit([&](QRTPickPathList& hits) {
            window.Pick(camera, QRTPickSimple, QRTMathPointf(0, 0, 50), direction, 1, 100, 4, 4, hits, nullptr, 0);
        });
    };
    EXPECT_EQ(along(QRTMathDirectionf(0, 0, -1)), "box");
    EXPECT_EQ(along(QRTMathDirectionf(0, 0, 1)), "nothing");

    // The same box hangs in the scene a second time, 20 higher. The places can be told apart by
    // the path and the height alone.
    auto* const above = new QRT3DBagRep;
    above->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, 20)));
    above->AddChild(*box);
    scene->AddChild(*above);
    constexpr float FarOff = 20000; // there pictures leave out so small a part
    const struct
    {
        float from, nearDistance;
    } rays[] = {{50, 0}, {50, 1}, {FarOff, 0}};
    for (const auto& [from, nearDistance] : rays) {
        // The ray meets the top and the bottom of both boxes: 20 + 2, 20 - 2, 2 and -2, in the
        // order of distance. The far limit grows with the start, 40000 for the one that begins at
        // 20000, so that the boxes stay within reach.
        QRTPickPathList hits;
        viewer->Pick(QRTPickWithoutBackground, {0.3f, 0.2f, from}, {0, 0, -1}, nearDistance, 2 * from, 0.001f, 0.001f,
                     hits, nullptr, 0);
        std::vector<long> heights;
        for (const QRTPickPath* const hit : *hits.GetPickPathList())
            heights.push_back(std::lround(hit->GetGlobalIntersection().z));
        EXPECT_EQ(heights, (std::vector<long>{22, 18, 2, -2}))
            << "the nearest first, from " << from << " beyond " << nearDistance;
    }
    scene->Destroy();
}

/// Also where the view shows them through their faces.
TEST_F(Viewers, FindEachEdgeOnceAlongARay)
{
    // A triangle at the height 20, whose first side runs along y = 0 from x = -10 to 10. The
    // numbers in triangle and side are places in the list of coordinates, three for each corner,
    // hence 0, 3, 6.
    const float corners[] = {-10, 0, 20, 10, 0, 20, 0, 8, 20}, normal[] = {0, 0, 1};
    const int triangle[] = {0, 3, 6};
    int side[] = {0, 3};
    auto* const face = new QRT3DFaceGP(corners, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(face, new QRTGraphicAttributeSet(look));
    // The edge is built on the corners of the face and uses the first two of them.
    body->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, side, 2));
    body->SetGeomEdgesAttribut(look);
    body->SetBoundingElement(QRT3DBoundingSphere({0, 0, 20}, 13, 0));
    const auto viewer = Open<QRTViz3DViewer>();
    viewer->AddRep(body);
    for (const int hidden : {0, int{QRTViewMode::HiddenEdges}}) {
        viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | hidden, 1);
        QRTPickPathList hits;
        viewer->Pick(QRTPickSimple, {0, 0, 50}, {0, 0, -1}, 0, 100, 0.1f, 0.1f, hits, nullptr, 0);
        std::vector<long> depths; // in parts of a hundred
        // Takes the edges, of dimension 1, and leaves out the face, which the ray meets too. The
        // ray starts at 50, meets the edge at 20, after 30 of its 100, so the depth is 0.3. One
        // entry means that the edge wasn't found a second time as a hidden one.
        for (const QRTPickPath* const hit : *hits.GetPickPathList())
            if (hit->GetDimension() == 1)
                depths.push_back(std::lround(100 * hit->GetDeep()));
        EXPECT_EQ(depths, (std::vector<long>{30})) << hidden;
    }
    viewer->RemoveRep(body);
    body->Destroy();
}

/// Parts behind each other, each asked for by its path.
TEST_F(Viewers, FindInAPathWhatAClickFindsInTheScene)
{
    // Static, so that the lambda that makes the faces can use them without a capture.
    static const float corners[] = {-10, -5, 3, 10, -5, 3, 0, 8, 3}, normals[] = {0, 0, 1};
    static const int triangle[] = {0, 3, 6};
    const auto makeFace = [] {
        return new QRT3DFaceGP(corners, 9, normals, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                               0, QRTViz3DFaceVertexBuffer::CopyVertices);
    };
    QRTGraphicAttributeSet faceLook;
    faceLook.SetType(2);
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(makeFace(), new QRTGraphicAttributeSet(faceLook));
    QRT3DRep* const parts[] = {new QRT3DCylinderRep(QRTMathPointf(-10, 0, 0), QRTMathPointf(10, 0, 0), 3),
                               new QRT3DCustomRep(makeFace(), faceLook), body};
    const auto viewer = Open<QRTViz3DViewer>();
    auto* const scene = new QRT3DBagRep;
    std::vector<QRT3DBagRep*> places;
    for (QRT3DRep* const part : parts) {
        part->SetBoundingElement(QRT3DBoundingSphere({0, 0, 3}, 12, 0));
        places.push_back(new QRT3DBagRep);
        // The size is read after the new place has been added, so the places lie at -10, -20 and
        // -30. With their upper sides 3 above that, the parts are met at -7, -17 and -27.
        places.back()->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, -10.f * static_cast<float>(places.size()))));
        places.back()->AddChild(*part);
        scene->AddChild(*places.back());
    }
    viewer->AddRep(scene);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.Set({0, 0, 60}, {0, 0, -1}, {0, 1, 0});
    viewer->Reframe();

    // Picks in the middle of the window, within the given path or in the whole scene if it is
    // null. The text holds, for each hit, the number of the part if the path to it is complete,
    // its element and its rounded height, so that two picks can be compared as strings.
    const auto click = [&](QRTRepPath* path) {
        QRTPickPathList hits;
        viewer->Pick(QRTPickWithoutBackground, Width / 2.f, Height / 2.f, 2, 2, hits, path);
        std::string found;
        for (const QRTPickPath* const hit : *hits.GetPickPathList()) {
            for (std::size_t i = 0; i < places.size(); ++i)
                if (hit->Size() == 3 && (*hit)[0] == scene && (*hit)[1] == places[i] && (*hit)[2] == parts[i])
                    found += std::to_string(i);
            found += " element " + std::to_string(hit->GetCurrentSubElement()) + " at " +
                     std::to_string(std::lround(hit->GetGlobalIntersection().z)) + "; ";
        }
        return found;
    };
    std::string all;
    for (std::size_t i = 0; i < places.size(); ++i) {
        // The path ends once at the part itself and once at the bag that holds it. Both have to
        // find the part, also where others cover it in the picture.
        for (const bool isWhole : {true, false}) {
            QRTRepPath path(&camera);
            path.AddRep(*scene);
            path.AddRep(*places[i]);
            if (isWhole)
                path.AddRep(*parts[i]);
            const std::string found = click(&path);
            EXPECT_EQ(found.substr(0, 1), std::to_string(i)) << isWhole;
            // Collected from front to back, because the parts were placed in that order. Put
            // together, the single picks must say the same, letter for letter, as one pick in the
            // whole scene.
            if (isWhole)
                all += found;
        }
    }
    EXPECT_EQ(all, click(nullptr));
    viewer->RemoveRep(scene);
    scene->Destroy();
}

/// Of a part in the window, one on its border and one beside it.
TEST_F(Viewers, FindTheSidesOfAWindowByTheStyleOfThePick)
{
    const auto viewer = Open<QRTViz3DViewer>();
    auto* const scene = new QRT3DBagRep;
    QRT3DRep* parts[3];
    // Three boxes at x = 0, 20 and 40, each reaching 5 to either side.
    for (int i = 0; i < 3; ++i) {
        parts[i] = Boxes::MakeStoredBox();
        parts[i]->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
        auto* const place = new QRT3DBagRep;
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(20.f * i, 0, 0)));
        place->AddChild(*parts[i]);
        scene->AddChild(*place);
    }
    viewer->AddRep(scene);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetProjectionType(QRTParallelProjection);
    camera.Set({20, 0, 60}, {0, 0, -1}, {0, 1, 0});
    viewer->Reframe();
    QRTMathPoint2Df left, right;
    // The borders of the area lie at x = -10 and 20. The first box, -5 to 5, is inside; the
    // second, 15 to 25, is cut by the border; the third, 35 to 45, is outside.
    for (const auto& [pixel, x] : {std::pair(&left, -10.f), {&right, 20.f}})
        camera.ComputePixelFromModel({x, 0, 0}, *pixel, Width, Height, viewer->GetMMInSupportUnit(), 1);
    const float polygon[] = {left.x, 0, right.x, 0, right.x, Height, left.x, Height};

    const struct
    {
        QRTPickingStyle style;
        const char* found;
    } cases[] = {{QRTPickInside, "0"},
                 {QRTPickNotOutside, "01"},
                 {QRTPickInsidePolygon, "0"},
                 {QRTPickOutside, "2"},
                 {QRTPickNotInside, "12"}};
    for (const auto& [style, found] : cases) {
        QRTPickPathList hits;
        // The area is given by its middle and half its sides, and once more as a polygon with four
        // corners for the style that needs one.
        viewer->Pick(style, (left.x + right.x) / 2, Height / 2, (right.x - left.x) / 2, Height / 2, hits, nullptr,
                     polygon, 4);
        std::string numbers;
        for (QRTPickPath* const hit : *hits.GetPickPathList())
            for (int i = 0; i < 3; ++i)
                if (hit->Size() > 0 && (*hit)[hit->Size() - 1] == parts[i])
                    numbers += std::to_string(i);
        // Sorted, since the test asks which parts are found and not in which order.
        std::ranges::sort(numbers);
        EXPECT_EQ(numbers, found) << style;
    }
    scene->Destroy();
}

/// Beside an edge, with a window that reaches it.
TEST_F(Viewers, PickAsTheUserHasSet)
{
    const auto viewer = Open<QRTViz3DViewer>();
    QRT3DRep* const box = Boxes::MakeStoredBox();
    box->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 6.2f, 0));
    viewer->AddRep(box);
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetProjectionType(QRTParallelProjection);
    camera.Set({0, 0, 60}, {0, 0, -1}, {0, 1, 0});
    viewer->Reframe();
    QRTMathPoint2Df edge;
    // Seen from straight above, the right side of the box is a single line at x = 5. The pick
    // below lies 4 pixels beside it on the face and reaches 6 to either side, so it takes in the
    // edge.
    camera.ComputePixelFromModel({5, 0, 2}, edge, Width, Height, viewer->GetMMInSupportUnit(), 1);
    QRTSetAccuratePickingWindowSize(1);
    // 1 stands for an edge and 2 for a face; top and bottom are both met. The accurate window of 1
    // pixel is too small for the edge at 4, which leaves "22". Where faces are chosen through
    // their edges, a wireframe gives edges in both modes.
    const struct
    {
        bool isWireframe, isAccurate, throughEdges;
        const char* found; // dimensions
    } cases[] = {{false, false, false, "1212"}, {false, true, false, "22"}, {true, false, false, "1122"},
                 {true, true, false, "22"},     {true, false, true, "11"},  {true, true, true, "11"}};
    viewer->SetViewMode(QRTViewMode::Edges, 1);
    for (const auto& [isWireframe, isAccurate, throughEdges, found] : cases) {
        viewer->SetMesh(!isWireframe);
        QRTSetAccuratePickingMode(isAccurate);
        QRTSetNewFacesSelectionForWireframeMode(throughEdges ? QRTFacesThroughEdges : QRTFacesNotThroughEdges);
        QRTPickPathList hits;
        viewer->Pick(QRTPickWithoutBackground, edge.x - 4, edge.y, 6, 6, hits);
        std::string dimensions;
        for (const QRTPickPath* const hit : *hits.GetPickPathList())
            dimensions += std::to_string(int(hit->GetDimension()));
        EXPECT_EQ(dimensions, found) << isWireframe << isAccurate << throughEdges;
    }
    // These settings hold for the whole program, so the following tests would pick with them too.
    QRTSetAccuratePickingMode(0);
    QRTSetNewFacesSelectionForWireframeMode(QRTFacesNotThroughEdges);
    viewer->RemoveRep(box);
    box->Destroy();
}

TEST_F(Viewers, PickTheWayTheirHostWants)
{
    // Moves each point by 10 to the right and writes down its calls and its end, so that the text
    // shows both what was picked and when the viewer let go of it.
    struct Shifted : QRTEPickingAlgo
    {
        Shifted(short isActive, std::string& told) : isActive(isActive), told(told) {}
        ~Shifted() override { told += "ends "; }
        short IsActive() override { return isActive; }
        void MapPoint(float x, float y, float* mappedX, float* mappedY) override
        {
            *mappedX = x + 10;
            *mappedY = y;
        }
        void Run(float x, float y, QRTPickingRender* render, QRTRepPath*, ::list<QRTViewpoint>*) override
        {
            told += (render ? "picks " : "nothing ") + std::to_string(int(x)) + " " + std::to_string(int(y)) + " ";
        }
        const short isActive;
        std::string& told;
    };
    std::string told;
    auto viewer = Open<QRTViz3DViewer>();
    for (const short isActive : {0, 1}) {
        viewer->GetPickingOptions().SetPickingAlgo(new Shifted(isActive, told));
        // Null doesn't take the algorithm away: the active one still picks right after this.
        viewer->GetPickingOptions().SetPickingAlgo(nullptr);
        QRTPickPathList hits;
        viewer->Pick(QRTPickInside, 100, 50, 4, 4, hits);
    }
    viewer = {};
    // The inactive one ends without having picked. The active one gets 100 + 10 = 110 and 50, and
    // ends with the viewer, which owns it.
    EXPECT_EQ(told, "ends picks 110 50 ends ");
}

TEST_F(Viewers, HaveAnIndicatorForEachKindOfView)
{
    const auto viewer = Open<QRTViz3DViewer>();
    QRTIndicator* const usual = viewer->GetBackgroundIndicator();
    auto* const own = new QRT3DIndicator(nullptr, "Own", *viewer->GetMain3DViewpoint());
    EXPECT_EQ(usual, viewer->GetDefaultBackgroundIndicator());
    // Setting an indicator returns the one that it replaces. That one isn't destroyed, for it is
    // needed again at the end.
    EXPECT_EQ(viewer->SetBackgroundIndicator(own), usual);
    EXPECT_EQ(viewer->GetBackgroundIndicator(), own);
    // An indicator belongs to a kind of view: in 2D the viewer offers a 2D one, and back in 3D it
    // remembers the host's own.
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    EXPECT_TRUE(viewer->GetBackgroundIndicator()->IsAKindOf(QRT2DIndicator::MetaObject()));
    viewer->RestoreLastMainViewpoint();
    EXPECT_EQ(viewer->GetMainViewpoint(), viewer->GetMain3DViewpoint());
    EXPECT_EQ(viewer->GetBackgroundIndicator(), own);
    // The viewer has to notice the end of an indicator that it didn't make, and go back to its
    // usual one instead of keeping a dead pointer.
    own->Destroy();
    EXPECT_EQ(viewer->GetBackgroundIndicator(), usual);
}

/// Cameras beside the main one have them once they are marked as such.
TEST_F(Viewers, LightTheirMainViews)
{
    const auto viewer = Open<QRTViz3DViewer>();
    const auto beside = QRTMake<QRT3DViewpoint>();
    viewer->AddViewpoint(beside.Get(), QRTPlacedInFront);
    const auto getLights = [&] {
        std::pair<const QRT3DLightSourceRep*, const QRT3DLightSourceRep*> lights;
        viewer->GetLightSourceReps(lights.first, lights.second);
        return lights;
    };
    EXPECT_TRUE(getLights().first);
    auto* const lamp = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfEye, {}, {0, 0, 1}, 180);
    // The one lamp is given as the second argument and comes back as the first, with null behind
    // it.
    viewer->SetLightSourceReps(nullptr, lamp);
    EXPECT_EQ(getLights(), std::pair(const_cast<const QRT3DLightSourceRep*>(lamp), getLights().second));
    EXPECT_EQ(getLights().second, nullptr);
    EXPECT_EQ(viewer->GetMain3DViewpoint()->GetRepList().Size(), 1);
    // The second camera gets no lamp as long as it isn't marked as a main one. After
    // SetMain3DViewpoint the same call gives it the lamp that the main camera has.
    viewer->UpdateLights(nullptr);
    EXPECT_EQ(beside->GetRepList().Size(), 0);
    beside->SetMain3DViewpoint(1);
    viewer->UpdateLights(nullptr);
    EXPECT_EQ(beside->GetRepList()[0], lamp);
    viewer->RemoveViewpoint(beside.Get());
}

TEST_F(Viewers, HaveColoursFromTopToBottomBehindTheirScenes)
{
    const auto viewer = Open<QRTViz3DViewer>();
    viewer->SetGraduatedBackground(1);
    viewer->SetBackgroundColor(0, 0, 1, 0);
    // The colours are drawn by the first child of the background's bag. The reference stays in use
    // while the styles change what the rep holds.
    auto& rep = *static_cast<QRT2DCustomRep*>((*viewer->GetbackgroundBag()->GetChildren())[0]);
    // Two points make a row, so the strips have 3, 7 and 5 rows. The background is pure blue, so
    // its red is 0 and a higher red means a lighter row.
    const struct
    {
        int style, points, row;
        float red; // of its lightest row
    } cases[] = {{0, 6, 0, 0.6f}, {1, 14, 3, 0.64f}, {2, 10, 2, 0.3f}};
    for (const auto& [style, points, row, red] : cases) {
        viewer->SetGradientStyle(style);
        viewer->UpdateBackground();
        ASSERT_TRUE(rep.GetGP(0)) << style;
        float *places, *colours;
        int count;
        static_cast<QRT2DQuadStripGP*>(rep.GetGP(0))->Get(&places, &count, &colours);
        EXPECT_EQ(count, points) << style;
        // Three numbers for each colour and two points in each row: row 3 begins at 6 * 3 = 18
        // with its red. The last number of the list is the blue of the last point.
        EXPECT_NEAR(colours[6 * row], red, 0.05f) << style;
        EXPECT_FLOAT_EQ(colours[3 * count - 1], 1) << style << ": the colour itself above";
    }
    // A style without colours of its own: the rep stays and its strip goes.
    viewer->SetGradientStyle(3);
    viewer->UpdateBackground();
    EXPECT_EQ(rep.GetGP(0), nullptr);
    // Counted before the change, since the colours have a view of their own that must leave the
    // list with them.
    const int views = viewer->GetViewpointEditionList().Size();
    viewer->SetGraduatedBackground(0);
    EXPECT_EQ(viewer->GetViewpointEditionList().Size(), views - 1);
}

/// Titles over the scene and the colours behind it count in pixels, also once the window lies on a finer screen.
TEST_F(Viewers, CountPixelsOnEveryScreen)
{
    const auto viewer = Open<QRTViz3DViewer>();
    viewer->SetGraduatedBackground(1);
    QRTSupport& window = *viewer->GetSupport();
    for (const float pixelsPerMillimetre : {2.f, 7.5f}) {
        // The density is set before the resize, so that the views are fitted to the new screen.
        window.SetMMInSupportUnit(pixelsPerMillimetre);
        viewer->Resize(600, 400);
        int views = 0;
        for (QRTViewpoint* const view : window.GetListOfViewpoint())
            if (view == viewer->GetOverlayViewpoint() || view->GetPriority() == ConvertPriority(QRTVPPriorityBack)) {
                ++views;
                QRTMathPoint2Df from, to;
                view->ComputePixelFromModel({0, 0, 0}, from, 600, 400, pixelsPerMillimetre, 1);
                view->ComputePixelFromModel({100, 0, 0}, to, 600, 400, pixelsPerMillimetre, 1);
                // 100 units have to be 100 pixels. Counted in millimetres they would be 200 at the
                // first density and 750 at the second.
                EXPECT_NEAR(to.x - from.x, 100, 0.01) << pixelsPerMillimetre;
            }
        // Makes sure that the loop has met both views; with none of them found, the checks inside
        // would pass unasked.
        EXPECT_EQ(views, 2);
    }
}

TEST_F(Viewers, TellHowTheUserMoves)
{
    // Keeps the last event only, so each check has to follow right after the call that it is
    // about.
    struct Ears : QRTEventSubscriber
    {
        void Hear(const char* event, void*, QRTNotification*, void*, int) { heard = event; }
        std::string heard;
    } ears;
    const auto viewer = Open<QRTViz3DWebViewer>();
    using V = QRTViz3DViewer;
    const char* const styles[] = {V::NAVIGATION_TURN_AROUND_ACTIVATED(), V::NAVIGATION_WALK_ACTIVATED(),
                                  V::NAVIGATION_FLY_ACTIVATED()};
    for (const char* const event : {styles[0], styles[1], styles[2], V::NAVIGATION_GROUND_CHANGE()})
        ears.AddCallback(viewer.Get(), event, &Ears::Hear);
    for (int style = 0; style < 3; ++style) {
        viewer->SetNavigationStyle(style);
        EXPECT_EQ(ears.heard, styles[style]);
        EXPECT_EQ(viewer->GetNavigationStyle(), style);
    }
    viewer->SetGround({0, 1, 0}, {1, 0, 0});
    EXPECT_EQ(ears.heard, V::NAVIGATION_GROUND_CHANGE());
    EXPECT_EQ(viewer->GetVertical(), QRTMathDirectionf(0, 1, 0));
    EXPECT_EQ(viewer->GetNorth(), QRTMathDirectionf(1, 0, 0));
    viewer->SetNavigationStyle(1);
    viewer->SetGround({1, 0, 0}, {0, 1, 0});
    EXPECT_EQ(viewer->GetVertical(), QRTMathDirectionf(1, 0, 0)) << "while one walks";
    // Sight and up direction are at right angles: -0.6 * 0.8 + 0.8 * 0.6 = 0. Against the vertical
    // (1, 0, 0) the sight points down by 0.6.
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {-0.6f, 0.8f, 0}, {0.8f, 0.6f, 0});
    for (int style = 0; style < 3; ++style) {
        viewer->SetNavigationStyle(style);
        viewer->SetGround({0, 0, 1}, {0, 1, 0});
        // Walks for the length of one manipulation, in whatever style is set. Neither the start
        // nor the end may change the vertical, and a ground that the host sets in between has to
        // stay.
        viewer->StartViewpointManipulation(V::Walk);
        EXPECT_EQ(viewer->GetVertical(), QRTMathDirectionf(0, 0, 1)) << "looking down";
        viewer->SetGround({1, 0, 0}, {0, 1, 0});
        viewer->StopViewpointManipulation();
        EXPECT_EQ(viewer->GetVertical(), QRTMathDirectionf(1, 0, 0)) << "after a single walk, " << style;
        // Walking locks the horizon. After the single walk the lock must be gone again, except in
        // style 1, which walks anyway.
        EXPECT_EQ(viewer->Get3DViewpointEditor()->IsHorizontalLocked(), style == 1);
    }

    // Brings the state to idle before anyone listens. Setting the same state again must still be
    // told, although nothing changes.
    QRTVue::SetInteractiveState(QRTVueIdle);
    ears.AddCallback(QRTVue::GetDispatcher(), QRTVue::GetDispatcher()->GetConnexion(), &Ears::Hear);
    QRTVue::SetInteractiveState(QRTVueIdle);
    EXPECT_EQ(ears.heard, QRTVue::GetDispatcher()->GetConnexion());
}

TEST_F(Viewers, KeepTheScaleOfTheirPlane)
{
    const auto viewer = Open<QRTViz3DViewer>();
    const QRTSupport& window = *viewer->GetSupport();
    QRT3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.SetProjectionType(QRTParallelProjection);
    // Measures how long a model length appears on the screen: both ends are projected to pixels,
    // starting at the target and going to the right, and the distance is divided by the pixels per
    // millimetre.
    const auto getMillimetres = [&](float length) { // on the screen
        const QRTMathPointf middle = camera.GetTarget();
        QRTMathPoint2Df a, b;
        camera.ComputePixelFromModel(middle, a, Width, Height, window.GetMMInSupportUnit(), 1);
        camera.ComputePixelFromModel(middle + camera.GetRightDirection() * length, b, Width, Height,
                                     window.GetMMInSupportUnit(), 1);
        return std::abs(b.x - a.x) / window.GetMMInSupportUnit();
    };
    for (const float scale : {0.01f, 1.f, 20.f}) {
        viewer->ActivateScalePlane(1, scale, 0, 0, 1, 0, 0);
        // At the scale 0.01 a length of 10 / 0.01 = 1000 appears as 10 millimetres, at 20 one of
        // 0.5. The model length changes with the scale, the length on the screen doesn't.
        EXPECT_NEAR(getMillimetres(10 / scale), 10, 0.01) << scale;
        // Three times the focus distance would shrink the picture in a parallel view. With the
        // scale plane active, the scale has to hold all the same.
        camera.SetFocus(3 * camera.GetFocusDistance());
        EXPECT_NEAR(getMillimetres(10 / scale), 10, 0.01) << scale << " after a zoom";
    }
    // A change to perspective doesn't switch the scale plane off.
    camera.SetProjectionType(QRTPerspectiveProjection);
    EXPECT_TRUE(viewer->IsScalePlaneActivated());
}
