/*
 * Takes each primitive one step further: its data is unpacked for an Immediate operation, or a
 * textured, buffered or UV variant goes to a plainer operation for the same shape. The chains end
 * in empty bodies, so a render that supplies only the ends gets the steps before them for nothing,
 * and one that knows better can step in earlier. Paths come in through DrawPath or DrawPathes,
 * which put BeginDraw and EndDraw around DrawOnePath. GetRefinementEngine prepares the engine for
 * renders that refine, and the box tests answer 0.
 */
#include "foundation/PathVisit.h"
#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTRender.h"
#include "foundation/QRTRepPath.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DArcEllipseGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DLineGP.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives2d/QRT2DPolygonGP.h"
#include "primitives2d/QRT2DQuadStripGP.h"
#include "primitives2d/QRT2DRectangleGP.h"
#include "primitives3d/QRT3DIndexedLineGPVBO.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DMirrorGP.h"
#include "primitives3d/compact/QRTVizPrimitive.h"
#include "primitives3d/compact/QRTVizPrimitiveSet.h"
#include "tessellation/QRTRefinementEngine.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DLine.h"
#include "viewpoints/QRTViewpoint.h"

// What becomes of a primitive in a render that doesn't say otherwise: it is handed on in a simpler form, or nothing.

// --- Paths -----------------------------------------------------------------------------------------------------------

/// Reps that stand for the elements of a path are drawn each for itself; of others the first leads to the rest.
void QRTRender::DrawOnePath(QRTRepPath& path, int furtiveLevel)
{
    if (!path.IsValid())
        return; // without its end it would show all that hangs beside it
    // One is added so that a furtive path differs from the 0 set at the end, even when the level
    // given is 0.
    if (path.GetFurtive())
        SetFurtive(furtiveLevel + 1);
    // NextChildRep goes on from where the path stands, so the walk has to be set back to the top
    // first.
    path.InitToTopRep();
    if (QRTRep* rep = path.NextChildRep()) {
        // Asked of the first rep only, before the loop below moves rep on. A path of a single rep
        // never counts as one of elements.
        const bool holdsElements = path.Size() > 1 && (rep->IsAKindOf("QRTVizBasePathElementRep") ||
                                                       rep->IsAKindOf("QRTVizBasePathElement2DRep"));
        // Only the first rep can be drawn the way of the scene; further elements are always drawn
        // through DrawPath.
        if (path.IsAsInScene())
            QRTInternal::DrawAlongPath(*rep, *this, 0, path);
        else
            rep->DrawPath(*this, 0, path);
        // The order of the test matters: without elements the path isn't moved on at all.
        while (holdsElements && (rep = path.NextChildRep()))
            rep->DrawPath(*this, 0, path);
        InheritElementType(QRTDefault, 0); // leaves may have left theirs
    }
    // Back to 0, not to the former level, so that the next path in DrawPathes starts without it.
    if (path.GetFurtive())
        SetFurtive(0);
}

// showSpace is set before BeginDraw, so that whatever BeginDraw does can already rely on it.
void QRTRender::DrawPath(QRTRepPath& path, QRTViewpoint& viewpoint, int furtiveLevel)
{
    showSpace = viewpoint.IsShowSpace();
    BeginDraw(viewpoint);
    DrawOnePath(path, furtiveLevel);
    EndDraw(viewpoint);
}

// All paths share one BeginDraw and EndDraw, and so one viewpoint. An empty list still runs both.
void QRTRender::DrawPathes(list<QRTRepPath>& paths, QRTViewpoint& viewpoint, int furtiveLevel)
{
    showSpace = viewpoint.IsShowSpace();
    BeginDraw(viewpoint);
    // The list itself keeps the place of the walk, so nothing called while drawing may walk the
    // same list.
    paths.Start();
    while (QRTRepPath* const path = paths.Next())
        DrawOnePath(*path, furtiveLevel);
    EndDraw(viewpoint);
}

// --- 2D --------------------------------------------------------------------------------------------------------------

