#include "basics/Prefetch.h"
#include "foundation/DeepTrees.h"
#include "foundation/QRTRepWeakRef.h"
#include "picking/QRTPickingRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafPacker.h"

#include <algorithm>

using namespace QRTInternal;

// A window over a large assembly holds most of its parts as a whole. Those that do nothing but place a few reps are hits
// without a visit of their own, wherever the blocks that culling keeps tell so.

namespace {

/// Tells which children of a bag are simple parts, or reps that stand there themselves. They are asked for in their order.
class SimpleChildren
{
public:
    SimpleChildren(const QRTLeafBlock& block, std::uint32_t firstChild) : _block(block), _first(firstChild) {}

    bool Has(std::uint32_t child)
    {
        const std::vector<std::uint32_t>& places = _block.kinds->places;
        while (_leaf < _block.count && _first + places[_leaf] < child)
            ++_leaf;
        return _leaf < _block.count && _first + places[_leaf] == child && !_block.IsAbsent(_leaf);
    }

private:
    const QRTLeafBlock& _block;
    const std::uint32_t _first;
    std::uint32_t _leaf = 0;
};

/// Parts lie scattered in memory, all the more where an assembly stands in several places. This goes through those that will be
/// visited, and all below them, so that the visits find them near. What one of a level needs is asked for while that of others
/// is on its way.
void PrefetchParts(const QRTLeafBlock& block, const list<QRTRep>& children, std::uint32_t first, std::uint32_t end)
{
    std::vector<const QRTRep*> level;
    std::vector<const list<QRTRep>*> below; // the children of bags on this level
    SimpleChildren simple(block, first);
    for (std::uint32_t i = first; i < end; ++i)
        if (simple.Has(i))
            level.push_back(children[static_cast<int>(i)]);
    while (!level.empty()) {
        for (const QRTRep* const rep : level)
            Prefetch(rep, sizeof(QRT3DBagRep));
        below.clear();
        for (const QRTRep* const rep : level)
            if (const list<QRTRep>* const ofBag = rep->GetChildren()) { // simple parts have no others than plain bags
                ofBag->Prefetch();
                Prefetch(static_cast<const QRT3DBagRep*>(rep)->GetMatrix(), sizeof(QRT4x4Matrix));
                QRTRepWeakRef::Prefetch(*rep);
                below.push_back(ofBag);
            }
        level.clear();
        for (const list<QRTRep>* const ofBag : below)
            level.insert(level.end(), ofBag->begin(), ofBag->end());
    }
}

} // namespace

bool QRTPickingRender::PickWholeParts(const QRTRep& rep, int inside)
{
    const bool isViewCut = !_supportCut.empty() || _clippingBox;
    if (!showSpace || !_viewport3D || isViewCut || IsCut() || !_scissors.empty() || HasFilters() ||
        rep.GetMetaObject() != QRT3DBagRep::MetaObject())
        return false;
    const auto& bag = static_cast<const QRT3DBagRep&>(rep);
    QRTLeafPacker* const packer = QRTLeafPacker::FindMade(bag); // nobody makes a block for this
    if (!packer || !HoldsPartsWhole(bag, *packer))
        return false;
    const DrawnBag level;
    if (level.IsDeepest()) {
        level.ReportRest();
        return true;
    }
    if (!packer->GetPage(bag, 0))
        PickParts(bag, *packer, inside);
    for (std::size_t i = 0; QRTLeafPacker* const page = packer->GetPage(bag, i); ++i)
        PickParts(bag, *page, inside);
    return true;
}

