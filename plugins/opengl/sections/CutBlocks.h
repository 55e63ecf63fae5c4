#pragma once

#include "clipping/QRTSectionTree.h"
#include "opengl/shaders/View.h"

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

struct QRTLeafBlock;

namespace QRTInternal {

/// What cuts do to the leaves of blocks. Each block is asked once, as long as it stays, and the cut in its frame: a view that turns asks
/// for nothing, a plane that moves for the blocks that it meets.
class CutBlocks
{
public:
    struct Answers // numbers of leaves, ascending
    {
        std::vector<std::uint32_t> cut;  ///< a plane goes through them
        std::vector<std::uint32_t> left; ///< of which something is left …
        std::vector<std::uint32_t>
            withLines; ///< … also where a solid ends in a plane, and its edges would hang in the air
    };

    /// `cuts` stand in the eye's frame, `here` is the same tree in that of the block. The answer holds until the next view begins.
    const Answers& Ask(const QRTLeafBlock& block, std::span<const CutNode> cuts, const Affine& toEye,
                       const QRTSectionTree& here);
    void BeginView(); ///< what nobody asked for in the last few views is forgotten

private:
    struct Known
    {
        Answers answers;
        QRTSectionTree cut;
        std::uint32_t version = 0, vertexChanges = 0;
        int distance = 0;
        std::uint64_t lastView = 0; // 0: never
    };

    std::unordered_map<std::uint64_t, Known> _known; // by the block's number
    std::uint64_t _view = 1;
};

} // namespace QRTInternal
