#pragma once

/// Switches of the environment, read once, with the first question.
class QRTVisBaseEnv
{
public:
    QRTVisBaseEnv() = delete;

    static int IsCheckUpSurfacicRep();
    static int IsCheckUpVRXContainer();
    static int IsFastOpenGA(); ///< graphic attributes open the fast way
    static int HasAssertInDestroyGP();
    static int HasLDHNoShow();
    static int IsDebugLightSceneGraph();
    static int IsDebugLightSceneGraphStack();
    static int AllowSgixOnHPUX();
    static int IsKerningEnabled();
    static int IsBIDimensionalCompressionEnabled(); ///< of line types
    static int IsVBOInSharedAllowed();              ///< vertex buffers in shared memory

    static unsigned Get_Nb_Samples_FSAA();
    static int Is_Super_Sampling_FSAA(unsigned& samples); ///< `samples` as they are set, also when it answers 0
    static int Is_FSAA_While_Moving();

    static int IsFastBBAlgoEnabled(); ///< the level of the bounding-box render

    /// A named level that recordings keep: a replay brings the recorded one back, and the environment wins over it.
    static void InitSoftwareLevel(const char* levelName, int& level);

private:
    struct Switches;
    static const Switches& Get();
};
