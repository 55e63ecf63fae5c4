/*
 * Checks the geometry of 3D and 2D viewpoints by computing with them: tests place a camera, let it
 * frame a sphere or reps, and read back pixels, points, distances and clipping planes. Framing
 * comes first and the near and far planes after it, since these depend on where the eye then
 * stands. Many scenes are chosen for their size or place, from a thousandth of a unit to 1e12,
 * where float precision or the depth buffer gives out. Further tests cover events, clones, gravity
 * and sets of clipping planes.
 */
#include "mathematics/QRTMathConstants.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRTLeafPacker.h"
#include "support/PlainWindow.h"
#include "system/QRTCallbackManager.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/GetVizAssymTarget.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"
#include "viewpoints/QRTVisu3DViewpointAnimation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <tuple>
#include <vector>

namespace {

// The window measures 800 by 600 pixels, or 200 by 150 millimetres at 4 pixels each.
constexpr float Width = 800, Height = 600, PixelsPerMillimetre = 4;

struct Listener : QRTEventSubscriber
{
    void Hear(const char*, void*, QRTNotification*, void*, int) { ++count; }
    int count = 0;
};

// Frames a sphere round (5, 5, 5) whatever reps the camera has. SetNearFar has to follow, because
// the new distance of the eye needs other planes.
void Reframe(QRT3DViewpoint& camera, float radius)
{
    camera.Reframe(Width, Height, PixelsPerMillimetre, 1, QRT3DBoundingSphere(QRTMathPointf(5, 5, 5), radius, 0));
    camera.SetNearFar(Width, Height, PixelsPerMillimetre);
}

// Frames what the reps of the camera occupy, so they have to be added before.
void Reframe(QRT3DViewpoint& camera)
{
    camera.Reframe(Width, Height, PixelsPerMillimetre, 1);
    camera.SetNearFar(Width, Height, PixelsPerMillimetre);
}

} // namespace

TEST(Camera3D, PixelsAndPointsConvertBothWays)
{
    // Each change is made to a new camera, after framing and zooming, so the cases don't add up.
    const struct
    {
        const char* what;
        void (*change)(QRT3DViewpoint&);
    } cases[] = {
        {"as it is", [](auto&) {}},
        {"oblique", [](auto& c) { c.SetProjectionDirectionAs(QRTMathDirectionf(-1, -1, -0.7f)); }},
        {"stretched", [](auto& c) { c.SetRatioWH(0.4f); }},
        {"left-handed", [](auto& c) { c.SetIndirectAxisMode(); }},
        {"in a part of the window", [](auto& c) { c.SetGLViewport(200, 150, 400, 300); }},
        {"from a fixed frustum",
         [](auto& c) {
             // The scenes differ in size by a factor of 1e8, so the frustum is measured in focus
             // distances. It is lopsided on purpose: a mix-up of left and right or of top and
             // bottom would show.
             const float f = c.GetFocusDistance();
             c.SetFrustum(-f, 3 * f, -2 * f, f, f, 5 * f);
         }},
    };
    for (const auto& c : cases)
        for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
            for (const float radius : {0.001f, 10.0f, 100000.0f})
                for (const float zoom : {0.01f, 1.0f, 100.0f}) {
                    QRT3DViewpoint camera;
                    camera.SetProjectionType(projection);
                    QRT3DRep rep;
                    rep.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(radius, 0, 0), radius, 0));
                    camera.AddRep(&rep);
                    Reframe(camera);
                    camera.SetZoom(camera.GetZoom() * zoom);
                    c.change(camera);
                    // The middle of the window and two points that lie 10 pixels inside opposite
                    // corners of the smaller part, which covers x from 200 to 600 and y from 150
                    // to 450.
                    for (const auto& [x, y] :
                         {std::pair(400.f, 300.f), std::pair(210.f, 440.f), std::pair(590.f, 160.f)}) {
                        QRTMathPointf points[2];
                        camera.ComputeModelFromPixel(x, y, points[0], points[1], Width, Height, PixelsPerMillimetre, 1);
                        // The two ends of the line of sight behind the pixel. Both have to lead
                        // back to it, or the depth of a point would shift it sideways.
                        for (const QRTMathPointf& point : points) {
                            QRTMathPoint2Df pixel;
                            camera.ComputePixelFromModel(point, pixel, Width, Height, PixelsPerMillimetre, 1);
                            // A strong zoom shows the last digits of a point.
                            const double tolerance = zoom > 1 ? 0.5 : 0.02;
                            EXPECT_NEAR(pixel.x, x, tolerance) << c.what << projection << ' ' << radius << ' ' << zoom;
                            EXPECT_NEAR(pixel.y, y, tolerance) << c.what << projection << ' ' << radius << ' ' << zoom;
                        }
                    }
                }
}

/// As those of lamps, which see the scene in several square parts of a wide picture.
TEST(Camera3D, AFixedFrustumFillsItsPartOfTheWindow)
{
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        QRT3DViewpoint camera;
        camera.SetProjectionType(projection);
        camera.Set({}, {0, 1, 0}, {0, 0, 1});
        camera.SetFrustum(-10, 10, -10, 10, 10, 100);
        camera.SetGLViewport(200, 0, 200, 200);
        constexpr float WindowWidth = 600, WindowHeight = 400;
        QRTMathPoint2Df pixel;
        // The sight is along y and the right along x, so the point lies on the near plane at 9 of
        // 10 to the right and upwards. That is 0.95 of 200 pixels: x is 200 + 190 = 390, and y,
        // counted from the top of the window, 400 - 190 = 210. At the near distance both
        // projections agree.
        camera.ComputePixelFromModel({9, 10, 9}, pixel, WindowWidth, WindowHeight, PixelsPerMillimetre, 1);
        EXPECT_LT(std::hypot(pixel.x - 390, pixel.y - 210), 0.1) << projection;
        camera.CreateViewport(WindowWidth, WindowHeight, PixelsPerMillimetre, 1);
        auto& view = static_cast<QRT3DViewport&>(*camera.GetViewport());
        // The planes have to follow the frustum as well: both spheres lie within its 10 to each
        // side, just behind the near distance.
        for (const float x : {-9.f, 9.f})
            EXPECT_TRUE(view.IsInside(QRT3DBoundingSphere({x, 11, 0}, 0.1f, 0), 1)) << projection << ' ' << x;
    }
}

