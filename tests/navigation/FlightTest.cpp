// Flying and walking: the vehicle, what stands in its way, and the ground.
#include "Sandbox.h"
#include "SecondProcess.h"
#include "navigation/FlightSwitches.h"
#include "navigation/Hand.h"

#include "foundation/QRTLeafContent.h"
#include "geometry/QRT2DBoundingBox.h"
#include "looks/ColorEntries.h"
#include "mathematics/QRTMathConstants.h"
#include "navigation/QRT2DTargetRep.h"
#include "navigation/QRTBasic3DViewpointEditor.h"
#include "navigation/QRTCollisionRender.h"
#include "navigation/QRTFlyGlider.h"
#include "opengl/Boxes.h"
#include "picking/QRTPickPathList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "threads/QRTClock.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTMessageLoop.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>

using QRTInternal::FlightSwitches;

namespace {

/// A box of this size round a point.
QRT3DRep* MakeBlock(const QRTMathPointf& center, const QRTMathVectorf& size)
{
    auto* const block = new QRT3DCustomRep;
    for (int i = 0; i < 6; ++i) {
        // The four corners of a side start at these places in points, and together they form one
        // run of length 4.
        constexpr int places[] = {0, 3, 6, 9}, length = 4;
        float points[12];
        for (int k = 0; k < 4; ++k) {
            // Dividing by the table's own extents scales its box to the wanted size: a coordinate
            // of 5 along x becomes 1 when size.x is 2.
            const float* const corner = Boxes::vertices + 3 * Boxes::corners[i][k]; // of one of 10 by 6 by 4
            points[3 * k] = center.x + corner[0] * size.x / 10;
            points[3 * k + 1] = center.y + corner[1] * size.y / 6;
            points[3 * k + 2] = center.z + corner[2] * size.z / 4;
        }
        // The points are overwritten for the next side, so each face has to copy them.
        block->AddGP(new QRT3DFaceGP(points, 12, Boxes::normals[i], 3, nullptr, 0, places, 1, &length, nullptr, 0,
                                     nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices),
                     Boxes::faceLook);
    }
    block->SetGraphicAttributeSet(Boxes::faceLook);
    // Half the diagonal reaches exactly to the corners. A block of 2 by 100 by 20 gets a radius of
    // about 51.
    block->SetBoundingElement(QRT3DBoundingSphere(center, size.Length() / 2, 0));
    return block;
}

/// A pilot in a scene that may be of any size.
struct Flight : testing::Test
{
    // A test adds blocks to the scene, places the eye with Look, makes the pilot with Start and
    // then calls Step once for each frame. What it checks is the origin of the viewpoint.
    Flight()
    {
        // Time stands still for all flights. A test that wants a long pause moves
        // FlightSwitches::lastStep back instead.
        static const std::uint64_t now = QRTGetClock();
        QRTSetClock([] { return now; }); // a step takes one further after a pause, which a busy machine makes too
        GivePlainWindowsToViewers();
        viewer = QRTMake<QRTViz3DViewer>("Viewer", 400, 300);
        // These settings are global, so each flight starts by putting back what the one before may
        // have changed.
        QRTSetFlyCollisionMode(1);
        QRTSetFlyCollisionType(0);
        QRTSetFollowGroundMode(0);
        viewer->Create(nullptr);
        viewer->AddRep(scene);
    }
    ~Flight() override
    {
        // The editor goes first, as it works on a viewpoint of the viewer. The scene follows once
        // the viewer is given up, and one turn of the message loop handles what is still waiting
        // before the real clock returns.
        editor.reset();
        viewer = {};
        scene->Destroy();
        QRTMessageLoop::RunOnce(0);
        QRTSetClock(nullptr);
    }

    QRT3DViewpoint& Look(const QRTMathPointf& eye, const QRTMathDirectionf& sight)
    {
        QRT3DViewpoint& view = *viewer->GetMain3DViewpoint();
        view.Set(eye, sight, QRTMathDirectionf(0, 0, 1));
        view.SetNearFar(400, 300, viewer->GetMMInSupportUnit()); // as each frame does
        return view;
    }
    void Start(QRTBasic3DViewpointEditorMode mode, float velocity)
    {
        // Replaces the pilot of an earlier Start, so a test can fly several times with one viewer.
        editor.reset(new QRTBasic3DViewpointEditor("Pilot", *viewer->GetMain3DViewpoint(), mode));
        QRTViewerEvent event;
        event.SetVizViewer(viewer.Get());
        editor->Activate(&event);
        QRTMouseEvent press;
        press.position = {200, 150};
        editor->StartFly(press);
        // Comes after StartFly, so that the velocity of the test is the one that holds.
        editor->GetFlyGlider()->SetVelocity(velocity);
    }
    void Step() { editor->ComputeNextStep(nullptr, nullptr, nullptr, nullptr, 0); }

