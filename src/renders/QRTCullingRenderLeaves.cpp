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
           _currentMaterial == nullptr && _references[_referenceTop] == 0 && _matrixDepth < MostMatrices &&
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

QRTChosenLeaves QRTCullingRender::GetSeenLeaves() const
{
    return {_seenLeaves.data(), 0, static_cast<std::uint32_t>(_seenLeaves.size())};
}

/// What a visit comes to when the walk takes blocks, and the bag does nothing but place its children.
void QRTCullingRender::DrawPlainBag(QRT3DBagRep& bag, int inside)
{
    const QRT3DBoundingSphere& sphere = bag.GetBoundingElement();
    if ((!inside && !IsInView(sphere)) || IsSmall(sphere))
        return;
    inside = inside || QRTCullingRender::IsInside(sphere);
    const QRT4x4Matrix* const matrix = bag.GetMatrix();
    const bool isPlaced = matrix && !matrix->IsIdentity();
    if (isPlaced)
        QRTCullingRender::PushMatrix(*matrix);
    if (bag.GetChildren()->Size() >= FewChildren)
        DrawBlock(bag, inside); // nothing has changed since the bag above took one
    else
        bag.DrawChildren(*this, inside);
    if (isPlaced)
        QRTCullingRender::PopMatrix(this);
}

bool QRTCullingRender::DrawLeavesOf(QRTRep& rep, int inside)
{
    if (rep.GetMetaObject() != QRT3DBagRep::MetaObject() || rep.GetChildren()->Size() < FewChildren ||
        !CanDrawBlocks() || HasFiltersConcerning(rep))
        return false;
    DrawBlock(static_cast<const QRT3DBagRep&>(rep), inside);
    return true;
}

void QRTCullingRender::DrawBlock(const QRT3DBagRep& bag, int inside)
{
    const QRTLeafBlock& block = bag.GetLeafBlock();
    const bool areAllSeen = ChooseLeaves(block, inside);
    if (block.others.empty()) {
        _displayList->AddLeaves(block, areAllSeen ? block.GetAll() : GetSeenLeaves());
        return;
    }

    // Between the leaves stand children that are visited one by one. They may change the bag: it is held.
    block.AddRef();
    std::vector<std::uint32_t> numbers = std::exchange(_seenLeaves, {});
    const auto count = areAllSeen ? block.GetCount() : static_cast<std::uint32_t>(numbers.size());
    const list<QRTRep>& children = *bag.GetChildren();
    std::uint32_t next = 0;
    const auto addUntil = [&](std::uint32_t end) {
        if (areAllSeen)
            _displayList->AddLeaves(block, {nullptr, next, end - next});
        else
            _displayList->AddLeaves(block, {numbers.data() + next, 0, end - next});
        next = end;
    };
    const std::vector<std::uint32_t>& places = block.kinds->places;
    for (const auto& [place, plainBag] : block.others) {
        auto end = static_cast<std::uint32_t>(std::ranges::lower_bound(places, place) - places.begin());
        if (!areAllSeen)
            end = static_cast<std::uint32_t>(std::ranges::lower_bound(numbers, end) - numbers.begin());
        addUntil(end);
        QRTRep* const child = static_cast<int>(place) < children.Size() ? children[static_cast<int>(place)] : nullptr;
        if (child && child == plainBag)
            DrawPlainBag(*plainBag, inside);
        else if (child)
            child->Draw(*this, inside);
    }
    addUntil(count);
    _seenLeaves = std::move(numbers);
    block.Release();
}
