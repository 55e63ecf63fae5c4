/*
 * Places a 2D drawing on a plane in space, which is either fixed or turned to the viewer each time
 * it is drawn. For a turning plane, DrawShading and DrawPath call TurnToViewer before the children
 * are drawn; it saves the plane in _plane and writes the turned matrix over the current one. The
 * copy in _facing lets SetStaticMode tell a turned matrix from one that a host has set. Bounds are
 * gathered through Measure and Place, which allow for every way the plane may turn.
 */
#include "reps2d/QRT2DTo3DRep.h"

#include "foundation/QRTRender.h"
#include "geometry/QRT2DBoundingBox.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps3d/ShapeDrawing.h"
#include "support/QRTGraphicWindow.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

using namespace QRTInternal;

// --- Life ------------------------------------------------------------------------------------------------------------

QRT2DTo3DRep::QRT2DTo3DRep(QRT2DBagRep* drawing, const QRTMathPointf& anchor, const QRTMathDirectionf& x,
                           const QRTMathDirectionf& y, int staticMode)
    : _staticMode(staticMode), _anchor(anchor)
{
    // Named with its class, as a virtual call wouldn't reach a derived class during construction
    // anyway.
    if (drawing)
        QRT2DTo3DRep::AddChild(*drawing);
    // The third axis is the normal x ^ y. With x = (1, 0, 0), y = (0, 1, 0) and the anchor (0, 0,
    // 5), the point (2, 3) of the drawing lies at (2, 3, 5).
    SetMatrix(QRT4x4Matrix(x, y, x ^ y, anchor - QRTMathPointf()));
}

QRT2DTo3DRep* QRT2DTo3DRep::CreateRep()
{
    return new QRT2DTo3DRep;
}

QRT2DTo3DRep* QRT2DTo3DRep::CreateRep(QRT2DBagRep* drawing, const QRTMathPointf& anchor, const QRTMathDirectionf& x,
                                      const QRTMathDirectionf& y, int staticMode)
{
    return new QRT2DTo3DRep(drawing, anchor, x, y, staticMode);
}

HRESULT QRT2DTo3DRep::AddChild(QRTRep& child)
{
    // Refuses itself, a child without references, and one above this group, which would close a
    // loop.
    if (&child == this || child.GetRefNbr() < 1 || IsAbove(child))
        return E_FAIL;
    const bool isNew = Link(child);
    ChildAdded(child);
    return isNew ? S_OK : E_FAIL;
}

// Does nothing: a material given to the plane is ignored.
void QRT2DTo3DRep::SetGraphicMaterial(QRTGraphicMaterial*) {}

QRTGraphicMaterial* QRT2DTo3DRep::GetGraphicMaterial() const
{
    return QRT3DRep::GetGraphicMaterial();
}

int QRT2DTo3DRep::IsUVMeshToCompute()
{
    // Only 3D children are asked, and the first answer other than 0 ends the search.
    for (QRTRep* child : *GetChildren())
        if (child->IsA3DRep())
            if (const int answer = static_cast<QRT3DRep*>(child)->IsUVMeshToCompute())
                return answer;
    return 0;
}

// --- The plane -------------------------------------------------------------------------------------------------------

