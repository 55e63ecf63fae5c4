/*
 * Checks the state a support keeps for drawing: its viewpoints, colours, clipping planes, modes,
 * shadows, movements and whether its scene has changed. Most tests set something on the fixture's
 * support and read it back, often from a copy as well. A copy shares the viewpoints but gets
 * shadow maps and a plane of its own, and it takes over neither listeners nor stereo, occlusion or
 * movements. The driver is replaced by an entry point that answers for the shadow versions.
 */
#include "FakeDriver.h"

#include "clipping/QRTVis2DModeFilter.h"
#include "foundation/QRTRepRender.h"
#include "mathematics/QRTMathPlane.h"
#include "renders/QRTDataShadowMapping.h"
#include "reps3d/QRT3DBagRepWithBox.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <gmock/gmock.h>

// What a support remembers for those who draw it

namespace {

using testing::ElementsAre;

struct Support : testing::Test
{
    static void SetUpTestSuite()
    {
        // The plus turns the lambda into a plain function pointer, which the cast to void* needs.
        // Versions above QRTShadowAutomatic are answered with 0, and the shadow test relies on
        // such a refusal.
        const auto answer = +[](std::int32_t version) -> std::uint16_t { return version <= QRTShadowAutomatic; };
        QRTSetEntryPoint(QRTInternal::QRTDriverLibraryName(), "Driver_GetShadowMappingAbilityFlag",
                         reinterpret_cast<void*>(answer));
    }

    QRTViewpoint* Add(QRTSupport& support, int fromFront, int afterEqual)
    {
        auto* const view = new QRT3DViewpoint;
        view->SetPriority(static_cast<QRTVPPriority>(fromFront));
        support.AddViewpoint(view, afterEqual);
        return view;
    }

    // At 400 by 300 the picture is large enough for the occlusion test to start with mode 1 in
    // force.
    QRTSupport support{400, 300, nullptr};
};

} // namespace

TEST_F(Support, KeepsItsViewsByTheirPriority)
{
    // Greater numbers come first, and afterEqual decides the place among equals. The list grows as
    // a, then a b, then a c b, and d with 0 goes before its equals: d a c b.
    QRTViewpoint *const a = Add(support, 2, 1), *const b = Add(support, 1, 1), *const c = Add(support, 2, 1),
                        *const d = Add(support, 2, 0);
    // Adding a listed view again changes nothing; otherwise a would now stand behind c or appear
    // twice.
    support.AddViewpoint(a, 1);
    EXPECT_THAT(std::vector(support.GetListOfViewpoint().begin(), support.GetListOfViewpoint().end()),
                ElementsAre(d, a, c, b));

    {
        const QRTSupport copy(support); // holds them too
        EXPECT_EQ(copy.GetListOfViewpoint().Size(), 4);
    }
    support.RemoveViewpoint(c);
    support.RemoveViewpoint(nullptr);
    EXPECT_EQ(support.GetListOfViewpoint().Size(), 3);
    // Removing a view leaves its reference with the caller, who has to release it.
    c->Release();
}

TEST_F(Support, ACopyLeavesViewsAndListenersAlone)
{
    struct Listener : QRTEventSubscriber
    {
        void Hear(const char*, void*, QRTNotification*, void*, int) { ++heard; }
        int heard = 0;
    };
    const auto listener = QRTMake<Listener>();
    listener->AddCallback(&support, "Probe", &Listener::Hear);
    QRTViewpoint* const view = Add(support, 1, 1);
    // Release returns the count that is left, so this pair reads the number of holders without
    // changing it.
    const auto countHolders = [view] {
        view->AddRef();
        return view->Release();
    };
    {
        QRTSupport copy(support);
        EXPECT_EQ(countHolders(), 2u);
        // The copy has no listeners, so the same event sent through it must not reach the one that
        // subscribed to the original.
        copy.DispatchCallbacks("Probe");
        EXPECT_EQ(listener->heard, 0);
    }
    EXPECT_EQ(countHolders(), 1u);
    support.DispatchCallbacks("Probe");
    EXPECT_EQ(listener->heard, 1);
}