TEST(Camera3D, PointsBesideOrBehindTheEyeHaveNoPixel)
{
    QRT3DViewpoint camera;
    // Starts at (1, 1), so the (0, 0) after the first call must have been written by it.
    QRTMathPoint2Df pixel(1, 1);
    // At 0 the point is the eye itself, where a division by the depth is impossible; at -5 it lies
    // behind, where the division would give a mirrored pixel.
    for (const float way : {0.f, -5.f}) {
        camera.ComputePixelFromModel(camera.GetOrigin() + camera.GetSightDirection() * way, pixel, Width, Height,
                                     PixelsPerMillimetre, 1);
        EXPECT_EQ(pixel, QRTMathPoint2Df(0, 0));
    }
}

TEST(Camera3D, ReframingShowsAllOfTheScene)
{
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection})
        for (const float angle : {2.f, 15.f, 45.f, 70.f})
            for (const float radius : {0.001f, 10.f, 100000.f})
                for (const auto& [width, height] : {std::pair(800.f, 600.f), std::pair(300.f, 900.f)}) {
                    const auto name = testing::Message() << projection << ' ' << angle << ' ' << radius << ' ' << width;
                    QRT3DViewpoint camera;
                    QRT3DRep rep;
                    const QRT3DBoundingSphere scene(QRTMathPointf(5 * radius, 0, -radius), radius, 0);
                    rep.SetBoundingElement(scene);
                    camera.AddRep(&rep);
                    camera.SetProjectionType(projection);
                    camera.SetAngle(angle);
                    // A distance left over that suits none of these spheres, so framing must work
                    // it out anew.
                    camera.SetFocus(7); // of a former scene
                    camera.Reframe(width, height, PixelsPerMillimetre, 1);
                    camera.CreateViewport(width, height, PixelsPerMillimetre, 1);
                    auto& view = static_cast<QRT3DViewport&>(*camera.GetViewport());
                    EXPECT_TRUE(view.IsInside(scene, 1)) << name;

                    const QRTMathVectorf axes[] = {camera.GetRightDirection(), camera.GetUpDirection(),
                                                   camera.GetSightDirection()};
                    // The six points of the sphere farthest to the sides, up and down, to the
                    // front and to the back. They have to fall inside the window and strictly
                    // between the two planes.
                    for (const QRTMathVectorf& axis : axes)
                        for (const float way : {-radius, radius}) {
                            const QRTMathPointf point = scene.GetCenter() + axis * way;
                            QRTMathPoint2Df pixel;
                            camera.ComputePixelFromModel(point, pixel, width, height, PixelsPerMillimetre, 1);
                            EXPECT_TRUE(0 < pixel.x && pixel.x < width && 0 < pixel.y && pixel.y < height) << name;
                            const float depth = (point - camera.GetOrigin()) * camera.GetSightDirection();
                            EXPECT_TRUE(camera.GetNearPlane() < depth && depth < camera.GetFarPlane()) << name;
                        }
                }

    for (const float angle : {0.f, 90.f, 140.f}) { // through which nobody sees anything
        QRT3DViewpoint blind;
        blind.SetAngle(angle);
        Reframe(blind, 10);
        // 0.26795 is the tangent of 15 degrees and 1.05 a margin of five percent, so the distance
        // is 39.19. Such angles are thus framed like a half angle of 15, which is also what a new
        // camera gives below.
        EXPECT_NEAR(blind.GetFocusDistance(), 1.05 * 10 / 0.26795, 0.01) << angle;
    }

    QRT3DViewpoint camera;
    Reframe(camera, 10);
    EXPECT_NEAR(camera.GetFocusDistance(), 1.05 * 10 / 0.26795, 0.01);
    EXPECT_EQ(camera.GetBoundedNear(), 0.1f);
    camera.SetFocus(100);
    // The smallest near distance follows the focus after SetNearFar is called again: 0.1 at a
    // focus of 39.19, and 1 at 100.
    camera.SetNearFar(Width, Height, PixelsPerMillimetre);
    EXPECT_EQ(camera.GetBoundedNear(), 1);
}

TEST(Camera3D, CutsOffNothingOfATinyDetail)
{
    QRT3DRep part;
    // The sphere of the part passes through (5, 5, 5), the point that is framed, so the detail
    // lies on its surface with up to 40 units of the part behind it.
    part.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(5, 5, -15), 20, 0));
    QRT3DViewpoint camera;
    camera.AddRep(&part);
    for (const float radius : {0.001f, 0.02f, 0.1f, 0.2f, 2.f}) {
        Reframe(camera, radius);
        // The near plane is held between two bounds. Too far off, it would cut into the detail;
        // too close to the eye, it would use up the steps of the depth buffer before the detail
        // begins.
        EXPECT_LT(camera.GetNearPlane(), camera.GetFocusDistance() / 4) << radius;
        EXPECT_GT(camera.GetNearPlane(), camera.GetFocusDistance() / 500) << radius << ": depths would be coarse";
    }
    camera.RemoveRep(&part);
}

TEST(Camera3D, BeginsAsNearInMetresAsInMillimetres)
{
    for (const float focus : {100.f, 300.f, 1000.f, 4000.f, 6000.f}) {
        float nearest[2];
        for (const bool isInMetres : {false, true}) {
            // The same van and the same view, with numbers a thousand times smaller in metres. The
            // eye is in the middle of it, so the scene itself sets no near distance.
            const float unit = isInMetres ? 0.001f : 1;
            QRT3DRep van;
            van.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 5000 * unit, 0));
            QRT3DViewpoint camera;
            camera.AddRep(&van);
            camera.SetProjectionType(QRTPerspectiveProjection);
            camera.SetOrigin(QRTMathPointf());
            camera.SetFocus(focus * unit);
            camera.SetNearFar(Width, Height, PixelsPerMillimetre);
            // Turned back into millimetres for the comparison. A fixed smallest distance anywhere
            // in the calculation would mean different lengths in the two units and make the
            // results differ.
            nearest[isInMetres] = camera.GetNearPlane() / unit;
            camera.RemoveRep(&van);
        }
        EXPECT_FLOAT_EQ(nearest[1], nearest[0]) << focus;
    }
}

