/*
 * Turns draw calls for flat geometry, texts and pictures into hit tests, where a hit means a Pick
 * function has set the pick path and AddPickPath then records it. With a _viewport2D the tests run
 * in the plane against the window or the cursor; without one, points get z = 0 and take the 3D
 * route. Texts and pictures are first reduced to four corners by the Find functions and then
 * tested as two triangles. In space they go through PickStanding, which judges cuts and filters by
 * the anchor point alone.
 */
#include "images/QRTPixelImage.h"
#include "picking/NearestPiece.h"
#include "primitives3d/PrimitivePieces.h"
#include "renders/ScreenBoxes.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <array>
#include <utility>

using namespace QRTInternal;

// What lies in a plane: 2D geometry, in its own view or placed in space, and texts and pictures that face the eye.

namespace {

// The array is a temporary at the call sites, so its data() is good only until the end of the full
// expression: pass it on, but don't keep the pointer.
std::array<float, 3> InSpace(const float* point)
{
    return {point[0], point[1], 0};
}

} // namespace

// --- Lines, markers, polygons ----------------------------------------------------------------------------------------

/// A closed line is open. In its own view each segment is a hit.
void QRTPickingRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag)
{
    if (!points)
        return;
    NearestPiece nearest(*this);
    // Kind 0 takes the points in pairs, other kinds join each point to the one before. Four points
    // give segments 0-1 and 2-3 for kind 0, but 0-1, 1-2 and 2-3 otherwise.
    for (int i = 1; i < count; i += kind == 0 ? 2 : 1) {
        const float *const from = points + 2 * (i - 1), *const to = points + 2 * i;
        if (!_viewport2D)
            nearest.PickSegment(InSpace(from).data(), InSpace(to).data());
        else if (PickLine2D(from, to, DimensionOfLine))
            AddPickPath();
    }
    // In space the loop only gathers segments, so the whole line adds at most one path here. In
    // its own view the paths were added in the loop already.
    if (nearest.Load())
        AddPickPath();
}

void QRTPickingRender::ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType)
{
    // The first marker hit ends the search. In space no direction is given, so PickPoint3D records
    // the way from the near end of the ray to the point.
    for (int i = 0; points && i < count; ++i) {
        const float* const point = points + 2 * i;
        if (_viewport2D ? PickPoint2D(point, DimensionOfPoint)
                        : PickPoint3D(InSpace(point).data(), DimensionOfPoint, nullptr, 0))
            return AddPickPath();
    }
}

void QRTPickingRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                              const int* sizes, const int* indices, TessFlag flag)
{
    if (!points || count <= 0)
        return;
    if (!fill && (groups <= 0 || !types)) {
        // The line call leaves the outline open, so the side between first and last point is
        // tested on its own. The indices need at least one point, which the check above ensures.
        const float closing[] = {points[0], points[1], points[2 * count - 2], points[2 * count - 1]};
        ImmediateDraw2DLine(points, count, 1, flag);
        ImmediateDraw2DLine(closing, 2, 0, flag);
        return;
    }
    // The last argument 1 lets a side that touches the window count, even when the cursor is
    // outside the triangle.
    if (ForEachTriangleOfPolygon(count, groups, types, sizes, indices, [&](int a, int b, int c) {
            return PickTriangle2D(points + 2 * a, points + 2 * b, points + 2 * c, 1);
        }))
        AddPickPath();
}

void QRTPickingRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors)
{
    ImmediateDraw2DQuadStrip(points, count, colors, 0);
}

void QRTPickingRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float*, const unsigned char&)
{
    // Each point forms a triangle with the two before it: four points give 0-1-2 and 1-2-3. The
    // first hit returns, so a strip adds one path at most.
    for (int i = 2; points && i < count; ++i)
        if (PickTriangle2D(points + 2 * (i - 2), points + 2 * (i - 1), points + 2 * i, 1))
            return AddPickPath();
}

// --- Texts -----------------------------------------------------------------------------------------------------------

std::optional<QRTPickingRender::Corners> QRTPickingRender::FindText2D(const float* point, const QRTUnicodeString& text,
                                                                      QRTAnchorPoint anchor, float size) const
{
    // The namespace has to be named, as the member of the same name would hide the free function.
    return QRTInternal::FindText2D(*this, _viewpoint2D, _characterFont, point, text, anchor, size);
}

std::optional<QRTPickingRender::Corners> QRTPickingRender::FindText3D(const float* point, const QRTUnicodeString& text,
                                                                      QRTAnchorPoint anchor, float size) const
{
    // Get3DViewpoint brings the view into the frame of the current matrix when it isn't there yet,
    // so the corners come out in the same frame as the point.
    return QRTInternal::FindText3D(*this, Get3DViewpoint(), _characterFont, point, text, anchor, size);
}

