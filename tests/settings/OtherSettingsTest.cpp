// Cluster, colour tables, 3D texts, line types, thicknesses, containers of scene files, the dialogs' look.
#include "OwnRepositories.h"

#include "settings/QRTClusterSettings.h"
#include "settings/QRTColorTables.h"
#include "settings/QRTDialogLook.h"
#include "settings/QRTIVisVRXAdhesionSettingAtt.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "settings/QRTLineSettings.h"
#include "settings/QRTText3DSetting.h"
#include "settings/QRTVizDisplayContext.h"
#include "support/PlainWindow.h"
#include "system/QRTComponents.h"
#include "system/QRTRef.h"
#include "system/QRTSettingInfo.h"
#include "system/QRTSettingRepository.h"
#include "viewers/QRTVizViewer.h"

#include <algorithm>

TEST(ClusterSettings, FollowTheRepository)
{
    EXPECT_EQ(QRTGetClusterFrustumCulling(), 0);
    QRTSetClusterFrustumCulling(1);
    QRTSetClusterLODMode(QRTClusterLODMode(2));
    EXPECT_EQ(QRTGetClusterLODMode(), 2);
    QRTRollbackClusterRepository();
    EXPECT_EQ(QRTGetClusterFrustumCulling() + QRTGetClusterLODMode(), 0);
    QRTSetClusterStartupMouseMode(3);
    QRTCommitClusterRepository();
    QRTInitializeClusterRepository(1);
    EXPECT_EQ(QRTGetClusterStartupMouseMode(), 0);
    EXPECT_NE(OwnRepositories::GetSandbox().Read("user/VisualizationCluster.settings"), "") << "saved at once";
}

TEST(ColorTables, AreReplacedWhenTheyAreTooShort)
{
    QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("BColors");
    std::array<int, QRTBasicColorsSize> colors;
    colors.fill(5);
    repository.WriteSetting("BasicColorsTable", colors.data(), QRTBasicColorsSize);
    QRTGetBasicColors(colors.data());
    EXPECT_EQ(colors[0], 5) << "a whole table stays";

    repository.WriteSetting("BasicColorsTable", colors.data(), QRTBasicColorsSize - 1);
    QRTInitializeBasicColorsRepository();
    QRTGetBasicColors(colors.data());
    EXPECT_EQ((std::vector<int>(colors.begin() + 36 * 3, colors.begin() + 37 * 3)), (std::vector<int>{51, 51, 102}));

    std::array<int, QRTCustomColorsSize> custom;
    QRTGetCustomColors(custom.data());
    EXPECT_EQ(std::count(custom.begin(), custom.end(), 0), 16);
    custom[1] = 7;
    QRTSetCustomColors(custom.data());
    QRTRollbackCustomColorsRepository();
    QRTGetCustomColors(custom.data());
    EXPECT_EQ(custom[1], 255);
}

TEST(Text3DSetting, HasThreeAnswers)
{
    const int stored = 5;
    QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("Interoperability");
    repository.WriteSetting("DisplayK1Text3D", &stored, 1);
    EXPECT_EQ(QRTGet3DTextTesselationFlag(), 1);
    QRTSet3DTextTesselationFlag(0);
    EXPECT_EQ(QRTGet3DTextTesselationFlag(), 0);
    repository.Lock("DisplayK1Text3D");
    QRTSet3DTextTesselationFlag(1);
    EXPECT_EQ(QRTGet3DTextTesselationFlag(), -1) << "refused";
}

namespace {

struct LineType
{
    unsigned short pattern, ratio, kind;
    bool operator==(const LineType&) const = default;
};

LineType GetLineType(int index, QRTVizDisplayContext* context = nullptr)
{
    LineType type{};
    QRTGetLinetype(index, &type.pattern, &type.ratio, &type.kind, context);
    return type;
}

std::vector<float> GetSegments(int index)
{
    unsigned count = 99;
    const float* const segments = QRTGetLinetypeSegments(index, &count);
    EXPECT_EQ(segments == nullptr, count == 0);
    return {segments, segments + count};
}

} // namespace

TEST(LineTypes, KeepTheFirstEight)
{
    const LineType solid = {0xFFFF, 1, 1};
    EXPECT_EQ(GetLineType(0), solid);
    EXPECT_EQ(GetLineType(64), solid);
    EXPECT_EQ(GetLineType(4), (LineType{0x0C3F, 2, 1}));
    EXPECT_EQ(GetLineType(19), (LineType{66, 1, 2}));
    EXPECT_EQ(GetSegments(2), (std::vector<float>{1, -1}));
    EXPECT_TRUE(GetSegments(1).empty() && GetSegments(70).empty());

    const std::vector<float> many(25, 2.f);
    QRTSetLinetype(5, 1, 2, 3);
    QRTSetLinetypeSegments(8, 25, many.data());
    QRTSetLinetype(9, 1, 2, 3);
    QRTSetLinetypeSegments(10, 25, many.data());
    EXPECT_EQ(GetLineType(5), (LineType{0x5757, 8, 1}));
    EXPECT_TRUE(GetSegments(8).empty());
    EXPECT_EQ(GetLineType(9), (LineType{1, 2, 3}));
    EXPECT_EQ(GetSegments(10).size(), 20u);
    EXPECT_EQ(QRTSetLockLinetype(1), S_OK);
    QRTSetLinetype(9, 4, 5, 6);
    QRTSetLinetypeSegments(10, 2, many.data());
    EXPECT_EQ(GetLineType(9), (LineType{1, 2, 3})) << "locked";
    EXPECT_EQ(GetSegments(10).size(), 20u) << "locked";
    QRTSetLockLinetype(0);
    EXPECT_EQ(QRTGetLinetypeRepository()->IsPresent("DefSeg", "float"), 1260);

    const std::vector<unsigned> wrong(63, 1'000'000); // by hand, or from a damaged file
    QRTGetLinetypeRepository()->WriteSetting("NbSeg", wrong.data(), 63);
    QRTInitializeLinetypeRepository(0);
    EXPECT_EQ(GetSegments(63).size(), 20u);

    QRTRollbackLinetypeRepository();
    EXPECT_EQ(GetLineType(9), (LineType{70, 1, 2})) << "the built-in one again";
    EXPECT_TRUE(GetSegments(10).empty());
}