TEST(Camera3D, SeesAsBeforeAfterItsWindowHadNoSize)
{
    QRT3DRep part;
    part.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), 10, 0));
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        QRT3DViewpoint camera(QRTMathPointf(0, 0, 300), {0, 0, -1}, {0, 1, 0}, 1, 1000, projection, 100);
        camera.AddRep(&part);
        Reframe(camera);
        const float nearest = camera.GetNearPlane(), farthest = camera.GetFarPlane();
        // Without a width and a height there is no ratio to compute with, so the planes of the
        // last real size have to stay.
        camera.SetNearFar(0, 0, PixelsPerMillimetre);
        EXPECT_EQ(camera.GetNearPlane(), nearest) << projection;
        EXPECT_EQ(camera.GetFarPlane(), farthest) << projection;
        camera.RemoveRep(&part);
    }
}

/// The spheres of its walls reach far beyond it.
TEST(Camera3D, ARoomIsFramedAsLargeAsItIs)
{
    // Half of the room's length, width and height, so its own sphere has the radius of this
    // vector, 13.15.
    const QRTMathVectorf half(10, 8, 3);
    auto* const room = new QRT3DBagRep;
    // Draws a wall as an outline at the given distance along y, then turns it about z by the angle
    // in radians. The sphere belongs to the rep inside, the matrix to the bag round it. For the
    // long wall at y = 8 the sphere has the radius 10.44 and reaches y = 18.44, far outside the
    // room.
    const auto addWall = [&](float halfLength, float distance, float angle) {
        const float points[] = {-halfLength, distance, -half.z, halfLength,  distance, -half.z,
                                halfLength,  distance, half.z,  -halfLength, distance, half.z};
        auto* const wall = new QRT3DCustomRep(new QRT3DLineGP(points, 4, 1, QRT3DLineGP::Polyline), {});
        wall->SetBoundingElement({QRTMathPointf(0, distance, 0), std::hypot(halfLength, half.z), 0});
        auto* const place = new QRT3DBagRep;
        place->SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 0, angle), QRTMathPointf()));
        place->AddChild(*wall);
        room->AddChild(*place);
        return place;
    };
    constexpr float Quarter = 1.5707963f;
    addWall(half.x, half.y, 0);
    addWall(half.x, half.y, 2 * Quarter);
    addWall(half.y, half.x, Quarter);
    addWall(half.y, half.x, -Quarter);
    // A hidden wall. If it counted, the scene would reach y = 100 and the spheres below would be
    // much larger.
    addWall(half.y, 100, 0)->SetShowMode(1, 0);
    QRT3DBagRep* const fence = addWall(half.x, -40, 0);
    QRT3DViewpoint camera;
    camera.AddRep(room);

    // With the fence the scene reaches from y = -40 to y = 8: the middle is at -16, and the half
    // extents are 10, 24 and 3.
    const QRT3DBoundingSphere all = camera.GetSphereToFrame();
    EXPECT_LT(all.GetCenter().DistanceTo({0, -16, 0}), 0.01);
    EXPECT_NEAR(all.GetRadius(), QRTMathVectorf(10, 24, 3).Length(), 0.01);
    const float place[] = {0, -20, 0}, normal[] = {0, 1, 0};
    // The plane through y = -20 keeps what lies on the side of its normal. The fence at -40 drops
    // out, and the room alone is left with its middle at the origin.
    const QRT3DBoundingSphere cut = camera.GetSphereToFrame(place, normal, 1); // without the fence
    EXPECT_LT(cut.GetCenter().DistanceTo({}), 0.01);
    EXPECT_NEAR(cut.GetRadius(), half.Length(), 0.01);

    // Hidden, the fence no longer counts either, so the focus distance is that of the room alone,
    // about 51.5.
    fence->SetShowMode(1, 0);
    Reframe(camera);
    EXPECT_NEAR(camera.GetFocusDistance(), 1.05 * half.Length() / 0.26795, 0.1);
    camera.RemoveRep(room);
    room->Destroy();
}

/// Its faces still know the boxes that they had.
TEST(Camera3D, ABodyIsFramedWhereItsVerticesHaveMoved)
{
    constexpr float Length = 1000, Shift = 1050;
    const float points[] = {-Length, 0, 0, Length, 0, 0, -Length, 5, 0, Length, 5, 0}, normal[] = {0, 0, 1};
    // Indices count floats and not points, so the four vertices of the strip begin at 0, 3, 6 and
    // 9.
    const int strip[] = {0, 3, 6, 9}, length = 4;
    auto* const body = new QRTSurfacicRep;
    auto* const face =
        new QRT3DFaceGP(points, 12, normal, 3, nullptr, 0, strip, 1, &length, nullptr, 0, nullptr, nullptr, 0,
                        QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals);
    body->AddGeomFace(face, new QRTGraphicAttributeSet);
    body->SetEditMode(1);
    int isAllocated, count;
    float* vertices;
    face->GetVertices(&isAllocated, &vertices, &count);
    // Lifts the z of each vertex in place, behind the back of the face, whose box still lies at z
    // = 0.
    for (int i = 0; i < count; i += 3)
        vertices[i + 2] += Shift;
    face->GetVertexBuffer()->ResetStorage();
    body->SetBoundingElement({QRTMathPointf(0, 0, Shift / 2), std::hypot(Length, Shift / 2), 0}); // round both places

    QRT3DViewpoint camera;
    camera.AddRep(body);
    const QRT3DBoundingSphere framed = camera.GetSphereToFrame();
    for (const float x : {-Length, Length})
        EXPECT_LT(framed.GetCenter().DistanceTo({x, 0, Shift}), 1.01f * framed.GetRadius()) << x;
    camera.RemoveRep(body);
    body->Destroy();
}

