#include "foundation/ViewModes.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafPacker.h"
#include "support/QRTDriver.h"
#include "support/QRTSupport.h"

#include <algorithm>

// The simple leaves of a bag are culled and recorded together. All that would look at one of them by itself, and could
// treat it in another way than its neighbours, keeps the walk on the ordinary road.

using QRTInternal::SceneCamera;

using namespace QRTInternal;

namespace {

/// Bags lie scattered in memory: what the next ones need is on its way while this one is drawn.
void FetchAhead(const std::vector<QRTLeafBlock::Other>& others, std::size_t i)
{
    constexpr std::size_t Blocks = 3, Packers = 8;
    if (i + Packers < others.size())
        __builtin_prefetch(others[i + Packers].packer);
    if (i + Blocks < others.size() && others[i + Blocks].plainBag)
        others[i + Blocks].packer->Prefetch();
}

} // namespace

bool QRTCullingRender::CanDrawBlocks() const
{
    static constinit QRTDriverSwitch tellsInside(150);
    const unsigned form = _viewMode & FormOfView;
    return _usesLeafBlocks && _displayList && showSpace && _viewport3D && IsFullList() &&
           (form == Shading || form == (Shading | Edges)) && _plmViewMode < 0 && !_elementTypeOverride &&
           !_inheritedTransparency && !_inheritanceState.filter && !_furtive && !_allElementsInZ && !_switchedOff &&
           !_occluderCopies && !_backgroundDepth && !_spritesActivated && !_sections && _2DMode == QRT2DModeOff &&
           _currentMaterial == nullptr && _references[_referenceTop] == 0 && _matrixDepth < MostMatrices &&
           !_support->GetOcclusionMode() && !_support->GetSeeThruMode() && !_support->GetBoxNbPlane() &&
           !tellsInside.IsOn();
}

bool QRTCullingRender::AreLargeEnough(const QRTLeafBounds& all) const
{
    const float farthest = _camera.GetDepth(all.center) + (_camera.IsPerspective() ? all.outerRadius : 0);
    return all.smallestRadius >= _modelCulling * farthest;
}

bool QRTCullingRender::ChooseLeaves(const QRTLeafBlock& block, int inside)
{
    const QRTLeafBounds& all = block.bounds;
    _seenLeaves.clear();
    if (!inside && _camera.IsOutside(all.center, all.outerRadius))
        return false;
    const bool areLargeEnough = AreLargeEnough(all);
    if (areLargeEnough && (inside || _camera.IsInside(all.center, all.outerRadius)))
        return true;
    SceneCamera::Sieve(_camera, areLargeEnough ? 0 : _modelCulling, all.center, all.outerRadius)
        .AddVisible(block.spheres.GetFours(), _seenLeaves);
    return false;
}

QRTChosenLeaves QRTCullingRender::GetSeenLeaves() const
{
    return {_seenLeaves.data(), 0, static_cast<std::uint32_t>(_seenLeaves.size())};
}

/// What a visit comes to when the walk takes blocks, and the bag does nothing but place its children.
void QRTCullingRender::DrawPlainBag(const QRTLeafBlock::Other& other, int inside)
{
    const bool isPlaced = other.IsPlaced();
    if (isPlaced)
        QRTCullingRender::PushMatrix(*other.matrix);
    DrawLeaves(*other.plainBag, *other.packer, inside);
    if (isPlaced)
        QRTCullingRender::PopMatrix(this);
}

bool QRTCullingRender::DrawLeavesOf(QRTRep& rep, int inside)
{
    if (rep.GetMetaObject() != QRT3DBagRep::MetaObject() || rep.GetChildren()->IsEmpty() || !CanDrawBlocks() ||
        HasFiltersConcerning(rep))
        return false;
    const auto& bag = static_cast<const QRT3DBagRep&>(rep);
    DrawLeaves(bag, bag.GetPacker(), inside);
    return true;
}

void QRTCullingRender::DrawLeaves(const QRT3DBagRep& bag, QRTLeafPacker& packer, int inside)
{
    const QRTLeafBlock& block = packer.GetBlock(bag);
    const bool mayBeWhole = inside && !block.others.empty() && packer.IsResting();
    const QRTWholeBag* const whole = mayBeWhole ? packer.GetWhole(bag) : nullptr;
    if (whole && AreLargeEnough(whole->GetBounds()) && _matrixDepth + whole->GetDepth() <= MostMatrices &&
        !(whole->LendsLooks() && _displayList->GetOpenInheritance()))
        _displayList->AddBag(*whole);
    else
        DrawBlock(bag, block, inside);
}

void QRTCullingRender::DrawBlock(const QRT3DBagRep& bag, const QRTLeafBlock& block, int inside)
{
    const bool areAllSeen = block.count > 0 && ChooseLeaves(block, inside);
    if (block.others.empty()) {
        _displayList->AddLeaves(block, areAllSeen ? block.GetAll() : GetSeenLeaves());
        return;
    }

    // Between the leaves stand children that are visited one by one. They may change the bag: it is held.
    block.AddRef();
    std::vector<std::uint32_t> numbers;
    if (block.count > 0)
        numbers.swap(_seenLeaves);
    std::uint32_t next = 0;
    const auto addUntil = [&](std::uint32_t end) {
        if (areAllSeen)
            _displayList->AddLeaves(block, {nullptr, next, end - next});
        else
            _displayList->AddLeaves(block, {numbers.data() + next, 0, end - next});
        next = end;
    };
    const auto addBefore = [&](std::uint32_t place) {
        const std::uint32_t end = block.CountBefore(place);
        addUntil(areAllSeen ? end
                            : static_cast<std::uint32_t>(std::ranges::lower_bound(numbers, end) - numbers.begin()));
    };
    const SceneCamera::Sieve sieve(_camera, _modelCulling);
    QRTFourSpheres::Mask areHidden{};
    const list<QRTRep>& children = *bag.GetChildren();
    for (std::size_t i = 0; i < block.others.size(); ++i) {
        const QRTLeafBlock::Other& other = block.others[i];
        const auto place = static_cast<int>(other.place);
        FetchAhead(block.others, i);
        if (i % 4 == 0)
            areHidden = sieve.GetHidden(block.otherSpheres.GetFours()[i / 4]);
        if (block.count > 0)
            addBefore(other.place);
        QRTRep* const child = place < children.Size() ? children[place] : nullptr;
        if (child && child == other.plainBag) {
            if (!areHidden[i % 4])
                DrawPlainBag(other, inside || _camera.IsInside(block.otherSpheres.GetCenter(i),
                                                               block.otherSpheres.GetRadius(i)));
        } else if (child) {
            child->Draw(*this, inside);
        }
    }
    if (block.count > 0) {
        addUntil(areAllSeen ? block.count : static_cast<std::uint32_t>(numbers.size()));
        numbers.swap(_seenLeaves);
    }
    block.Release();
}
