/*
 * Tells when the rooms of a layer may be filled again, and empties the layer while keeping them.
 */
#include "opengl/leaves/LeafLayer.h"

#include "opengl/gl/Fences.h"

namespace QRTInternal {

bool LeafLayer::IsRead(const LeafClock& clock) const
{
    // A layer drawn in this pass can't be filled yet; the fence is merely polled, and a missing
    // one holds nothing up.
    return lastRound < clock.firstRound &&
           (!_isRead.sync || glClientWaitSync(_isRead.sync, 0, 0) != GL_TIMEOUT_EXPIRED);
}

void LeafLayer::Fence()
{
    EndFence(_isRead.sync);
    _isRead.sync = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

void LeafLayer::ForgetGone()
{
    for (Row& row : rows)
        row.isOld |= row.frame == Gone;
}

void LeafLayer::Empty()
{
    steps.clear();
    chosen.clear();
    rows.clear();
    leaves = seenLeaves = 0;
    isOfParts = isSorted = false;
    for (CutStream& stream : cut)
        stream.isListed = false;
    levelFrames.clear();
    sentFrames = heldFrames = 0;
}

} // namespace QRTInternal
