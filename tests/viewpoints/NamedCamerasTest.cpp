/*
 * Checks that a 3D camera keeps direction, zenith, target and zoom consistent when one of them
 * changes, and what a copied 2D camera retains. The later tests cover the eye distance that a
 * manager obtains from a registered VR component, and the conversion of priorities to numbers. The
 * camera tests work on local objects, while the immersion test goes through the component
 * registration and a counter, so the order of its steps matters.
 */
#include "settings/QRTInterfaceIdentifiers.h"
#include "system/QRTComponents.h"
#include "viewpoints/QRTIVrcInfo.h"
#include "viewpoints/QRTVPPriority.h"
#include "viewpoints/QRTVRImmersionManager.h"
#include "viewpoints/QRTViz2DCamera.h"
#include "viewpoints/QRTViz3DCamera.h"

#include <gtest/gtest.h>

// Cameras that stand for themselves, and the small neighbours of viewpoints

TEST(NamedCamera, KeepsItsFrameSquare)
{
    QRTViz3DCamera camera("front");
    EXPECT_EQ(camera.GetTarget(), QRTMathPoint(4.2, 0, 0));
    EXPECT_EQ(camera.GetType(), QRTViewpointCamera);
    EXPECT_EQ(camera.GetViewAngle(), 13.5);
    EXPECT_EQ(camera.GetReframe(), 0);

    const QRTMathDirection x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    const struct
    {
        const char* what;
        void (*change)(QRTViz3DCamera&);
        QRTMathDirection direction, zenith;
    } cases[] = {
        {"a direction takes the zenith along",
         [](auto& c) {
             // The two stay perpendicular: (1, 0, 1) times (-1, 0, 1) is -1 + 1 = 0.
             c.SetDirection({1, 0, 1});
         },
         {1, 0, 1},
         {-1, 0, 1}},
        {"a zenith takes the direction along",
         [](auto& c) {
             c.SetZenith({1, 0, 1});
         },
         {1, 0, -1},
         {1, 0, 1}},
        {"a zenith along the direction",
         [](auto& c) {
             // The setter accepts this and leaves both vectors on x, no longer perpendicular.
             c.SetZenith({1, 0, 0});
         },
         x, x},
        {"a target",
         [](auto& c) {
             c.SetTarget({0, 5, 0});
         },
         y, z},
        {"a target in the eye",
         [](auto& c) {
             // Eye and target coincide, which gives no direction, so the old one has to stay.
             c.SetTarget({0, 0, 0});
         },
         x, z},
    };
    for (const auto& c : cases) {
        // A fresh copy for each case keeps one change from leaking into the next.
        QRTViz3DCamera changed(camera);
        c.change(changed);
        EXPECT_LT((QRTMathVector(changed.GetDirection()) - c.direction).Length(), 1e-12) << c.what;
        EXPECT_LT((QRTMathVector(changed.GetZenith()) - c.zenith).Length(), 1e-12) << c.what;
    }
    // Unlike SetZenith, the constructor replaces a zenith parallel to the direction, here z by x.
    EXPECT_EQ(QRTViz3DCamera("", {}, z, z).GetZenith(), x);

    const QRTMathVector toTarget = camera.GetTarget() - camera.GetOrigin();
    camera.SetOrigin({7, 8, 9});
    EXPECT_LT((camera.GetTarget() - camera.GetOrigin() - toTarget).Length(), 1e-12);
}