void QRTRender::Draw2DMarker(QRT2DMarkerGP& marker)
{
    // Get hands out a pointer to the points, which go on to the immediate operation without being
    // copied here.
    float* points;
    int count;
    QRTSymbolType symbol;
    marker.Get(&points, &count, &symbol);
    ImmediateDraw2DMarker(points, count, symbol);
}

void QRTRender::Draw2DLine(QRT2DLineGP& line)
{
    float* points;
    int count, kind;
    line.Get(&points, &count, &kind);
    float scale;
    // The scale has to be known first, as GetTessStatus judges the line by it.
    GetToleranceScale(scale);
    ImmediateDraw2DLine(points, count, kind, line.GetTessStatus(scale));
}

void QRTRender::Draw2DRectangle(QRT2DRectangleGP& rectangle)
{
    float *minimum, *maximum;
    int fill;
    rectangle.Get(&minimum, &maximum, &fill);
    // Goes round the outline from the maximum: a rectangle from 0, 0 to 4, 2 gives 4, 2, then 4,
    // 0, then 0, 0, then 0, 2. Any other order of neighbours would cross the sides.
    const float corners[] = {maximum[0], maximum[1], maximum[0], minimum[1],
                             minimum[0], minimum[1], minimum[0], maximum[1]};
    // No groups, so the four corners are taken in their order and the arrays for types, sizes and
    // indices can be null.
    ImmediateDraw2DPolygon(corners, 4, fill, 0, nullptr, nullptr, nullptr, QRTTessOrdinary);
}

void QRTRender::Draw2DQuadStrip(QRT2DQuadStripGP& strip)
{
    float *points, *colors;
    int count;
    strip.Get(&points, &count, &colors);
    ImmediateDraw2DQuadStrip(points, count, colors);
}

void QRTRender::Draw2DPolygon(QRT2DPolygonGP& polygon)
{
    float* points;
    int count, fill, groups, *types, *sizes, *indices;
    polygon.Get(&points, &count, &fill, &groups, &types, &sizes, &indices);
    // With groups the number of points has to be asked for separately; the count from Get is used
    // only for a polygon without them.
    ImmediateDraw2DPolygon(points, groups ? polygon.GetPointCount() : count, fill, groups, types, sizes, indices,
                           QRTTessOrdinary);
}

// Text and arcs aren't broken down into lines here. They go to DrawDynamicGP, which is empty in
// this class, so they show only in a render that supplies it or takes them directly.
void QRTRender::Draw2DGeometricText(QRT2DGeometricTextGP& text)
{
    DrawDynamicGP(text);
}

void QRTRender::Draw2DArcCircle(QRT2DArcCircleGP& arc)
{
    DrawDynamicGP(arc);
}

void QRTRender::Draw2DArcEllipse(QRT2DArcEllipseGP& arc)
{
    DrawDynamicGP(arc);
}

// Nothing is cut off by default. A render that supplies one of the two will want the other, as
// they enclose what is drawn between them.
void QRTRender::DrawScissor(float*, const QRTGraphicAttributeSet&) {}
void QRTRender::EndDrawScissor() {}

// --- 3D --------------------------------------------------------------------------------------------------------------

void QRTRender::Draw3DIndexedLine(QRT3DIndexedLineGP&) {}
// Edges, faces and planar faces are where many of the variants below end up. A render that
// supplies these three gets the buffered edge, the mirror and the textured faces with them.
void QRTRender::Draw3DEdge(QRT3DEdgeGP&) {}
void QRTRender::Draw3DFace(QRT3DFaceGP&) {}
// Unlike the single buffered face, a set of them isn't passed on to Draw3DFace.
void QRTRender::Draw3DBufferedFaces(QRT3DFaceGP**, int, int*) {}
void QRTRender::Draw3DPlanarFace(QRT3DPlanarFaceGP&) {}
void QRTRender::Draw3DCylinder(QRT3DCylinderGP&, int) {}
void QRTRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP&) {}
void QRTRender::DrawLightSource(QRT3DLightSourceGP&) {}
void QRTRender::DrawDynamicGP(QRTDynamicGP&) {}

