/*
 * Tells when the card has finished with a list, and drops its sorting when its leaves change
 * groups.
 */
#include "opengl/LeafList.h"

#include <algorithm>

namespace QRTInternal {

bool LeafList::IsRead(const LeafClock& clock) const
{
    // The timeout of zero makes this a mere question, not a wait. Without a fence the rounds alone
    // decide.
    return lastRound < clock.firstRound &&
           (!_isRead.sync || glClientWaitSync(_isRead.sync, 0, 0) != GL_TIMEOUT_EXPIRED);
}

void LeafList::Fence()
{
    glDeleteSync(_isRead.sync);
    _isRead.sync = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

void LeafList::Unsort()
{
    isSorted = false;
    for (CutStream& stream : cut)
        stream.isListed = false;
    late.clear();
    hiddenBlocks.clear();
}

bool LeafList::HasPieces(std::uint32_t stream) const
{
    return rare.empty() || std::ranges::any_of(cut, [stream](const CutStream& known) {
               return known.stream == stream && known.isListed && !known.isAll;
           });
}

} // namespace QRTInternal