TEST(Camera3D, ADamagedBodyIsFramedWhereItsSoundVerticesAre)
{
    // Four sound corners and a fifth point at infinity, which the last of the three triangles
    // uses.
    const float points[] = {-10, 0, 0, 10, 0, 0, 10, 5, 0, -10, 5, 0, INFINITY, 5, 0}, normal[] = {0, 0, 1};
    constexpr int triangles[] = {0, 3, 6, 0, 6, 9, 0, 9, 12};
    auto* const face = new QRT3DFaceGP(points, 15, normal, 3, triangles, 3, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    // The dimensions are half extents: x from -10 to 10 gives 10, and y from 0 to 5 gives 2.5.
    // With the infinite point in it, the box would have no finite size or middle.
    EXPECT_EQ(QRTMathVectorf(face->GetBoxDimensions()), QRTMathVectorf(10, 2.5f, 0));
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(face, new QRTGraphicAttributeSet);
    body->SetBoundingElement({QRTMathPointf(face->GetSphereCenter()), face->GetSphereRadius(), 0});

    QRT3DViewpoint camera;
    camera.AddRep(body);
    const QRT3DBoundingSphere framed = camera.GetSphereToFrame();
    for (const float x : {-10.f, 10.f})
        EXPECT_LT(framed.GetCenter().DistanceTo({x, 0, 0}), 1.01f * framed.GetRadius()) << x;
    camera.RemoveRep(body);
    body->Destroy();
}

/// Whatever sphere its host put round all the points.
TEST(Camera3D, AScanIsFramedInTheMiddle)
{
    constexpr int Count = 100'000;
    std::vector<float> points;
    // The points zigzag between y = -5 and y = 5 while x runs from -10 to 10, so the first and
    // last pairs are the corners of the cloud.
    for (int i = 0; i < Count; ++i)
        points.insert(points.end(), {20.f * static_cast<float>(i) / (Count - 1) - 10, i % 2 ? 5.f : -5.f, 0});
    const float normal[] = {0, 0, 1};
    // Two triangles over the four outermost points cover the whole rectangle, while the vertices
    // between them are used by none.
    const int triangles[] = {0, 3, 3 * (Count - 2), 3, 3 * (Count - 1), 3 * (Count - 2)};
    auto* const face = new QRT3DFaceGP(points.data(), 3 * Count, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr,
                                       0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    auto* const body = new QRTSurfacicRep;
    body->AddGeomFace(face, new QRTGraphicAttributeSet);
    // This sphere does hold all the points, the farthest being 14.87 from (4, 0, 0), but it is off
    // the middle and larger than the 11.18 that are enough.
    body->SetBoundingElement({{4, 0, 0}, 15, 0});

    QRT3DViewpoint camera;
    camera.AddRep(body);
    const QRT3DBoundingSphere framed = camera.GetSphereToFrame();
    EXPECT_LT(framed.GetCenter().DistanceTo({}), 0.01f);
    EXPECT_NEAR(framed.GetRadius(), std::hypot(10, 5), 0.01);
    camera.RemoveRep(body);
    body->Destroy();
}

/// As programs do that take the margin off, and users who zoom and fit.
TEST(Camera3D, StaysNearWhenItIsZoomedAndFramedAgainAndAgain)
{
    for (const float factor : {0.7f, 1.4f}) {
        QRT3DViewpoint camera;
        camera.SetProjectionType(QRTParallelProjection);
        camera.SetAngle(25);
        Reframe(camera, 10);
        const float focus = camera.GetFocusDistance(), zoom = camera.GetZoom();
        for (int i = 0; i < 60; ++i) {
            camera.SetZoom(zoom * factor);
            EXPECT_FLOAT_EQ(camera.GetZoom(), zoom * factor);
            // The target is a copy of the camera, so the animation goes nowhere. Being cut short,
            // it still sets the view once, and that must not change the distance or the zoom.
            QRT3DViewpoint target(camera);
            QRTVisu3DViewpointAnimation(1, &camera, &target).CutShortImmediately();
            Reframe(camera, 10);
            // Stops at the first round that drifts, as a small error would be repeated 60 times.
            ASSERT_FLOAT_EQ(camera.GetFocusDistance(), focus) << factor;
            ASSERT_FLOAT_EQ(camera.GetZoom(), zoom) << factor;
        }
    }
    QRT3DViewpoint camera; // in perspective its angle stays
    float focus = 0;
    for (int i = 0; i < 60; ++i) {
        Reframe(camera, 10);
        // Framing keeps the narrowed angle and moves the eye away instead, so the distance may
        // grow but not shrink. If each round multiplied it by 1.4, 60 of them would make it some
        // hundred million times longer; it has to stay below 2000 radii.
        EXPECT_GE(camera.GetFocusDistance(), focus) << i;
        focus = camera.GetFocusDistance();
        camera.SetZoom(1.4f * camera.GetZoom());
    }
    EXPECT_LT(focus, 2000 * 10);
}

/// The depth buffer has steps of near / 2^24 beside the eye, which grow with the square of the distance.
TEST(Camera3D, LongLensesTellWhatLiesBehindWhatAsFinelyAsTheirPixels)
{
    constexpr float Scene = 1e7f, Far = 3e6f;
    QRT3DRep railway;
    railway.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(), Scene, 0));
    // The eye is 3e6 from the target and inside the scene's sphere of 1e7, so the sphere alone
    // doesn't say where the near plane should lie.
    QRT3DViewpoint camera(QRTMathPointf(0, 0, Far), {0, 0, -1}, {0, 1, 0}, 1, 1000, QRTPerspectiveProjection, Far);
    camera.AddRep(&railway);
    for (const float angle : {15.f, 1.f, 0.1f}) {
        camera.SetAngle(angle);
        camera.SetNearFar(Width, Height, PixelsPerMillimetre);
        // The step at the target is the square of its distance divided by the near distance and
        // 2^24. At an angle of 0.1 a pixel covers about 17.5 units there, so the near plane has to
        // be beyond some 30,700, while the last check keeps it within 60,000.
        const float step = Far / camera.GetNearPlane() * Far / (1 << 24);
        EXPECT_LT(step, 2 * Far * std::tan(angle * 0.0174533f) / Height) << angle;
        EXPECT_LE(camera.GetNearPlane(), Far / 50) << angle;
    }
    camera.RemoveRep(&railway);
}