// The buffered line is passed as the indexed line it also is, so a render without buffers needs no
// case for it.
void QRTRender::Draw3DBufferedIndexedLine(QRT3DIndexedLineGPVBO& line)
{
    Draw3DIndexedLine(line);
}

void QRTRender::Draw3DMarker(QRT3DMarkerGP& marker)
{
    float* points;
    int count;
    QRTSymbolType symbol;
    marker.Get(&points, &count, &symbol);
    ImmediateDraw3DMarker(points, count, symbol);
}

// The 2D line does the same, only that here the points, their number and the line type are asked
// for one by one.
void QRTRender::Draw3DLine(QRT3DLineGP& line)
{
    float scale;
    GetToleranceScale(scale);
    ImmediateDraw3DLine(line.GetPoints(), line.GetNbPoints(), line.GetLineType(), line.GetTessStatus(scale));
}

// A mirror that reflects nothing is still a planar face and is drawn as one.
void QRTRender::Draw3DMirror(QRT3DMirrorGP& mirror)
{
    Draw3DPlanarFace(mirror);
}

void QRTRender::Draw3DBufferedEdge(QRT3DEdgeGP& edge)
{
    Draw3DEdge(edge);
}

// Edges are numbered from first: with first 10 the edge at index 2 is tested as element 12. Null
// entries are skipped, but they keep their number, so the edges behind them aren't renumbered.
void QRTRender::Draw3DEdges(QRT3DEdgeGP** edges, int count, int first)
{
    for (int i = 0; i < count; ++i)
        if (edges[i] && IsDrawable(first + i))
            Draw3DEdge(*edges[i]);
}

// The types are ignored and, other than for edges, IsDrawable isn't asked for each face. Null
// entries are skipped.
void QRTRender::Draw3DFaces(QRT3DFaceGP** faces, int count, int*)
{
    for (int i = 0; i < count; ++i)
        if (faces[i])
            Draw3DFace(*faces[i]);
}

void QRTRender::Draw3DBufferedFace(QRT3DFaceGP& face, int)
{
    Draw3DFace(face);
}

// --- 3D with a texture -----------------------------------------------------------------------------------------------

void QRTRender::Draw3DFace1DTexture(QRT3DFaceGP& face)
{
    // The texture is dropped and the shape kept, so a render without textures still shows the
    // face.
    Draw3DFace(face);
}

void QRTRender::Draw3DFace2DTexture(QRT3DFaceGP& face)
{
    Draw3DFace(face);
}

void QRTRender::Draw3DFaceMultiTexture(QRT3DFaceGP& face)
{
    Draw3DFace(face);
}

void QRTRender::Draw3DFaces1DTexture(QRT3DFaceGP** faces, int count, int* types)
{
    // Passes the types on, though Draw3DFaces here ignores them; a render that supplies
    // Draw3DFaces may need them.
    Draw3DFaces(faces, count, types);
}

void QRTRender::Draw3DFaces2DTexture(QRT3DFaceGP** faces, int count, int* types)
{
    Draw3DFaces(faces, count, types);
}

void QRTRender::Draw3DFacesMultiTexture(QRT3DFaceGP** faces, int count, int* types)
{
    Draw3DFaces(faces, count, types);
}

void QRTRender::Draw3DBufferedFace1DTexture(QRT3DFaceGP& face, int)
{
    Draw3DFace(face);
}

void QRTRender::Draw3DBufferedFace2DTexture(QRT3DFaceGP& face, int)
{
    Draw3DFace(face);
}

void QRTRender::Draw3DBufferedFaceMultiTexture(QRT3DFaceGP& face, int)
{
    // Takes the step over Draw3DFaceMultiTexture, so a render that supplies only that one is used
    // for buffered faces too. The 1D and 2D variants above go straight to Draw3DFace.
    Draw3DFaceMultiTexture(face);
}

void QRTRender::Draw3DPlanarFace1DTexture(QRT3DPlanarFaceGP& face)
{
    Draw3DPlanarFace(face);
}

void QRTRender::Draw3DPlanarFace2DTexture(QRT3DPlanarFaceGP& face)
{
    Draw3DPlanarFace(face);
}

