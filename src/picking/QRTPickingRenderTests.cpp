/*
 * Decides during a pick whether a rep, a primitive or an element has to hand out its geometry, and
 * readies the state that its hits will carry. The IsDrawable overloads refuse what can't be picked
 * or what a bounding volume puts outside, then set the current attribute, the path and the depth
 * flag. An answer of 1 asks for the geometry. An answer of 0 means that there is nothing to find,
 * or that a sphere lay wholly in the window and its hit has been added already. The window tests
 * below combine the viewport with the support's box, where there is one.
 */
#include "command/QRTRecord.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "picking/QRTPickingRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DGeomRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "system/As.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/ScaleInView.h"

#include <algorithm>

// Can it be picked? What reps and primitives ask before they hand out any geometry.

namespace {

/// Shapes and bodies leave their own look as it was made, and their elements tell.
bool IsInDepth(const QRTRep& rep)
{
    // Attribute 0 alone decides for a custom rep, so the rep's own attribute set isn't asked.
    if (const auto* const custom = QRTInternal::As<QRT3DCustomRep>(&rep))
        return custom->GetAttribut(0).GetType() != 0;
    return rep.GetGraphicAttributeSet().GetType() != 0 || rep.IsAKindOf(QRT3DGeomRep::MetaObject()) ||
           rep.IsAKindOf(QRTVizVertexBufferRep::MetaObject());
}

} // namespace

// --- Attributes and elements -----------------------------------------------------------------------------------------

void QRTPickingRender::SetCurrentAttribute(const QRTGraphicAttributeSet& attributes)
{
    // Without a viewpoint nothing changes: line mode, priority and current attribute stay those of
    // the call before.
    if (!_viewpoint)
        return;
    _lineMode = !_viewpoint3D ? Lines2D : attributes.GetType() != 0 ? Lines3DInDepth : Lines3DOnTop;
    _priority = static_cast<int>(attributes.GetPriority());
    QRTRepRender::SetCurrentAttribute(attributes);
}

void QRTPickingRender::SetCurrentAttribute(const QRTGraphicAttributeSet& attributes, int usesDepth)
{
    // Only a value of 1 touches the depth flag of the path. The overloads for elements pass 0 and
    // call ApplyDepth once the path is set.
    SetCurrentAttribute(attributes);
    if (usesDepth == 1)
        _path.SetZBuffer(_currentAttribute.GetType() != 0);
}

int QRTPickingRender::IsDrawable(const list<int>& elements)
{
    // Without attributes there is nothing to refuse, so the answer is 1 and the attribute set
    // before stays current.
    SetCurrentPath(elements);
    return 1;
}

int QRTPickingRender::IsDrawable(int element)
{
    SetCurrentPath(element);
    return 1;
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes)
{
    if (attributes.IsNotPickable())
        return 0;
    SetCurrentAttribute(attributes, 1);
    return 1;
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, QRTGraphicMaterial*)
{
    return IsDrawable(attributes);
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, QRTGraphicMaterial*)
{
    if (attributes.IsNotPickable())
        return 0;
    SetCurrentAttribute(attributes, 1);
    SetCurrentPath(&rep);
    // No bounding sphere is known here, hence the null. The overload with a sphere passes its own.
    FindCutOf(rep, nullptr);
    return 1;
}

/// An element is drawn in depth or on top by its own look, whatever the look of its rep is. Recordings from before that play
/// without it.
void QRTPickingRender::ApplyDepth()
{
    // The flag is left alone only in a replay whose record level is 0. Outside a replay the level
    // isn't even asked.
    if (!(QRTRecord::IsReplay() && QRTRecord::GetSoftwareRecordLevel("IADRecordLevel") == 0))
        _path.SetZBuffer(_currentAttribute.GetType() != 0);
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const list<int>& elements)
{
    if (attributes.IsNotPickable())
        return 0;
    SetCurrentAttribute(attributes, 0);
    SetCurrentPath(elements);
    ApplyDepth();
    return 1;
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, int element)
{
    if (attributes.IsNotPickable())
        return 0;
    SetCurrentAttribute(attributes, 0);
    SetCurrentPath(element);
    ApplyDepth();
    return 1;
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const list<int>& elements, int)
{
    return IsDrawable(attributes, elements);
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, int element, int)
{
    return IsDrawable(attributes, element);
}

// --- Bounding volumes ------------------------------------------------------------------------------------------------

void QRTPickingRender::SetWhole(const QRTMathPointf& center)
{
    if (!_viewport3D) {
        SetPickPath(center, 0);
        return;
    }
    const QRTMathVectorf toCenter = center - _near;
    // The depth is the share of the ray at which the centre lies, and an offset to the side
    // doesn't count. With a ray of (0, 0, 10) and a centre at (3, 0, 4) from the near point it is
    // 40 / 100 = 0.4. A ray without length divides by 1 instead of 0.
    const float squared = _ray.SquaredLength();
    SetPickPath(center, QRTMathDirectionf(toCenter), _ray * toCenter / (squared != 0 ? squared : 1), 0, 0);
}