TEST(Camera3D, WhatNobodyHasMeasuredIsSeenWhereverItStands)
{
    QRT3DRep sketch;
    QRT3DBoundingSphere everywhere;
    // An infinite sphere stands for a rep of unknown extent. The planes can't be taken from it and
    // have to leave a wide range round the target, which is 100 away.
    everywhere.SetInfinite();
    sketch.SetBoundingElement(everywhere);
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        QRT3DViewpoint camera(QRTMathPointf(0, 0, 300), {0, 0, -1}, {0, 1, 0}, 1, 1000, projection, 100);
        camera.AddRep(&sketch);
        camera.SetNearFar(Width, Height, PixelsPerMillimetre);
        EXPECT_LE(camera.GetNearPlane(), 10) << projection;
        EXPECT_GE(camera.GetFarPlane(), 10000) << projection;
        camera.RemoveRep(&sketch);
    }
}

/// The depth buffer of a parallel view has 2^24 steps for all of the scene.
TEST(Camera3D, OnePartFarAwayLeavesTheOthersTheirOrderInParallelViews)
{
    // The part is the thing to be seen, with a radius of 10, while the stray one is far away or
    // huge. Planes that held both would be up to 1e12 apart, with steps of the depth buffer of
    // some 60,000 units.
    const struct
    {
        const char* what;
        QRTMathPointf strayPlace;
        float strayRadius, partDepth; // behind the target
    } cases[] = {
        {"a kilometre beside them", {1e6f, 0, 0}, 10, 0}, {"a broken import beside them", {1e12f, 0, 1e12f}, 10, 0},
        {"… behind them", {0, 0, -1e12f}, 10, 0},         {"an endless ground", {0, 0, 0}, 1e12f, 0},
        {"far from the target", {1e9f, 0, 0}, 10, 1e7f},  {"hundreds of kilometres from it", {1e9f, 0, 0}, 10, 5e8f},
    };
    for (const auto& c : cases) {
        QRT3DRep part, stray;
        part.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, -c.partDepth), 10, 0));
        stray.SetBoundingElement(QRT3DBoundingSphere(c.strayPlace, c.strayRadius, 0));
        QRT3DBagRep group;
        group.AddChild(part);
        group.AddChild(stray);
        QRT3DViewpoint camera(QRTMathPointf(0, 0, 100), {0, 0, -1}, {0, 1, 0}, 1, 1000, QRTParallelProjection, 100);
        camera.AddRep(&group);
        // The first round reads the bags as they are. GetBlock at its end packs the group, so the
        // second has to find the same planes from the packed leaves.
        for (const char* const packed : {"", ", packed for frames"}) {
            camera.SetNearFar(Width, Height, PixelsPerMillimetre);
            const float nearPlane = camera.GetNearPlane(), farPlane = camera.GetFarPlane(), depth = 100 + c.partDepth;
            EXPECT_LE(nearPlane, depth - 10) << c.what << packed;
            EXPECT_GE(farPlane, depth + 10) << c.what << packed;
            // Limits the range between the planes to about 3.3 million units, so they have to lie
            // round the part and leave the stray one out.
            EXPECT_LT((farPlane - nearPlane) / (1 << 24), 0.2f) << c.what << packed; // as large as a pixel
            group.GetPacker().GetBlock(group);
        }
        camera.RemoveRep(&group);
    }
}

TEST(Camera3D, TheNoShowSpaceReachesAsFarAsWhatIsHidden)
{
    QRT3DRep part;
    part.SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 0), 1, 0));
    QRT3DBagRep scene, group, moved;
    scene.AddChild(part);
    scene.AddChild(group);
    group.AddChild(moved);
    // The same part hangs in the scene twice, once directly and once two bags deep, so one copy
    // can be hidden and moved while the other stays at the origin.
    moved.AddChild(part);
    QRT3DViewpoint camera, other;
    camera.AddRep(&scene);
    other.AddRep(&scene);
    // This camera looks into the space of hidden things, the other one stays in the show space.
    // Both look at the same scene, so each change has to reach two different bounds.
    camera.SetShowSpace(0);
    const auto expect = [&](const char* what, float radius, float radiusInShowSpace) {
        EXPECT_NEAR(camera.GetBoundingSphere().GetRadius(), radius, 0.01f) << what;
        EXPECT_NEAR(other.GetBoundingSphere().GetRadius(), radiusInShowSpace, 0.01f) << what;
    };
    expect("nothing is hidden", 1, 1);
    moved.SetShowMode(1, 0);
    moved.SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 100, 0)));
    // Spheres of radius 1 at 0 and at 100 fit into one of radius (100 + 2) / 2 = 51. Moved to 200
    // they need 101, and with the group's own 200 on top, 400 away, 201. The visible copy counts
    // here too.
    expect("a part is hidden", 51, 1);
    moved.SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 200, 0)));
    expect("it moves", 101, 1);
    group.SetMatrix(QRT4x4Matrix(QRTMathVectorf(0, 200, 0)));
    expect("its group moves", 201, 1);
    moved.SetShowMode(0, 0);
    // The hidden bag has come back where it was moved to, so the show space now reaches as far as
    // the other.
    expect("it is shown again", 201, 201);
    camera.RemoveReps(&scene);
    // Closes the removal that RemoveReps began; the bounds are read after it.
    camera.EndRemoveReps();
    EXPECT_TRUE(camera.GetBoundingSphere().IsEmpty()) << "reps that went together are still there";
}

