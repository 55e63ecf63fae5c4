/*
 * Breaks each drawn primitive down into points, segments and triangles and hands them to AddPoint,
 * AddSegment and AddTriangle, so that drawing a scene measures it. The compact forms are unpacked
 * and passed on to the immediate ones, flat points get z = 0, and texts and images in pixels
 * become the corners of a ScreenBox. The _measures flags decide which kinds count. Most functions
 * test their flag themselves, so a new path into AddPoint needs its own test. The viewpoint,
 * viewport and vertex buffer have to be set before the primitives that depend on them are drawn;
 * otherwise those primitives are passed over.
 */
#include "foundation/QRTDynamicGP.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DPolygonGP.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DIndexedLineGP.h"
#include "primitives3d/QRT3DIndexedLineGPIterator.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "renders/DynamicLock.h"
#include "renders/QRT3DBoundingBoxRender.h"
#include "renders/ScreenBoxes.h"
#include "settings/LoadedEnvironment.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <mutex>

using namespace QRTInternal;

// Each primitive as the points, segments and triangles that are measured.

// --- Surfaces --------------------------------------------------------------------------------------------------------

/// Most faces lie where others were measured before: their boxes tell.
bool QRT3DBoundingBoxRender::IsBoxKnown(QRT3DBoundingGP& surface) const
{
    // With no valid boxes to compare against, the answer must be no, which leads to the full walk
    // over the triangles.
    if (_areBoxesOld || _surfaces.IsEmpty())
        return false;
    // The dimensions are used as half extents: they are added to and taken from the center.
    const float *const center = surface.GetBoxCenter(), *const half = surface.GetBoxDimensions();
    // The three bits of the number choose the side on each axis: corner 5 is binary 101 and lies
    // at plus x, minus y and plus z.
    for (int corner = 0; corner < 8; ++corner) {
        const auto along = [&](int axis) {
            // The center becomes a double first, so that the sum isn't rounded to a float.
            return double{center[axis]} + (corner >> axis & 1 ? half[axis] : -half[axis]);
        };
        // The corners are in the coordinates of the surface and must be carried before they are
        // compared. If all eight lie inside, so does everything between them, even when the box is
        // turned on the way. One corner outside is enough to require measuring.
        if (!_surfaces.Contains(Carry({along(0), along(1), along(2)})))
            return false;
    }
    return true;
}

// Skips the triangles when they can't enlarge what is known, which spares large faces the walk.
void QRT3DBoundingBoxRender::AddSurface(QRT3DBoundingGP& surface)
{
    if (!IsBoxKnown(surface))
        ForEachTriangle(surface,
                        [this](const float* a, const float* b, const float* c, int) { return AddTriangle(a, b, c); });
}

void QRT3DBoundingBoxRender::Draw3DFace(QRT3DFaceGP& face)
{
    // Planar faces come through here too and obey the same setting, while cylinders and pipes go
    // straight to AddSurface.
    if (LoadedEnvironment::Get().measuresFacesTheOldWay)
        Legacy_Draw3DFace(face);
    else
        AddSurface(face);
}

void QRT3DBoundingBoxRender::Legacy_Draw3DFace(QRT3DFaceGP& face)
{
    // Bare vertices will do only without filters, and only if the face has its own; in the other
    // cases the triangles are walked.
    if (GetfiltersComputing() || !face.HasVertices()) {
        AddSurface(face);
        return;
    }
    float* vertices = nullptr;
    int isAllocated = 0, count = 0;
    face.GetVertices(&isAllocated, &vertices, &count);
    // The count is one of floats, not of vertices, so the index moves on by a whole vertex and can
    // be compared with it directly. A null array ends the loop before it starts.
    for (int i = 0; vertices && i < count; i += FloatsOfVertex)
        AddPoint(vertices + i, Element::Surface);
}

void QRT3DBoundingBoxRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    Draw3DFace(face);
}

void QRT3DBoundingBoxRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    AddSurface(cylinder);
}

void QRT3DBoundingBoxRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    AddSurface(pipe);
}