    struct End
    {
        // The unique_ptr gives the editor up with Release instead of deleting it.
        void operator()(QRTBasic3DViewpointEditor* editor) const { editor->Release(); }
    };
    QRTRef<QRTViz3DViewer> viewer;
    QRT3DBagRep* scene = new QRT3DBagRep;
    std::unique_ptr<QRTBasic3DViewpointEditor, End> editor;
};

} // namespace

TEST(Glider, MovesByItsSpeeds)
{
    const struct
    {
        const char* what;
        std::function<void(QRTFlyGlider&)> set;
        unsigned time;
        // A time of 30 makes one step of length 1. 15 is rounded up to that, and 60 makes two
        // steps. The turn by 0.01 leaves exp(-1) of a step, about 0.37.
        QRTMathPointf reached;
    } cases[] = {
        {"a short step is a whole one", [](QRTFlyGlider&) {}, 15, {0, 0, -1}},
        {"a long one counts twice", [](QRTFlyGlider&) {}, 60, {0, 0, -2}},
        {"turning makes it slow", [](QRTFlyGlider& glider) { glider.Turn(0.01f); }, 30, {0, 0, -std::exp(-1.f)}},
        {"backwards", [](QRTFlyGlider& glider) { glider.RevertWay(); }, 30, {0, 0, 1}},
        {"a wind",
         [](QRTFlyGlider& glider) {
             // The drift adds to the flight: two steps lead 2 aside and still 2 forward.
             glider.SetDriftSpeed({1, 0, 0});
         },
         60,
         {2, 0, -2}},
        {"a fall",
         [](QRTFlyGlider& glider) {
             // The first step falls by the whole 0.5, not by half of it as under a steady
             // acceleration.
             glider.SetGravityMode(1);
             glider.SetGravityAccel({0, -0.5f, 0});
         },
         30,
         {0, -0.5f, -1}},
    };
    for (const auto& [what, set, time, reached] : cases) {
        QRT3DViewpoint view;
        view.Set(QRTMathPointf(), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
        QRTFlyGlider glider;
        // The glider first takes its place and direction from the viewpoint, and the case then
        // changes what it has taken.
        glider.UpdateFromViewpoint(view);
        set(glider);
        // The forecast has to match the move that follows and must not move the glider itself, or
        // the second check would find it twice as far away.
        EXPECT_LT(glider.GetNextPosition(time).DistanceTo(reached), 1e-5f) << what;
        glider.UpdatePosition(time);
        glider.UpdateSpeed(time);
        glider.UpdateViewpoint(view);
        EXPECT_LT(view.GetOrigin().DistanceTo(reached), 1e-5f) << what;
    }

    QRT3DViewpoint view;
    const QRTMathPointf eye = view.GetOrigin();
    QRTFlyGlider lost;
    // A position that is not a number must not reach the viewpoint. The origin is compared
    // exactly, because it has to stay untouched.
    lost.SetPosition({std::numeric_limits<float>::quiet_NaN(), 0, 0});
    lost.UpdateViewpoint(view);
    EXPECT_EQ(view.GetOrigin(), eye);
    EXPECT_FLOAT_EQ(lost.GetVelocity(), 0.03f);
}

TEST(FlightTarget, IsTheCornersOfASquare)
{
    const float point[] = {100, 50};
    // With a half side of 10 round (100, 50) the corners lie at 90 and 110 by 40 and 60. Lines of
    // length 6 run from them along the sides, such as from 90 to 96.
    auto* const target = new QRT2DTargetRep(point, 10, 6);
    QRTLeafContent content;
    ASSERT_TRUE(target->GetLeafContent(content));
    ASSERT_EQ(content.pieces.size(), 1u);
    EXPECT_EQ(content.pieces[0].look.GetColor(), QRTColorEntry::SelectedElement);
    EXPECT_EQ(content.pieces[0].look.IsNotPickable(), 1);

    float* points;
    int count, kind;
    static_cast<const QRT2DLineGP*>(content.pieces[0].primitive)->Get(&points, &count, &kind);
    EXPECT_EQ(kind, QRT2DLineGP::Segments);
    // count is in points of two floats. Four corners with two lines each make 8 segments, so 16
    // points and 32 numbers.
    EXPECT_EQ(std::vector(points, points + 2 * count),
              (std::vector<float>{90, 40, 96, 40, 90,  60, 96,  60, 110, 40, 104, 40, 110, 60, 104, 60,
                                  90, 40, 90, 46, 110, 40, 110, 46, 90,  60, 90,  54, 110, 60, 110, 54}));
    target->Destroy();
}

TEST(CollisionRender, PushesTheEyeOut)
{
    QRT3DBagRep scene;
    QRT3DRep* const floor = MakeBlock({0, 0, -2}, {100, 100, 4}); // its upper side at 0
    scene.AddChild(*floor);
    const struct
    {
        const char* what;
        QRTMathPointf eye;
        int contacts;
        // The push moves a sphere of radius 1 just clear of the floor. Beside the edge at x = 50
        // the eye is 0.3 out and 0.4 up, so 0.5 away. The missing 0.5 along that direction is
        // again (0.3, 0, 0.4). Over the seam two triangles are met, but the push isn't doubled.
        QRTMathVectorf push;
    } cases[] = {
        {"in the air", {10, 20, 1.5f}, 0, {}},
        {"half a unit too low, over one triangle", {10, 20, 0.5f}, 1, {0, 0, 0.5f}},
        {"over the seam of two", {0, 0, 0.75f}, 2, {0, 0, 0.25f}},
        {"round an edge", {50.3f, 20, 0.4f}, 2, {0.3f, 0, 0.4f}},
        {"in line with a side", {49.3f, 13.7f, 30.1f}, 0, {}},
    };
    for (const auto& [what, eye, contacts, push] : cases) {
        QRT3DViewpoint view;
        view.Set(eye, QRTMathDirectionf(1, 0, 0), QRTMathDirectionf(0, 0, 1));
        QRTSupport support(100, 100, nullptr);
        QRTCollisionRender render(support);
        render.SetRadius(1);
        render.SetEyeMatrix(view.GetMatrix());
        // The scene is drawn into the render as into any other, and the response is asked for
        // before EndDraw.
        render.BeginDraw(view);
        scene.Draw(render, 0);
        QRTMathVectorf response;
        EXPECT_EQ(render.ComputeResponse(1, response), contacts) << what;
        EXPECT_LT((response - push).Length(), 1e-4f) << what;
        render.EndDraw(view);
    }
    floor->Destroy();
}

TEST(CollisionRender, MeetsSurfacesOfEveryKind)
{
    const struct
    {
        const char* what;
        QRT3DRep* rep;
    } cases[] = {
        {"stored faces", Boxes::MakeStoredBox()},
        {"packed faces", Boxes::MakePackedBox()},
        {"a cylinder", new QRT3DCylinderRep({-5, 0, 0}, {5, 0, 0}, 2)},
    };
    constexpr float Aside = 100;
    for (const auto& [what, rep] : cases) {
        // Encloses all three shapes: the half diagonal of the box of 10 by 6 by 4 is about 6.16,
        // and the rim of the cylinder is about 5.39 away.
        rep->SetBoundingElement(QRT3DBoundingSphere({}, 6.2f, 0));
        QRT3DBagRep place;
        // The eye stands beside the shifted shape, so a render that ignored the matrix would meet
        // nothing.
        place.SetMatrix(QRT4x4Matrix(QRTMathVectorf(Aside, 0, 0)));
        place.AddChild(*rep);
        QRT3DViewpoint view;
        // The shapes reach up to z = 2, half a unit below the eye, so a sphere of radius 1 has to
        // rise by about 0.5. The check for more than 0.3 leaves room for a cylinder made of flat
        // pieces.
        view.Set({Aside, 0, 2.5f}, QRTMathDirectionf(1, 0, 0), QRTMathDirectionf(0, 0, 1));
        QRTSupport support(100, 100, nullptr);
        QRTCollisionRender render(support);
        render.SetRadius(1);
        render.SetEyeMatrix(view.GetMatrix());
        render.BeginDraw(view);
        place.Draw(render, 0);
        QRTMathVectorf response;
        EXPECT_GT(render.ComputeResponse(1, response), 0) << what;
        EXPECT_GT(response.z, 0.3f) << what;
        render.EndDraw(view);
        // Taken out before it is destroyed, because the bag lives on to the end of the round.
        place.RemoveChild(*rep);
        rep->Destroy();
    }
}

/// In models of any size, also when a frame takes long.
TEST_F(Flight, SlidesAlongAWall)
{
    for (const float size : {0.1f, 1.f, 10000.f}) {
        QRT3DRep* const wall = MakeBlock({10 * size, 0, 0}, {2 * size, 100 * size, 20 * size}); // from x = 9 on
        scene->AddChild(*wall);
        viewer->GetMain3DViewpoint()->SetFocus(10 * size);
        // At this slant the straight way meets the wall at y = 9 sizes. Getting beyond 12
        // therefore takes sliding along it.
        Look({0, 0, 0}, QRTMathDirectionf(1, 1, 0));
        Start(QRTBasic3DViewpointEditorMode::Fly, 0.2f * size);
        QRTMathPointf eye;
        for (int i = 0; i < 150 && eye.y <= 12 * size; ++i) {
            // The clock stands still, so moving lastStep back makes every tenth step look as if it
            // came after a long pause.
            if (i % 10 == 9)
                FlightSwitches::lastStep -= 500;
            Step();
            eye = viewer->GetMain3DViewpoint()->GetOrigin();
        }
        // The eye must stay in front of the wall, but also come within two sizes of it, so that a
        // pilot who stops far too early fails as well.
        EXPECT_LT(eye.x, 9 * size) << size;
        EXPECT_GT(eye.x, 7 * size) << size;
        EXPECT_GT(eye.y, 12 * size) << size;
        scene->RemoveChild(*wall);
        wall->Destroy();
    }
}

/// With a sphere round the eye that meets the scene.
TEST_F(Flight, KeepsItsDistanceFromWhatItMeets)
{
    QRTSetFlyCollisionType(1);
    QRTSetFlyCollisionSphereRadius(1.5f);
    scene->AddChild(*MakeBlock({10, 0, 0}, {2, 100, 20}));
    for (const QRTMathDirectionf& sight : {QRTMathDirectionf(1, 0, 0), QRTMathDirectionf(1, 1, 0)}) {
        QRT3DViewpoint& view = Look({0, 0, 0}, sight);
        Start(QRTBasic3DViewpointEditorMode::Fly, 0.2f);
        // The largest x of the whole flight, so that a short dip into the wall shows even if the
        // eye comes back. With a radius of 1.5 the sphere touches the wall at x = 7.5.
        float nearest = 0;
        for (int i = 0; i < 200; ++i) {
            Step();
            nearest = std::max(nearest, view.GetOrigin().x);
        }
        EXPECT_LT(nearest, 9) << sight.y;
        EXPECT_GT(nearest, 6) << sight.y;
        EXPECT_TRUE(std::isfinite(view.GetOrigin().y)) << sight.y;
    }
}

TEST_F(Flight, StopsBeforeAWallAndTurnsAway)
{
    scene->AddChild(*MakeBlock({10, 0, 0}, {2, 100, 20}));
    QRT3DViewpoint& view = Look({0, 0, 0}, QRTMathDirectionf(1, 0, 0));
    Start(QRTBasic3DViewpointEditorMode::Fly, 0.3f);
    // A hundred steps of 0.3 would lead to x = 30, far behind the wall.
    for (int i = 0; i < 100; ++i)
        Step();
    EXPECT_LT(view.GetOrigin().x, 9);
    EXPECT_GT(view.GetOrigin().x, 7);
    // Straight against the wall no direction is left to slide in, and a vector of no length can't
    // be normalized without giving NaN.
    EXPECT_TRUE(std::isfinite(view.GetOrigin().y));
    // Set again, as the halt at the wall may have changed the velocity.
    editor->GetFlyGlider()->SetVelocity(0.3f);
    editor->GetFlyGlider()->RevertWay();
    Step();
    Step();
    // Two steps of 0.3 back from a place before x = 9 lead below 8.4, which leaves 0.2 to spare.
    EXPECT_LT(view.GetOrigin().x, 8.6f);
}

TEST_F(Flight, ReachesAModelFromOutside)
{
    scene->AddChild(*MakeBlock({10, 0, 0}, {2, 4, 4}));
    QRT3DViewpoint& view = Look({-20, 0, 0}, QRTMathDirectionf(1, 0, 0));
    Start(QRTBasic3DViewpointEditorMode::Fly, 0.3f);
    for (int i = 0; i < 200; ++i) {
        Step();
        // The model comes nearer with each step, so the near and far planes have to follow as they
        // would in drawn frames.
        view.SetNearFar(400, 300, viewer->GetMMInSupportUnit());
    }
    EXPECT_LT(view.GetOrigin().x, 9);
    EXPECT_GT(view.GetOrigin().x, 7);
}

/// Who has only a 3D mouse passes walls, unless a variable says otherwise.
struct SpaceFlight : Flight
{
    // Not registered with TEST_F: the second process makes the object and calls this itself, so
    // the constructor and destructor of the fixture still surround the flight.
    void TestBody() override
    {
        scene->AddChild(*MakeBlock({10, 0, 0}, {2, 100, 20}));
        QRT3DViewpoint& view = Look({0, 0, 0}, QRTMathDirectionf(1, 0, 0));
        // Made without Start, since a mouse press is just what this pilot must not have had.
        // SpaceMove alone sets it going.
        editor.reset(new QRTBasic3DViewpointEditor("Pilot", view, QRTBasic3DViewpointEditorMode::Fly));
        QRTViewerEvent event;
        event.SetVizViewer(viewer.Get());
        editor->Activate(&event);
        QRTMathVectorf forward(0, 0, -0.3f), straight;
        editor->SpaceMove(forward, straight);
        // Enough to get to x = 30 where nothing stops the eye. The wall reaches from 9 to 11.
        for (int i = 0; i < 100; ++i)
            Step();
        // One body serves both runs: the eye has to be in front of the wall exactly when the
        // variable exists, whatever its value.
        EXPECT_EQ(view.GetOrigin().x < 9, std::getenv("QRTFlyCollision") != nullptr);
    }
};
const SecondProcess spacePilot("spacePilot", [] { SpaceFlight().TestBody(); });

TEST(SpaceFlight, MeetsWallsByAVariable)
{
    // This run takes the environment as it is, the next one has the variable set.
    EXPECT_EQ(spacePilot.Run(), 0);
    Sandbox box;
    box.Set("QRTFlyCollision", "");
    EXPECT_EQ(spacePilot.Run(), 0);
}

/// With rays and with a sphere, from a slanted way along the wall into it.
TEST_F(Flight, TurnsIntoNoWall)
{
    scene->AddChild(*MakeBlock({10, 0, 0}, {2, 400, 20})); // from x = 9 on
    QRTSetFlyCollisionSphereRadius(0.5f);
    for (const int type : {0, 1}) {
        QRTSetFlyCollisionType(type);
        // The first 100 steps cover 20 units, of which about 3 lead towards the wall. It is 1.5
        // away, so the eye slides along it before the turn presses it in further.
        QRT3DViewpoint& view = Look({7.5f, 0, 0}, QRTMathDirectionf(0.15f, 1, 0));
        Start(QRTBasic3DViewpointEditorMode::Fly, 0.2f);
        for (int i = 0; i < 200; ++i) {
            if (i == 100)
                editor->GetFlyGlider()->Turn(-0.01f);
            Step();
        }
        // In front of the wall, but not pushed back beyond the 7.5 of the start by more than half
        // a unit.
        EXPECT_LT(view.GetOrigin().x, 9) << type;
        EXPECT_GT(view.GetOrigin().x, 7) << type;
    }
}

/// Three steps of half a unit, with the eyes two units above the ground, also when they look down.
TEST_F(Flight, WalksUpAndDownStairs)
{
    QRTSetFollowGroundMode(1);
    constexpr float Radius = 0.4f;
    QRTSetFlyCollisionSphereRadius(Radius);
    for (int i = 0; i < 4; ++i)
        scene->AddChild(*MakeBlock({5 + 10.f * i, 0, 0.5f * i - 2}, {10, 20, 4})); // the ground lies at i / 2
    for (const int type : {0, 1}) {
        QRTSetFlyCollisionType(type);
        // With a sphere the altitude counts from its lower side, so 1.6 and the radius of 0.4 put
        // the eye at 2 as well.
        QRTSetFollowGroundAltitude(type ? 2 - Radius : 2);
        for (const auto& [isUpwards, slope] : {std::pair(true, 0.f), {false, 0.f}, {true, 0.6f}, {false, 0.6f}}) {
            // The way down starts on the highest step, whose ground is at 1.5, so the eye is at
            // 3.5.
            QRT3DViewpoint& view = isUpwards ? Look({1, 0, 2}, QRTMathDirectionf(1, 0, -slope))
                                             : Look({39, 0, 3.5f}, QRTMathDirectionf(-1, 0, -slope));
            view.SetGravityDirection(QRTMathDirectionf(0, 0, 1));
            // A slanted sight spends part of the velocity downwards. The factor makes up for it:
            // at a slope of 0.6 it is about 1.17, and 0.25 a step remain along x.
            Start(QRTBasic3DViewpointEditorMode::Walk, 0.25f * std::hypot(1.f, slope));
            float farthest = 0;
            // 148 steps of 0.25 are 37 units, from 1 to 38 or from 39 to 2.
            for (int i = 0; i < 148; ++i) {
                Step();
                const float ground = 0.5f * std::floor(view.GetOrigin().x / 10);
                // At an edge the eye may be off by the height of one step, 0.5, but not by more.
                farthest = std::max(farthest, std::abs(view.GetOrigin().z - ground - 2));
            }
            EXPECT_NEAR(view.GetOrigin().x, isUpwards ? 38 : 2, 0.5f) << type << slope;
            EXPECT_NEAR(view.GetOrigin().z, isUpwards ? 3.5f : 2, 0.001f) << type << slope;
            EXPECT_LT(farthest, 0.51f) << type << isUpwards << slope;
        }
    }
}

/// A foot is as long as an eighth of the height of the eyes. The deck ends at x = 30, and the ground lies far below.
TEST_F(Flight, WalksOverCracksAndGratingsAndFallsBehindThem)
{
    QRTSetFollowGroundMode(1);
    constexpr float Radius = 0.4f, Deep = -5;
    QRTSetFlyCollisionSphereRadius(Radius);
    // Its upper side lies at Deep, so an eye that has fallen comes to rest at -3.
    scene->AddChild(*MakeBlock({0, 0, Deep - 1}, {200, 200, 2}));
    // Each plank begins 0.01 beside the axis, so a crack 0.02 wide runs right under the path. The
    // upper sides lie at 0.
    for (const float side : {-1.f, 1.f}) // planks beside a crack that leads along
        scene->AddChild(*MakeBlock({10, side * 0.51f, -0.1f}, {20, 1, 0.2f}));
    // The bars stand 0.04 apart and are 0.004 thick, from x = 20 to 30. Most of the way there is a
    // gap under the eye.
    for (int i = 0; i < 250; ++i) // bars across
        scene->AddChild(*MakeBlock({20.02f + 0.04f * static_cast<float>(i), 0, -0.02f}, {0.004f, 2, 0.04f}));
    for (const int type : {0, 1}) {
        QRTSetFlyCollisionType(type);
        QRTSetFollowGroundAltitude(type ? 2 - Radius : 2);
        QRT3DViewpoint& view = Look({1, 0, 2}, QRTMathDirectionf(1, 0, 0));
        view.SetGravityDirection(QRTMathDirectionf(0, 0, 1));
        Start(QRTBasic3DViewpointEditorMode::Walk, 0.25f);
        // 250 steps of 0.25 lead to x = 63.5, far enough behind the end of the deck to finish the
        // fall.
        for (int i = 0; i < 250; ++i) {
            Step();
            const QRTMathPointf eye = view.GetOrigin();
            // On the deck the eye may not sink even for one step, so the height is checked each
            // time and not just at the end.
            EXPECT_TRUE(eye.x >= 30 || std::abs(eye.z - 2) < 0.001f) << type << ": " << eye.z << " at " << eye.x;
        }
        EXPECT_NEAR(view.GetOrigin().z, Deep + 2, 0.001f) << type;
    }
}

/// From the ground, exactly over the joint of two panels, onto a floor and onto a stage.
TEST_F(Flight, StepsUpWhereAJointLeadsAlong)
{
    QRTSetFollowGroundMode(1);
    QRTSetFollowGroundAltitude(2);
    scene->AddChild(*MakeBlock({0, 0, -1}, {200, 200, 2}));
    for (const float side : {-1.f, 1.f}) {
        // The panels begin 0.0025 on either side of the axis. Their upper sides lie at 0.06 from x
        // = 10 on, and those of the stage at 1 from x = 20 on.
        scene->AddChild(*MakeBlock({15, side * 1.0025f, 0.03f}, {10, 2, 0.06f}));
        scene->AddChild(*MakeBlock({25, side * 1.0025f, 0.5f}, {10, 2, 1}));
    }
    QRT3DViewpoint& view = Look({5, 0, 2}, QRTMathDirectionf(1, 0, 0));
    view.SetGravityDirection(QRTMathDirectionf(0, 0, 1));
    Start(QRTBasic3DViewpointEditorMode::Walk, 0.25f);
    for (const float height : {0.06f, 1.f}) {
        // Each 40 steps cover 10 units, so the checks take place at x = 15 and 25, in the middle
        // of the floor and of the stage.
        for (int i = 0; i < 40; ++i)
            Step();
        EXPECT_NEAR(view.GetOrigin().z, height + 2, 0.001f) << view.GetOrigin().x;
    }
}

/// A walk along x and towards y ends at what leans over the ground: neither a steep lining nor a ramp lifts the eye through it.
TEST_F(Flight, ClimbsThroughNoLeaningWall)
{
    QRTSetFollowGroundMode(1);
    QRTSetFollowGroundAltitude(1.6f);
    /// Its upper side looks at the axis from there, turned so far round it from the ground.
    const auto addPlate = [this](float x, float distance, float degrees, float width) {
        const float angle = degrees * static_cast<float>(QRTPI) / 180;
        // along and up are the plate's own axes after a turn round x. At 0 degrees it is a floor
        // below the axis, at 90 a wall at y = distance, and at 180 a ceiling above.
        const QRTMathVectorf along(0, std::cos(angle), std::sin(angle)), up(0, -along.z, along.y);
        auto* const plate = new QRT3DBagRep;
        plate->SetMatrix(QRT4x4Matrix({1, 0, 0}, along, up, {x, 0, 0}));
        // Before the turn the upper side lies at -distance, since half the thickness of 0.2 is
        // taken off the centre.
        plate->AddChild(*MakeBlock({0, 0, -distance - 0.1f}, {100, width, 0.2f}));
        scene->AddChild(*plate);
    };
    // Starts with the eye on the axis, 1.6 above a floor at that distance, and walks 12 units. The
    // angle leads from x towards y.
    const auto walk = [this](float x, float degrees) {
        const float angle = degrees * static_cast<float>(QRTPI) / 180;
        QRT3DViewpoint& view = Look({x, 0, 0}, QRTMathDirectionf(std::cos(angle), std::sin(angle), 0));
        view.SetGravityDirection(QRTMathDirectionf(0, 0, 1));
        Start(QRTBasic3DViewpointEditorMode::Walk, 0.1f);
        for (int i = 0; i < 120; ++i)
            Step();
        return view.GetOrigin();
    };

    addPlate(0, 1.6f, 0, 9); // the road in a tunnel
    // Plates 5 away from the axis and 10 degrees apart need a width of about 0.875 to meet, so 0.9
    // closes the ring.
    for (int i = 0; i < 36; ++i)
        addPlate(0, 5, 10.f * static_cast<float>(i), 0.9f);
    for (const float degrees : {30.f, 60.f, 90.f}) {
        const QRTMathPointf eye = walk(0, degrees);
        // At the height of the axis the lining is reached at y = 5, and the eye has to end just
        // before it.
        EXPECT_NEAR(eye.y, 4.8f, 0.2f) << degrees;
        EXPECT_LT(eye.z, 0.01f) << degrees;
        // Of the 12 units walked, the share along x must survive but for about one, so the eye
        // slides along the lining instead of sticking to it.
        EXPECT_GT(eye.x, 11 * std::cos(degrees * static_cast<float>(QRTPI) / 180) - 0.1f) << degrees;
    }

    // The plates are 100 long, so those of the tunnel end at x = 50 and these begin at 150.
    constexpr float Beside = 200;
    addPlate(Beside, 1.6f, 20, 100); // a ramp that ends at a ceiling
    addPlate(Beside, 1, 180, 100);
    // The ramp alone would lift the eye by about 4 over this way. The ceiling at z = 1 has to end
    // the climb.
    EXPECT_LT(walk(Beside, 90).z, 1);
    constexpr float Radius = 0.3f;
    QRTSetFlyCollisionType(1);
    QRTSetFlyCollisionSphereRadius(Radius);
    // With a sphere the eye stops one radius below the ceiling, at 0.7.
    EXPECT_NEAR(walk(Beside, 90).z, 1 - Radius, Radius / 10);
}

/// 900 wide and 2100 high, also for who comes beside its middle, or sees few frames.
TEST_F(Flight, WalksThroughADoor)
{
    QRTSetFollowGroundMode(1);
    QRTSetFollowGroundAltitude(1400);
    QRTSetFlyCollisionType(1);
    QRTSetFlyCollisionSphereRadius(300); // so the eye stands at 1700
    scene->AddChild(*MakeBlock({0, 0, -100}, {8000, 8000, 200}));
    // Each side wall reaches from 450 to 4000 beside the axis, which leaves an opening of 900.
    for (const float side : {-1.f, 1.f})
        scene->AddChild(*MakeBlock({0, side * 2225, 1350}, {100, 3550, 2700}));
    // The lintel reaches from 2100 to 2700. A sphere of 300 round an eye at 1700 ends at 2000,
    // just below it.
    scene->AddChild(*MakeBlock({0, 0, 2400}, {100, 900, 600}));
    for (const std::uint64_t pause : {0, 300})
        for (const float aside : {0.f, -300.f, 300.f}) {
            // At 300 aside the sphere would reach to 600, beyond the jamb at 450, so the walker
            // has to be led towards the middle.
            QRT3DViewpoint& view = Look({-1500, aside, 1700}, QRTMathDirectionf(1, 0, 0));
            view.SetGravityDirection(QRTMathDirectionf(0, 0, 1));
            Start(QRTBasic3DViewpointEditorMode::Walk, 40);
            float nearest = 450;
            for (int i = 0; i < 100 && view.GetOrigin().x < 1000; ++i) {
                // Makes the step look late, as after a slow frame. A lastStep of 0 is left alone.
                FlightSwitches::lastStep -= FlightSwitches::lastStep ? pause : 0;
                Step();
                const QRTMathPointf eye = view.GetOrigin();
                EXPECT_NEAR(eye.z, 1700, 1);
                // The distance to the nearer jamb, seen from above: the wall is 100 thick, so the
                // first part is 0 within it. At x = 50 and y = 100 this gives 350. The middle of
                // the opening gives 450, which is why nearest starts there.
                nearest = std::min(nearest, std::hypot(std::max(std::abs(eye.x) - 50, 0.f), 450 - std::abs(eye.y)));
            }
            EXPECT_GE(view.GetOrigin().x, 1000) << aside << " beside, pauses of " << pause;
            // The sphere has a radius of 300, so this allows it to reach 50 into a jamb.
            EXPECT_GT(nearest, 250) << aside << " beside, pauses of " << pause;
        }
}

/// A press aims, a drag sets the distance, and the view moves there when the button comes up.
TEST_F(Flight, PlacesACameraByPointing)
{
    QRTSetViewpointAnimationMode(0);
    scene->AddChild(*MakeBlock({50, 10, 0}, {10, 10, 10}));
    QRT3DViewpoint& view = Look({0, 0, 0}, QRTMathDirectionf(1, 0, 0));
    view.SetFocus(50);
    const QRTMathPointf aim(45, 8, 1); // on the side that is seen
    QRTMathPoint2Df pixel;
    // Turns the aim into the pixel to press, so that the place hit in the scene is known
    // beforehand.
    view.ComputePixelFromModel(aim, pixel, 400, 300, viewer->GetMMInSupportUnit(), 1);

    constexpr float Steps = 10, Sideways = 50; // pixels, of which 200 are half a turn
    for (const bool isTurned : {false, true}) {
        // The round before has moved the viewpoint, so each one starts again from the origin with
        // the same focus.
        Look({0, 0, 0}, QRTMathDirectionf(1, 0, 0));
        view.SetFocus(50);
        QRTBasic3DViewpointEditor director("Director", view, QRTBasic3DViewpointEditorMode::ViewpointDefinition);
        Hand hand(director, *viewer);
        hand.Press(pixel.x, pixel.y);
        // The drag goes up by 3 pixels at a time, 30 in all, without leaving the column of the
        // aim.
        for (int i = 1; i <= Steps; ++i)
            hand.Move(pixel.x, pixel.y - 3.f * i);
        if (isTurned) {
            // With the second button held the hand moves sideways alone, so the distance stays. 50
            // pixels are a quarter of half a turn, 45 degrees.
            hand.HoldSecond(true);
            for (int i = 0; i <= Steps; ++i)
                hand.Move(pixel.x + Sideways * i / Steps, pixel.y - 3.f * Steps);
        }
        hand.Release();
        // The view moves while messages are handled, not within Release, so the loop gets several
        // turns.
        for (int i = 0; i < 20; ++i)
            QRTMessageLoop::RunOnce(0);

        const QRTMathDirectionf toAim(aim - view.GetOrigin());
        // The product of the two directions is the cosine of the angle between them, so the aim
        // may be less than one degree off the centre of the view.
        EXPECT_GT(toAim * view.GetSightDirection(), 0.9999f);
        // The expected distance is 45 times 30 / 150, that is 9, with a tolerance of 1.
        EXPECT_NEAR(aim.DistanceTo(view.GetOrigin()), 45.f * 30 / 150, 1); // 30 of 150 pixels fill half the view now
        // The first eye was at the origin, so the aim as a vector is the old direction to it. Its
        // cosine with the new one is 1 without a turn and about 0.71 after 45 degrees.
        EXPECT_NEAR(QRTMathDirectionf(QRTMathVectorf(aim)) * toAim, isTurned ? std::sqrt(0.5f) : 1, 0.05f);
    }
}
