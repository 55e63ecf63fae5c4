// The settings of the visualization: defaults, ranges, locks, rollback and reset through accessors and controller.
#include "../SecondProcess.h"
#include "OwnRepositories.h"

#include "settings/QRTIVizVisualizationSettingAtt.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "system/QRTComponents.h"
#include "system/QRTRef.h"
#include "system/QRTSettingRepository.h"

#include <bit>
#include <functional>
#include <limits>
#include <vector>

using namespace QRTInternal;

namespace {

using Interface = QRTIVizVisualizationSettingAtt;
using Words = std::vector<double>; // one number, or the parts of a colour

/// One setting as its accessors and its controller show it.
struct Probe
{
    const char* name;
    Words builtIn, other; // the default, and another value that the setting takes
    std::function<Words()> get;
    std::function<void(const Words&)> set;
    std::function<char()> getLock;
    std::function<HRESULT(int)> setLock;
    std::function<Words(Interface&)> getFromController;
};

template <SettingKind Kind>
double GetOther(double builtIn, const SettingRange& range)
{
    if constexpr (Kind == SettingKind::Choice)
        return 3;
    if constexpr (Kind == SettingKind::Flag)
        return builtIn == 0;
    return builtIn == range.least ? std::min(range.most, builtIn + 1) : std::max(range.least, builtIn - 1);
}

const std::vector<Probe>& GetProbes()
{
    using namespace SettingRanges;
    static const std::vector<Probe> probes = {
#define QRTArgumentFlag unsigned char
#define QRTArgumentNumber unsigned
#define QRTArgumentChoice unsigned
#define QRTArgumentReal float
#define QRTValueProbe(Kind, Parameter, Key, Type, Name, Category, Default, Range)                                      \
    {#Name,                                                                                                            \
     {Default},                                                                                                        \
     {static_cast<double>(static_cast<Type>(GetOther<SettingKind::Kind>(Default, Range)))},                            \
     [] { return Words{static_cast<double>(QRTGet##Name())}; },                                                        \
     [](const Words& value) { QRTSet##Name(static_cast<Type>(value[0])); },                                            \
     QRTGetLock##Name,                                                                                                 \
     QRTSetLock##Name,                                                                                                 \
     [](Interface& controller) {                                                                                       \
         QRTArgument##Kind value = 99;                                                                                 \
         EXPECT_EQ(controller.Get##Parameter(value), S_OK);                                                            \
         return Words{static_cast<double>(value)};                                                                     \
     }},
#define QRTColorProbe(Parameter, Key, Name, Category, Red, Green, Blue)                                                \
    {#Name,                                                                                                            \
     {Red, Green, Blue},                                                                                               \
     {1, 2, 3},                                                                                                        \
     [] {                                                                                                              \
         unsigned red, green, blue;                                                                                    \
         QRTGet##Name(&red, &green, &blue);                                                                            \
         return Words{double(red), double(green), double(blue)};                                                       \
     },                                                                                                                \
     [](const Words& value) { QRTSet##Name(unsigned(value[0]), unsigned(value[1]), unsigned(value[2])); },             \
     QRTGetLock##Name,                                                                                                 \
     QRTSetLock##Name,                                                                                                 \
     [](Interface& controller) {                                                                                       \
         unsigned red, green, blue;                                                                                    \
         EXPECT_EQ(controller.Get##Parameter(red, green, blue), S_OK);                                                 \
         return Words{double(red), double(green), double(blue)};                                                       \
     }},
        QRT_VISUALIZATION_SETTINGS(QRTValueProbe, QRTColorProbe)};
    return probes;
}

/// What the getter shows of a stored value.
Words Show(const Probe& probe, const Words& stored)
{
    const std::string name = probe.name;
    if (name == "Gravity")
        return {stored[0] * 2};
    if (name == "IsoparGeneration") // that of the start
        return {0};
    return stored;
}

struct VisualizationSettings : OwnRepositories
{
    VisualizationSettings()
    {
        void* out = nullptr;
        EXPECT_EQ(QRTInstantiateComponent("QRTVizVisualizationSettingCtrl", IID_QRTIVizVisualizationSettingAtt, &out),
                  S_OK);
        controller = QRTRef<Interface>::Take(static_cast<Interface*>(out));
    }

    QRTRef<Interface> controller;
};

} // namespace

TEST_F(VisualizationSettings, AnswerTheirDefaultsWithoutStoredValues)
{
    for (const Probe& probe : GetProbes()) {
        EXPECT_EQ(probe.get(), probe.builtIn) << probe.name;
        EXPECT_EQ(probe.getFromController(*controller), probe.builtIn) << probe.name;
        EXPECT_EQ(probe.getLock(), 'V') << probe.name;
    }
    // Some that are easily got wrong.
    EXPECT_EQ(std::bit_cast<unsigned>(QRTGetDefaultShininess()), 0x3F160008u);
    EXPECT_EQ(QRTGetNumberOfMinimumSpaceFPS(), 20);
    EXPECT_EQ(QRTGet2DFixedAccuracy(), 0.02f);
    int cull = 0;
    EXPECT_EQ(QRTGetVisualizationRepository()->ReadSetting("StaticCull", &cull, 1), 1);
    EXPECT_EQ(cull, 2) << "written for other readers";
}

TEST_F(VisualizationSettings, CommitRollBackResetAndLock)
{
    const auto expectAll = [this](const char* when, Words Probe::*expected) {
        for (const Probe& probe : GetProbes()) {
            EXPECT_EQ(probe.get(), Show(probe, probe.*expected)) << probe.name << " " << when;
            EXPECT_EQ(probe.getFromController(*controller), probe.*expected) << probe.name << " " << when;
        }
    };
    const auto setAll = [](Words Probe::*value) {
        for (const Probe& probe : GetProbes())
            probe.set(probe.*value);
        for (const Probe& probe : GetProbes()) // again: each accuracy brought its own
            if (std::string_view(probe.name).ends_with("AccuracyMode"))
                probe.set(probe.*value);
    };
    setAll(&Probe::other);
    expectAll("set", &Probe::other);
    QRTRollbackVisualizationRepository();
    expectAll("rolled back", &Probe::builtIn);

    setAll(&Probe::other);
    QRTCommitVisualizationRepository();
    setAll(&Probe::builtIn);
    QRTRollbackVisualizationRepository();
    expectAll("committed and rolled back", &Probe::other);

    for (const Probe& probe : GetProbes()) {
        EXPECT_EQ(probe.setLock(1), 0) << probe.name;
        EXPECT_EQ(probe.getLock(), 'L') << probe.name;
    }
    setAll(&Probe::builtIn);
    expectAll("locked", &Probe::other);
    for (const Probe& probe : GetProbes())
        EXPECT_EQ(probe.setLock(0), 0) << probe.name;

    QRTInitializeVisualizationRepository(2, 0);
    expectAll("reset", &Probe::builtIn);
}

TEST_F(VisualizationSettings, RefuseWhatIsOutOfRange)
{
    struct Case
    {
        const char* what;
        HRESULT result;
        bool isAccepted;
    } cases[] = {
        {"thickness 0", controller->SetBorderEdgesThickness(0), false},
        {"thickness 55", controller->SetBorderEdgesThickness(55), true},
        {"thickness 56", controller->SetBorderEdgesThickness(56), false},
        {"a negative number", controller->SetMouseSpeedValue(static_cast<unsigned>(-1)), false},
        {"the farthest move", controller->SetMaxSelectionMove(10'000'000), true},
        {"one more", controller->SetMaxSelectionMove(10'000'001), false},
        {"0 pictures a second", controller->SetNumberOfMinimumFPS(0), false},
        {"0 of a 3D device", controller->SetNumberOfMinimumSpaceFPS(0), true},
        {"a colour of 256", controller->SetBackgroundRGB(0, 256, 0), false},
        {"the shortest delay", controller->SetOtherSelectionTimeout(0.1f), true},
        {"a shorter one", controller->SetOtherSelectionTimeout(0.05f), false},
        {"the longest delay", controller->SetOtherSelectionTimeout(10), true},
        {"detail 40", controller->SetStaticLOD(40), true},
        {"detail below 0", controller->SetStaticLOD(-0.1f), false},
        {"no number at all", controller->SetDefaultShininess(std::numeric_limits<float>::quiet_NaN()), false},
        {"the finest accuracy", controller->SetViz2DFixedAccuracy(0.01f), true},
        {"a finer one", controller->SetViz3DFixedAccuracy(0.005f), false},
        {"the picking window", controller->SetAccuratePickingWindowSize(4), true},
        {"more than that", controller->SetAccuratePickingWindowSize(5), false},
        {"any ambient light", controller->SetAmbientActivation(0xFFFFFFFF), true},
    };
    for (const Case& c : cases)
        EXPECT_EQ(c.result, c.isAccepted ? S_OK : E_FAIL) << c.what;
    EXPECT_EQ(QRTGetBorderEdgesThickness(), 55);

    Sandbox box;
    box.Set("QRT_ALLOWED_ACCURACY_MICRON_ONLYFOR_PXR_WQD", "");
    EXPECT_EQ(controller->SetViz3DFixedAccuracy(0.005f), S_OK);
    EXPECT_EQ(controller->SetViz3DFixedAccuracy(0.0005f), E_FAIL);
}

TEST_F(VisualizationSettings, AnAccuracyBringsItsModeOnlyWhenItWasTaken)
{
    QRTSet2DProportionnalAccuracy(0.5f);
    EXPECT_EQ(QRTGet2DAccuracyMode(), 0);
    QRTSetLock2DFixedAccuracy(1);
    QRTSet2DFixedAccuracy(0.5f);
    EXPECT_EQ(QRTGet2DAccuracyMode(), 0);
    QRTSetLock2DFixedAccuracy(0);
    QRTSet2DFixedAccuracy(0.5f);
    EXPECT_EQ(QRTGet2DAccuracyMode(), 1);
}

TEST_F(VisualizationSettings, BackFacesHaveFourModesAndTwoAnswers)
{
    struct Case
    {
        int mode;
        bool isOn;
        int switchedOn, switchedOff;
    } cases[] = {{0, false, 1, 0}, {1, true, 1, 0}, {2, true, 2, 3}, {3, false, 2, 3}};
    for (const Case& c : cases) {
        unsigned char on = 9;
        QRTSetBackFaceCullingMode(c.mode);
        controller->GetBackFaceCullingMode(on);
        EXPECT_EQ(on, c.isOn) << c.mode;
        controller->SetBackFaceCullingMode(static_cast<unsigned char>(1));
        EXPECT_EQ(QRTGetBackFaceCullingMode(), c.switchedOn) << c.mode;
        QRTSetBackFaceCullingMode(c.mode);
        controller->SetBackFaceCullingMode(static_cast<unsigned char>(0));
        EXPECT_EQ(QRTGetBackFaceCullingMode(), c.switchedOff) << c.mode;
    }
    QRTSetBackFaceCullingMode(7);
    EXPECT_EQ(QRTGetBackFaceCullingMode(), 0);

    QRTSetBackFaceCullingMode(1);
    QRTSetLockBackFaceCullingMode(1);
    EXPECT_EQ(controller->SetBackFaceCullingMode(static_cast<unsigned char>(0)), E_FAIL);
    EXPECT_EQ(QRTGetBackFaceCullingMode(), 1);
    QRTSetLockBackFaceCullingMode(0);
}

TEST_F(VisualizationSettings, StoredNumbersWithoutMeaningAreNotShown)
{
    const int wrong = 1;
    QRTGetVisualizationRepository()->WriteSetting("FullSceneAntiAliasingMode", &wrong, 1);
    QRTCommitVisualizationRepository();
    QRTRollbackVisualizationRepository(); // reads again
    unsigned mode = 77;
    EXPECT_EQ(controller->GetFullSceneAntiAliasingMode(mode), S_OK);
    EXPECT_EQ(mode, 77u);
    EXPECT_EQ(QRTGetFullSceneAntiAliasingMode(), 0u);
    QRTSetFullSceneAntiAliasingMode(4);
    EXPECT_EQ(QRTGetFullSceneAntiAliasingMode(), 4u);
    QRTSetFullSceneAntiAliasingMode(1);
    EXPECT_EQ(QRTGetFullSceneAntiAliasingMode(), 0u);
}

TEST_F(VisualizationSettings, StoredNumbersOutOfTheirRangeDontCount)
{
    QRTSettingRepository& repository = *QRTGetVisualizationRepository();
    const int far = 100000, color[] = {1, 2, 256};
    const float none = std::numeric_limits<float>::quiet_NaN(), negative = -1;
    repository.WriteSetting("FlySpeed", &far, 1);
    repository.WriteSetting("DynamicLOD", &none, 1);
    repository.WriteSetting("StaticLOD", &negative, 1);
    repository.WriteSetting("Background", color, 3);
    repository.Commit();
    QRTRollbackVisualizationRepository(); // reads again
    EXPECT_EQ(QRTGetFlySpeed(), 0);
    EXPECT_EQ(QRTGetDynamicLOD(), 3);
    EXPECT_EQ(QRTGetStaticLOD(), 0.5f);
    unsigned red, green, blue;
    QRTGetBackgroundRGB(&red, &green, &blue);
    EXPECT_LE(blue, 255u);
}

TEST_F(VisualizationSettings, WhatASetterTookComesBack)
{
    QRTSetPickingWindowSize(20);
    QRTSetAccuratePickingWindowSize(12);
    QRTSetPickingWindowSize(5); // leaves the other one alone
    {
        Sandbox box;
        box.Set("QRT_ALLOWED_ACCURACY_MICRON_ONLYFOR_PXR_WQD", "");
        QRTSet3DFixedAccuracy(0.005f);
    }
    QRTCommitVisualizationRepository();
    QRTRollbackVisualizationRepository(); // reads again
    EXPECT_EQ(QRTGetAccuratePickingWindowSize(), 12);
    EXPECT_EQ(QRTGet3DFixedAccuracy(), 0.005f);
}

TEST_F(VisualizationSettings, CopiedOnesRollBackToo)
{
    EXPECT_EQ(QRTGetAxisSystemLength(), 10);
    EXPECT_EQ(QRTGetUndoMode(), 1);
    QRTSetAxisSystemLength(30);
    QRTSetUndoMode(0);
    EXPECT_EQ(QRTGetAxisSystemLength(), 30);
    QRTRollbackVisualizationRepository();
    EXPECT_EQ(QRTGetAxisSystemLength(), 10);
    EXPECT_EQ(QRTGetUndoMode(), 1);

    EXPECT_EQ(QRTSetLockSharpeSmoothEdgesMode(1), 0);
    QRTSetSharpeSmoothEdgesRatio(5);
    EXPECT_EQ(QRTGetSharpeSmoothEdgesRatio(), 0);
    EXPECT_EQ(QRTGetLockSharpeSmoothEdgesMode(), 'L');
    QRTSetLockSharpeSmoothEdgesMode(0);
}

TEST_F(VisualizationSettings, OldRepositoriesHoldThemInOneArray)
{
    QRTSettingRepository& repository = *QRTGetVisualizationRepository();
    std::vector<int> whole(90, 7);
    repository.WriteSetting("Integers", whole.data(), 89);
    QRTInitializeVisualizationRepository(0, 0);
    EXPECT_EQ(QRTGetOutline(), 0) << "one too few";
    repository.WriteSetting("Integers", whole.data(), 90);
    const int own = 3;
    repository.WriteSetting("HiddenEdgeMode", &own, 1);
    QRTInitializeVisualizationRepository(0, 0);
    EXPECT_EQ(QRTGetOutline(), 7);
    EXPECT_EQ(QRTGetHiddenEdgeMode(), 3) << "a key of its own wins";
}

TEST_F(VisualizationSettings, ACategoryIsResetByItself)
{
    struct Case
    {
        int category;
        bool lod, gravity, handles, axis, shininess; // what it resets
    } cases[] = {
        {1, true, false, false, false, false},   {2, false, true, false, false, false},
        {3, false, false, true, true, false},    {4, false, false, false, true, false},
        {5, false, false, false, false, true},   {6, false, false, false, false, false},
        {-1, false, false, false, false, false}, {0, true, true, true, true, true},
    };
    for (const Case& c : cases) {
        QRTSetStaticLOD(9);
        QRTSetGravityAxis(2);
        QRTSetHandlesRGB(9, 9, 9);
        QRTSetAxisSystemLength(9);
        QRTSetDefaultShininess(9);
        QRTInitializeVisualizationRepository(2, c.category);
        unsigned red, green, blue;
        QRTGetHandlesRGB(&red, &green, &blue);
        EXPECT_EQ(QRTGetStaticLOD() != 9, c.lod) << c.category;
        EXPECT_EQ(QRTGetGravityAxis() != 2, c.gravity) << c.category;
        EXPECT_EQ(red != 9, c.handles) << c.category;
        EXPECT_EQ(QRTGetAxisSystemLength() != 9, c.axis) << c.category;
        EXPECT_EQ(QRTGetDefaultShininess() != 9, c.shininess) << c.category;
    }
}

TEST_F(VisualizationSettings, BuiltInValuesReplaceStoredOnes)
{
    QRTSetStaticLOD(9);
    QRTSetUndoMode(0);
    QRTInitializeVisualizationRepository(1, 0);
    EXPECT_EQ(QRTGetUndoMode(), 1);
    EXPECT_EQ(QRTGetStaticLOD(), 9) << "the controller keeps its values until a rollback";
    QRTRollbackVisualizationRepository();
    EXPECT_EQ(QRTGetStaticLOD(), 0.5f);
}

TEST_F(VisualizationSettings, SomeGettersTranslate)
{
    QRTSetMinimumSpaceFPSMode(1);
    EXPECT_EQ(QRTGetMinimumFPSMode(), 0);
    QRTSetSpaceNavigationInProgress(1);
    EXPECT_EQ(QRTGetMinimumFPSMode(), 1);
    QRTSetSpaceNavigationInProgress(0);

    QRTSetIsoparGeneration(1);
    EXPECT_EQ(QRTGetIsoparGeneration(), 0) << "as the process started";
    EXPECT_EQ(QRTGetInstantIsoparGeneration(), 1);

    EXPECT_FLOAT_EQ(QRTGetRealK13DCurveAccuracy(), 1);
    QRTSet3DCurveAccuracy(0.1f);
    EXPECT_FLOAT_EQ(QRTGetRealK13DCurveAccuracy(), 0.3f);

    QRTSetWysiwygMode(2);
    EXPECT_EQ(QRTGetWysiwygMode(), 2);
    for (const int wrong : {3, -1}) {
        QRTSetWysiwygMode(wrong);
        EXPECT_EQ(QRTGetWysiwygMode(), 0);
    }
    float accuracy = 9;
    EXPECT_EQ(QRTGetTransientAccMode(accuracy), 0);
    QRTSetTransientAccMode(0.5f);
    QRTUnsetTransientAccMode();
    EXPECT_EQ(QRTGetTransientAccMode(accuracy), 0);
    EXPECT_EQ(accuracy, 0.5f);
}

const SecondProcess reader("reader", [] {
    EXPECT_EQ(QRTGetFlySpeed(), 321);
    EXPECT_EQ(QRTGetDynamicLOD(), 0.1f);
    EXPECT_EQ(QRTGetIsoparGeneration(), 1);
    EXPECT_EQ(QRTGetLockFlySpeed(), 'L');
    unsigned red, green, blue;
    QRTGetPreselectedElementRGB(&red, &green, &blue);
    EXPECT_EQ(red * 10000 + green * 100 + blue, 10203u);
});

TEST_F(VisualizationSettings, ASecondProcessReadsWhatWasSaved)
{
    QRTSetFlySpeed(321);
    QRTSetDynamicLOD(0.1f);
    QRTSetIsoparGeneration(1);
    QRTSetPreselectedElementRGB(1, 2, 3);
    QRTSetLockFlySpeed(1);
    QRTSaveVisualizationRepository();
    EXPECT_EQ(reader.Run(), 0);
    QRTSetLockFlySpeed(0);
}

const SecondProcess switched("switched", [] {
    unsigned red, green, blue;
    QRTGetBackgroundRGB(&red, &green, &blue);
    EXPECT_EQ(red * 10000 + green * 100 + blue, 30364u);
    QRTGetNoShowBackgroundRGB(&red, &green, &blue);
    EXPECT_TRUE(red == 34 && green == 34 && blue == 34) << red;
    QRTGetSelectedElementRGB(&red, &green, &blue);
    EXPECT_EQ(green, 118u);
});

TEST(VisualizationSettingsSwitched, ChangeDefaults)
{
    Sandbox box;
    for (const char* variable : {"QRT_DEV_LOOK", "QRT_DEV_NOSHOW", "QRT_TEST_HARNESS"})
        box.Set(variable, "");
    box.Set("QRTUserSettingPath", box.Path("user"));
    EXPECT_EQ(switched.Run(), 0);
}