TEST_F(Support, ACopyTakesOverHowItIsDrawn)
{
    const float points[] = {1, 2, 3}, normals[] = {0, 0, 1};
    support.SetGlobalAmbientLight(0.2f, 0.4f, 0.6f);
    support.SetBackgroundColor(0.1f, 0.5f, 0.9f);
    support.AddClippingPlane(1, points, normals, 7);
    support.AddClippingPlane(7, points, normals, 8); // too many: ignored
    // Both refused calls carry mode 8, so the 7 read back below shows that neither touched the
    // stored plane.
    support.AddClippingPlane(-1, points, normals, 8);
    support.SetStereoMode(2, 0.7f);
    support.SetOcclusionMode(1);
    support.Set2DModePlane(QRTMathPlane());

    QRTSupport copy(support);
    float red, green, blue, *copied, *directions;
    int mode;
    copy.GetGlobalAmbientLight(&red, &green, &blue);
    EXPECT_THAT((std::array{red, green, blue}), ElementsAre(0.2f, 0.4f, 0.6f));
    copy.GetBackgroundColor(&red, &green, &blue);
    EXPECT_NEAR(green, 0.5f, 0.01f);
    ASSERT_EQ(copy.IsClipped(&copied, &directions, &mode), 1);
    EXPECT_TRUE(copied[2] == 3 && directions[2] == 1 && mode == 7);
    EXPECT_TRUE(copy.Get2DModePlane() && copy.Get2DModePlane() != support.Get2DModePlane());
    // Stereo and occlusion are not taken over: both were switched on in the original and read 0
    // here. The float that red receives is not looked at.
    copy.GetStereoMode(&mode, &red);
    EXPECT_TRUE(mode == 0 && copy.GetOcclusionMode() == 0);
}

TEST_F(Support, OcclusionIsForLargePicturesOfOneEye)
{
    support.SetOcclusionMode(1);
    EXPECT_EQ(support.GetOcclusionMode(), 1);
    // Mode 1 is in force at 400 by 300 with a single picture, and reads 0 as soon as stereo is on.
    // It also reads 0 at 100 by 400, although stereo is off again by then.
    support.SetStereoMode(1, 0.5f);
    EXPECT_EQ(support.GetOcclusionMode(), 0);
    support.SetStereoMode(0, 0.5f);
    support.SetWidthAndHeight(100, 400);
    EXPECT_EQ(support.GetOcclusionMode(), 0);
}

TEST_F(Support, SeenThroughAPlaneItsViewModeIsFixed)
{
    using enum QRTViewMode::Bit;
    constexpr int SeeThruView = Shading | Edges | Materials;
    support.SetViewMode(Wireframe, 1);
    EXPECT_EQ(support.GetPolygonMode(), 1);
    support.SetSeeThruMode(1);
    EXPECT_EQ(support.GetViewMode(), SeeThruView);
    EXPECT_EQ(support.ViewMode(0xFF), SeeThruView);
    // The same call gave polygon mode 1 before the see-through mode was on; now it must leave 0.
    support.SetViewMode(Wireframe, 1);
    EXPECT_EQ(support.GetPolygonMode(), 0);
}

