/*
 * Picks the parts that are large for their depth and marks which of their surfaces get a copy for
 * the occlusion maps. Reps come in through IsDrawable, the children of plain bags through
 * DrawLeavesOf, and both measure with Distances. For a large leaf, Take sets the attributes and
 * writes _occluderCopies, and it does so again for each primitive that asks. _isLarge links the
 * two steps, so it must belong to the leaf being visited.
 */
#include "renders/QRTOcclusionRender.h"

#include "foundation/ChildVisit.h"
#include "looks/QRTGraphicMaterial.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafPacker.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int Covers = 1, CoversHere = 2; // of the copies: matrices alone, and surfaces with them

bool IsSurface(const QRTGraphicAttributeSet& attributes)
{
    return attributes.GetType() >= QRTGraphicAttributeSet::SurfaceType;
}

} // namespace

/// How far things lie behind the near plane, and whether they are large for that.
class QRTOcclusionRender::Distances
{
public:
    Distances(const QRT3DViewpoint& view, const QRT4x4Matrix& toScene) : _scaling(toScene.GetLargestScaling())
    {
        const QRTMathVectorf sight = view.GetSightDirection();
        QRTMathVectorf x, y, z;
        QRTMathPointf origin;
        toScene.GetComponents(x, y, z, origin);
        // Folds the matrix and the view into one plane equation, so that a point costs a single
        // dot product. With an identity matrix, sight along z, the view at the origin and a near
        // plane of 1, a point at z = 11 gets 10 + 1 - 1 - 0 = 10, as the shift is -1.
        _axis = {x * sight, y * sight, z * sight};
        _shift = (origin - view.GetOrigin()) * sight - view.GetNearPlane();
    }
    bool IsLarge(const QRTMathPointf& center, float radius) const
    {
        // A radius of 4 at distance 10 gives 0.4 and is large, one of 2 gives 0.2 and isn't. At
        // distance 0 a positive radius gives infinity, which is large too.
        return radius * _scaling / std::abs(GetDistance(center)) >= LeastShare;
    }
    bool IsAnyLarge(const QRTLeafBounds& all) const
    {
        constexpr float Rounding = 0.999f;
        // Takes the largest leaf at the nearest depth of the whole block, so it may say yes in
        // vain. A centre at 100 with an outer radius of 20 leaves 80, and a largest radius below
        // about 23.98 rules the block out. If the near plane cuts the sphere, this is zero or
        // negative and the test passes; hence a product below and no division.
        const float nearest = std::abs(GetDistance(all.center)) - all.outerRadius * _scaling;
        return all.largestRadius * _scaling >= LeastShare * Rounding * nearest;
    }

private:
    static constexpr float LeastShare = 0.3f;

    float GetDistance(const QRTMathPointf& point) const { return QRTMathVectorf(point) * _axis + _shift; }

    QRTMathVectorf _axis;
    float _shift, _scaling;
};

QRTOcclusionRender::QRTOcclusionRender(const QRTSupport& support) : QRTCullingRender(support)
{
    _occluderCopies = Covers;
    UseLeafBlocks(); // to find the large ones
}

// --- Which parts are large ---------------------------------------------------------------------------------------------

int QRTOcclusionRender::Choose(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere,
                               const QRTRep& rep)
{
    const Distances distances(*_viewpoint3D, GetProduct());
    const bool isLarge = distances.IsLarge(sphere.GetCenter(), sphere.GetRadius());
    // Large reps with children are let through so that their children can be judged. Small ones
    // pass only without surface attributes or as transparent elements, and _isLarge stays false
    // for them, so their surfaces get no copy for the maps.
    if (rep.GetChildren() || !isLarge)
        return isLarge || !IsSurface(attributes) || _elementType == QRTTransparent;
    _isLarge = true;
    return Take(attributes);
}

int QRTOcclusionRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep,
                                   QRTGraphicMaterial* material)
{
    // Reset before anything can return, or the primitives of a refused rep would be judged by the
    // leaf before it.
    _occluderCopies = Covers;
    _isLarge = false;
    // The check for a 3D rep must come before the cast below, and the one for the viewpoint before
    // Distances reads it.
    if (!_viewpoint3D || !rep.IsA3DRep() || !QRTCullingRender::IsDrawable(attributes, rep, material))
        return 0;
    return Choose(attributes, static_cast<const QRT3DRep&>(rep).GetBoundingElement(), rep);
}

int QRTOcclusionRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere,
                                   const QRTRep& rep, QRTGraphicMaterial* material)
{
    _occluderCopies = Covers;
    _isLarge = false;
    return _viewpoint3D && QRTCullingRender::IsDrawable(attributes, sphere, rep, material) &&
           Choose(attributes, sphere, rep);
}

int QRTOcclusionRender::IsToSmall(const QRT3DBoundingSphere& sphere)
{
    return QRTRepRender::IsToSmall(sphere);
}

bool QRTOcclusionRender::DrawLeavesOf(QRTRep& rep, int inside)
{
    // Compares the exact class, so a class derived from the bag is left to the usual walk.
    if (rep.GetMetaObject() != QRT3DBagRep::MetaObject() || !_viewpoint3D)
        return false;
    const std::optional<QRTLeafForm> form = GetLeafForm();
    const auto& bag = static_cast<const QRT3DBagRep&>(rep);
    if (form)
        VisitLarge(bag, bag.GetPacker().For(*form), inside);
    return form.has_value();
}

void QRTOcclusionRender::VisitLarge(const QRT3DBagRep& bag, QRTLeafPacker& packer, int inside)
{
    // A packer with pages has its leaves in them: each page is searched as a packer of its own
    // until GetPage returns null.
    if (packer.GetPage(bag, 0)) {
        for (std::size_t i = 0; QRTLeafPacker* const page = packer.GetPage(bag, i); ++i)
            VisitLarge(bag, *page, inside);
        return;
    }
    const QRTLeafBlock& block = packer.GetBlock(bag);
    const Distances distances(*_viewpoint3D, GetProduct());
    std::vector<std::uint32_t> places; // of the large ones
    // Saves the loop over the spheres where no leaf of the block can be large enough.
    if (distances.IsAnyLarge(block.bounds))
        for (std::uint32_t leaf = 0; leaf < block.count; ++leaf)
            if (!block.IsAbsent(leaf) &&
                distances.IsLarge(block.spheres.GetCenter(leaf), block.spheres.GetRadius(leaf)))
                places.push_back(block.kinds->places[leaf]);
    for (std::size_t i = 0; i < block.others.size(); ++i)
        if (distances.IsLarge(block.otherSpheres.GetCenter(i), block.otherSpheres.GetRadius(i)))
            places.push_back(block.others[i].place);
    // Brings the children back into the order of the bag and drops repeats: 7, 3, 7 becomes 3, 7,
    // and child 7 is drawn once.
    std::ranges::sort(places);
    const auto repeated = std::ranges::unique(places);
    places.erase(repeated.begin(), repeated.end());
    const std::uint32_t first = packer.GetFirstChild(); // visits may change the bag
    for (const std::uint32_t place : places)
        if (const auto child = static_cast<int>(first + place); child < bag.GetChildren()->Size())
            QRTInternal::VisitChild(*this, bag, child, [&] { (*bag.GetChildren())[child]->Draw(*this, inside); });
}

// --- Which surfaces cover all that lies behind them ----------------------------------------------------------------------

int QRTOcclusionRender::Take(const QRTGraphicAttributeSet& attributes)
{
    // Comes first because it settles the state that CoversAll reads. The result is 1 in any case:
    // a primitive isn't refused here, it only goes without its copy.
    SetCurrentAttribute(attributes);
    _occluderCopies = _isLarge && IsSurface(attributes) && CoversAll() ? CoversHere : Covers;
    return 1;
}

/// Wires don't, and of effects nobody knows.
bool QRTOcclusionRender::CoversAll() const
{
    // Either of the two shading modes is enough, but each of the other conditions can rule the
    // copy out by itself.
    return _viewMode & (QRTViewMode::Shading | QRTViewMode::HidingFaces) && !(_viewMode & QRTViewMode::Wireframe) &&
           !_isWire && !_viewModeRep && !_filterNesting && !(_currentMaterial && _currentMaterial->IsShader());
}

/// Where a rep above chose for all whether one sees through them, none of them is asked.
void QRTOcclusionRender::SetCurrentAttribute(const QRTGraphicAttributeSet& attributes)
{
    // The base goes first, so that its choice of element type can't undo the one made below.
    QRTCullingRender::SetCurrentAttribute(attributes);
    if (_inheritedTransparency && !_elementTypeOverride && IsSurface(attributes))
        _elementType = QRTTransparent;
}

void QRTOcclusionRender::SetPolygonMode(int mode)
{
    // Kept for CoversAll: a mode other than 0 counts as wire.
    _isWire = mode != 0;
    QRTCullingRender::SetPolygonMode(mode);
}