/// What lies in the window as a whole needs no look at its geometry, unless some of it may be gone.
int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere,
                                 const QRTRep& rep, QRTGraphicMaterial*)
{
    if (attributes.IsNotPickable())
        return 0;
    // Both tests come before any state is set, so a refused rep leaves attribute and path as they
    // were.
    if (IsOutside3DViewport(sphere) || IsBeyondCut(rep, sphere))
        return 0;
    // Three things force a look at the geometry: a search for all faces, a sphere that crosses the
    // border, and a section that may cut it.
    const bool isWhole = !_findsAllFaces && IsInside3DViewport(sphere) && !MayBeCut(sphere);
    SetCurrentAttribute(attributes, 1);
    SetCurrentPath(&rep);
    if (!isWhole)
        FindCutOf(rep, &sphere);
    // A bag gets no hit of its own. The answer 1 lets the walk go on to its parts, and as this
    // stands before the scissor test, the polygon isn't asked for such a bag.
    if (isWhole && rep.IsAKindOf(QRT3DBagRep::MetaObject()))
        return 1;
    if (!_scissors.empty() && IsOutsideScissorPolygon())
        return 0;
    if (!isWhole)
        return 1;
    // Replaces the flag that SetCurrentAttribute took from the type alone, since for some classes
    // of reps IsInDepth answers otherwise.
    _path.SetZBuffer(IsInDepth(rep));
    SetWhole(sphere.GetCenter());
    AddPickPath();
    return 0;
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius,
                                 int element)
{
    if (attributes.IsNotPickable() || IsOutside3DViewport(center, radius))
        return 0;
    SetCurrentAttribute(attributes, 1);
    SetCurrentPath(element);
    // As for reps, an element that lies wholly in the window and can't be cut becomes a hit by its
    // centre, and its geometry is skipped. The depth flag stays the one taken from the attributes.
    if (_findsAllFaces || !IsInside3DViewport(center, radius) || MayBeCut({QRTMathPointf(center), radius, 0}))
        return 1;
    SetWhole(QRTMathPointf(center));
    AddPickPath();
    return 0;
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, int element)
{
    // Without a 2D viewport the box is turned into a sphere for the 3D test. If there is no 3D
    // viewport either, that test answers 1 and the element is refused.
    if (attributes.IsNotPickable() ||
        (_viewport2D ? IsOutside2DViewport(box) : IsOutside3DViewport(QRT3DBoundingSphere(box))))
        return 0;
    SetCurrentAttribute(attributes, 1);
    SetCurrentPath(element);
    return 1;
}

int QRTPickingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box,
                                 const QRTRep& rep)
{
    // The polygon is asked only for scissor reps, and before attribute and path change.
    if (attributes.IsNotPickable() ||
        (_viewport2D ? IsOutside2DViewport(box) : IsOutside3DViewport(QRT3DBoundingSphere(box))) ||
        (rep.IsAScissorRep() && !_scissors.empty() && IsOutsideScissorPolygon()))
        return 0;
    SetCurrentAttribute(attributes, 1);
    SetCurrentPath(&rep);
    return 1;
}

// --- The window of a 3D view -----------------------------------------------------------------------------------------

/// The model length of a millimetre at the sphere, when something in it keeps its size on the screen. No direction has a longer one.
float QRTPickingRender::GetMillimetre(const QRT3DBoundingSphere& sphere) const
{
    // A sphere without a part in millimetres gets 1 and the view isn't asked. Otherwise a ratio of
    // 0.5 and a largest stretch of 1.2 give 0.6.
    return sphere.GetRadiusMM() == 0
               ? 1
               : GetMMFromModelRatio(sphere.GetCenter()) * QRTInternal::GetLargestStretch(Get3DViewpoint());
}

int QRTPickingRender::IsOutside3DViewport(const QRT3DBoundingSphere& sphere)
{
    if (!_viewport3D)
        return 1;
    const float millimetre = GetMillimetre(sphere);
    // Being outside of one of the two is enough, while IsInside3DViewport needs both. A sphere
    // that crosses a border is therefore neither inside nor outside, and callers must not take one
    // answer for the opposite of the other.
    return _viewport3D->IsOutside(sphere, millimetre) || (_clippingBox && _clippingBox->IsOutside(sphere, millimetre));
}

int QRTPickingRender::IsOutside3DViewport(const float* center, const float& radius)
{
    return !_viewport3D || _viewport3D->IsOutside(center, radius) ||
           (_clippingBox && _clippingBox->IsOutside(center, radius));
}

