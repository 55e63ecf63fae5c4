#pragma once

#include "opengl/leaves/LeafLayer.h"
#include "opengl/leaves/SeenLeaves.h"

#include <cstdint>
#include <vector>

namespace QRTInternal {

/// What was drawn together: leaves of blocks, in their order. As long as the same is seen it is drawn again as it is on the
/// card. What changes a little, as at the border of the picture while the eye flies, gets layers of its own.
struct LeafList : SeenLeaves
{
    void Change() { isArranged = isInOrder = false; } ///< other steps are seen
    template <class Visit>
    void ForEachLayer(Visit visit)
    {
        for (LeafLayer& layer : layers)
            visit(layer);
        visit(inOrder);
    }

    std::uint64_t frameChanges = 1;
    std::uint64_t streams = 0;   ///< that it can be drawn for, a bit each
    std::uint64_t lastRound = 0; ///< in which it was drawn
    std::uint32_t painterRound = 0, lastPass = 0;
    const void* window = nullptr;  ///< that showed it last …
    std::uint32_t windowPass = 0;  ///< … in this pass of its own
    int passKind = 0;              ///< … of this kind
    bool isOfLight = false;        ///< a light sees it, not the eye
    std::uint32_t servedKinds = 0; ///< that showed just this, a bit each

    bool isArranged = false, isInOrder = false; ///< the layers hold its steps
    std::vector<LeafLayer> layers;              ///< the largest ones first
    LeafLayer inOrder;                          ///< all in one, for streams whose order shows
};

} // namespace QRTInternal