void QRTRender::Draw3DPlanarFaceMultiTexture(QRT3DPlanarFaceGP& face)
{
    Draw3DPlanarFace(face);
}

// Textured cylinders and pipes don't fall back on the plain ones as faces do. A render that draws
// Draw3DCylinder or Draw3DCurvedPipe has to supply these as well, or the textured ones stay away.
void QRTRender::Draw3DCylinder1DTexture(QRT3DCylinderGP&, int) {}
void QRTRender::Draw3DCylinder2DTexture(QRT3DCylinderGP&, int) {}
void QRTRender::Draw3DCylinderMultiTexture(QRT3DCylinderGP&, int) {}
void QRTRender::Draw3DCurvedPipe1DTexture(QRT3DCurvedPipeGP&) {}
void QRTRender::Draw3DCurvedPipe2DTexture(QRT3DCurvedPipeGP&) {}
void QRTRender::Draw3DCurvedPipeMultiTexture(QRT3DCurvedPipeGP&) {}

// --- Packed primitives -----------------------------------------------------------------------------------------------

void QRTRender::DrawQRTViz3DFace(QRTViz3DFace*) {}
// These two do nothing, while the variant for several textures below falls back on the plain face.
void QRTRender::DrawQRTViz3DFace1DTexture(QRTViz3DFace*) {}
void QRTRender::DrawQRTViz3DFace2DTexture(QRTViz3DFace*) {}
void QRTRender::DrawQRTViz3DEdge(QRTViz3DEdge*) {}
void QRTRender::DrawQRTViz3DLine(QRTViz3DLine*) {}
void QRTRender::DrawQRTViz3DMarker(QRTViz3DMarker*) {}
void QRTRender::DrawQRTVizIndexed3DMarker(QRTVizIndexed3DMarker*) {}
void QRTRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive&) {}
void QRTRender::DrawPrimitiveSet(QRTVizPrimitiveSet*) {}

// Here the primitives draw themselves and call back the operations of this render; the form
// without a viewpoint does nothing. A null set ends the loop before its first step, and null
// primitives are passed over.
void QRTRender::DrawPrimitiveSet(QRTVizPrimitiveSet* set, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport)
{
    for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i)
        if (QRTVizPrimitive* const primitive = set->GetPrimitive(i))
            primitive->Draw(*this, viewpoint, viewport);
}

void QRTRender::DrawQRTViz3DFaceMultiTexture(QRTViz3DFace* face)
{
    DrawQRTViz3DFace(face);
}

// --- Primitives that can be refined ----------------------------------------------------------------------------------

QRTRef<QRTRefinementEngine> QRTRender::GetRefinementEngine(QRT3DViewpoint* viewpoint, QRT3DViewport* viewport) const
{
    // Null means that this render doesn't refine, so callers have to test the result.
    if (!_refinement)
        return nullptr;
    const auto engine =
        QRTRef<QRTRefinementEngine>::Take(QRTRefinementEngine::GetEngine(QRTUsualEngine, QRTSharedEngine));
    // Everything is set again on each call, since viewpoint and viewport come from the caller and
    // quality, pixel and scale may have changed in the render since.
    engine->SetQuality(_quality);
    engine->SetPixel(GetEvenPixel());
    engine->SetScale(_scaleFactor);
    engine->SetViewpoint(viewpoint);
    engine->SetViewport(viewport);
    // Starts without a texture; a caller that draws with one has to set the dimension afterwards.
    engine->SetTextureDimension(0);
    return engine;
}

// The unrefined form: the UV primitive is drawn as the ordinary one it is based on, with the
// points it already has.
void QRTRender::DrawQRTVizUV3DFace(QRTVizUV3DFace* face)
{
    DrawQRTViz3DFace(face);
}

void QRTRender::DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge)
{
    DrawQRTViz3DEdge(edge);
}

void QRTRender::DrawQRTVizUV3DLine(QRTVizUV3DLine* line)
{
    DrawQRTViz3DLine(line);
}