TEST(Camera3D, ARectangleFillsTheView)
{
    GivePlainWindowsToViewers();
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        QRTVizViewer viewer("", int(Width), int(Height));
        QRT3DViewpoint camera;
        // Unlike the conversions, Stretch is given no window size, so the camera gets a viewer of
        // the same 800 by 600 pixels.
        camera.SetViewer(&viewer);
        camera.SetProjectionType(projection);
        Reframe(camera, 10);
        // Holds the camera by reference, so the same point gives its old pixel before Stretch and
        // its new one afterwards.
        const auto pixelOf = [&](const QRTMathPointf& point) {
            QRTMathPoint2Df pixel;
            camera.ComputePixelFromModel(point, pixel, Width, Height, PixelsPerMillimetre, 1);
            return pixel;
        };
        // Points beside the target, as far away as it
        const QRTMathPointf target = camera.GetTarget();
        const QRTMathVectorf right = camera.GetRightDirection(), up = camera.GetUpDirection();
        // A square of 4 by 4 that fills a window of 800 by 600 afterwards, so width and height are
        // enlarged by different factors.
        const QRTMathPointf low = target - right * 8 - up * 6, high = target - right * 4 - up * 2;
        const QRTMathPoint2Df a = pixelOf(low), b = pixelOf(high);
        // Rounded to whole pixels. The half pixel that may be lost grows with the enlargement,
        // hence the tolerance of 8 below. Pixels count from the top, so the low corner goes to y =
        // 600.
        camera.Stretch(std::lround(a.x), std::lround(a.y), std::lround(b.x), std::lround(b.y));
        EXPECT_NEAR(pixelOf(low).x, 0, 8) << projection;
        EXPECT_NEAR(pixelOf(low).y, Height, 8) << projection;
        EXPECT_NEAR(pixelOf(high).x, Width, 8) << projection;
        EXPECT_NEAR(pixelOf(high).y, 0, 8) << projection;

        const QRTMathPointf eye = camera.GetOrigin();
        // A rectangle without height, then one without width: neither has a ratio to stretch by,
        // so the eye stays.
        camera.Stretch(10, 20, 50, 20);
        camera.Stretch(10, 20, 10, 50);
        EXPECT_EQ(camera.GetOrigin(), eye);
        camera.SetViewer(nullptr);
    }
}

