/*
 * Checks what surrounds a scene, namely environments, mirrors and the ground with its grid, and
 * then two things about the machine: the size of the screen and the class of its memory. A support
 * answers with a clone of the environment in force, so the tests fetch a new one after each
 * change. A pushed environment hides the set one until it is popped. The screen size is tested in
 * a second process.
 */
#include "card/MemoryStatus.h"
#include "environments/QRT3DMirroring.h"
#include "environments/QRTVisInfiniteEnvironmentOverload.h"
#include "environments/QRTVisInfiniteEnvironmentStack.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include "Sandbox.h"
#include "SecondProcess.h"

namespace {

// Changes nothing but the mirror coefficient. The strength may be altered after pushing, but
// SetModify has to follow to report it.
struct Mirrored : QRTVisInfiniteEnvironmentOverload
{
    void Overload(QRTVisInfiniteEnvironmentExtendedData& data) const override { data.plane._mirrorCoef = strength; }
    float strength = 0.5f;
};

} // namespace

TEST(Surroundings, ThePushedAmbianceIsShownBeforeTheSetOne)
{
    QRTSupport support(400, 300, nullptr);
    EXPECT_TRUE(support.IsEnvironmentActivated("DefaultLights") && !support.IsEnvironmentActivated(nullptr));
    const auto getShown = [&] {
        const auto shown = QRTRef<QRTVisInfiniteEnvironment>::Take(support.GetCloneOfInfiniteEnvironment());
        return shown ? std::string(shown->GetID().ConvertToChar()) : std::string();
    };
    support.PushInfiniteEnvironment(QRTString("Hall"));
    // Setting while another is pushed is remembered but not shown. The copy taken below therefore
    // names Beach as its root while Hall is still in front.
    support.SetInfiniteEnvironment(QRTString("Beach"));
    EXPECT_EQ(getShown(), "Hall");
    const QRTSupport copy(support);
    support.PopInfiniteEnvironment();
    EXPECT_EQ(getShown(), "Beach");
    EXPECT_STREQ(copy.GetInfiniteEnvironmentRootName().ConvertToChar(), "Beach");
    support.SetInfiniteEnvironment(QRTString("None"));
    EXPECT_EQ(getShown(), "");
    // With no environment set, the grid needs one to lie in, which goes by the name Custom. The
    // default lights stay active beside it.
    support.ActivateGridPlane(1, {0, 0, 1}, {1, 0, 0});
    EXPECT_EQ(getShown(), "Custom");
    EXPECT_TRUE(support.IsEnvironmentActivated("DefaultLights"));
}

TEST(Surroundings, MayBringAMirror)
{
    QRTSupport support(400, 300, nullptr);
    auto* const view = new QRT3DViewpoint;
    view->SetMain3DViewpoint(1);
    support.AddViewpoint(view, 1);
    const auto overload = QRTMake<Mirrored>();
    // Cleared first, so that only the push can have raised it.
    support.SetUpdatePassAlgoFlag(0);
    support.PushOverloadInfiniteEnvironment(overload.Get());
    EXPECT_TRUE(support.IsMirroringActivated() && support.GetUpdatePassAlgoFlag());
    {
        // The copy uses the same overload and ends before the overload reports its change.
        const QRTSupport copy(support);
        EXPECT_TRUE(copy.IsMirroringActivated());
    }
    overload->strength = 0;
    overload->SetModify(); // the copy has gone
    support.PopOverloadInfiniteEnvironment(nullptr);
    EXPECT_FALSE(support.IsMirroringActivated());
}