/// What reaches out of the support's box may not be there: its geometry tells.
int QRTPickingRender::IsInside3DViewport(const QRT3DBoundingSphere& sphere)
{
    const float millimetre = GetMillimetre(sphere);
    return _viewport3D && _viewport3D->IsInside(sphere, millimetre) &&
           (!_clippingBox || _clippingBox->IsInside(sphere, millimetre));
}

int QRTPickingRender::IsInside3DViewport(const float* center, const float& radius)
{
    return _viewport3D && _viewport3D->IsInside(center, radius) &&
           (!_clippingBox || _clippingBox->IsInside(center, radius));
}

int QRTPickingRender::IsOutside(float x, float y, float z) const
{
    // Asks the support's box alone, with a radius of 0. Without a box no point is outside.
    const float point[] = {x, y, z};
    return _clippingBox && _clippingBox->IsOutside(point, 0);
}

// --- The window of a 2D view -----------------------------------------------------------------------------------------

int QRTPickingRender::IsInside2DViewport(const float* point)
{
    // The point becomes a box without width or height, so the test for boxes serves it too.
    return _viewpoint2D &&
           IsInside2DViewport(QRT2DBoundingBox(point[0], point[0], point[1], point[1]), GetMMFromModelRatio());
}

int QRTPickingRender::IsInside2DViewport(const QRT2DBoundingBox& box, float millimetre)
{
    // The support's box counts only while the 2D view is turned.
    return _viewport2D && _viewport2D->IsInside(box, millimetre) &&
           (!_isTurned2D || !_box2D || _box2D->IsInside(QRT3DBoundingSphere(box), millimetre));
}

/// What nobody has measured, as notes of the size of the screen, may be anywhere.
int QRTPickingRender::IsOutside2DViewport(const QRT2DBoundingBox& box)
{
    const float millimetre = GetMMFromModelRatio();
    // Without a 2D viewport and a box the answer is 0, whereas the 3D test answers 1 without its
    // viewport. An empty box skips only the second half.
    return (_viewport2D && _viewport2D->IsOutside(box, millimetre)) ||
           (_isTurned2D && _box2D && !box.IsEmpty() && _box2D->IsOutside(QRT3DBoundingSphere(box), millimetre));
}

int QRTPickingRender::IsOutside2DViewport(const QRTMathPoint2Df& point)
{
    const float inSpace[] = {point.x, point.y, 0};
    return (_viewport2D && _viewport2D->CSoutcode(point)) || (_isTurned2D && _box2D && _box2D->IsOutside(inSpace, 0));
}

int QRTPickingRender::IsOutside2DViewport(float x, float y)
{
    return IsOutside2DViewport(QRTMathPoint2Df(x, y));
}

void QRTPickingRender::Get2DPickingSquare(float* xMin, float* xMax, float* yMin, float* yMax)
{
    // Without a 2D viewport the four values stay unset, so callers must make sure of one first, as
    // Draw2DGeometricText does before PickCharacter.
    if (_viewport2D)
        _viewport2D->GetParameter(xMin, xMax, yMin, yMax);
}

// --- The part of it that a 2D view is clipped to ---------------------------------------------------------------------

bool QRTPickingRender::IsPixelClipped(const QRTMathPoint2Df& pixel) const
{
    QRTMathPoint2Df a, b;
    // Pixel y runs the other way, so a.y is the larger one. With a = (10, 90) and b = (50, 20) the
    // pixel (30, 50) is within, and (10, 50) on the border counts as clipped. A view without a
    // clipped part clips nothing.
    return _viewpoint2D && _viewpoint2D->GetClippedViewport(a, b) &&
           !(a.x < pixel.x && pixel.x < b.x && b.y < pixel.y && pixel.y < a.y);
}

int QRTPickingRender::IsCursorOutsideClipped2DViewport()
{
    return IsPixelClipped({_window.x, _window.y});
}

int QRTPickingRender::IsOutsideClipped2DViewport(const float* point)
{
    // A missing point or 2D viewpoint counts as not outside.
    if (!point || !_viewpoint2D)
        return 0;
    QRTMathPoint2Df pixel;
    static_cast<const QRTViewpoint*>(_viewpoint2D)
        ->ComputePixelFromModel({point[0], point[1], 0}, pixel, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    return IsPixelClipped(pixel);
}

int QRTPickingRender::IsInsideClipped2DViewport(const QRT2DBoundingBox& box)
{
    float xMin, xMax, yMin, yMax;
    box.GetParameter(&xMin, &xMax, &yMin, &yMax);
    const float corners[][2] = {{xMin, yMin}, {xMax, yMin}, {xMax, yMax}, {xMin, yMax}};
    // The clipped part is a convex rectangle, so four corners within it mean that the whole box
    // is. Without such a part the answer is 1.
    return std::ranges::none_of(corners, [this](const float* corner) { return IsOutsideClipped2DViewport(corner); });
}
