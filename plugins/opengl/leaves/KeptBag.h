#pragma once

#include "opengl/meshes/Shape.h"

#include <cstddef>
#include <cstdint>
#include <vector>

class QRTWholeBag;

namespace QRTInternal {

/// What a bag added to a list when it was played last: steps, and frames that follow the bag's own one through the matrices
/// in it. These are looked for when the bag comes again: most bags don't while the border of the view moves over them.
struct KeptBag
{
    struct Node
    {
        Affine own;
        std::uint32_t parent; // None: the bag's own frame
    };
    static constexpr std::uint32_t None = ~0u;

    std::uint64_t number;
    std::uint64_t streams; ///< in which it adds the same, a bit each
    std::uint32_t version;
    std::uint64_t round;                     ///< when it was played
    std::uint64_t updates;                   ///< of blocks, when their versions were looked at last
    std::size_t firstStep, endStep;          ///<
    std::size_t firstFrame, endFrame;        ///< the first one may be that of the leaves before
    std::vector<Node> nodes;                 ///< its matrices, parents first
    std::vector<std::uint32_t> nodeOfFrames; ///<
    Frame frame;                             ///< that it stood in
    std::uint64_t frameChanges;              ///< of the list, when its frames were looked at last

    bool HasNodes() const { return !nodeOfFrames.empty(); }
    /// In another stream, with the same frames at the same place: they follow the same matrices.
    bool StandsAs(const KeptBag& other) const
    {
        return version == other.version && firstFrame == other.firstFrame && endFrame == other.endFrame &&
               frame == other.frame && frameChanges == other.frameChanges;
    }
    /// Notes the matrices of a stream. False: the frames aren't those that follow from them.
    bool FindNodes(const QRTWholeBag& bag, std::uint32_t stream, const std::vector<Frame>& frames);
    /// Where the nodes stand when the bag stands here; `places` takes them.
    void PlaceNodes(const WayToEye& toEye, std::vector<WayToEye>& places) const;
    Frame GetFrame(std::size_t number, const Frame& own, const std::vector<WayToEye>& places) const
    {
        const std::uint32_t node = nodeOfFrames[number];
        Frame frame{node == None ? own.toEye : places[node], own.colour};
        frame.LendOpacityOf(own);
        return frame;
    }

private:
    void AddNodes(const QRTWholeBag& bag, std::uint32_t stream, std::uint32_t parent, std::vector<std::uint32_t>& used);
};

} // namespace QRTInternal
