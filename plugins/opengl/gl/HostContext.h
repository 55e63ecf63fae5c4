#pragma once

namespace QRTInternal {

/// The host may draw with OpenGL itself, on the same thread, by EGL or GLX. Its context steps aside while one of ours is
/// current, and is back afterwards with its surfaces.
class HostContext
{
public:
    static void StepAside(); ///< notes what is current, if it is none of ours, and lets it go
    static void Return();    ///< nothing of ours is current any more

    static void NoteOurs(void* context); ///< this one is current from now on
    static void* GetOurs();              ///< null: the thread has none, or the host took over
    static int CountThreadsWithOurs();   ///< but for the calling one
};

} // namespace QRTInternal
