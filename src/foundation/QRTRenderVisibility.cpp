/*
 * Decides whether an element is drawn and at what level of detail. The IsDrawable family tests
 * bounds against the viewport and, when the answer is yes, also makes the attributes current, so
 * asking has an effect. IsToSmall compares a size with the culling limit, and Get3DLODNumber
 * compares the deviation of each level with the allowed sag; both measure in model lengths and in
 * perspective grow with the depth of the sphere. Parts that keep their size on the screen are
 * converted to model lengths before they are added.
 */
#include "foundation/QRTRender.h"

#include "card/QRTDriver.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT3x3Matrix.h"
#include "mathematics/QRTTolerance.h"
#include "support/ForcedLevel.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"
#include "viewpoints/ScaleInView.h"
#include "viewpoints/WayOfDepth.h"

#include <algorithm>
#include <cmath>

// Is it worth drawing, and how finely?

namespace {

constexpr float SizeWithoutView = 0.1f;

/// Whether the driver wants single faces tested against the view. Undecided while no driver is there.
bool TestsSingleFaces()
{
    // Shared by all renders. While it is still -1 the function returns true, so faces are tested
    // until a driver has answered; after that the answer stays.
    static std::atomic<int> answer = -1;
    if (answer < 0 && DrawMenb(0) == 1)
        answer = DrawMenb(103) == 0 && DrawMenb(100) != 0;
    return answer != 0;
}

bool IsFinite(const QRTBoundingElement& bounds)
{
    return bounds.HasFinitePart() && !bounds.HasInfinitePart();
}

} // namespace

/// The model length of a millimetre at the sphere, when something in it keeps its size on the screen. No direction has a longer one.
float QRTRender::GetScreenScale(const QRT3DBoundingSphere& sphere) const
{
    // The ratio is needed only for a part sized in millimetres; without one the factor has nothing
    // to act on.
    return sphere.GetRadiusMM() == 0
               ? 1
               : GetMMFromModelRatio(sphere.GetCenter()) * QRTInternal::GetLargestStretch(Get3DViewpoint());
}

// --- In view ---------------------------------------------------------------------------------------------------------

int QRTRender::IsDrawable(const list<int>&)
{
    // The forms without attributes only answer and leave the current look as it is.
    return 1;
}

int QRTRender::IsDrawable(int)
{
    return 1;
}

int QRTRender::IsDrawable(float, float, float)
{
    return 1;
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes)
{
    // The caller draws right after a yes, so the look has to be in force by then.
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, QRTGraphicMaterial*)
{
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep&, QRTGraphicMaterial*)
{
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const list<int>&)
{
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, int)
{
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const list<int>& elements, int)
{
    return IsDrawable(attributes, elements);
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, int element, int)
{
    return IsDrawable(attributes, element);
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, const QRTRep&,
                          QRTGraphicMaterial*)
{
    const QRT3DViewport* const viewport = Get3DViewport();
    // No viewport means not drawable. The attributes are taken only after the test, so a rejected
    // element changes nothing.
    if (!viewport || viewport->IsOutside(sphere, GetScreenScale(sphere)))
        return 0;
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius, int)
{
    // If the driver doesn't want the test, the face is accepted even without a viewport.
    if (TestsSingleFaces()) {
        const QRT3DViewport* const viewport = Get3DViewport();
        if (!viewport || viewport->IsOutside(center, radius))
            return 0;
    }
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, int element)
{
    // Turns the part in millimetres into model length: a radius of 10 with 2 mm at a scale of 0.5
    // is tested as 11.
    const float onScreen = sphere.GetRadiusMM() == 0 ? 0 : sphere.GetRadiusMM() * GetScreenScale(sphere);
    return IsDrawable(attributes, sphere.GetCenter().Data(), sphere.GetRadius() + onScreen, element);
}

