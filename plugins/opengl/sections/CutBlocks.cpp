/*
 * Finds which leaves of a block are cut by section planes and which are left, and remembers the
 * answers from view to view. Ask looks for an entry with the same cut in the block's chain and
 * works the answers out anew where the block, its vertices or its rough distance have changed.
 * BeginView must come before the blocks of each view, because its count tells which entries are in
 * use.
 */
#include "opengl/sections/CutBlocks.h"

#include "looks/ShadowChanges.h"
#include "opengl/sections/CutFrames.h"
#include "reps3d/QRTLeafBlock.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

namespace QRTInternal {

namespace {

/// How far the block reaches from the eye, up to the next power of two: by that the card rounds, and a solid is taken for one that only
/// touches a plane.
int GetDistance(const CutBlocks::Sphere& around, const Affine& toEye)
{
    const std::array<float, 3> center = toEye(around.center.x, around.center.y, around.center.z),
                               radius = toEye.Turn(around.radius, 0, 0);
    // A whole number that changes only at powers of two: 5 away with radius 2 gives 7 and so 2,
    // and from 8 on it is 3. Small moves of the eye thus keep the answers.
    return std::ilogb(std::hypot(center[0], center[1], center[2]) + std::hypot(radius[0], radius[1], radius[2]));
}

void FindAnswers(const QRTLeafBlock& block, const CutBlocks::Cuts& cuts, LeafReaches& reaches,
                 CutBlocks::Answers& answers)
{
    constexpr QRTSectionTree::Answer Cut = QRTSectionTree::Cut, Removed = QRTSectionTree::Removed;
    answers.cut.clear();
    answers.left.clear();
    const std::vector<QRTFourSpheres>& fours = block.spheres.GetFours();
    QRTSectionTree::Answer ofFour[4];
    for (std::uint32_t leaf = 0; leaf < block.count; ++leaf) {
        // Asked even if the first leaf of the four is absent, since the other three read the same
        // answers.
        if (leaf % 4 == 0) {
            QRTFourSpheres four = fours[leaf / 4];
            four.radius += static_cast<float>(reaches.GetDoubt());
            cuts.here.Ask(four, ofFour);
        }
        QRTSectionTree::Answer answer = ofFour[leaf % 4];
        if (answer == Removed || block.IsAbsent(leaf))
            continue;
        bool mayTouch = false;
        if (answer == Cut)
            std::tie(answer, mayTouch) = reaches.Ask(leaf);
        if (answer == Cut && mayTouch)
            answer = reaches.AskTouched(leaf);
        // Cut leaves go into both lists.
        if (answer == Cut)
            answers.cut.push_back(leaf);
        if (answer != Removed)
            answers.left.push_back(leaf);
    }
}

} // namespace

CutBlocks::Sphere CutBlocks::GetSphere(const QRTLeafRun& run)
{
    constexpr std::size_t Many = 1 << 14;
    _spheres.resize(Many);
    // Numbers 16384 apart share a place, where the later one replaces the former.
    KnownSphere& known = _spheres[run.number % Many];
    if (known.number != run.number || known.version != run.version) {
        const QRTLeafBounds& bounds = run.block->bounds;
        known = {run.number, run.version, {bounds.center, bounds.outerRadius}};
    }
    return known.sphere;
}

/// A block may stand in several places, each with its own cut. One that it left lends its memory to the next.
const CutBlocks::Answers& CutBlocks::Ask(const QRTLeafRun& run, const Cuts& cuts)
{
    const Asked now{
        GetHashOfCut(cuts.here), run.version, vertexChanges, GetDistance(GetSphere(run), cuts.toEye), None, _view};
    std::uint32_t& first = _first[run.number];
    std::uint32_t known = None, left = None;
    for (std::uint32_t i = first; i != None && known == None; i = _asked[i].next)
        if (_asked[i].cut == now.cut)
            known = i;
        else if (_asked[i].lastView != _view)
            left = i;
    const bool isNew = known == None;
    if (isNew && left == None) {
        // The right side is evaluated first, so the size is still the index of the new entry: with
        // 7 there, first becomes 7 and next takes the former first. _known must grow in step.
        _asked.emplace_back().next = std::exchange(first, static_cast<std::uint32_t>(_asked.size()));
        _known.emplace_back();
    }
    if (isNew)
        known = left == None ? first : left;
    Asked& asked = _asked[known];
    if (isNew || asked.version != now.version || asked.vertexChanges != now.vertexChanges ||
        asked.distance != now.distance) {
        auto& [answers, reaches] = _known[known];
        // Both counts in one number: 1 change and version 7 give 2^32 + 7.
        reaches.Begin(*run.block, std::uint64_t{now.vertexChanges} << 32 | run.version, cuts.nodes, cuts.toEye,
                      cuts.here);
        FindAnswers(*run.block, cuts, reaches, answers);
    }
    // Kept aside, as now has no successor and would cut the chain.
    const std::uint32_t next = asked.next;
    asked = now;
    asked.next = next;
    return _known[known].answers;
}

/// Blocks that a plane left long ago would stay for ever.
void CutBlocks::BeginView()
{
    constexpr std::uint64_t Views = 64;
    if (++_view % Views > 0)
        return;
    const auto isOld = [this](const Asked& asked) { return asked.lastView + Views < _view; };
    // Entries are linked by index, so single ones can't simply be taken out. All go once more than
    // half are old: 151 of 300, but not 150.
    if (2 * std::ranges::count_if(_asked, isOld) > static_cast<std::ptrdiff_t>(_asked.size())) {
        _asked.clear();
        _known.clear();
        _first.Clear();
    }
}

} // namespace QRTInternal
