/*
 * Finds the box of a scene while drawing as few children of its bags as it can. DrawLeavesOf tries
 * the stored box of the whole bag first, then the children that reach farthest, then the rest:
 * four spheres at a time, and single boxes where a sphere sticks out. _known holds the box found
 * so far and must be refreshed after each visit, since the later tests compare with it. Boxes of
 * contents are kept in _contents, those of bags in their packers.
 */
#include "renders/SceneBoxRender.h"

#include "foundation/DeepTrees.h"
#include "foundation/QRTGraphicPrimitive.h"
#include "mathematics/QRTMathTransformation.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafPacker.h"

#include <cmath>

namespace QRTInternal {

using Row = QRTFourSpheres::Row;

namespace {

constexpr float Far = 1e38f; // beyond any scene; spheres that are everywhere reach further

/// The box of a leaf's content, in the frame of the bag. Views may have packed it without lines, faces or glass: all of these
/// lie in its sphere.
QRTLeafBox Place(const QRTLeafBox& content, const QRTLeafBlock& block, std::uint32_t leaf)
{
    if (!block.GetContent(leaf).isPartial)
        return content * block.matrices[leaf];
    // The sphere is already in the frame of the bag, so no matrix is applied. A centre of (5, 0,
    // 0) with radius 2 gives the box from (3, -2, -2) to (7, 2, 2).
    const QRTMathPointf center = block.spheres.GetCenter(leaf);
    const float radius = block.spheres.GetRadius(leaf);
    const QRTMathVectorf reach(radius, radius, radius);
    QRTLeafBox box;
    box.Add(center - reach, center + reach);
    return box;
}

} // namespace

/// How far spheres go along the axes of the box.
class SceneBoxRender::Reach
{
public:
    explicit Reach(const QRT4x4Matrix& toBox)
    {
        const float* const m = toBox.GetMatrix();
        for (int axis = 0; axis < 3; ++axis) {
            // The matrix is stored by columns, so the factors of one axis lie four apart and its
            // shift comes last. This Row holds four coefficients, not a value for each of four
            // spheres.
            _axes[axis] = Row{m[axis], m[4 + axis], m[8 + axis], m[12 + axis]};
            // A sphere reaches along an axis by its radius times the length of that row, even
            // under uneven scaling: a row of (2, 0, 0) turns a radius of 3 into 6.
            _lengths[axis] = std::hypot(m[axis], m[4 + axis], m[8 + axis]);
        }
    }
    void Get(const QRTFourSpheres& four, int axis, Row& low, Row& high) const
    {
        const Row& a = _axes[axis];
        const Row middle = four.x * a[0] + four.y * a[1] + four.z * a[2] + a[3], radius = four.radius * _lengths[axis];
        low = middle - radius;
        high = middle + radius;
    }
    auto GoesBeyond(const QRTFourSpheres& four, const QRTLeafBox& box) const
    {
        decltype(Row() > Row()) goesBeyond{};
        for (int axis = 0; axis < 3; ++axis) {
            Row low, high;
            Get(four, axis, low, high);
            // Joined over the three axes without a branch: a lane is set once its sphere passes
            // the box on at least one side.
            goesBeyond |= (low < box.GetLow()[axis]) | (high > box.GetHigh()[axis]);
        }
        return goesBeyond;
    }

private:
    Row _axes[3];
    float _lengths[3];
};

SceneBoxRender::SceneBoxRender(const QRTSupport& support, const QRTMathTransformation& frame)
    : QRT3DBoundingBoxRender(support, frame), _single(support, QRTMathTransformation())
{}

// --- What lies in a bag ----------------------------------------------------------------------------------------------

std::uint32_t SceneBoxRender::Children::GetPlace(std::size_t i) const
{
    // Places count from the first child of the page: place 7 of a page that begins at child 1000
    // is child 1007.
    return firstChild + (arePacked ? block->kinds->places[i] : block->others[i].place);
}

void SceneBoxRender::AddChildren(const QRT3DBagRep& bag, QRTLeafPacker& packer, std::vector<Children>& children)
{
    const QRTLeafBox box = GetBox(bag, packer);
    const QRTRef<const QRTLeafBlock> block(&packer.GetBlock(bag)); // visits may change the bag
    const std::uint32_t first = packer.GetFirstChild();
    // Packed leaves and the others become separate entries because their spheres and places come
    // from different tables. Both carry the box of the whole page.
    if (block->count > 0)
        children.push_back({block, block->spheres, first, packer.GetForm(), true, box});
    if (!block->others.empty())
        children.push_back(
            {block, packer.GetPickSpheres().GetOfOthers(bag, *block, first), first, packer.GetForm(), false, box});
}

std::vector<SceneBoxRender::Children> SceneBoxRender::GetChildren(const QRT3DBagRep& bag, QRTLeafPacker& packer)
{
    std::vector<Children> children;
    // A bag without pages stands for itself. The loop below then ends at once, as its first page
    // is null.
    if (!packer.GetPage(bag, 0))
        AddChildren(bag, packer, children);
    for (std::size_t i = 0; QRTLeafPacker* const page = packer.GetPage(bag, i); ++i)
        AddChildren(bag, *page, children);
    return children;
}

/// Those that seem to reach farthest to each of the six sides: after them the box hardly grows.
std::vector<std::uint32_t> SceneBoxRender::FindFarthest(const std::vector<Children>& all, const Reach& reach) const
{
    struct Farthest
    {
        float distance = -Far;
        std::uint32_t place = 0;
    } farthest[6];
    for (const Children& children : all) {
        constexpr Row None = {-Far, -Far, -Far, -Far};
        using Numbers = decltype(None > None);
        Row distances[6] = {None, None, None, None, None, None};
        Numbers numbers[6] = {};
        const std::vector<QRTFourSpheres>& fours = children.spheres.GetFours();
        for (std::size_t i = 0; i < fours.size(); ++i) {
            const Numbers now = Numbers{} + static_cast<int>(i);
            for (int axis = 0; axis < 3; ++axis) {
                Row low, high;
                reach.Get(fours[i], axis, low, high);
                // The low end is negated so that farther means greater on both sides. Way 0 is
                // towards -x, way 1 towards +x and way 5 towards +z.
                const Row reached[] = {-low, high};
                for (int side = 0; side < 2; ++side) {
                    const int way = 2 * axis + side;
                    // Spheres that reach Far or beyond are passed over: they would win each side
                    // and say nothing about the scene.
                    const Numbers isFarther = (reached[side] > distances[way]) & (reached[side] < Far);
                    distances[way] = isFarther ? reached[side] : distances[way];
                    numbers[way] = isFarther ? now : numbers[way];
                }
            }
        }
        // Each lane kept a winner of its own, and the best of the four is taken here. Number 3 in
        // lane 2 means sphere 4 * 3 + 2 = 14.
        for (int way = 0; way < 6; ++way)
            for (int lane = 0; lane < 4; ++lane)
                if (distances[way][lane] > farthest[way].distance)
                    farthest[way] = {distances[way][lane],
                                     children.GetPlace(4 * static_cast<std::size_t>(numbers[way][lane]) + lane)};
    }
    std::vector<std::uint32_t> places;
    // Sides without a candidate are left out. One child may be farthest on several sides and then
    // appears more than once.
    for (const Farthest& one : farthest)
        if (one.distance > -Far)
            places.push_back(one.place);
    return places;
}

// --- Boxes of bags ---------------------------------------------------------------------------------------------------

const QRTLeafBox& SceneBoxRender::GetBox(const std::shared_ptr<const QRTLeafBlock::Content>& content)
{
    // Leaves share contents, so each content is drawn once, in its own frame, and its box placed
    // for each leaf. If it yields no box, the empty one is kept and not tried again.
    const auto [entry, isNew] = _contents.try_emplace(content.get());
    MeasuredContent& measured = entry->second;
    if (isNew) {
        measured.content = content;
        // Otherwise the box of the content measured before would be part of this one.
        _single.Reset();
        for (const QRTLeafPiece& piece : content->pieces)
            static_cast<QRTGraphicPrimitive*>(const_cast<void*>(piece.primitive))->Draw(_single);
        QRTMathPointf low, high;
        if (SUCCEEDED(_single.GetBoundingBox(low, high)))
            measured.box.Add(low, high);
    }
    return measured.box;
}

/// Contents that no leaf has any more may have lost their primitives.
void SceneBoxRender::AddLeaves(const QRTLeafBlock& block, QRTLeafBox& box)
{
    // Keeps pointers to boxes inside _contents while GetBox may add more, so that container must
    // not move its entries when it grows.
    std::vector<const QRTLeafBox*> boxes(block.kinds->sharedContents.size());
    for (std::uint32_t leaf = 0; leaf < block.count; ++leaf) {
        if (block.IsAbsent(leaf))
            continue;
        const std::uint32_t content = block.kinds->contents[leaf];
        if (!boxes[content])
            boxes[content] = &GetBox(block.kinds->sharedContents[content]);
        box.Add(Place(*boxes[content], block, leaf));
    }
}

QRTLeafBox SceneBoxRender::GetBox(const QRTLeafBlock::Other& bag, const QRTLeafForm& form)
{
    const NestedBag<SceneBoxRender> level;
    // Bags may nest: the level stops the descent at its limit, and the box then counts as unknown.
    if (bag.plainBag && !level.IsDeepest()) {
        const QRTLeafBox& box = GetBox(*bag.plainBag, bag.packer->For(form));
        if (!bag.IsPlaced())
            return box;
        QRTLeafBox carried = box * *bag.matrix;
        // A box that was moved is as complete as the one it came from.
        carried.isWhole = box.isWhole;
        return carried;
    }
    QRTLeafBox unknown;
    // An empty box passes for lying within the known one, so callers must look at this flag before
    // they trust the box to leave a bag out.
    unknown.isWhole = false;
    return unknown;
}

/// Wide enough for all that was packed, and worked out anew where something below the bag changed.
const QRTLeafBox& SceneBoxRender::GetBox(const QRT3DBagRep& bag, QRTLeafPacker& packer)
{
    packer.UpdateWhole(bag);
    const QRTRef<const QRTLeafBlock> block(&packer.GetBlock(bag));
    // The stored box serves as long as both the block and the edit count are those it was made
    // for.
    if (!packer.GetBox().IsFor(*block, packer.GetEditCount())) {
        QRTLeafBox box(*block, packer.GetEditCount());
        AddLeaves(*block, box);
        for (const QRTLeafBlock::Other& other : block->others) {
            const QRTLeafBox inner = GetBox(other, packer.GetForm());
            box.Add(inner);
            // One inner bag of unknown extent is enough to make the outer box incomplete.
            box.isWhole &= inner.isWhole;
        }
        packer.SetBox(box);
    }
    return packer.GetBox();
}

// --- The walk --------------------------------------------------------------------------------------------------------

void SceneBoxRender::UpdateKnown()
{
    QRTMathPointf low, high;
    // Emptied first, so that a failure leaves an empty box and not the last one.
    _known = {};
    if (FAILED(GetBoundingBox(low, high)))
        return;
    // Matrices round: what reaches no further than that widens nothing.
    constexpr float Rounding = 1e-6f;
    // Corners that are each 500000 from the origin give a margin of 1.
    const float margin = Rounding * (QRTMathVectorf(low).Length() + QRTMathVectorf(high).Length());
    _known.Add(low - QRTMathVectorf(margin, margin, margin), high + QRTMathVectorf(margin, margin, margin));
}

bool SceneBoxRender::IsWithinKnown(const QRTLeafBox& carried) const
{
    const auto reachesOut = (carried.GetLow() < _known.GetLow()) | (carried.GetHigh() > _known.GetHigh());
    // Only three lanes are asked, as the fourth holds no axis. An empty box counts as within,
    // since it can't widen anything.
    return carried.IsEmpty() || !(reachesOut[0] | reachesOut[1] | reachesOut[2]);
}

/// The boxes of what children draw tell more than their spheres.
bool SceneBoxRender::IsWithinKnown(const QRT3DBagRep& bag, const Children& children, std::size_t i,
                                   const QRT4x4Matrix& toBox)
{
    const QRTLeafBlock& block = *children.block;
    if (children.arePacked) {
        // This box is tighter than the sphere, so a leaf whose sphere sticks out can still be
        // spared a visit.
        const auto& content = block.kinds->sharedContents[block.kinds->contents[i]];
        return IsWithinKnown(Place(GetBox(content), block, static_cast<std::uint32_t>(i)) * toBox);
    }
    const auto place = static_cast<int>(children.GetPlace(i));
    // The block is older than the visits made since: the child at this place must still be the bag
    // it recorded, or the box would describe something else.
    if (place >= bag.GetChildren()->Size() || (*bag.GetChildren())[place] != block.others[i].plainBag)
        return false; // it came while others were visited
    const QRTLeafBox box = GetBox(block.others[i], children.form);
    return box.isWhole && IsWithinKnown(box * toBox);
}

bool SceneBoxRender::DrawLeavesOf(QRTRep& rep, int inside)
{
    // Returning false leaves the bag to the usual walk; true says that its children have been
    // dealt with.
    if (!showSpace || GetFiltersApply() || rep.GetMetaObject() != QRT3DBagRep::MetaObject())
        return false;
    const auto& bag = static_cast<const QRT3DBagRep&>(rep);
    QRTLeafPacker* const packer = QRTLeafPacker::FindMade(bag);
    if (!packer)
        return false;
    QRT4x4Matrix toBox;
    GetCurrentMatrix(toBox);
    const QRTLeafBox box = GetBox(bag, *packer);
    // The cheapest way out: nothing in the bag can widen the box, so no child is visited.
    if (box.isWhole && IsWithinKnown(box * toBox))
        return true;
    constexpr int Few = 16, Many = 1000;
    if (rep.GetChildren()->Size() < Few)
        return false;
    const std::vector<Children> all = GetChildren(bag, *packer);
    const Reach reach(toBox);
    const auto visit = [&](std::uint32_t place) {
        const ::list<QRTRep>& reps = *bag.GetChildren();
        if (static_cast<int>(place) < reps.Size())
            reps[static_cast<int>(place)]->Draw(*this, inside);
        // Refreshed after each child, so that the next tests already compare with the wider box.
        UpdateKnown();
    };
    // With 1200 children, up to six visits go ahead of the loop and let it pass over most of what
    // lies inside. With 200 and a known box, the loop starts at once.
    if (_known.IsEmpty() || rep.GetChildren()->Size() > Many) // fewer widen a known box in a few steps
        for (const std::uint32_t place : FindFarthest(all, reach))
            visit(place);
    for (const Children& children : all) {
        // Packed leaves have all been added to the box, even if it isn't whole; what may be
        // missing from it are others, so for them the flag counts.
        if ((children.arePacked || children.box.isWhole) && IsWithinKnown(children.box * toBox))
            continue;
        const std::vector<QRTFourSpheres>& fours = children.spheres.GetFours();
        for (std::size_t i = 0; i < fours.size(); ++i) {
            // Worked out once for four spheres. A visit to one of them may widen the box
            // meanwhile, but the check of the single child below uses the current one.
            const auto reachesOut = reach.GoesBeyond(fours[i], _known);
            for (int lane = 0; lane < 4; ++lane) {
                // A negative radius marks a lane without a sphere.
                const bool isThere = fours[i].radius[lane] >= 0;
                if (isThere && reachesOut[lane] && !IsWithinKnown(bag, children, 4 * i + lane, toBox))
                    visit(children.GetPlace(4 * i + lane));
            }
        }
    }
    return true;
}

} // namespace QRTInternal