namespace {

/// What all windows of a virtual one show is turned to the eye that they share.
const QRT3DViewpoint* FindSharedViewpoint(const QRTRender& render)
{
    QRTSupport* const support = render.GetSupport();
    if (!support || !support->IsAKindOf(QRTGraphicWindow::MetaObject()))
        return nullptr;
    QRTGraphicWindow* const whole = static_cast<QRTGraphicWindow*>(support)->GetVirtualWindow();
    if (!whole)
        return nullptr;
    for (QRTViewpoint* viewpoint : whole->GetListOfViewpoint())
        if (viewpoint->Is3D() && static_cast<QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint())
            return static_cast<const QRT3DViewpoint*>(viewpoint);
    // A virtual window without a main 3D viewpoint falls back on the one being drawn.
    return render.Get3DViewpoint();
}

/// Its normal points to the eye, its x axis lies level on the screen and to the right, also below groups that mirror. False:
/// the eye is too near, or right above.
bool TurnToEye(const QRT3DViewpoint& viewpoint, const QRTMathPointf& anchor, QRT4x4Matrix& matrix)
{
    // With the eye at (0, 0, 10), the anchor at the origin and up (0, 1, 0), the normal is (0, 0,
    // 10) and level is (10, 0, 0). If right is (1, 0, 0), side is 1 and y is (0, 100, 0). If a
    // mirror makes right (-1, 0, 0), side is -1: x turns over to (-10, 0, 0), while y still points
    // up, as it is multiplied by side again.
    const QRTMathVectorf normal = viewpoint.GetOrigin() - anchor, level = viewpoint.GetUpDirection() ^ normal;
    const float side = level * viewpoint.GetRightDirection() < 0 ? -1 : 1;
    const QRTMathVectorf x = level * side, y = (normal ^ x) * side;
    // Directions can't be made from vectors close to zero. The level vector vanishes when the eye
    // lies along the up direction from the anchor.
    const auto shortest = static_cast<float>(10 * QRTGetDefaultTolerance().length);
    if (std::min({normal.Length(), x.Length(), y.Length()}) < shortest)
        return false;
    matrix =
        QRT4x4Matrix(QRTMathDirectionf(x), QRTMathDirectionf(y), QRTMathDirectionf(normal), anchor - QRTMathPointf());
    return true;
}

} // namespace

void QRT2DTo3DRep::SetStaticMode(int mode)
{
    if (mode == _staticMode)
        return;
    _staticMode = mode;
    // Leaving a facing mode puts the saved plane back, but only if the matrix is still the one
    // that TurnToViewer wrote. One set by a host stays.
    if (!IsFacing() && IsTurned())
        SetMatrix(_facing = _plane);
    // Bounds depend on the mode, as Place treats a turning plane differently.
    SetInvalid();
}

/// False also once a host has placed it anew.
bool QRT2DTo3DRep::IsTurned() const
{
    constexpr int Elements = 16;
    // Exact comparison is enough, since TurnToViewer writes the same values to both.
    return GetMatrix() && std::equal(_facing.GetMatrix(), _facing.GetMatrix() + Elements, GetMatrix()->GetMatrix());
}

/// The view decides, not the scene: nothing above hears of it, as the bounds hold the plane however it is turned.
void QRT2DTo3DRep::TurnToViewer(const QRTRender& render)
{
    const QRT3DViewpoint* const viewpoint = render.Get3DViewpoint();
    if (!viewpoint || !GetMatrix())
        return;
    const QRT3DViewpoint* const shared = FindSharedViewpoint(render);
    QRT4x4Matrix facing;
    // Turns to the eye only if spherical or within a virtual window. Otherwise, or if that fails,
    // the axes are those of the viewpoint, so the plane lies parallel to the screen.
    if (!((_spherical || shared) && TurnToEye(shared ? *shared : *viewpoint, _anchor, facing)))
        facing = QRT4x4Matrix(viewpoint->GetRightDirection(), viewpoint->GetUpDirection(),
                              viewpoint->GetSightDirection(), _anchor - QRTMathPointf());
    // Has to come before the matrix is overwritten, or the plane to return to would be lost.
    _plane = *GetPlane();
    // Written in place, since SetMatrix would announce a change of the scene at each drawing.
    const_cast<QRT4x4Matrix&>(*GetMatrix()) = _facing = facing;
}