int QRTRender::IsInView(const QRT2DBoundingBox& box) const
{
    // The 2D viewport decides if there is one. Otherwise the box is lying in a 3D view and is
    // tested as a sphere; without that view too it isn't in view.
    if (_viewport2D)
        return !_viewport2D->IsOutside(box, GetMMFromModelRatio());
    const QRT3DBoundingSphere sphere(box);
    const QRT3DViewport* const viewport = Get3DViewport();
    return viewport && !viewport->IsOutside(sphere, GetMMFromModelRatio(sphere.GetCenter()));
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, int)
{
    if (!IsInView(box))
        return 0;
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, const QRTRep&)
{
    if (!IsInView(box))
        return 0;
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTRender::IsInside(const QRT3DBoundingSphere& sphere)
{
    const QRT3DViewport* const viewport = Get3DViewport();
    return viewport && viewport->IsInside(sphere, GetScreenScale(sphere));
}

int QRTRender::IsInside(const QRT2DBoundingBox& box)
{
    return _viewport2D ? _viewport2D->IsInside(box, GetMMFromModelRatio()) : IsInside(QRT3DBoundingSphere(box));
}

/// Nobody sees the backs of closed solids while nothing opens them.
bool QRTRender::CanHideBacks() const
{
    constexpr int ShowsBacks[] = {2, 3}; // back-face modes
    // One condition that fails is enough to keep the backs. The tests for _support and
    // _viewpoint3D come before their use, and IsSeen relies on the latter.
    return _currentAttribute.GetType() == QRTGraphicAttributeSet::SolidType && !_clippingPlaneCount && _support &&
           !_support->GetTransparencyMode() && !_polygonMode && _viewpoint3D &&
           std::find(std::begin(ShowsBacks), std::end(ShowsBacks), _backFaceCullingMode) == std::end(ShowsBacks) &&
           !_support->GetSeeThruMode();
}

int QRTRender::IsSeen(const float* point, const float* normal)
{
    if (!CanHideBacks())
        return 1;
    const QRTMathVectorf direction(normal);
    // In perspective the line from the eye to the point counts, otherwise the one sight direction.
    // With the eye at 0, 0, 0, a point at 0, 0, 5 and a normal of 0, 0, -1 the product is -5: it
    // faces the eye. A face seen edge-on gives 0 and is kept.
    const float away = _viewpoint3D->GetProjectionType() == QRTPerspectiveProjection
                           ? (QRTMathPointf(point) - _viewpoint3D->GetOrigin()) * direction
                           : _viewpoint3D->GetSightDirection() * direction;
    return away <= 0;
}

// Tells whether the point, projected on the sides from a to b and from a to c, falls within both.
// Its distance from their plane isn't looked at.
int QRTRender::IntersectionFrustum(const float* point, const float* a, const float* b, const float* c) const
{
    const float tolerance = static_cast<float>(QRTGetDefaultTolerance().ratio);
    const QRTMathPointf origin(a);
    const QRTMathVectorf toPoint = QRTMathPointf(point) - origin;
    const auto isWithin = [&](const float* end) {
        const QRTMathVectorf side = QRTMathPointf(end) - origin;
        const float squared = side.SquaredLength();
        // The place along the side as a fraction: for a side of 4, 0, 0 and a point 1 along it, 4
        // / 16 is 0.25. A side without length gives 0 instead of a division by zero.
        const float place = side * toPoint / (squared != 0 ? squared : 1);
        return -tolerance <= place && place <= 1 + tolerance;
    };
    return QRTMathPointf(c) != origin && isWithin(b) && isWithin(c);
}

// --- Large enough ----------------------------------------------------------------------------------------------------

int QRTRender::IsToSmall(const QRT3DBoundingSphere& sphere)
{
    // Empty or infinite bounds have no size to judge by, so they are never too small.
    if (!IsFinite(sphere))
        return 0;
    float size = sphere.GetRadius();
    if (sphere.GetRadiusMM() != 0)
        size += sphere.GetRadiusMM() * GetScreenScale(sphere);
    // A size of 0 isn't culled, so single points remain.
    return size != 0 && Get3DModelCulling(sphere) > size;
}

int QRTRender::IsToSmall(const QRT2DBoundingBox& box)
{
    if (!_viewport2D)
        return IsToSmall(QRT3DBoundingSphere(box));
    if (!IsFinite(box))
        return 0;
    float xMin, xMax, yMin, yMax;
    box.GetParameter(&xMin, &xMax, &yMin, &yMax);
    // The longer side counts, so a long thin box stays: 4 by 2 with 1 mm at a ratio of 0.5 gives
    // 4.5.
    const float size = std::max(xMax - xMin, yMax - yMin) + box.GetSizeMM() * GetMMFromModelRatio();
    return size != 0 && size < Get2DModelCulling();
}

/// How far the sphere lies in front of the eye, in lengths of the direction that grows most.
float QRTRender::GetDepth(const QRT3DBoundingSphere& sphere) const
{
    const QRT3DViewpoint& viewpoint = *Get3DViewpoint();
    return (sphere.GetCenter() - viewpoint.GetOrigin()) * QRTInternal::GetWayOfLeastDepth(viewpoint);
}

float QRTRender::Get3DModelCulling(const QRT3DBoundingSphere& sphere)
{
    const QRT3DViewpoint* const viewpoint = Get3DViewpoint();
    if (!viewpoint)
        return _modelCulling;
    // The limit grows with the distance: 0.01 at a depth of 500 gives 5, which drops a sphere of
    // size 4 and keeps one of 6. Behind the eye it is negative and drops nothing.
    if (viewpoint->GetProjectionType() == QRTPerspectiveProjection)
        return _modelCulling * GetDepth(sphere);
    // Without perspective the distance doesn't matter, and all spheres share one limit.
    return _modelCulling * std::abs(viewpoint->GetFocusDistance()) / viewpoint->GetInverseMatrix().GetLargestScaling();
}

float QRTRender::Get2DModelCulling()
{
    return _viewpoint2D ? _modelCulling * _viewpoint2D->GetMatrix().GetScaling() : SizeWithoutView;
}

float QRTRender::Get3DModelSag(const QRT3DBoundingSphere& sphere)
{
    if (!_viewpoint3D || !_viewport3D)
        return SizeWithoutView;
    // _sagPrecision chooses the depth that counts. For a depth of 100 and a radius of 10, 0 takes
    // the front at 90, 2 the centre at 100 and 4 the back at 110.
    return (GetDepth(sphere) + (_sagPrecision * 0.5f - 1) * sphere.GetRadius()) * _modelSag;
}

float QRTRender::Get2DModelSag()
{
    return _modelSag;
}

/// The coarsest level whose deviation can't be seen.
int QRTRender::Get3DLODNumber(const QRT3DBoundingSphere& sphere, int count, const float* sags)
{
    if (_support) {
        // A forced level goes before any measuring, but is held to the last one there is.
        const QRTInternal::ForcedLevel forced(_support->GetOGLRenderDrawMode());
        if (forced.isOn)
            return std::min(forced.level, count - 1);
    }
    const float sag = Get3DModelSag(sphere);
    // The eye is within or past the depth that counts, so no deviation is allowed and level 0 is
    // taken.
    if (sag <= 0)
        return 0;
    // The walk stops at the first level that deviates too much, so the sags must rise with the
    // level. With 0, 0.1, 0.5, 2 and an allowed 0.6 it stops at 3 and the result is 2. The sag of
    // level 0 is never read, as that level is the fallback.
    int level = 1;
    while (level < count && sags[level] <= sag)
        ++level;
    return level - 1 < count ? level - 1 : count - 1;
}
