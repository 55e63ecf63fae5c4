#include "opengl/sections/CutBlocks.h"

#include "looks/ShadowChanges.h"
#include "opengl/sections/CutFrames.h"
#include "opengl/sections/CutLeaves.h"
#include "reps3d/QRTLeafBlock.h"

#include <cmath>

namespace QRTInternal {

namespace {

/// How far the block reaches from the eye, up to the next power of two: by that the card rounds, and a solid is taken for one that only
/// touches a plane.
int GetDistance(const QRTLeafBounds& bounds, const Affine& toEye)
{
    const std::array<float, 3> center = toEye(bounds.center.x, bounds.center.y, bounds.center.z),
                               radius = toEye.Turn(bounds.outerRadius, 0, 0);
    return std::ilogb(std::hypot(center[0], center[1], center[2]) + std::hypot(radius[0], radius[1], radius[2]));
}

CutBlocks::Answers FindAnswers(const QRTLeafBlock& block, std::span<const CutNode> cuts, const Affine& toEye)
{
    constexpr QRTSectionTree::Answer Cut = QRTSectionTree::Cut, Removed = QRTSectionTree::Removed;
    CutBlocks::Answers answers;
    const CutRest rest(cuts, toEye);
    const std::vector<QRTFourSpheres>& fours = block.spheres.GetFours();
    QRTSectionTree::Answer ofFour[4];
    for (std::uint32_t leaf = 0; leaf < block.count; ++leaf) {
        if (leaf % 4 == 0)
            rest.Ask(fours[leaf / 4], ofFour);
        QRTSectionTree::Answer answer = ofFour[leaf % 4];
        if (answer == Removed || block.IsAbsent(leaf))
            continue;
        if (answer == Cut && (answer = AskCuts(cuts, toEye, block, leaf)) == Removed)
            continue;
        answers.left.push_back(leaf);
        if (answer == Cut && (answer = AskTouchedCuts(cuts, toEye, block, leaf)) == Cut)
            answers.cut.push_back(leaf);
        if (answer != Removed)
            answers.withLines.push_back(leaf);
    }
    return answers;
}

} // namespace

const CutBlocks::Answers& CutBlocks::Ask(const QRTLeafBlock& block, std::span<const CutNode> cuts, const Affine& toEye,
                                         const QRTSectionTree& here)
{
    Known& known = _known[block.number];
    const std::uint32_t changes = vertexChanges;
    const int distance = GetDistance(block.bounds, toEye);
    if (known.lastView == 0 || known.version != block.version || known.vertexChanges != changes ||
        known.distance != distance || !AreSame(known.cut, here))
        known = {FindAnswers(block, cuts, toEye), here, block.version, changes, distance, 0};
    known.lastView = _view;
    return known.answers;
}

void CutBlocks::BeginView()
{
    constexpr std::uint64_t Views = 8;
    if (++_view % Views == 0)
        std::erase_if(_known, [this](const auto& entry) { return entry.second.lastView + Views < _view; });
}

} // namespace QRTInternal
