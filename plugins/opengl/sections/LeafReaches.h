#pragma once

#include "clipping/QRTSectionTree.h"
#include "opengl/shaders/View.h"

#include <array>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

struct QRTLeafBlock;

namespace QRTInternal {

/// How far the leaves of a block reach along the normals of planes. Each is measured when somebody has to know, and a plane that only
/// moves finds it again.
class LeafReaches
{
public:
    /// The same cut in the eye's frame and in that of the block, which stays as it is for as long as `state` does.
    void Begin(const QRTLeafBlock& block, std::uint64_t state, std::span<const CutNode> inEye, const Affine& toEye,
               const QRTSectionTree& here);
    /// Within which a pixel may be taken for one on the other side of a plane.
    double GetDoubt() const { return _doubt; }

    /// What is left of a leaf, and whether it may end in a plane. Cut: also where it only touches one, or nobody knows.
    std::pair<QRTSectionTree::Answer, bool> Ask(std::uint32_t leaf);
    /// What is left of a solid that may end in a plane: all or nothing where it only touches them. Edges of one that goes would stay in
    /// the planes, and hang in the air. One that stays has nothing to close.
    QRTSectionTree::Answer AskTouched(std::uint32_t leaf);

private:
    struct Reach // from the middle of its sphere
    {
        float low = 0, high = 0;
        float originAway = -1; // the leaf's own origin: by that its points are rounded. Below 0: not known yet
        bool isWhole = false;  // else it reaches at least so far
    };

    struct Extent // from a plane
    {
        double low, high;
        double hair; ///< within which pixels may be taken for some on its other side
    };

    Extent Find(std::size_t plane, std::uint32_t leaf);
    /// The leaf counts as larger by so many hairs, or below 0 as smaller.
    QRTSectionTree::Answer AskBelow(std::int32_t node, std::uint32_t leaf, double growth);
    void Measure(const double (&normal)[4], std::uint32_t leaf, double middle, double hair, Reach& reach) const;

    static constexpr double Hair = 1e-5; // of the distance
    /// For these it is remembered. Curved cuts have many more, and few of them come near a leaf.
    static constexpr std::size_t MostPlanes = 8;

    const QRTLeafBlock* _block = nullptr;
    const QRTSectionTree* _cut = nullptr;
    std::uint64_t _state = 0;
    std::vector<double> _doubts; // of all planes
    std::vector<std::array<double, 3>> _normals;
    std::vector<Reach> _reaches; // of all leaves for the first plane, then for the next one
    double _doubt = 0;
    bool _mayTouch = false;
};

} // namespace QRTInternal
