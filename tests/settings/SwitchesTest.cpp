#include "../Sandbox.h"

#include "command/QRTRecord.h"
#include "settings/QRTVisBaseEnv.h"

// The switches are read once, when the library is loaded, so every case asks in a process of its own.

namespace {

/// Both tells whether it is set and what it says.
int Samples()
{
    unsigned samples = 0;
    const int on = QRTVisBaseEnv::Is_Super_Sampling_FSAA(samples);
    return on * 100 + static_cast<int>(samples) * 10 + static_cast<int>(QRTVisBaseEnv::Get_Nb_Samples_FSAA());
}

int AskedTwice()
{
    const int first = QRTVisBaseEnv::IsKerningEnabled();
    setenv("QRT_KERNING", "1", 1);
    return first + QRTVisBaseEnv::IsKerningEnabled();
}

int BoxLevelInReplay()
{
    QRTRecord::SetState(0, 1);
    QRTRecord::SetSoftwareRecordLevel("VisBoundingBoxRenderOptimization", 5);
    return QRTVisBaseEnv::IsFastBBAlgoEnabled();
}

} // namespace

TEST(EnvironmentSwitches, AreReadOnce)
{
    using Env = QRTVisBaseEnv;
    const struct Case
    {
        const char *variable, *value;
        int (*ask)();
        int answer;
    } cases[] = {
        {"-", "", Env::IsFastOpenGA, 1},
        {"QRTFastOpenGraphicAttributes", "", Env::IsFastOpenGA, 0},
        {"QRTFastOpenGraphicAttributes2", "", Env::IsFastOpenGA, 0},
        {"-", "", Env::IsVBOInSharedAllowed, 1},
        {"QRTVBOInShared", "0abc", Env::IsVBOInSharedAllowed, 0},
        {"QRTVBOInShared", "", Env::IsVBOInSharedAllowed, 1},
        {"-", "", Env::IsCheckUpVRXContainer, 0},
        {"QRTVISCHECKUP_VRXCONTAINER", "0", Env::IsCheckUpVRXContainer, 1},
        {"QRTVIS_FSAA_WHILE_MOVING", "3", Env::Is_FSAA_While_Moving, 3},
        {"-", "", Samples, 0},
        {"QRTVIS_NB_SAMPLES_FSAA", "8", Samples, 188},
        {"QRTVIS_NB_SAMPLES_FSAA", "-4", Samples, -40},
        {"-", "", AskedTwice, 0},
        {"-", "", Env::IsFastBBAlgoEnabled, 1},
        {"-", "", BoxLevelInReplay, 5},
        {"VisBoundingBoxRenderOptimization", "0", BoxLevelInReplay, 0},
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // each case loads the library anew
    for (const Case& c : cases) {
        Sandbox box;
        box.Set("TMPDIR", box.folder); // what that process leaves behind goes with this one's
        box.Set(c.variable, c.value);
        EXPECT_EXIT(std::_Exit(c.ask() == c.answer ? 0 : 1), testing::ExitedWithCode(0), "")
            << c.variable << "=" << c.value;
    }
}

TEST(EnvironmentSwitches, CapturesKeepTheLevelFromBeforeTheEnvironment)
{
    setenv("SomeLevel", "7", 1);
    QRTRecord::SetState(1, 0);
    int level = 2, recorded = 0;
    QRTVisBaseEnv::InitSoftwareLevel("SomeLevel", level);
    QRTVisBaseEnv::InitSoftwareLevel(nullptr, level);
    QRTRecord::SetState(0, 0);
    unsetenv("SomeLevel");
    EXPECT_EQ(level, 7);
    EXPECT_EQ(QRTRecord::GetSoftwareRecordLevel("SomeLevel", &recorded), S_OK);
    EXPECT_EQ(recorded, 2);
}
