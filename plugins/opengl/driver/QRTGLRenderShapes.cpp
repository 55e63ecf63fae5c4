/*
 * Turns primitives in space into shapes on the painter's stage and draws these by number. A draw
 * method asks GetShape with the primitive's address as the key; only when the round doesn't know
 * that key does the lambda build the geometry through CardGeometry. DrawShape then chooses between
 * an effect and a plain look. While the drawing is closing, surfaces go to CloseWall instead.
 * Marks and simple rows of points aren't kept as shapes: they pass to the Immediate methods, which
 * get the bare coordinates.
 */
#include "looks/QRTGraphicMaterial.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/meshes/CardGeometry.h"
#include "opengl/shaders/ShaderTexts.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DIndexedLineGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizIndexed3DMarker.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/BodyLine.h"
#include "system/As.h"

namespace QRTInternal {

// Primitives that keep their geometry. Each becomes a shape once in a round, however often it is drawn.

/// `make` answers the shape where nobody has drawn it in this round.
template <class Make>
std::uint32_t QRTGLRender::GetShape(const void* key, Make make)
{
    Painter& painter = _drawing->GetPainter();
    const std::uint32_t known = painter.GetStage().FindShape(key);
    if (known != Shape::None)
        return known;
    const Shape made = make(CardGeometry(painter, *_picture->GetContext()->GetGPUStorageManager()));
    // An empty shape is stored as well, so a primitive with nothing to show isn't built again in
    // this round; DrawShape drops it by its count.
    return painter.GetStage().AddShape(key, made);
}

/// An effect over the picture is given as the material of a face that covers it.
void QRTGLRender::DrawShape(std::uint32_t number, Drawn drawn)
{
    // Nothing is drawn by number while closing; surfaces have gone to CloseWall before they get
    // here.
    if (_drawing->IsClosing())
        return;
    if (GetRenderMode() == PostEffect) {
        if (drawn == Drawn::Surface && _currentMaterial)
            DrawOverView(*_currentMaterial);
        return;
    }
    Painter& painter = _picture->GetContext()->GetPainter(); // as it is: the number holds
    const Shape& shape = painter.GetStage().GetShape(number);
    if (shape.count == 0)
        return;
    // Effects are for surfaces alone, and not for shapes that are lines or pipes marked as isLit.
    // Passes for shadows or depth fall through to the plain look, since only Picture and
    // MirroredScene count here.
    const bool mayHaveEffect = drawn == Drawn::Surface && !shape.isLit && _currentMaterial && _drawing->IsLit() &&
                               !_drawing->IsClosing() && // its cut faces are plain
                               (GetRenderMode() == Picture || GetRenderMode() == MirroredScene);
    // A material that is no shader isn't lost: it goes the other way, where GetLook settles how
    // the shape appears.
    if (mayHaveEffect && _currentMaterial->IsShader())
        DrawWithEffect(number, *_currentMaterial, IsHighlighted());
    else
        painter.Draw(number, GetLook(painter, drawn, GetKind(shape), &shape), GetInstance(painter));
}

// The silent flag is asked before GetShape, so a silent drawing doesn't even build the geometry.
template <class Make>
void QRTGLRender::DrawKept(const void* key, Drawn drawn, Make make)
{
    if (!_drawing->IsSilent())
        DrawShape(GetShape(key, make), drawn);
}

// ---- surfaces

std::uint32_t QRTGLRender::GetShape(QRT3DFaceGP& face)
{
    return GetShape(&face, [&](CardGeometry geometry) {
        int created;
        QRTVizVertexBuffer* const points = face.GetVertexBuffer();
        // Both the points and the triangles are needed. If either is missing the empty shape is
        // kept, which draws nothing.
        const auto triangles = static_cast<QRTViz3DFace*>(face.GetVizPrimitive(created));
        return points && triangles ? geometry.GetFace(*points, *triangles, &face) : Shape();
    });
}

// While closing, the shape number isn't read, so callers may pass Shape::None. A face hands over
// its triangles and points, any other surface itself. A face that lacks triangles or points adds
// no wall: the second branch asks for surfaces that are no faces, not for what the first one left
// over.
void QRTGLRender::DrawSurface(QRT3DBoundingGP& surface, std::uint32_t shape)
{
    if (_drawing->IsClosing()) {
        int created;
        auto* const face = As<QRT3DFaceGP>(&surface);
        auto* const triangles = face ? static_cast<QRTViz3DFace*>(face->GetVizPrimitive(created)) : nullptr;
        const QRTVizVertexBuffer* const buffer = surface.GetVertexBuffer();
        const bool haveCoordinates = buffer && buffer->HasTextures();
        if (triangles && buffer)
            CloseWall({triangles, buffer, nullptr}, haveCoordinates);
        else if (!face)
            CloseWall({nullptr, nullptr, &surface}, haveCoordinates);
        return;
    }
    DrawShape(shape, Drawn::Surface);
}

void QRTGLRender::Draw3DFace(QRT3DFaceGP& face)
{
    // CloseTogether comes first and may take the face over; then nothing more is done with it
    // here. While closing, GetShape is left out, as DrawSurface needs no shape then.
    if (!_drawing->AreWallsSilent() && !CloseTogether(face))
        DrawSurface(face, _drawing->IsClosing() ? Shape::None : GetShape(face));
}

void QRTGLRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    Draw3DFace(face);
}

void QRTGLRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    QRTVizVertexBuffer* const points = GetCurrentVertexBuffer();
    if (face && points && _drawing->IsClosing())
        return CloseWall({face, points, nullptr}, points->HasTextures());
    // The key is the face alone, while its points come from the current vertex buffer. Within a
    // round the shape therefore keeps the points that were current when it was first drawn.
    if (face && points)
        DrawKept(face, Drawn::Surface, [&](CardGeometry geometry) { return geometry.GetFace(*points, *face); });
}

/// Texture coordinates of a cylinder come by circles: both ends, then both sides. Its points come as the first end, pairs
/// of the side, and the second end turned round; those of some cylinders begin with the last one.
static std::vector<float> SortCoordinates(QRT3DCylinderGP& cylinder)
{
    float *coordinates, *circle, *normals, axis[3], unit[3];
    int count;
    cylinder.GetTextureCoordinates(&coordinates);
    cylinder.Get(&circle, &count, &normals, axis, unit);
    std::vector<float> sorted;
    if (!coordinates || count == 0)
        return sorted;
    // The first point of the circle is compared exactly with the first vertex of the surface
    // lists. If they differ, the vertices run from the last point of the circle back to the first,
    // and the coordinates must follow.
    const bool isForward = std::equal(circle, circle + 3, SurfaceLists(cylinder).vertices);

    // Copies the three floats of one point. Rings lie one after another, count points each: with 4
    // points, point 1 of ring 2 is at 2 * 4 + 1 = 9 forward and at 2 * 4 + 4 - 1 - 1 = 10
    // backward, so its floats start at 27 or 30.
    const auto add = [&](int ring, int point, bool forward) {
        const int at = ring * count + (forward ? point : count - 1 - point);
        sorted.insert(sorted.end(), coordinates + 3 * at, coordinates + 3 * at + 3);
    };
    for (int i = 0; i < count; ++i)
        add(0, i, isForward);
    // Rings 2 and 3 are the two borders of the side and alternate here, point by point, to match
    // the pairs of vertices.
    for (int i = 0; i < count; ++i) {
        add(2, i, isForward);
        add(3, i, isForward);
    }
    // The second end runs against the first, whichever way that one goes. In all, 4 * count points
    // come out, so 16 for a circle of 4.
    for (int i = 0; i < count; ++i)
        add(1, i, !isForward);
    return sorted;
}

void QRTGLRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    // The coordinates are sorted inside the lambda, so this work too is done once in a round. A
    // cylinder without them passes an empty list to Unfold.
    if (!_drawing->AreWallsSilent())
        DrawSurface(cylinder, GetShape(&cylinder, [&](CardGeometry geometry) {
                        return geometry.Unfold(cylinder, SortCoordinates(cylinder));
                    }));
}

void QRTGLRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    if (_drawing->AreWallsSilent())
        return;
    // Only a pipe with texture coordinates is unfolded, with a copy of them; without any, GetPipe
    // makes the shape from the pipe alone.
    const std::uint32_t shape = GetShape(&pipe, [&](CardGeometry geometry) {
        float *coordinates, *places;
        int allocated, count;
        pipe.GetTextureCoordinates(&coordinates);
        if (!coordinates)
            return geometry.GetPipe(pipe);
        pipe.GetVertices(&allocated, &places, &count);
        pipe.ClearVertices(&allocated, &places, &count);
        return geometry.Unfold(pipe, std::vector(coordinates, coordinates + count));
    });
    DrawSurface(pipe, shape);
}

// ---- lines and points

std::uint32_t QRTGLRender::GetShape(QRT3DEdgeGP& edge)
{
    return GetShape(&edge, [&](CardGeometry geometry) {
        int created;
        QRTVizVertexBuffer* const points = edge.GetVertexBuffer();
        const auto line = static_cast<QRTViz3DEdge*>(edge.GetVizPrimitive(created));
        return points && line ? geometry.GetEdge(*points, *line, &edge) : Shape();
    });
}

