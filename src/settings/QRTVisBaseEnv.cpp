/*
 * Answers questions about the environment from one set of switches, which is filled when the first
 * of them is asked. Changes to the environment after that go unnoticed for the rest of the
 * process. The level of the bounding-box render is kept apart with a static of its own, because it
 * also passes through the recording of commands.
 */
#include "settings/QRTVisBaseEnv.h"

#include "command/QRTRecord.h"
#include "system/QRTEnvironment.h"

#include <algorithm>

namespace {

// Presence alone counts: a variable set to "0" switches on just as "1" does.
bool IsSet(const char* name)
{
    return QRTGetEnv(name) != nullptr;
}

// Here the value counts: sharing is allowed unless the text starts with '0', so it is also allowed
// where the variable isn't set.
bool AllowsSharedVertexBuffers()
{
    const char* const text = QRTGetEnv("QRTVBOInShared");
    return !text || text[0] != '0';
}

} // namespace

struct QRTVisBaseEnv::Switches
{
    bool checkUpSurfacicRep = IsSet("QRTVISCHECKUP_SURFACICREP");
    bool checkUpVRXContainer = IsSet("QRTVISCHECKUP_VRXCONTAINER");
    // Works the other way round: the fast way is the default, and either variable turns it off.
    bool fastOpenAttributes = !IsSet("QRTFastOpenGraphicAttributes") && !IsSet("QRTFastOpenGraphicAttributes2");
    bool assertInDestroyGP = IsSet("QRTAssertInDestroyGP");
    bool noShow = IsSet("QRTVisLDHNoShow");
    bool debugLightSceneGraph = IsSet("QRTVizDebugLSG");
    bool debugLightSceneGraphStack = IsSet("QRTVizDebugLSGStack");
    int samples = QRTGetEnvNumber("QRTVIS_NB_SAMPLES_FSAA");
    bool allowSgix = IsSet("QRTAllowSgixOnHpux");
    int antialiasingWhileMoving = QRTGetEnvNumber("QRTVIS_FSAA_WHILE_MOVING");
    bool kerning = IsSet("QRT_KERNING");
    bool lineTypeCompression = IsSet("QRT_VIS_ENABLE_LINETYPE_BIDIR_COMPRESSION");
    bool sharedVertexBuffers = AllowsSharedVertexBuffers();
};

const QRTVisBaseEnv::Switches& QRTVisBaseEnv::Get()
{
    // The language has a local static built once, also when several threads ask first.
    static const Switches switches;
    return switches;
}

int QRTVisBaseEnv::IsCheckUpSurfacicRep()
{
    return Get().checkUpSurfacicRep;
}
int QRTVisBaseEnv::IsCheckUpVRXContainer()
{
    return Get().checkUpVRXContainer;
}
int QRTVisBaseEnv::IsFastOpenGA()
{
    return Get().fastOpenAttributes;
}
int QRTVisBaseEnv::HasAssertInDestroyGP()
{
    return Get().assertInDestroyGP;
}
int QRTVisBaseEnv::HasLDHNoShow()
{
    return Get().noShow;
}
int QRTVisBaseEnv::IsDebugLightSceneGraph()
{
    return Get().debugLightSceneGraph;
}
int QRTVisBaseEnv::IsDebugLightSceneGraphStack()
{
    return Get().debugLightSceneGraphStack;
}
int QRTVisBaseEnv::AllowSgixOnHPUX()
{
    return Get().allowSgix;
}
int QRTVisBaseEnv::IsKerningEnabled()
{
    return Get().kerning;
}
int QRTVisBaseEnv::IsBIDimensionalCompressionEnabled()
{
    return Get().lineTypeCompression;
}
int QRTVisBaseEnv::IsVBOInSharedAllowed()
{
    return Get().sharedVertexBuffers;
}

// A negative number would become a huge unsigned one, so -4 answers 0.
unsigned QRTVisBaseEnv::Get_Nb_Samples_FSAA()
{
    return std::max(Get().samples, 0);
}
int QRTVisBaseEnv::Is_Super_Sampling_FSAA(unsigned& samples)
{
    samples = Get().samples;
    return Get().samples > 0;
}
int QRTVisBaseEnv::Is_FSAA_While_Moving()
{
    return Get().antialiasingWhileMoving;
}

int QRTVisBaseEnv::IsFastBBAlgoEnabled()
{
    // Settled once, so a capture or replay meets this level a single time in the process.
    static const int level = [] {
        int value = 1;
        InitSoftwareLevel("VisBoundingBoxRenderOptimization", value);
        return value;
    }();
    return level;
}

// The order decides who wins. A capture notes the level as the caller passed it, before the
// environment is asked; a replay then replaces it; the environment comes last, with the level so
// far as its fallback. If the caller passes 1 and the replay brings 0, the result is 0, but 2 if
// the variable says 2.
void QRTVisBaseEnv::InitSoftwareLevel(const char* levelName, int& level)
{
    if (!levelName)
        return;
    if (QRTRecord::IsCapture())
        QRTRecord::SetSoftwareRecordLevel(levelName, level);
    if (QRTRecord::IsReplay())
        QRTRecord::GetSoftwareRecordLevel(levelName, &level);
    level = QRTGetEnvNumber(levelName, level);
}
