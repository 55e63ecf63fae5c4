/*
 * Fences are ended late on software renderers: each one is swapped into a ring of 1024 slots
 * shared by all threads, and what lay in that slot is deleted instead.
 */
#include "opengl/gl/Fences.h"

#include "opengl/gl/CardFacts.h"

#include <array>
#include <atomic>

namespace QRTInternal {

static bool NeedsHolders()
{
    static const bool isSoftware = CardFacts::Ask().isSoftware;
    return isSoftware;
}

void EndFence(GLsync fence)
{
    static std::array<std::atomic<GLsync>, 1024> held; // the contexts share them
    static std::atomic<unsigned> count = 0;
    // The first round through the slots gets null out of them, for which glIsSync answers false:
    // nothing is deleted yet.
    if (fence && NeedsHolders())
        fence = held[count++ % held.size()].exchange(fence);
    if (glIsSync(fence)) // it may have been a lost context's
        glDeleteSync(fence);
}

void HoldFence()
{
    if (NeedsHolders())
        EndFence(glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0));
}

void BindFrame(GLenum target, GLuint frame)
{
    HoldFence();
    glBindFramebuffer(target, frame);
}

} // namespace QRTInternal
