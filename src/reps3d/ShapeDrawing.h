#pragma once

#include "foundation/QRTRender.h"
#include "foundation/QRTRepPath.h"
#include "looks/PiecePlace.h"
#include "looks/QRTDisplayListEntry.h"
#include "looks/ViewModes.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "reps3d/Picture.h"

class QRT3DPlanarFaceGP;
class QRT3DRep;
class QRTGraphicPrimitive;

// What the leaves of 3D scenes do alike when they are drawn.

namespace QRTInternal {

constexpr int AsItIs = 47; ///< element type: the stream that attributes and modes give

/// The view is cut to a box: what lies partly outside of it is asked for details there.
bool IsCutToBox(const QRTRender& render);

/// Surfaces show their outline, and hide what lies behind them.
inline bool ShowsLinesAlone(const QRTRender& render)
{
    return render.ViewMode(HidingFaces) && render.ViewMode(Outlines) && !render.IsAPickingRender();
}

/// One sees what is printed, and not where its face ends: neither where materials are shown nor where lines are all that shows.
inline bool ShowsPrint(const QRTRender& render, const QRTRep& rep)
{
    return render.ShowsMaterialOf(rep) && IsPrint(rep);
}

inline bool HasOutline(const QRTRender& render, const QRTRep& rep)
{
    return render.ViewMode(Outlines) && !ShowsPrint(render, rep);
}

/// As a highlight, if there is one. A print that is highlighted alone would show nothing else.
inline bool HasOutlineOfPath(const QRTRender& render, const QRTRep& rep, const QRTRepPath& path)
{
    return path[path.Size() - 1] == &rep || !ShowsPrint(render, rep);
}

inline bool ShowsEdgesAlone(const QRTRender& render)
{
    return !render.ViewMode(Shading | Outlines) && render.ViewMode(Edges) && !render.IsAPickingRender();
}

/// The surfaces of a highlighted part come among its lines, unshaded: the render makes outlines and borders of cuts of them.
inline bool ShowsBorders(const QRTRender& render)
{
    return render.ViewMode(Shading | HidingFaces) && !render.IsAPickingRender() &&
           (render.ViewMode(Outlines) || render.ClosesSolids());
}

/// What a highlighted part shows of its faces, beside its lines.
enum class FacesOfPath { None, Wires, AsInScene, Filled };

/// `needsWires`: it has no lines that show where its faces are.
FacesOfPath ShowFaces(const QRTRender& render, const QRTRepPath& path, bool needsWires);

/// Draws the primitive of a rep, unless it has nothing inside the box, or the view mode shows nothing. Null is nothing.
void DrawShape(QRTRender& render, const QRT3DRep& rep, QRTGraphicPrimitive* primitive);

/// The flat face between a corner and two edges that leave it; its normal is their product.
QRT3DPlanarFaceGP* MakeFlatFace(const QRTMathPointf& corner, const QRTMathVectorf& a, const QRTMathVectorf& b);

/// What's drawn shows the sides of its triangles in place of surfaces, if it shall.
template <class Draw>
void DrawWithEdges(QRTRender& render, bool asEdges, Draw draw)
{
    if (asEdges) {
        render.InheritElementType(QRTInDepth, 1);
        render.SetPolygonMode(1);
    }
    draw();
    if (asEdges) {
        render.SetPolygonMode(0);
        render.InheritElementType(AsItIs, 0);
    }
}

/// In the stream of hidden edges, thin and dashed.
template <class Draw>
void DrawOnlyHidden(QRTRender& render, const QRTGraphicAttributeSet& look, unsigned type, Draw draw)
{
    QRTGraphicAttributeSet dashed = GetLookWhereHidden(look);
    dashed.SetType(type);
    render.InheritElementType(QRTHiddenEdges, 1);
    render.SetCurrentAttribute(dashed);
    draw();
    render.InheritElementType(QRTHiddenEdges, 0);
}

/// Draws, and once more as a hidden edge, where these are asked for.
template <class Draw>
void DrawAlsoHidden(QRTRender& render, const QRTGraphicAttributeSet& look, bool withHidden, unsigned typeOfHidden,
                    Draw draw)
{
    if (render.IsDrawable(look))
        draw();
    if (withHidden)
        DrawOnlyHidden(render, look, typeOfHidden, draw);
}

/// Switches a bit of the render's view mode until the scope ends.
class ViewModeSwitch
{
public:
    ViewModeSwitch(QRTRender& render, int bit, int on = 0)
        : _render(render), _bit(bit), _wasOn(render.ViewMode(bit) != 0)
    {
        _render.SetViewMode(bit, on);
    }
    ViewModeSwitch(const ViewModeSwitch&) = delete;
    ViewModeSwitch& operator=(const ViewModeSwitch&) = delete;
    ~ViewModeSwitch() { _render.SetViewMode(_bit, _wasOn); }

private:
    QRTRender& _render;
    const int _bit;
    const bool _wasOn;
};

/// Of a face that is drawn without the others of its solid: alone it closes nothing where it is cut. Elsewhere it is lit as they are, by
/// where its outside lies.
inline QRTGraphicAttributeSet GetLookAlone(const QRTRender& render, QRTGraphicAttributeSet look)
{
    if (render.ClosesSolids() && look.GetType() == QRTGraphicAttributeSet::SolidType)
        look.SetType(QRTGraphicAttributeSet::SurfaceType);
    return look;
}

/// Where the lines of a highlighted part are drawn: over its own ones in the scene, which lie in the same place.
inline int GetStreamOfPath(bool isFurtive)
{
    QRTGraphicAttributeSet line;
    line.SetType(QRTGraphicAttributeSet::LineType);
    return PlacePiece(line, MaterialKind::None, {.lit = PieceView::LitLines, .isFurtive = isFurtive}).stream;
}

/// Surfaces of a highlighted part, over those of the scene, whatever numbers these were drawn from. One sees through glass, but not
/// where it comes over a finished picture.
template <class Draw>
void FillOverScene(QRTRender& render, bool isFurtive, Draw draw)
{
    const ViewModeSwitch withoutOutlines(render, Outlines), withShading(render, Shading, 1);
    render.InheritElementType(GetStreamOfPath(isFurtive), isFurtive ? 1 : InDepthAlone);
    draw();
    render.InheritElementType(AsItIs, 0);
}

/// While one lives, this thread hands primitives of a cylinder, a pipe or a curve to its render.
class ShapeVisit
{
public:
    ShapeVisit() { _isOpen = true; }
    ShapeVisit(const ShapeVisit&) = delete;
    ShapeVisit& operator=(const ShapeVisit&) = delete;
    ~ShapeVisit() { _isOpen = false; }

    static bool IsOpen() { return _isOpen; }

private:
    static thread_local bool _isOpen;
};

} // namespace QRTInternal