TEST(Camera3D, ObliqueViewsHaveTheirMiddleBesideTheTarget)
{
    QRT3DViewpoint camera;
    camera.Set({0, 0, 10}, QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    camera.SetFocus(10);
    QRTMathPointf middle;
    GetVizAssymTarget(camera, middle);
    EXPECT_EQ(middle, QRTMathPointf(0, 0, 0));
    camera.SetProjectionDirectionAs(QRTMathDirectionf(0.6f, 0, -0.8f));
    GetVizAssymTarget(camera, middle);
    // From a height of 10 the slanted direction needs 10 / 0.8 = 12.5 to reach the plane of the
    // target, and moves 12.5 * 0.6 = 7.5 sideways on its way.
    EXPECT_NEAR(middle.x, 7.5, 1e-5);
    EXPECT_NEAR(middle.z, 0, 1e-5);
}

TEST(Camera3D, AnUprightAlongTheSightKeepsTheFrameSquare)
{
    QRT3DViewpoint camera;
    camera.Set({0, 0, 0}, QRTMathDirectionf(0, 1, 0), QRTMathDirectionf(0, 0, 1));
    // The new sight points against the old up, so that up can't give a right direction. The old
    // right (1, 0, 0) is kept instead, and its cross product with the sight gives the up (0, 1,
    // 0).
    camera.SetSightDirection(QRTMathDirectionf(0, 0, -1));
    EXPECT_EQ(camera.GetRightDirection(), QRTMathDirectionf(1, 0, 0));
    EXPECT_EQ(camera.GetUpDirection(), QRTMathDirectionf(0, 1, 0));
    // Here both directions are given at once and lie on one line. A zero vector in the frame would
    // spoil the scaling of the matrix, which has to stay 1.
    camera.Set({0, 0, 0}, QRTMathDirectionf(1, 0, 0), QRTMathDirectionf(-1, 0, 0));
    EXPECT_EQ(camera.GetMatrix().GetScaling(), 1);
}

TEST(Camera3D, SeveralChangesInABracketAreToldOnce)
{
    QRT3DViewpoint camera;
    Listener listener;
    listener.AddCallback(&camera, QRTViewpoint::VIEWPOINT_MODIFIED(), &Listener::Hear);
    camera.SetFocus(0);
    EXPECT_EQ(listener.count, 1) << "too short a focus is told, though not taken";
    camera.BeginModification();
    camera.SetOrigin(QRTMathPointf(1, 2, 3));
    camera.SetAngle(20);
    // An origin that is no number is refused, so the one set two lines before is what remains
    // after the bracket.
    camera.SetOrigin(QRTMathPointf(NAN, 0, 0));
    EXPECT_EQ(listener.count, 1);
    camera.EndModification(1);
    EXPECT_EQ(listener.count, 2);
    EXPECT_EQ(camera.GetOrigin(), QRTMathPointf(1, 2, 3));

    camera.BeginModification();
    camera.BeginModification();
    camera.SetAngle(30);
    camera.EndModification(1);
    EXPECT_EQ(listener.count, 2) << "an inner bracket tells nothing";
    // The outer bracket ends silently and drops the note of the changed angle. The empty bracket
    // after it therefore has nothing to tell, even though it asks to.
    camera.EndModification(0);
    camera.BeginModification();
    camera.EndModification(1);
    EXPECT_EQ(listener.count, 2) << "a silent one drops its changes";
}

TEST(Camera3D, ItsListsAreEmptyForWhoHearsThatItEnds)
{
    struct Mourner : QRTEventSubscriber
    {
        void Hear(const char*, void* from, QRTNotification*, void*, int)
        {
            // Adds 1 for the call and one more for each rep still in the list, so a total of 1
            // means one call that found the list empty.
            count += 1 + static_cast<QRTViewpoint*>(from)->GetRepList().Size();
        }
        int count = 0;
    } mourner;
    QRT3DRep rep;
    {
        QRT3DViewpoint camera;
        camera.AddRep(&rep);
        mourner.AddCallback(&camera, QRTViewpoint::VIEWPOINT_DESTROYED(), &Mourner::Hear);
    }
    EXPECT_EQ(mourner.count, 1);
    EXPECT_EQ(rep.GetNbParents(), 0);
}

TEST(Camera3D, TenThousandSmallTurnsKeepTheFrameSquare)
{
    for (const QRTViewpointGravityMode gravity : {QRTGravityOff, QRTGravityNearest}) {
        QRT3DViewpoint camera;
        camera.SetGravityMode(gravity);
        // Puts the target at (5, 5, 5), the same point that the turns go round, so the distance of
        // the eye from it can be compared with the focus distance.
        Reframe(camera, 10);
        for (int i = 0; i < 10000; ++i)
            camera.Rotate(QRTMathVectorf(0.01f, 0.007f, 0.003f), QRTMathPointf(5, 5, 5));
        const QRTMathVectorf sight = camera.GetSightDirection(), up = camera.GetUpDirection(),
                             right = camera.GetRightDirection();
        // Rounding errors of 10,000 turns would add up if each turn started from the last
        // directions without squaring them again.
        EXPECT_NEAR(sight * up, 0, 1e-6);
        EXPECT_NEAR(sight * right, 0, 1e-6);
        EXPECT_NEAR(up.Length(), 1, 1e-6);
        EXPECT_NEAR(((sight ^ up) - right).Length(), 0, 1e-6);
        EXPECT_NEAR((camera.GetOrigin() - QRTMathPointf(5, 5, 5)).Length(), camera.GetFocusDistance(), 0.5);
        const QRT4x4Matrix unit = camera.GetMatrix() * camera.GetInverseMatrix();
        EXPECT_NEAR(unit.GetMatrix()[0], 1, 1e-4);
    }
}

TEST(Camera3D, SnapshotsFollowTheCameraWithoutBagsOfTheirOwn)
{
    QRT3DViewpoint camera;
    // Null asks the first Clone for a new viewpoint. The second call finds this one and brings it
    // up to date, so a caller can keep one snapshot for many frames.
    QRTViewpoint* storage = nullptr;
    camera.Clone(&storage);
    auto* const snapshot = static_cast<QRT3DViewpoint*>(storage);
    EXPECT_FALSE(snapshot->IsMalloced());
    camera.SetOrigin(QRTMathPointf(9, 8, 7));
    EXPECT_EQ(camera.Clone(&storage), snapshot);
    EXPECT_EQ(snapshot->GetOrigin(), camera.GetOrigin());
    EXPECT_EQ(&snapshot->GetBag(), &camera.GetBag());
    EXPECT_TRUE(snapshot->GetRepList().IsEmpty());
    snapshot->Release();
}

TEST(Camera3D, AFullCloneShowsTheSameReps)
{
    QRT3DViewpoint camera;
    QRT3DRep rep;
    camera.AddRep(&rep);
    auto* const clone = static_cast<QRT3DViewpoint*>(camera.FullClone());
    ASSERT_EQ(clone->GetRepList().Size(), 1);
    // The list of the clone holds the bag and not the rep. The bag is shared, which is why a rep
    // removed from the camera vanishes from the clone as well.
    EXPECT_EQ(clone->GetRepList()[0]->GetChildren()->Size(), 1);
    camera.RemoveRep(&rep);
    EXPECT_EQ(clone->GetRepList()[0]->GetChildren()->Size(), 0);
    EXPECT_EQ(clone->GetDisplayListPool(), camera.GetDisplayListPool());
    clone->Release();
    // Releasing the clone takes it off the parents of the shared bag, which the camera itself goes
    // on using.
    EXPECT_EQ(camera.GetBag().GetNbParents(), 0);
}

TEST(Camera3D, ARegionOfPixelsBoundsWhatLiesBehindIt)
{
    QRT3DViewpoint camera;
    Reframe(camera, 10);
    camera.CreateViewportFrom(200, 450, 5, 5, Width, Height, PixelsPerMillimetre, 1);
    const auto& region = static_cast<const QRT3DViewport&>(*camera.GetViewport());
    // The region begins at pixel (200, 450) and is 5 wide and 5 high, with y growing downwards.
    // 204 and 454 are its last pixels, 206 lies to the right of it and 444 above.
    for (const auto& [x, y, isInside] :
         {std::tuple(200.0f, 450.0f, 1), {204.0f, 454.0f, 1}, {206.0f, 450.0f, 0}, {200.0f, 444.0f, 0}}) {
        QRTMathPointf nearPoint, farPoint;
        camera.ComputeModelFromPixel(x, y, nearPoint, farPoint, Width, Height, PixelsPerMillimetre, 1);
        // Halfway along the line of sight, so that the four sides decide and not the near or far
        // plane.
        const QRTMathPointf middle = nearPoint + (farPoint - nearPoint) * 0.5f;
        EXPECT_EQ(region.IsInside(middle.Data()), isInside) << x << ' ' << y;
    }
}

TEST(Camera3D, TellsItsHeadingAndItsRoll)
{
    const QRTMathDirectionf up(0, 0, 1), north(0, 1, 0);
    QRT3DViewpoint camera;
    // Headings are measured from north and are positive towards the east. A sight that also points
    // down keeps the heading of its level part, and a lean to the left counts as a positive roll.
    const struct
    {
        const char* what;
        QRTMathDirectionf sight, up;
        double heading, roll;
    } cases[] = {
        {"north", {0, 1, 0}, {0, 0, 1}, 0, 0},
        {"east", {1, 0, 0}, {0, 0, 1}, QRTPI / 2, 0},
        {"west and down", {-1, 0, -1}, {0, 0, 1}, -QRTPI / 2, 0},
        {"north, leaning to the left", {0, 1, 0}, {-1, 0, 1}, 0, QRTPI / 4},
        {"north, leaning to the right", {0, 1, 0}, {1, 0, 1}, 0, -QRTPI / 4},
    };
    for (const auto& [what, sight, upOfCamera, heading, roll] : cases) {
        camera.Set({1, 2, 3}, sight, upOfCamera);
        EXPECT_NEAR(camera.GetCape(up, north), heading, 1e-5) << what;
        EXPECT_NEAR(camera.GetTwist(up), roll, 1e-5) << what;
    }
    // Straight down the sight has no level part, so the heading comes from the up of the camera,
    // which points north.
    camera.Set({1, 2, 3}, {0, 0, -1}, north);
    EXPECT_NEAR(camera.GetCape(up, north), 0, 1e-5) << "straight down";
}

TEST(Camera3D, RightsItself)
{
    QRT3DViewpoint camera;
    camera.SetGravityDirection(QRTMathDirectionf(0, 0, 1));
    // Leaning by 100 degrees, the camera is closer to hanging upside down, so the nearest mode
    // ends at -1 and the upright mode at 1. At 80 degrees the nearest is upright.
    for (const auto& [mode, angle, wanted] :
         {std::tuple(QRTGravityNearest, 100, -1), {QRTGravityNearest, 80, 1}, {QRTGravityUpright, 100, 1}}) {
        const double radians = angle * QRTDegreeToRadian;
        // Off while the leaning view is set, as the mode of the round before would still be at
        // work.
        camera.SetGravityMode(QRTGravityOff);
        camera.Set({0, 0, 0}, QRTMathDirectionf(1, 0, 0),
                   QRTMathDirectionf(0, static_cast<float>(std::sin(radians)), static_cast<float>(std::cos(radians))));
        camera.SetGravityMode(mode);
        // In the nearest mode a call turns the camera by at most a 64th of half a circle, 2.8
        // degrees. The 80 degrees to go need at least 29 calls, so 100 are plenty.
        for (int i = 0; i < 100; ++i) {
            const QRTMathDirectionf up = camera.GetUpDirection();
            camera.ApplyGravity();
            EXPECT_LT(up.AngleTo(camera.GetUpDirection()), (mode == QRTGravityNearest ? QRTPI / 64 : QRTPI) + 1e-3);
        }
        EXPECT_NEAR(camera.GetUpDirection().z, wanted, 1e-3f) << angle << " degrees, mode " << mode;
    }
}

TEST(Viewport3D, PlanesBeyondTheTwelfthAreLeftOutAndTakenBack)
{
    const float x[6] = {1, -1}, zero[6] = {}, d[6] = {-1, -1, -1, -1, -1, -1};
    const QRT3DViewport six(6, x, zero, zero, d);
    QRT3DViewport view = six;
    // 6 and 6 make the 12 that fit; the third set finds no room but is still counted. Taking away
    // two sets then leaves 18 - 12 = 6, where a viewport that forgot the third would be left with
    // none.
    view += six;
    view += six;
    EXPECT_EQ(view.GetNbPlanes(), 12);
    view -= six;
    view -= six;
    EXPECT_EQ(view.GetNbPlanes(), 6);
}

TEST(Camera2D, PixelsFollowZoomTypeAndAnchor)
{
    QRT2DViewpoint view;
    float x, y;
    const auto at = [&](float pixelX, float pixelY) {
        view.ComputeModelFromPixel(pixelX, pixelY, x, y, Width, Height, PixelsPerMillimetre, 1);
        return QRTMathPoint2Df(x, y);
    };
    // At zoom 1 a unit is a millimetre: 404 is 4 pixels right of the middle, so x is 1. By height,
    // a unit is half the window's height, 300 pixels, in both directions.
    EXPECT_EQ(at(404, 300), QRTMathPoint2Df(1, 0));
    view.SetZoomType(QRTZoomByHeight);
    EXPECT_EQ(at(400, 0), QRTMathPoint2Df(0, 1));
    EXPECT_EQ(at(700, 300), QRTMathPoint2Df(1, 0));

    view.ReframeOn(0, 10, 0, 5, Width, Height, PixelsPerMillimetre, 1);
    // The width decides: 10 units in 800 pixels are 80 pixels each, and 80 / 300 = 0.26667. The
    // height alone would allow 0.4.
    EXPECT_NEAR(view.GetZoom(), 0.26667, 1e-4);
    EXPECT_EQ(view.GetOrigin(), QRTMathPoint2Df(5, 2.5f));
    view.ReframeOn(0, INFINITY, 0, 5, Width, Height, PixelsPerMillimetre, 1); // one bad point in a sheet
    view.ReframeOn(0, 10, 0, 5, 0, 0, PixelsPerMillimetre, 1);                // a window that is closed up
    EXPECT_NEAR(view.GetZoom(), 0.26667, 1e-4) << "no zoom shows that";

    // With this anchor the origin is the top left corner of the window and no longer its middle.
    view.SetAnchor(static_cast<QRT2DViewpoint::Anchor>(QRT2DViewpoint::Left | QRT2DViewpoint::Top));
    view.SetOrigin(QRTMathPoint2Df(10, 20));
    EXPECT_EQ(at(0, 0), QRTMathPoint2Df(10, 20));
}

/// A sheet in national coordinates, then one with a stray point.
TEST(Camera2D, FitsASheetAfterACloseLook)
{
    for (const float place : {0.f, 5e6f, 5e8f, 1e18f}) {
        // The sheet grows with its place, 5000 units at 5e6 and 1e15 at 1e18, so that floats can
        // still tell its ends apart.
        const float size = std::max(1000.f, place / 1000);
        QRT2DViewpoint view;
        const auto fit = [&] {
            view.ReframeOn(place, place + size, 0, size, Width, Height, PixelsPerMillimetre, 1);
            return view.GetZoom();
        };
        const float fitted = fit();
        // Zooms in until a hundredth of a unit takes the room that the whole sheet had. Fitting
        // again has to give the first zoom, with nothing left over from the close look.
        view.SetZoom(fitted * size / 0.01f);
        EXPECT_NEAR(fit() / fitted, 1, 1e-4) << place;
        view.ReframeOn(0, 10, 0, 10, Width, Height, PixelsPerMillimetre, 1);
        // An ordinary sheet afterwards: the height of 150 millimetres for 10 units gives 15, less
        // than the 20 that the width would allow.
        EXPECT_NEAR(view.GetZoom(), Height / PixelsPerMillimetre / 10, 1e-3) << place;
    }
}

TEST(Camera2D, PixelsAndPointsConvertBothWaysInAPartOfTheWindow)
{
    for (const int anchor :
         {QRT2DViewpoint::Left | QRT2DViewpoint::Top, QRT2DViewpoint::Right | QRT2DViewpoint::Bottom}) {
        QRT2DViewpoint view(QRTMathPoint2Df(30, -7), 2);
        view.SetAnchor(static_cast<QRT2DViewpoint::Anchor>(anchor));
        // The part covers x from 20 to 320 and, counted from the top of the window, y from 380 to
        // 560, so pixel (100, 450) lies inside. The two anchors put the origin in opposite
        // corners.
        view.SetGLViewport(20, 40, 300, 180);
        float x, y;
        QRTMathPoint2Df pixel;
        view.ComputeModelFromPixel(100, 450, x, y, Width, Height, PixelsPerMillimetre, 1);
        view.ComputePixelFromModel(x, y, pixel.x, pixel.y, Width, Height, PixelsPerMillimetre, 1);
        EXPECT_NEAR(pixel.x, 100, 0.01) << anchor;
        EXPECT_NEAR(pixel.y, 450, 0.01) << anchor;
    }
}