TEST(Surroundings, AGroundWithAGridLiesWhereItIsPut)
{
    QRTSupport support(400, 300, nullptr);
    const auto getGround = [&] {
        QRTVisPlaneEnvData ground;
        const auto shown = QRTRef<QRTVisInfiniteEnvironment>::Take(support.GetCloneOfInfiniteEnvironment());
        EXPECT_TRUE(shown && shown->GetPlaneData(ground) == S_OK);
        return ground;
    };
    // The values are given while the plane is off and must be kept until it is activated. The
    // leading 0 asks for a manual position, which makes the point count; 1 further down brings
    // back the automatic one.
    support.ModifyGridPlane(0, {1, 2, 3}, 50);
    EXPECT_FALSE(support.IsGridPlaneActivated() || support.IsEnvironmentActivated(nullptr));
    support.ActivateGridPlane(1, {0, 1, 0}, {1, 0, 0});
    const QRTVisPlaneEnvData ground = getGround();
    EXPECT_TRUE(support.IsGridPlaneActivated() && ground._activation);
    EXPECT_EQ(ground._positionMode, QRTVisPlaneEnvData::QRTVisPositionManual);
    EXPECT_EQ(ground._origin, QRTMathPointf(1, 2, 3));
    EXPECT_EQ(ground._baseRadius, 50);
    // Nobody sets this number here; it is what the ground has by default.
    EXPECT_EQ(ground._gridNum, 30U);
    EXPECT_TRUE(ground._normal == QRTMathDirectionf(0, 1, 0));
    support.ModifyGridPlane(1, {}, 0);
    EXPECT_EQ(getGround()._positionMode, QRTVisPlaneEnvData::QRTVisPositionAutomatic);
    support.ActivateGridPlane(0, {0, 0, 1}, {1, 0, 0});
    EXPECT_FALSE(support.IsGridPlaneActivated() || support.IsEnvironmentActivated(nullptr));
}

/// The variables are read once.
static const SecondProcess surveyor("surveyor", [] {
    // 1600 pixels over 400 mm give 4 to the millimetre. The ratio compares the pixel's sides:
    // 400/1600 and 300/1200 are both 0.25, so it is 1. The support made with the special handle
    // gives 3.6 whatever the variables say.
    const QRTSupport support(400, 300, nullptr);
    EXPECT_FLOAT_EQ(support.GetMMInSupportUnit(), 4);
    EXPECT_FLOAT_EQ(support.GetRatioWH(), 1);
    const QRTSupport withoutScreen(400, 300, reinterpret_cast<const void*>(0xFFFFFFFF));
    EXPECT_FLOAT_EQ(withoutScreen.GetMMInSupportUnit(), 3.6f);
});
TEST(ScreenSize, IsWhatTheVariablesSay)
{
    // The variables have to be set before Run starts the second process, as this one may have read
    // them already.
    Sandbox sandbox;
    sandbox.Set("QRTWidthMMOfScreen", "400");
    sandbox.Set("QRTHeightMMOfScreen", "300");
    sandbox.Set("QRTWidthPixelOfScreen", "1600");
    sandbox.Set("QRTHeightPixelOfScreen", "1200");
    EXPECT_EQ(surveyor.Run(), 0);
}

TEST(MemoryStatus, LooksThroughAWindow)
{
    using QRTInternal::MemoryStatus;
    constexpr std::uint64_t GiB = 1 << 30;
    // The 8 GiB rows fit a window over the topmost 2 GiB: 6 GiB are taken off what is available,
    // so 7 GiB + 1 leaves 1 GiB + 1, and 5 GiB would fall below zero and becomes 1. Class 0 needs
    // more than half of the window free; exactly half is class 1 and an eighth is class 3.
    constexpr struct
    {
        std::uint64_t total, available, kept;
        int memoryClass;
    } cases[] = {{GiB, GiB - 1, GiB - 1, 0},
                 {GiB, GiB / 2, GiB / 2, 1},
                 {GiB, GiB / 8, GiB / 8, 3},
                 {8 * GiB, 7 * GiB + 1, GiB + 1, 0},
                 {8 * GiB, 5 * GiB, 1, 3}};
    for (const auto& c : cases) {
        const MemoryStatus status = MemoryStatus::Fold(c.total, c.available);
        EXPECT_EQ(status.available, c.kept) << c.total << " " << c.available;
        EXPECT_EQ(status.GetClass(), c.memoryClass) << c.total << " " << c.available;
    }
}