/// Triangles whose vertices aren't in the buffer are none.
void QRT3DBoundingBoxRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    const float* const vertices = _currentVertexBuffer ? _currentVertexBuffer->GetVertices() : nullptr;
    if (!vertices || !face)
        return;
    // The walk gives places of floats in the buffer rather than numbers of vertices, so the end is
    // counted in floats as well.
    const unsigned end = FloatsOfVertex * _currentVertexBuffer->GetNumberOfVertices();
    ForEachTriangle(*face, [&](unsigned i, unsigned j, unsigned k, int) {
        // The range is tested before any pointer is used. A triangle left out answers false, which
        // lets the walk go on to the next.
        return std::max({i, j, k}) < end && AddTriangle(vertices + i, vertices + j, vertices + k);
    });
}

void QRT3DBoundingBoxRender::DrawPrimitiveSet(QRTVizPrimitiveSet* set)
{
    DrawPrimitiveSet(set, _viewpoint3D, _viewport3D);
}

void QRT3DBoundingBoxRender::ImmediateDrawTriangle(float* a, float* b, float* c)
{
    if (_measures2D && a && b && c)
        AddTriangle(a, b, c);
}

// --- Lines and markers. Edges lie on their faces ---------------------------------------------------------------------

void QRT3DBoundingBoxRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag)
{
    // These points are packed as three floats each, unlike the vertices of indexed lines, which
    // are FloatsOfVertex apart.
    if (points && _measuresLines)
        ForEachSegment(count, kind, [&](int i, int j, int) { return AddSegment(points + 3 * i, points + 3 * j); });
}

void QRT3DBoundingBoxRender::DrawQRTViz3DLine(QRTViz3DLine* line)
{
    if (!line)
        return;
    float* points = nullptr;
    unsigned count = 0, kind = 0;
    line->Get(&points, &count, &kind);
    // The flag and a null array are dealt with there, so nothing is tested twice.
    ImmediateDraw3DLine(points, static_cast<int>(count), static_cast<int>(kind), QRTTessOrdinary);
}

void QRT3DBoundingBoxRender::Draw3DIndexedLine(QRT3DIndexedLineGP& line)
{
    float* vertices = nullptr;
    unsigned vertexCount = 0;
    line.GetVertices(vertices, vertexCount);
    QRT3DIndexedLineGPIterator indices(line);
    if (!vertices || !_measuresLines)
        return;
    // The segments run over positions in the index list, and each position is then looked up. With
    // indices 4, 7, 9 and 8 vertices, the segment between positions 0 and 1 joins vertices 4 and
    // 7, while the one between positions 1 and 2 is left out because 9 is out of range.
    ForEachSegment(static_cast<int>(indices.GetNbIndices()), line.GetLineType(), [&](int i, int j, int) {
        const unsigned from = indices.GetIndex(i), to = indices.GetIndex(j);
        return std::max(from, to) < vertexCount &&
               AddSegment(vertices + FloatsOfVertex * from, vertices + FloatsOfVertex * to);
    });
}

/// They have a size only where there are symbols.
void QRT3DBoundingBoxRender::ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType)
{
    if (!points || !_measuresMarkers || !_characterFont)
        return;
    for (int i = 0; i < count; ++i)
        AddPoint(points + 3 * i, Element::Marker);
}

void QRT3DBoundingBoxRender::DrawQRTViz3DMarker(QRTViz3DMarker* marker)
{
    if (!marker)
        return;
    float* points = nullptr;
    int count = 0;
    QRTSymbolType symbol{};
    marker->Get(&points, &count, &symbol);
    ImmediateDraw3DMarker(points, count, symbol);
}

// --- What depends on the view ----------------------------------------------------------------------------------------

template <class Primitive>
void QRT3DBoundingBoxRender::MeasureDynamic(Primitive& primitive)
{
    // The primitive is handed both the viewpoint and the viewport, so without either it isn't
    // measured.
    if (!_measuresDynamic || !_viewpoint || !_viewport || !(_measures2D || _filtersApply))
        return;
    // The primitive draws itself back into this render, so the immediate functions here run with
    // the lock held until the draw returns.
    const std::lock_guard guard(GetDynamicLock());
    primitive.ImmediateDraw(*this, _viewpoint, _viewport);
}

void QRT3DBoundingBoxRender::DrawDynamicGP(QRTDynamicGP& primitive)
{
    MeasureDynamic(primitive);
}

void QRT3DBoundingBoxRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive)
{
    MeasureDynamic(primitive);
}

// A box that wasn't found adds nothing. Corners count as surface, so texts and images don't depend
// on the flags for lines and markers.
void QRT3DBoundingBoxRender::AddCorners(const ScreenBox& box)
{
    if (box)
        for (const QRTMathPointf& corner : *box)
            AddPoint(corner.Data(), Element::Surface);
}