TEST_F(Support, LightsThrowShadowsWhereTheDriverKnowsHow)
{
    auto* const view = static_cast<QRT3DViewpoint*>(Add(support, 1, 1));
    view->SetMain3DViewpoint(1);
    auto *const light = new QRT3DLightSourceRep, *const other = new QRT3DLightSourceRep;
    support.AddShadowingLight(light);
    // A light counts once: with a second entry for it, index 1 would hold light instead of other.
    support.AddShadowingLight(light);
    support.AddShadowingLight(other);
    EXPECT_EQ(support.GetShadowingLight(1), other);
    EXPECT_EQ(support.GetShadowingLight(2), nullptr);

    // The flag is cleared first, so that only the change of shadow mode can have raised it below.
    support.SetUpdatePassAlgoFlag(0);
    support.SetShadowMode(QRTShadowModeSimple);
    EXPECT_TRUE(support.GetShadowMode() == QRTShadowModeSimple && support.GetShadowVersion() == QRTShadowSimple);
    EXPECT_TRUE(support.GetUpdatePassAlgoFlag() && support.GetShadowingRep());
    // The main view's bag has to hang under the shadowing rep, which exists only while shadows are
    // on.
    EXPECT_TRUE(support.GetShadowingRep()->GetChildren()->Contains(&view->GetBag()));
    // A refused version leaves the one in force before.
    support.SetShadowVersion(QRTShadowBlended); // which it doesn't
    EXPECT_EQ(support.GetShadowVersion(), QRTShadowSimple);

    const QRTSupport copy(support);
    EXPECT_TRUE(copy.GetShadowOnFlag() && copy.GetShadowingLight(1) == other);
    EXPECT_NE(copy.GetShadowMappingData(0), support.GetShadowMappingData(0));

    // Removing the first light closes the gap, so other moves from index 1 to 0.
    support.RemoveShadowingLight(light);
    EXPECT_EQ(support.GetShadowingLight(0), other);
    support.SetShadowMode(QRTShadowOff);
    EXPECT_FALSE(support.GetShadowOnFlag() || support.GetShadowingRep());
    light->Destroy();
    other->Destroy();
}

TEST_F(Support, MovementsCountOnceForEachKind)
{
    // The count is static and shared by all supports, so the test compares with its value at the
    // start instead of with 0.
    const unsigned before = l_QRTSupport::IsDynamicMode();
    {
        QRTSupport second(10, 10, nullptr);
        l_QRTSupport& letter = *second.GetLetter();
        letter.StartManipulation();
        // Two starts of one kind count once, so manipulation and animation together add 2, and
        // stopping a kind that never began takes nothing away.
        letter.StartManipulation();
        letter.StartViewpointAnimation();
        letter.StartViewpointAnimation();
        letter.StopViewpointManipulation(); // never began
        EXPECT_EQ(l_QRTSupport::IsDynamicMode(), before + 2);
        // One stop after two starts does not end the animation, so the count stays.
        letter.StopViewpointAnimation();
        EXPECT_EQ(l_QRTSupport::IsDynamicMode(), before + 2);
        const QRTSupport copy(second); // in which nothing moves
        EXPECT_EQ(l_QRTSupport::IsDynamicMode(), before + 2);
    }
    // The second support ended while both kinds were still running, and its share of the count
    // went with it.
    EXPECT_EQ(l_QRTSupport::IsDynamicMode(), before);
}

TEST_F(Support, KnowsWhetherItsSceneHasChanged)
{
    l_QRTSupport& letter = *support.GetLetter();
    letter.UseUpdateWatcher(1); // without a main view nobody watches
    letter.SetUpToDateFlag(1);
    EXPECT_FALSE(letter.GetUpToDateFlag(1));
    auto* const view = static_cast<QRT3DViewpoint*>(Add(support, 1, 1));
    view->SetMain3DViewpoint(1);
    auto* const part = new QRT3DBagRep;
    view->AddRep(part);
    // The watcher has to be asked for again, because the first request came before there was a
    // main view.
    letter.UseUpdateWatcher(1);
    letter.SetUpToDateFlag(1);
    EXPECT_TRUE(letter.GetUpToDateFlag(1));
    part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(1, 0, 0)));
    EXPECT_FALSE(letter.GetUpToDateFlag(1));
    letter.SetUpToDateFlag(1);
    // A watcher that heard only one change would pass the check above and fail this one.
    part->SetMatrix(QRT4x4Matrix(QRTMathVectorf(2, 0, 0))); // the next change too
    EXPECT_FALSE(letter.GetUpToDateFlag(1));
    letter.UseUpdateWatcher(0);
    part->Destroy();
}
