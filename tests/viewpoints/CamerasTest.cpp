#include "reps3d/QRT3DBagRep.h"
#include "system/QRTCallbackManager.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <gtest/gtest.h>

namespace {

constexpr float Width = 800, Height = 600, PixelsPerMillimetre = 4;

struct Listener : QRTEventSubscriber
{
    void Hear(const char*, void*, QRTNotification*, void*, int) { ++count; }
    int count = 0;
};

void Reframe(QRT3DViewpoint& camera, float radius)
{
    camera.Reframe(Width, Height, PixelsPerMillimetre, 1, QRT3DBoundingSphere(QRTMathPointf(5, 5, 5), radius, 0));
    camera.SetNearFar(Width, Height, PixelsPerMillimetre);
}

} // namespace

TEST(Camera3D, PixelsAndPointsConvertBothWays)
{
    for (const QRTProjectionType projection : {QRTParallelProjection, QRTPerspectiveProjection}) {
        for (const float radius : {0.01f, 10.0f, 100000.0f}) {
            QRT3DViewpoint camera;
            camera.SetProjectionType(projection);
            Reframe(camera, radius);
            for (const auto& [x, y] : {std::pair(400.0f, 300.0f), std::pair(10.0f, 590.0f), std::pair(700.0f, 20.0f)}) {
                QRTMathPointf points[2];
                camera.ComputeModelFromPixel(x, y, points[0], points[1], Width, Height, PixelsPerMillimetre, 1);
                for (const QRTMathPointf& point : points) {
                    QRTMathPoint2Df pixel;
                    camera.ComputePixelFromModel(point, pixel, Width, Height, PixelsPerMillimetre, 1);
                    EXPECT_NEAR(pixel.x, x, 0.05) << projection << ' ' << radius;
                    EXPECT_NEAR(pixel.y, y, 0.05) << projection << ' ' << radius;
                }
            }
        }
    }
}

TEST(Camera3D, ReframingShowsAllOfTheScene)
{
    QRT3DViewpoint camera;
    QRT3DRep rep;
    const QRT3DBoundingSphere sphere(QRTMathPointf(5, 5, 5), 10, 0);
    rep.SetBoundingElement(sphere);
    camera.AddRep(&rep);
    for (const auto& [width, height] : {std::pair(800.0f, 600.0f), std::pair(300.0f, 900.0f)}) {
        camera.Reframe(width, height, PixelsPerMillimetre, 1);
        camera.CreateViewport(width, height, PixelsPerMillimetre, 1);
        const auto& view = static_cast<const QRT3DViewport&>(*camera.GetViewport());
        EXPECT_TRUE(view.IsInside(sphere, 1)) << width;
        EXPECT_TRUE(view.IsOutside(QRT3DBoundingSphere(camera.GetOrigin() - camera.GetSightDirection() * 50, 1, 0), 1));
    }
    EXPECT_NEAR(camera.GetFocusDistance(), 3 * 1.05 * 10 / 0.26795, 0.01);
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
    camera.SetOrigin(QRTMathPointf(NAN, 0, 0));
    EXPECT_EQ(listener.count, 1);
    camera.EndModification(1);
    EXPECT_EQ(listener.count, 2);
    EXPECT_EQ(camera.GetOrigin(), QRTMathPointf(1, 2, 3));
}

TEST(Camera3D, TenThousandSmallTurnsKeepTheFrameSquare)
{
    for (const QRTViewpointGravityMode gravity : {QRTGravityOff, QRTGravityNearest}) {
        QRT3DViewpoint camera;
        camera.SetGravityMode(gravity);
        Reframe(camera, 10);
        for (int i = 0; i < 10000; ++i)
            camera.Rotate(QRTMathVectorf(0.01f, 0.007f, 0.003f), QRTMathPointf(5, 5, 5));
        const QRTMathVectorf sight = camera.GetSightDirection(), up = camera.GetUpDirection(),
                             right = camera.GetRightDirection();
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
    EXPECT_EQ(clone->GetRepList()[0]->GetChildren()->Size(), 1);
    camera.RemoveRep(&rep);
    EXPECT_EQ(clone->GetRepList()[0]->GetChildren()->Size(), 0);
    EXPECT_EQ(clone->GetDisplayListPool(), camera.GetDisplayListPool());
    clone->Release();
    EXPECT_EQ(camera.GetBag().GetNbParents(), 0);
}

TEST(Camera3D, ARegionOfPixelsBoundsWhatLiesBehindIt)
{
    QRT3DViewpoint camera;
    Reframe(camera, 10);
    camera.CreateViewportFrom(200, 450, 5, 5, Width, Height, PixelsPerMillimetre, 1);
    const auto& region = static_cast<const QRT3DViewport&>(*camera.GetViewport());
    for (const auto& [x, y, isInside] :
         {std::tuple(200.0f, 450.0f, 1), {204.0f, 454.0f, 1}, {206.0f, 450.0f, 0}, {200.0f, 444.0f, 0}}) {
        QRTMathPointf nearPoint, farPoint;
        camera.ComputeModelFromPixel(x, y, nearPoint, farPoint, Width, Height, PixelsPerMillimetre, 1);
        const QRTMathPointf middle = nearPoint + (farPoint - nearPoint) * 0.5f;
        EXPECT_EQ(region.IsInside(middle.Data()), isInside) << x << ' ' << y;
    }
}

TEST(Viewport3D, PlanesBeyondTheTwelfthAreLeftOutAndTakenBack)
{
    const float x[6] = {1, -1}, zero[6] = {}, d[6] = {-1, -1, -1, -1, -1, -1};
    const QRT3DViewport six(6, x, zero, zero, d);
    QRT3DViewport view = six;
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
    EXPECT_EQ(at(404, 300), QRTMathPoint2Df(1, 0));
    view.SetZoomType(QRTZoomByHeight);
    EXPECT_EQ(at(400, 0), QRTMathPoint2Df(0, 1));
    EXPECT_EQ(at(700, 300), QRTMathPoint2Df(1, 0));

    view.ReframeOn(0, 10, 0, 5, Width, Height, PixelsPerMillimetre, 1);
    EXPECT_NEAR(view.GetZoom(), 0.26667, 1e-4);
    EXPECT_EQ(view.GetOrigin(), QRTMathPoint2Df(5, 2.5f));

    view.SetAnchor(static_cast<QRT2DViewpoint::Anchor>(QRT2DViewpoint::Left | QRT2DViewpoint::Top));
    view.SetOrigin(QRTMathPoint2Df(10, 20));
    EXPECT_EQ(at(0, 0), QRTMathPoint2Df(10, 20));
}