void QRTPickingRender::ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                     QRTAnchorPoint anchor, float size, int flag,
                                                     const QRTGraphicAttributeSet*, const QRTGraphicAttributeSet*)
{
    if (point && !_viewport2D)
        return ImmediateDraw3DAnnotationText(InSpace(point).data(), text, anchor, size, flag);
    const auto corners = FindText2D(point, text, anchor, size);
    if (!corners)
        return;
    const auto pick = [&](int a, int b, int c) {
        return PickTriangle2D((*corners)[a].Data(), (*corners)[b].Data(), (*corners)[c].Data(), 0);
    };
    // With 0 for edges PickTriangle2D never reaches PickLine2D, which asks about the clipped
    // viewport, so that is asked here before the path is added.
    if ((pick(0, 1, 2) || pick(0, 2, 3)) && !IsCursorOutsideClipped2DViewport())
        AddPickPath();
}

void QRTPickingRender::ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                     QRTAnchorPoint anchor, float size, int)
{
    if (point)
        PickStanding(point, FindText3D(point, text, anchor, size));
}

void QRTPickingRender::PickStanding(const float* point, const std::optional<Corners>& corners)
{
    if (!corners)
        return;
    // The anchor decides for the whole text or picture: it goes or stays in one piece, even if its
    // corners lie on the other side of a cut.
    if (IsCutAway(point) || IsRemoved(QRTMathPointf(point)))
        return NoteGone();
    _path.SetPassing(QRTMathPointf(point));
    _path.SetStanding(true);
    if (IsCut() || HasFilters()) {
        const bool isFiltering = GetFilterActivation();
        // Cuts and filters are laid aside so that PickTriangle3D doesn't drop a hit on the
        // rectangle once the anchor has passed. UpdateCuts follows the change here and again after
        // the restoring; a return in between would leave the render without its cuts.
        Cut supportCut = std::exchange(_supportCut, {});
        std::vector<Cut> cuts = std::exchange(_cuts, {});
        SetFilterActivation(false);
        UpdateCuts();
        PickRectangle(*corners);
        _supportCut = std::move(supportCut);
        _cuts = std::move(cuts);
        SetFilterActivation(isFiltering);
        UpdateCuts();
    } else {
        PickRectangle(*corners);
    }
    // Reset only after PickRectangle, which adds the path while the mark is still set.
    _path.SetStanding(false);
}

void QRTPickingRender::PickRectangle(const Corners& corners)
{
    // No normal is passed, so PickTriangle3D takes the hit's direction from the order of the
    // corners. Both triangles must keep the same turn.
    const auto pick = [&](int a, int b, int c) {
        return PickTriangle3D(corners[a].Data(), corners[b].Data(), corners[c].Data(), nullptr, 0);
    };
    if (pick(0, 3, 2) || pick(0, 2, 1))
        AddPickPath();
}

// --- Pictures --------------------------------------------------------------------------------------------------------

std::optional<QRTPickingRender::Corners> QRTPickingRender::FindImage2D(const float* point, const QRTPixelImage* image,
                                                                       int dx, int dy) const
{
    return QRTInternal::FindImage2D(*this, _viewpoint2D, point, image, dx, dy);
}

std::optional<QRTPickingRender::Corners> QRTPickingRender::FindImage3D(const float* point, const QRTPixelImage* image,
                                                                       int dx, int dy) const
{
    return QRTInternal::FindImage3D(*this, Get3DViewpoint(), point, image, dx, dy);
}

void QRTPickingRender::ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int dx,
                                                 int dy)
{
    if (!image || !point)
        return;
    if (!_viewport2D) {
        int width = 0, height = 0;
        image->GetSize(width, height);
        // The plane point is taken as a corner and moved to the middle in model units: 40 by 20
        // pixels at a ratio of 0.5 shift it by 10 and 5.
        const float pixel = GetPixelFromModelRatio({point[0], point[1], 0});
        const float middle[] = {point[0] + width * pixel / 2, point[1] + height * pixel / 2, 0};
        // The alpha mode comes last here but before dx in the 2D call. All three are int, so a
        // mix-up would still compile.
        return ImmediateDraw3DImagePixel(middle, image, dx, dy, alphaMode);
    }
    const auto corners = FindImage2D(point, image, dx, dy);
    const auto isInside = [&](int a, int b, int c) {
        return IsCursorIn((*corners)[a].Data(), (*corners)[b].Data(), (*corners)[c].Data());
    };
    // The corners must be checked first, because isInside dereferences them.
    if (!corners || !(isInside(0, 1, 2) || isInside(0, 2, 3)) || IsCursorOutsideClipped2DViewport())
        return;
    // IsCursorIn only tests, so the path is set here with the dimension of an image;
    // PickTriangle2D would have set that of a surface.
    SetPickPath(_near, DimensionOfImage);
    AddPickPath();
}

void QRTPickingRender::ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy, int)
{
    if (point)
        PickStanding(point, FindImage3D(point, image, dx, dy));
}