void QRTGLRender::Draw3DEdge(QRT3DEdgeGP& edge)
{
    if (!_drawing->IsSilent())
        DrawShape(GetShape(edge), Drawn::Edge);
}

void QRTGLRender::DrawQRTViz3DEdge(QRTViz3DEdge* edge)
{
    QRTVizVertexBuffer* const points = GetCurrentVertexBuffer();
    if (edge && points)
        DrawKept(edge, Drawn::Edge, [&](CardGeometry geometry) { return geometry.GetEdge(*points, *edge); });
}

std::uint32_t QRTGLRender::GetShape(QRT3DLineGP& line)
{
    return GetShape(&line, [&](CardGeometry geometry) { return geometry.GetLine(line); });
}

void QRTGLRender::Draw3DLine(QRT3DLineGP& line)
{
    if (_drawing->AreWallsSilent())
        return;
    // A line that stands for a body lets the body draw itself while closing, since a line has no
    // walls to close. The cast rests on the comparison of the meta objects, which must be equal: a
    // class derived from BodyLine isn't taken.
    if (_drawing->IsClosing() && line.GetMetaObject() == BodyLine::MetaObject())
        if (QRTGraphicPrimitive* const body = static_cast<const BodyLine&>(line).GetBody())
            return body->Draw(*this);
    const std::uint32_t number = GetShape(line);
    // The shape has to exist before its kind can be asked, so it is made even if the shadow passes
    // then skip it.
    const Shape& shape = _picture->GetContext()->GetPainter().GetStage().GetShape(number);
    if (shape.isLit && shape.mode == GL_LINES && (GetRenderMode() == GroundShadow || GetRenderMode() == LightDepth))
        return; // it may be much thinner than a pixel of the shadow
    // The order of the questions matters: a lit line counts as a surface even if it has starts.
    // DrawShape still gives it no effect, because it is lit.
    DrawShape(number, shape.isLit       ? Drawn::Surface
                      : shape.hasStarts ? Drawn::Edge // of a body
                                        : Drawn::Line);
}

void QRTGLRender::Draw3DMarker(QRT3DMarkerGP& marker)
{
    float* points;
    int count;
    QRTSymbolType symbol;
    marker.Get(&points, &count, &symbol);
    ImmediateDraw3DMarker(points, count, symbol);
}

void QRTGLRender::Draw3DIndexedLine(QRT3DIndexedLineGP& line)
{
    // Places are three floats a point, and the indices are read as unsigned numbers. The type of
    // the line goes along, so that the geometry knows how the points are joined.
    DrawKept(&line, Drawn::Line, [&](CardGeometry geometry) {
        float* places;
        void* indices;
        unsigned placeCount, count;
        unsigned char areNumbers, width;
        line.GetVertices(places, placeCount);
        line.GetIndices(indices, count, areNumbers, width);
        return geometry.GetLine(places, placeCount, 3, line.GetLineType(),
                                {static_cast<const unsigned*>(indices), count}, areNumbers != 0);
    });
}

void QRTGLRender::DrawQRTViz3DLine(QRTViz3DLine* line)
{
    float* points;
    unsigned count, kind;
    if (!line)
        return;
    // The pointer is checked before Get fills the three values, which have no value of their own
    // until then.
    line->Get(&points, &count, &kind);
    ImmediateDraw3DLine(points, static_cast<int>(count), static_cast<int>(kind), QRTTessOrdinary);
}

void QRTGLRender::DrawQRTViz3DMarker(QRTViz3DMarker* marker)
{
    float* points;
    int count;
    QRTSymbolType symbol;
    if (!marker)
        return;
    marker->Get(&points, &count, &symbol);
    ImmediateDraw3DMarker(points, count, symbol);
}

void QRTGLRender::DrawQRTVizIndexed3DMarker(QRTVizIndexed3DMarker* marker)
{
    const QRTVizVertexBuffer* const points = GetCurrentVertexBuffer();
    unsigned index;
    QRTSymbolType symbol;
    if (!marker || !points)
        return;
    marker->Get(index, &symbol);
    // An index past the end of the current buffer draws nothing. Vertices are three floats each,
    // so index 5 starts at float 15; the product is taken in size_t, so that a large index doesn't
    // wrap round in 32 bits.
    if (index < points->GetNumberOfVertices())
        ImmediateDraw3DMarker(points->GetVertices() + std::size_t{3} * index, 1, symbol);
}

} // namespace QRTInternal
