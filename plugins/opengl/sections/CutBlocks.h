#pragma once

#include "basics/NumberTable.h"
#include "clipping/QRTSectionTree.h"
#include "mathematics/QRTMathPoint.h"
#include "opengl/sections/LeafReaches.h"
#include "opengl/shaders/View.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <span>
#include <vector>

struct QRTLeafBlock;
struct QRTLeafRun;

namespace QRTInternal {

/// What cuts do to the leaves of blocks. Each block is asked once, as long as it stays, and the cut in its frame: a view that turns asks
/// for nothing, a plane that moves for the blocks that it meets.
class CutBlocks
{
public:
    struct Answers // numbers of leaves, ascending
    {
        std::vector<std::uint32_t> cut;  ///< a plane goes through them
        std::vector<std::uint32_t> left; ///< of which something is left, and more than a face in a plane
    };

    /// Cuts in the eye's frame, and the same ones in that of some blocks.
    struct Cuts
    {
        std::span<const CutNode> nodes;
        const Affine& toEye;
        const QRTSectionTree& here;
    };
    /// The sphere round its leaves. Blocks lie far apart in memory, and most are asked for that alone.
    struct Sphere
    {
        QRTMathPointf center;
        float radius;
    };
    Sphere GetSphere(const QRTLeafRun& run);
    /// It holds until the next view begins.
    const Answers& Ask(const QRTLeafRun& run, const Cuts& cuts); ///< of all leaves of its block
    void BeginView(); ///< what nobody asked for in the last few views is forgotten

private:
    static constexpr std::uint32_t None = ~0u;
    struct Asked // what the answers hold for
    {
        std::uint64_t cut = 0; // its hash
        std::uint32_t version = 0, vertexChanges = 0;
        int distance = 0;
        std::uint32_t next = None; // of the same block
        std::uint64_t lastView = 0;
    };
    struct Known
    {
        Answers answers;
        LeafReaches reaches;
    };

    struct KnownSphere
    {
        std::uint64_t number = 0; // of the block
        std::uint32_t version = 0;
        Sphere sphere = {};
    };

    std::vector<Asked> _asked;         // of each block in each place …
    std::deque<Known> _known;          // … and what it answered
    NumberTable _first;                // of a block, by its number
    std::vector<KnownSphere> _spheres; // by the last digits of the number
    std::uint64_t _view = 1;
};

} // namespace QRTInternal