TEST(Thicknesses, KeepTheLastEight)
{
    EXPECT_FLOAT_EQ(QRTGetMMThickness(64, 0), 0.13f);
    EXPECT_EQ(QRTGetPixelThickness(0, 0), 1);
    QRTSetPixelThickness(56, 9);
    QRTSetPixelThickness(55, 9);
    QRTSetMMThickness(1, 3);
    EXPECT_EQ(QRTGetPixelThickness(56, 0), 1);
    EXPECT_EQ(QRTGetPixelThickness(63, 0), 8);
    EXPECT_EQ(QRTGetPixelThickness(55, 0), 9);
    EXPECT_EQ(QRTSetLockThickness(1), S_OK);
    EXPECT_EQ(QRTGetLockThickness(), 'L');
    QRTSetPixelThickness(55, 10);
    QRTSetMMThickness(1, 4);
    EXPECT_EQ(QRTGetPixelThickness(55, 0), 9);
    EXPECT_FLOAT_EQ(QRTGetMMThickness(1, 0), 3);
    QRTSetLockThickness(0);
    QRTRollbackThicknessRepository();
    EXPECT_EQ(QRTGetPixelThickness(55, 0), 1);
    EXPECT_FLOAT_EQ(QRTGetMMThickness(1, 0), 0.13f);
}

TEST(LineSettings, GiveWayToTheDisplayContextOfTheViewer)
{
    GivePlainWindowsToViewers();
    QRTVizViewer viewer("", 100, 100);
    const auto context = QRTMake<QRTVizDisplayContext>();
    viewer.SetDisplayContext(context.Get());
    QRTSetLinetype(9, 1, 2, 3);
    QRTSetPixelThickness(3, 30);
    QRTVizViewer::SetCurrentViewer(&viewer);
    EXPECT_EQ(GetLineType(9, context.Get()), (LineType{70, 1, 2}));
    EXPECT_EQ(GetSegments(3), (std::vector<float>{4, -1.5f}));
    EXPECT_TRUE(GetSegments(0).empty());
    EXPECT_EQ(QRTGetPixelThickness(3, 1), 1);
    EXPECT_EQ(QRTGetPixelThickness(3, 0), 30);
    EXPECT_FLOAT_EQ(QRTGetMMThickness(60, 1), 1.4f);
}

TEST(AdhesionSettings, StayAsTheCallerSetThemUntilStored)
{
    using Interface = QRTIVisVRXAdhesionSettingAtt;
    void* out = nullptr;
    ASSERT_EQ(QRTInstantiateComponent("QRTVisVRXAdhesionSettingCtrl", IID_QRTIVisVRXAdhesionSettingAtt, &out), S_OK);
    const auto settings = QRTRef<Interface>::Take(static_cast<Interface*>(out));
    unsigned char value = 9;
    EXPECT_EQ(settings->GetVoxels(value), S_OK);
    EXPECT_EQ(value, 9);
    EXPECT_EQ(settings->SetVoxels(2), S_OK);
    settings->GetVoxels(value);
    EXPECT_EQ(value, 1);

    QRTSettingInfo info;
    settings->SetK2_ZEPLock(1);
    EXPECT_EQ(settings->GetK2_ZEPInfo(&info), S_OK);
    EXPECT_EQ(info.GetLock(), 'L');
    EXPECT_STREQ(info.GetParameter(), "K2_ZEP");
    EXPECT_EQ(info.ChangeLock(0), S_OK);
    EXPECT_EQ(info.Refresh(), S_OK);
    EXPECT_EQ(info.GetLock(), 'V');
}

TEST(DialogLook, ComesFromTheHook)
{
    int level = 0;
    EXPECT_EQ(GetDialogLook(nullptr), 2);
    EXPECT_EQ(GetDialogLook(&level), 2);
    EXPECT_EQ(level, 2);
    QRTSetDialogLookPtrFunc([](int*) { return 3; });
    EXPECT_EQ(GetDialogLook(&level), 3);
    EXPECT_EQ(level, 2);
    QRTSetDialogLookPtrFunc(nullptr);
    EXPECT_EQ(GetDialogLook(&level), 2);
}