bool QRT2DTo3DRep::IsSeenFrom(const QRTRender& render) const
{
    if (_staticMode != FixedOneSided)
        return true;
    const QRT3DViewpoint* const viewpoint = render.Get3DViewpoint();
    constexpr int Normal = 8; // its place in the matrix
    // With a normal of (0, 0, 1), the sight direction (0, 0, -1) gives -1, so the front is seen;
    // (0, 0, 1) gives 1 and hides it. A plane seen exactly from its edge gives 0 and is hidden
    // too, as it is without a 3D viewpoint.
    return viewpoint && GetMatrix() &&
           viewpoint->GetSightDirection() * QRTMathVectorf(GetMatrix()->GetMatrix() + Normal) < 0;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRT2DTo3DRep::DrawShading(QRTRender& render, int inside)
{
    constexpr int AnyMode = 0xFFFFF;
    if (!render.ViewMode(AnyMode) || !IsSeenFrom(render))
        return;
    const ViewModeSwitch withMaterials(render, Materials, 1);
    // Has to precede the drawing of the children, which are placed by the matrix.
    if (IsFacing())
        TurnToViewer(render);
    if (!_priorityAsZ) {
        QRT3DBagRep::DrawShading(render, inside);
        return;
    }
    constexpr int Drawing = 7, ByPriority = 2;
    if (_advancedPriority)
        render.SetAdvancedPriority(1);
    render.InheritElementType(Drawing, ByPriority);
    QRT3DBagRep::DrawShading(render, inside);
    // Both settings belong to the render, so they are set back to 0 for whatever is drawn after
    // this group.
    render.InheritElementType(Drawing, 0);
    render.SetAdvancedPriority(0);
}

void QRT2DTo3DRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    if (!IsSeenFrom(render))
        return;
    if (IsFacing())
        TurnToViewer(render);
    QRT3DBagRep::DrawPath(render, inside, path);
}

// --- Bounds ----------------------------------------------------------------------------------------------------------

/// Bounds of a child, where the plane puts it. One that turns may put it anywhere around the anchor.
QRT3DBoundingSphere QRT2DTo3DRep::Place(QRT3DBoundingSphere sphere) const
{
    const QRT4x4Matrix* const matrix = GetMatrix();
    if (!matrix || sphere.IsEmpty() || sphere.IsInfinite())
        return sphere;
    if (!IsFacing())
        return sphere *= *matrix;
    // Turning keeps distances from the origin of the drawing, which lies on the anchor. A child
    // with its centre at (3, 4, 0) and a radius of 2 stays within 5 + 2 = 7 of the anchor,
    // whatever the view.
    const float reach = (sphere.GetCenter() - QRTMathPointf()).Length() + sphere.GetRadius();
    // The part in millimetres is passed on as it is.
    return {_anchor, reach, sphere.GetRadiusMM()};
}

// Only adds to the bounds, so callers have to reset them first.
template <class GetBounds>
void QRT2DTo3DRep::Measure(bool withHidden, GetBounds getBounds)
{
    for (QRTRep* child : *GetChildren())
        if (withHidden || !child->IsHidden())
            AddBoundingElement(Place(getBounds(*child)));
}

void QRT2DTo3DRep::ComputeBoundingElement(int space)
{
    ResetBoundingElement();
    // A space of 0 counts hidden children too.
    Measure(!space, [](QRTRep& child) {
        return child.IsA3DRep() ? static_cast<QRT3DRep&>(child).GetBoundingElement()
                                : QRT3DBoundingSphere(static_cast<QRT2DRep&>(child).GetBoundingElement());
    });
}

QRT3DBoundingSphere QRT2DTo3DRep::GetShowBoundingElement()
{
    // Bounds without end are kept and just marked as valid; others are gathered anew from the
    // children.
    if (_bounds.IsInfinite())
        _bounds.SetValid();
    else
        ResetBoundingElement();
    Measure(false, [](QRTRep& child) {
        return child.IsA3DRep() ? static_cast<QRT3DRep&>(child).GetShowBoundingElement()
                                : QRT3DBoundingSphere(static_cast<QRT2DRep&>(child).GetShowBoundingElement());
    });
    return _bounds;
}

QRT3DBoundingSphere QRT2DTo3DRep::GetNoshowBoundingElement(int& hidden)
{
    if (_bounds.IsInfinite())
        _bounds.SetValid();
    else
        ResetBoundingElement();
    // Sets the flag but doesn't clear it. The children get the same variable, so it can report a
    // hidden rep further down as well.
    if (IsHidden())
        hidden = 1;
    Measure(true, [&hidden](QRTRep& child) {
        return child.IsA3DRep() ? static_cast<QRT3DRep&>(child).GetNoshowBoundingElement(hidden)
                                : QRT3DBoundingSphere(static_cast<QRT2DRep&>(child).GetNoshowBoundingElement(hidden));
    });
    return _bounds;
}