TEST(NamedCamera, HandsTheSizeOfTheViewOnToTheOtherProjection)
{
    QRTViz3DCamera camera("iso");
    camera.SetTarget({0, 0, 10});
    // The expected angle is atan(1 / (zoom * distance)): with zoom 1 and distance 10, atan(0.1) is
    // 5.71 degrees.
    camera.SetType(QRTPerspectiveCamera);
    EXPECT_NEAR(camera.GetViewAngle(), 5.7105931, 1e-6);
    camera.SetViewAngle(30);
    // The same relation backwards: 1 / (10 * tan 30°) = 0.1732.
    camera.SetType(QRTParallelCamera);
    EXPECT_NEAR(camera.GetZoom(), 0.17320508, 1e-6);
    camera.SetType(QRTPerspectiveCamera);
    EXPECT_NEAR(camera.GetViewAngle(), 30, 1e-9);
    // At distance 0 the quotient grows without bound, so the angle ends at its limit of 90 degrees
    // rather than as NaN.
    camera.SetTarget(camera.GetOrigin());
    camera.SetType(QRTViewpointCamera);
    camera.SetType(QRTPerspectiveCamera);
    EXPECT_DOUBLE_EQ(camera.GetViewAngle(), 90);
}

TEST(NamedCamera, Of2DScenesFramesAPartOfTheBox)
{
    QRTViz2DCamera camera("sheet", QRTMathPoint2D(1, 2), 3);
    float xMin, xMax, yMin, yMax;
    camera.Get2DBoundingBox(xMin, xMax, yMin, yMax);
    EXPECT_TRUE(xMin == 0 && xMax == 1 && yMin == 0 && yMax == 1);
    camera.Set2DBoundingBox(0.25f, 0.5f, 0, 1);
    camera.SetName("detail");
    const QRTViz2DCamera copy(camera);
    EXPECT_EQ(QRTViz2DCamera(copy).GetScale(), 3);
    EXPECT_EQ(QRTViz2DCamera(copy).GetName(), "detail");
    EXPECT_TRUE(copy.IsAKindOf("QRTVizCamera"));
}

namespace {

int questions;

struct Immersion : QRTIVrcInfo
{
    unsigned char IsAvailable(int) override { return ++questions, 1; }
    HRESULT SetStereoMode(int) override { return S_OK; }
    // 0.0625 is a power of two, so it survives the conversion to float and can be compared
    // exactly.
    HRESULT GetEyeDistance(double* distance) override
    {
        *distance = 0.0625;
        return S_OK;
    }
};

} // namespace

TEST(ImmersionManager, AsksTheVRSystemOnce)
{
    // Has to be asked before the component is registered: it keeps the 0 it finds now, even after
    // the registration below.
    QRTVRImmersionManager without(nullptr);
    EXPECT_EQ(without.GetLastSetImmersionIPD(), 0);
    QRTRegisterComponent("QRTVrcInfo", []() -> QRTBaseUnknown* { return new Immersion; });
    QRTVRImmersionManager with(nullptr);
    EXPECT_EQ(with.GetLastSetImmersionIPD(), 0.0625f);
    EXPECT_EQ(with.GetLastSetImmersionIPD(), 0.0625f);
    EXPECT_EQ(questions, 1);
    with.SetLastSetImmersionIPD(0.065f);
    EXPECT_EQ(with.GetLastSetImmersionIPD(), 0.065f);
    // A negative distance drops the override, and the value of the VR system counts again.
    with.SetLastSetImmersionIPD(-1);
    EXPECT_EQ(with.GetLastSetImmersionIPD(), 0.0625f);
    EXPECT_EQ(without.GetLastSetImmersionIPD(), 0) << "it knows by now";
    QRTRegisterComponent("QRTVrcInfo", nullptr);
}

TEST(ViewpointPriority, IsZeroForUnknownValues)
{
    // The index is the enumeration value; 14 and -1 give 0, just as the regular value 7 does.
    const int priorities[] = {1000, 100, 50, 4, 3, 2, 1, 0, -1, -2, -3, -4, -50, -1000, 0};
    for (int i = 0; i < 15; ++i)
        EXPECT_EQ(ConvertPriority(static_cast<QRTVPPriority>(i)), priorities[i]) << i;
    EXPECT_EQ(ConvertPriority(static_cast<QRTVPPriority>(-1)), 0);
}