/// All simple children, on layers that are shown.
bool QRTPickingRender::HoldsPartsWhole(const QRT3DBagRep& bag, QRTLeafPacker& packer)
{
    constexpr std::uint32_t Few = 16; // are visited as fast
    const QRTLeafBlock& block = packer.GetBlock(bag);
    if (!packer.GetPage(bag, 0))
        return block.count >= Few && (block.kinds->layers & GetHiddenLayers()).none() &&
               HoldsWhole({block.bounds.center, block.bounds.outerRadius, 0});
    for (std::size_t i = 0; QRTLeafPacker* const page = packer.GetPage(bag, i); ++i)
        if (!HoldsPartsWhole(bag, *page))
            return false;
    return true;
}

void QRTPickingRender::PickParts(const QRT3DBagRep& bag, QRTLeafPacker& packer, int inside)
{
    const QRTRef<const QRTLeafBlock> block(&packer.GetBlock(bag)); // visits may change the bag
    const list<QRTRep>& children = *bag.GetChildren();
    const std::uint32_t first = packer.GetFirstChild(), size = static_cast<std::uint32_t>(children.Size()),
                        end = first + std::min(packer.GetChildCount(), size - std::min(first, size));
    if (block->count > end - first) // else parts hang here themselves, most of them side by side in memory
        PrefetchParts(*block, children, first, end);
    SimpleChildren simple(*block, first);
    const QRT4x4Matrix toWorld = _path.GetMatrix();
    Levels below;
    for (std::uint32_t i = first; i < end && static_cast<int>(i) < children.Size(); ++i) {
        QRTRep& child = *children[static_cast<int>(i)];
        if (!simple.Has(i)) {
            child.Draw(*this, inside);
            below.clear();
        } else if (child.GetChildren()) {
            PickPart(static_cast<const QRT3DBagRep&>(child), toWorld, below, 0);
        } else {
            PickWhole(child);
        }
    }
}

/// Matrices of parts move the ray alone: nothing below asks for the window. `toWorld` is that of the render, whose hits keep
/// less; `below[depth]` is the next one.
void QRTPickingRender::PickPart(const QRT3DBagRep& part, const QRT4x4Matrix& toWorld, Levels& below, std::size_t depth)
{
    const QRTGraphicAttributeSet& look = part.GetGraphicAttributeSet();
    if (look.IsNotPickable() || part.IsHidden())
        return;
    SetCurrentPath(&part);
    if (!part.GetMatrix() || part.GetMatrix()->IsIdentity())
        return PickPartsOf(part, toWorld, below, depth);
    QRT4x4Matrix thick;
    const QRT4x4Matrix* const matrix = MakeInvertible(*part.GetMatrix(), thick);
    if (!matrix)
        return;
    if (below.size() == depth)
        below.push_back(&EnterLevel());
    QRTPickingRender& inner = *below[depth];
    inner._way = _way;
    inner._near = _near;
    inner._far = _far;
    inner._whole = _whole;
    inner.MoveRayBelow(*matrix);
    QRT4x4Matrix innerToWorld;
    innerToWorld.multiply(*matrix, toWorld);
    inner._path.SetMatrix(innerToWorld);
    inner.PickPartsOf(part, innerToWorld, below, depth + 1);
}

void QRTPickingRender::PickPartsOf(const QRT3DBagRep& part, const QRT4x4Matrix& toWorld, Levels& below,
                                   std::size_t depth)
{
    _priority = static_cast<int>(part.GetGraphicAttributeSet().GetPriority());
    PushReference();
    for (QRTRep* const rep : *part.GetChildren())
        if (rep->GetChildren())
            PickPart(static_cast<const QRT3DBagRep&>(*rep), toWorld, below, depth);
        else
            PickWhole(*rep);
    PopReference();
}

/// One without children.
void QRTPickingRender::PickWhole(const QRTRep& rep)
{
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    const QRT3DBoundingSphere& sphere = static_cast<const QRT3DRep&>(rep).GetBoundingElement();
    if (rep.IsHidden() || look.IsNotPickable() || sphere.IsEmpty())
        return;
    SetCurrentAttribute(look, 1);
    SetCurrentPath(&rep);
    SetWhole(sphere.GetCenter());
    AddPickPath();
}
