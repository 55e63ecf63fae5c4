#include "opengl/driver/QRTGLRender.h"

#include "clipping/QRTVisClippingPlanes.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
#include "looks/TakeColor.h"
#include "opengl/shaders/ShaderTexts.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "system/As.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

/// They may change between two streams of a view.
void QRTGLRender::SetClippingPlanes(int count, const float* points, const float* normals, int mode)
{
    QRTDrawRender::SetClippingPlanes(count, points, normals, mode);
    SetClippingMode(1);
}

/// Planes that belong to the whole frame of the main 3D view, in the scene.
void QRTGLRender::SetClippingMode(int mode)
{
    if (!_drawing)
        return;
    SceneView::Planes planes;
    if (mode && _viewpoint3D && _viewpoint3D->IsMain3DViewpoint())
        for (int i = 0; i < _clippingPlaneCount; ++i)
            planes.push_back(_drawing->GetSceneToEye().TurnPlane(_clippingPoints + 3 * i, _clippingNormals + 3 * i));
    _drawing->GetScene().SetFramePlanes(std::move(planes));
}

void QRTGLRender::DrawClippingPlanes(float* record)
{
    const QRTSectionTree tree = QRTSectionTree::Of(QRTVisClippingPlanes::Of(record));
    _drawing->OpenCut(tree, GetToEye(), MoveIntoScene(tree));
}

/// The content comes once more, and tells the solids that were cut.
void QRTGLRender::DrawClippingPlanesPass2(float*)
{
    _drawing->BeginClosing();
}

void QRTGLRender::EndDrawClippingPlanes(float*)
{
    CloseSolids();
    _drawing->CloseCut();
}

void QRTGLRender::DrawClippingSections(l_QRTVisClippingSectionsFilter* filter)
{
    QRTDrawRender::DrawClippingSections(filter);
    _drawing->OpenCut(filter->GetTree(), GetToEye(), MoveIntoScene(filter->GetTree()));
}

void QRTGLRender::DrawClippingSectionsPass2(l_QRTVisClippingSectionsFilter*)
{
    _drawing->BeginClosing();
}

void QRTGLRender::EndDrawClippingSections(l_QRTVisClippingSectionsFilter* filter)
{
    QRTDrawRender::EndDrawClippingSections(filter);
    CloseSolids();
    _drawing->CloseCut();
}

/// Of glass and others, where these have streams of their own.
bool QRTGLRender::AreClosedTogether(const SolidWalls& walls) const
{
    return walls.areApart && (_drawing->GetStream() == QRTSolids || _drawing->GetStream() == QRTTransparent);
}

/// As its faces show theirs now.
void QRTGLRender::SetLookOfCut(const SolidWalls& walls)
{
    if (walls.havePicture)
        _drawing->GetSolid().picture = *walls.havePicture ? std::uint32_t{ProgramKind::Textured} : 0;
    if (!walls.haveColours || _drawing->GetSolid().colour)
        return;
    const QRTGraphicAttributeSet own = _currentAttribute;
    QRTGraphicAttributeSet look = own;
    TakeColor(look, walls.largest->look);
    look.SetTransparentMode(walls.largest->look.IsTransparent());
    SetCurrentAttribute(look);
    SetColourOfCut(_now->colour);
    SetCurrentAttribute(own);
}

/// Where lines are all that shows, the border takes theirs.
void QRTGLRender::SetColourOfCut(std::uint32_t colour)
{
    if (!_drawing->ShowsLinesAlone())
        _drawing->GetSolid().colour = colour;
}

/// With the first face of a solid come all of them, into the stream of its cut face. True: nothing of this one is left to do.
/// Those of coarser levels have one colour, and close it alone.
bool QRTGLRender::CloseTogether(const QRT3DFaceGP& face)
{
    if (!_drawing->IsClosing())
        return false;
    const SolidWalls* const walls = _drawing->GetSolid().TakeWalls();
    if (!walls)
        return _drawing->GetSolid().skipsFaces;
    if (std::ranges::find(walls->pieces, &face, &QRTLeafPiece::primitive) == walls->pieces.end())
        return false;
    SetLookOfCut(*walls);
    if (!AreClosedTogether(*walls))
        return false;
    if (walls->largest->stream == _drawing->GetStream())
        for (const QRTLeafPiece& piece : walls->pieces)
            if (IsWall(piece)) {
                auto& wall = *static_cast<QRT3DFaceGP*>(const_cast<void*>(piece.primitive));
                DrawSurface(wall, GetShape(wall));
            }
    _drawing->GetSolid().skipsFaces = true;
    return true;
}

void QRTGLRender::DrawSurfaceAtCut(QRT3DBoundingGP& surface)
{
    if (!_drawing->IsClosing())
        return;
    _now->isBorderAlone = true;
    if (auto* const face = As<QRT3DFaceGP>(&surface)) // also those that turn away
        DrawSurface(*face, GetShape(*face));
    else
        surface.Draw(*this);
    _now->isBorderAlone = false;
}

/// The number of points comes first; above 0 the border is drawn too, in the look that the stream has set. On a page what comes
/// later lies on top: there the border waits for the content. Solids of a cut are closed within the same scissors.
void QRTGLRender::DrawScissor(float* polygon, const QRTGraphicAttributeSet&)
{
    CloseSolids();
    const int count = static_cast<int>(std::abs(polygon[0]));
    const bool hasBorder = polygon[0] > 0;
    if (!_viewpoint3D)
        _borders.push_back(hasBorder ? Border{polygon, *_now} : Border());
    else if (hasBorder)
        DrawBorder(polygon);
    _drawing->PushFence(GetToEye().GetMatrix().Inverse(), polygon + 1, count);
}

void QRTGLRender::EndDrawScissor()
{
    CloseSolids();
    _drawing->PopFence();
    if (_borders.empty())
        return;
    Border border = std::move(_borders.back());
    _borders.pop_back();
    if (!border.polygon)
        return;
    std::swap(*_now, border.look);
    DrawBorder(border.polygon);
    std::swap(*_now, border.look);
}

void QRTGLRender::DrawBorder(const float* polygon)
{
    constexpr int Closed = 2;
    ImmediateDraw2DLine(polygon + 1, static_cast<int>(polygon[0]), Closed, QRTTessOrdinary);
}

} // namespace QRTInternal