// Drops the viewpoint and viewport that refining would need and goes on to the form without them.
// A render can therefore step in at three places: here, at the UV form or at the ordinary face.
void QRTRender::DrawQRTVizUV3DFace(QRTVizUV3DFace* face, QRT3DViewpoint*, QRT3DViewport*)
{
    DrawQRTVizUV3DFace(face);
}

void QRTRender::DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge, QRT3DViewpoint*, QRT3DViewport*)
{
    DrawQRTVizUV3DEdge(edge);
}

void QRTRender::DrawQRTVizUV3DLine(QRTVizUV3DLine* line, QRT3DViewpoint*, QRT3DViewport*)
{
    DrawQRTVizUV3DLine(line);
}

// --- Immediate operations --------------------------------------------------------------------------------------------

void QRTRender::ImmediateDraw3DPolyline(const float* points, int count, TessFlag flag)
{
    // A polyline is a line of kind 1, so a render that draws lines needs nothing extra for it.
    ImmediateDraw3DLine(points, count, 1, flag);
}

void QRTRender::ImmediateDraw2DPolyline(const float* points, int count, TessFlag flag)
{
    ImmediateDraw2DLine(points, count, 1, flag);
}

// The ends of the chains. Markers, lines, polygons and strips unpacked above arrive here and
// vanish unless the render supplies the operation.
void QRTRender::ImmediateDraw3DMarker(const float*, int, QRTSymbolType) {}
void QRTRender::ImmediateDraw3DLine(const float*, int, int, TessFlag) {}
void QRTRender::ImmediateDraw3DAnnotationText(const float*, const QRTUnicodeString&, QRTAnchorPoint, float, int) {}
void QRTRender::ImmediateDraw3DImagePixel(const float*, const QRTPixelImage*, int, int, int) {}
void QRTRender::ImmediateDraw2DMarker(const float*, int, QRTSymbolType) {}
void QRTRender::ImmediateDraw2DLine(const float*, int, int, TessFlag) {}
void QRTRender::ImmediateDraw2DAnnotationText(const float*, const QRTUnicodeString&, QRTAnchorPoint, float, int,
                                              const QRTGraphicAttributeSet*, const QRTGraphicAttributeSet*)
{}
void QRTRender::ImmediateDraw2DImagePixel(const float*, const QRTPixelImage*, int, int, int) {}
void QRTRender::ImmediateDraw2DPolygon(const float*, int, int, int, const int*, const int*, const int*, TessFlag) {}
void QRTRender::ImmediateDraw2DQuadStrip(const float*, int, const float*) {}
void QRTRender::ImmediateDraw2DGeomText(QRTFont*, const QRTUnicodeString&, QRT2DGeomTextAttributeSet&, float, int) {}
void QRTRender::ImmediateDraw2DNurbsOrPolyBezier(int, const float*, int, const float*, int, float, float, const float*,
                                                 const float*, int)
{}
void QRTRender::ImmediateDrawTriangle(float*, float*, float*) {}
void QRTRender::ImmediateDrawOcclusionBox(float, float, float, float, float, float) {}
void QRTRender::ImmediateDrawVoxelTree(QRTVizVoxelGP*, int, int, float) {}
// The image is left as it came, so a caller can't take it for filled.
void QRTRender::ReadFrontBuffer(const int*, QRTPixelImage*) {}

// --- Box tests, for renders that have a box ----------------------------------------------------------------------------

int QRTRender::CheckTriangleVersusBox(const float*, const QRT4x4Matrix*, float)
{
    // Without a box nothing is tested: all four answer 0, whatever geometry or matrix they are
    // given.
    return 0;
}

int QRTRender::CheckTriangleStripVersusBox(const float*, int, const void*, int, const QRT4x4Matrix*, float)
{
    return 0;
}

int QRTRender::CheckTriangleFanVersusBox(const float*, int, const void*, int, const QRT4x4Matrix*, float)
{
    return 0;
}

int QRTRender::CheckPolylineVersusBox(const float*, int, int, const void*, int, int, const QRT4x4Matrix*, float)
{
    return 0;
}