void QRT3DBoundingBoxRender::ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                           QRTAnchorPoint anchor, float size, int)
{
    AddCorners(FindText3D(*this, _viewpoint3D, _characterFont, point, text, anchor, size));
}

void QRT3DBoundingBoxRender::ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy,
                                                       int)
{
    AddCorners(FindImage3D(*this, _viewpoint3D, point, image, dx, dy));
}

// --- Drawings --------------------------------------------------------------------------------------------------------

void QRT3DBoundingBoxRender::Draw2DLine(QRT2DLineGP& line)
{
    // The flag has to be tested here: ImmediateDraw2DLine serves other shapes too and doesn't look
    // at it.
    if (_measuresLines)
        QRTRepRender::Draw2DLine(line);
}

void QRT3DBoundingBoxRender::Draw2DRectangle(QRT2DRectangleGP& rectangle)
{
    // A filled shape covers an area and counts even when lines don't; the same holds for polygons
    // and arcs.
    if (_measuresLines || rectangle.IsFilled())
        QRTRepRender::Draw2DRectangle(rectangle);
}

void QRT3DBoundingBoxRender::Draw2DPolygon(QRT2DPolygonGP& polygon)
{
    if (_measuresLines || polygon.IsFilled())
        QRTRepRender::Draw2DPolygon(polygon);
}

void QRT3DBoundingBoxRender::Draw2DArcCircle(QRT2DArcCircleGP& arc)
{
    Draw2DArcEllipse(arc);
}

void QRT3DBoundingBoxRender::Draw2DArcEllipse(QRT2DArcEllipseGP& arc)
{
    if (_measuresLines || arc.IsFilled())
        QRTRepRender::Draw2DArcEllipse(arc);
}

void QRT3DBoundingBoxRender::Draw2DGeometricText(QRT2DGeometricTextGP& text)
{
    if (!_measuresDynamic)
        return;
    // Four corners as pairs of x and y. AddFlatPoints tests _measures2D as well, so the text
    // counts only when both flags are set.
    float corners[8];
    text.GetBoundingBox(corners);
    AddFlatPoints(corners, 4);
}

// Takes pairs and lays them in the plane z = 0: the floats 3, 4, 5, 6 with a count of 2 give (3,
// 4, 0) and (5, 6, 0).
void QRT3DBoundingBoxRender::AddFlatPoints(const float* points, int count)
{
    if (!_measures2D || !points)
        return;
    for (int i = 0; i < count; ++i) {
        const float point[] = {points[2 * i], points[2 * i + 1], 0};
        AddPoint(point, Element::Surface);
    }
}

void QRT3DBoundingBoxRender::ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType)
{
    if (_measuresMarkers)
        AddFlatPoints(points, count);
}

void QRT3DBoundingBoxRender::ImmediateDraw2DLine(const float* points, int count, int, TessFlag)
{
    AddFlatPoints(points, count);
}

void QRT3DBoundingBoxRender::ImmediateDraw2DPolygon(const float* points, int count, int, int, const int*, const int*,
                                                    const int*, TessFlag)
{
    // The outermost points of a polygon are among its vertices, so the other arguments aren't
    // needed for its extent.
    AddFlatPoints(points, count);
}

void QRT3DBoundingBoxRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float*)
{
    AddFlatPoints(points, count);
}

void QRT3DBoundingBoxRender::ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                           QRTAnchorPoint anchor, float size, int flag,
                                                           const QRTGraphicAttributeSet*, const QRTGraphicAttributeSet*)
{
    // The point is read right below, so null has to be ruled out first.
    if (!_measures2D || !point)
        return;
    const float inSpace[] = {point[0], point[1], 0};
    // In a 3D view the text is measured as one that stands at z = 0; otherwise the 2D viewpoint
    // gives its size.
    if (_viewpoint3D)
        ImmediateDraw3DAnnotationText(inSpace, text, anchor, size, flag);
    else
        AddCorners(FindText2D(*this, _viewpoint2D, _characterFont, point, text, anchor, size));
}

void QRT3DBoundingBoxRender::ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int, int dx,
                                                       int dy)
{
    if (_measures2D && _viewpoint2D)
        AddCorners(FindImage2D(*this, _viewpoint2D, point, image, dx, dy));
}
