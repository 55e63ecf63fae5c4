#include "renders/QRTCullingRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "support/QRTDriver.h"
#include "support/QRTSupport.h"

#include <algorithm>

// The simple leaves of a bag are culled and recorded together. All that would look at one of them by itself, and could
// treat it in another way than its neighbours, keeps the walk on the ordinary road.

namespace {

constexpr int Shading = 0x1, Edges = 0x2, AnyForm = 0xFFFF; // of the view mode
constexpr int FewChildren = 4;

} // namespace

bool QRTCullingRender::CanDrawBlocks() const
{
    static constinit QRTDriverSwitch tellsInside(150);
    const unsigned form = _viewMode & AnyForm;
    return _usesLeafBlocks && _displayList && showSpace && _viewport3D && IsFullList() &&
           (form == Shading || form == (Shading | Edges)) && _plmViewMode < 0 && !_elementTypeOverride &&
           !_inheritedTransparency && !_inheritanceState.filter && !_furtive && !_allElementsInZ && !_switchedOff &&
           !_occluderCopies && !_backgroundDepth && !_spritesActivated && !_sections && _2DMode == QRT2DModeOff &&
           _currentMaterial == nullptr && _references[_referenceTop] == 0 && _ignoredMatrices == 0 &&
           !_support->GetOcclusionMode() && !_support->GetSeeThruMode() && !_support->GetBoxNbPlane() &&
           !tellsInside.IsOn();
}

bool QRTCullingRender::ChooseLeaves(const QRTLeafBlock& block, int inside)
{
    _seenLeaves.clear();
    if (!inside && _camera.IsOutside(block.center, block.outerRadius))
        return false;
    const float farthest = _camera.GetDepth(block.center) + (_camera.IsPerspective() ? block.outerRadius : 0);
    if ((inside || _camera.IsInside(block.center, block.outerRadius)) &&
        block.smallestRadius >= _modelCulling * farthest)
        return true;
    _camera.AddVisible(block.x.data(), block.y.data(), block.z.data(), block.radius.data(), block.radius.size(),
                       _modelCulling, _seenLeaves);
    return false;
}

bool QRTCullingRender::DrawLeavesOf(QRTRep& rep, int inside)
{
    if (rep.GetMetaObject() != QRT3DBagRep::MetaObject() || rep.GetChildren()->Size() < FewChildren ||
        !CanDrawBlocks() || HasFiltersConcerning(rep))
        return false;
    const auto& bag = static_cast<const QRT3DBagRep&>(rep);
    const QRTLeafBlock& block = bag.GetLeafBlock();
    if (block.GetCount() == 0)
        return false;
    const bool areAllSeen = ChooseLeaves(block, inside);
    if (block.others.empty()) {
        if (areAllSeen)
            _displayList->AddAllLeaves(block);
        else
            _displayList->AddLeaves(block, _seenLeaves);
        return true;
    }

    // Between the leaves stand children that are visited one by one. They may change the bag: it is held.
    block.AddRef();
    std::vector<std::uint32_t> seen = std::move(_seenLeaves);
    if (areAllSeen) {
        seen.resize(block.GetCount());
        for (std::uint32_t i = 0; i < seen.size(); ++i)
            seen[i] = i;
    }
    const list<QRTRep>& children = *rep.GetChildren();
    auto next = seen.begin();
    for (const std::uint32_t place : block.others) {
        const auto end = std::lower_bound(next, seen.end(), place,
                                          [&](std::uint32_t leaf, std::uint32_t p) { return block.places[leaf] < p; });
        _displayList->AddLeaves(block, {next, end});
        next = end;
        if (static_cast<int>(place) < children.Size())
            children[static_cast<int>(place)]->Draw(*this, inside);
    }
    _displayList->AddLeaves(block, {next, seen.end()});
    _seenLeaves = std::move(seen);
    block.Release();
    return true;
}
