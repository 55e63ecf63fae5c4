/*
 * Draws faces, edges and lines as finely as a refinement engine cuts them. DrawRefined sets the
 * callbacks, lets the engine run, gathers the pieces it hands over and stages them as one shape.
 * If there is no engine or it fails, the caller draws the same primitive the plain way. While
 * solids are being closed, faces go the plain way at once.
 */
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/meshes/CardGeometry.h"
#include "opengl/shaders/ShaderTexts.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "tessellation/QRTRefinementEngine.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DLine.h"

#include <algorithm>

namespace QRTInternal {

// Curves and surfaces that are cut as finely as the view needs. Where nothing needs to be finer they are drawn as they are.

namespace {

/// What the engine hands over, piece after piece, as one shape.
struct Refined
{
    // Points and corners grow over all pieces of a primitive, while the numbers below begin anew
    // with each indexed piece.
    std::vector<ShapePoint> points;
    std::vector<std::uint32_t> corners;
    std::vector<std::uint32_t> numbers; // of the points that pieces share with the mesh, in the shape
    bool hasCoordinates = false;

    /// The corners of a piece, and a point for each that they name.
    template <class Write>
    void Add(const void* indices, std::uint32_t indexType, std::size_t count, Write write)
    {
        // The cast is for the constructor's sake; the list is only read here.
        const PackedIndices list(const_cast<void*>(indices), indexType, count);
        // With 100 points already there, a piece with indices 7, 9, 7 needs ten numbers. 7 becomes
        // 100, 9 becomes 101, and the corners are 100, 101, 100. Points that no corner names are
        // not copied.
        numbers.assign(list.GetLargest() + std::size_t{1}, Shape::None);
        for (std::size_t i = 0; i < count; ++i) {
            const std::uint32_t index = list.Get(i);
            if (numbers[index] == Shape::None) {
                numbers[index] = static_cast<std::uint32_t>(points.size());
                write(points.emplace_back(), index);
            }
            corners.push_back(numbers[index]);
        }
    }
    static void Take(void* client, QRTRefinementEngine::MeshCBData& mesh)
    {
        // The low two bits tell how many coordinates a point has. That is the step through the
        // list, though at most two are copied; without textures it is 0 and none are.
        const unsigned dimension = mesh.textures ? mesh.flags & 3 : 0;
        Refined& refined = *static_cast<Refined*>(client);
        refined.hasCoordinates = dimension > 0;
        refined.Add(mesh.triangles, mesh.indexType, std::size_t{3} * mesh.triangleCount,
                    [&](ShapePoint& point, std::size_t i) {
                        std::copy_n(mesh.vertices + 3 * i, 3, point.place);
                        // One normal for the whole face goes before normals for each point. With
                        // neither, the normal stays as the new point has it.
                        if (mesh.faceNormal || mesh.normals)
                            std::copy_n(mesh.faceNormal ? mesh.faceNormal : mesh.normals + 3 * i, 3, point.normal);
                        std::copy_n(mesh.textures + i * dimension, std::min(dimension, 2u), point.coordinates);
                    });
    }
    static void Take(void* client, QRTRefinementEngine::BarsCBData& bars)
    {
        Refined& refined = *static_cast<Refined*>(client);
        const auto write = [&](ShapePoint& point, std::size_t i) { std::copy_n(bars.points + 3 * i, 3, point.place); };
        if (bars.indices) {
            refined.Add(bars.indices, bars.indexType, bars.count, write);
            return;
        }
        // Bars without indices are one connected line. Four points that begin at 10 give the pairs
        // 10-11, 11-12, 12-13; a single point gives no corners.
        const auto first = static_cast<std::uint32_t>(refined.points.size());
        for (std::uint32_t i = 0; i < bars.count; ++i) {
            write(refined.points.emplace_back(), i);
            if (i > 0)
                refined.corners.insert(refined.corners.end(), {first + i - 1, first + i});
        }
    }
};

} // namespace

// The result tells whether the primitive is dealt with, not whether anything was drawn. False asks
// the caller to draw it plainly.
template <class Refine>
bool QRTGLRender::DrawRefined(QRT3DViewpoint* viewpoint, QRT3DViewport* viewport, Drawn drawn, Refine refine)
{
    const auto engine = GetRefinementEngine(viewpoint, viewport);
    if (!engine)
        return false;
    Refined refined;
    // The engine gets the address of this local, which therefore has to outlive the call of
    // refine.
    engine->SetMeshCallback(Refined::Take, &refined);
    engine->SetBarsCallback(Refined::Take, &refined);
    // Nothing is staged yet, so pieces gathered before a failure are dropped and the plain drawing
    // does not come on top of them.
    if (FAILED(refine(*engine)))
        return false;
    // Empty or silent still counts as done, or the caller would draw the unrefined primitive.
    if (refined.corners.empty() || _drawing->IsSilent())
        return true;
    Painter& painter = _drawing->GetPainter();
    Shape shape;
    shape.mode = drawn == Drawn::Surface ? GL_TRIANGLES : GL_LINES;
    shape.isOneLine = drawn == Drawn::Line;
    std::copy(refined.points.begin(), refined.points.end(),
              painter.GetStage().AddPoints(refined.points.size(), shape).begin());
    // The corners count from the first point of this shape, as Refined numbered them, so the
    // points are staged as one run in the same order.
    painter.GetStage().AddCorners(refined.corners, shape);
    shape.hasCoordinates = refined.hasCoordinates;
    DrawShape(painter.GetStage().AddShape(nullptr, shape), drawn);
    return true;
}

void QRTGLRender::DrawQRTVizUV3DFace(QRTVizUV3DFace* face, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport)
{
    // The look of the cut has to be set before the face is drawn below.
    if (const SolidWalls* const walls = _drawing->IsClosing() ? _drawing->GetSolid().TakeWalls() : nullptr)
        SetLookOfCut(*walls);
    QRTVizVertexBuffer* const points = GetCurrentVertexBuffer();
    if (_drawing->IsClosing())
        return DrawQRTViz3DFace(face);
    if (!DrawRefined(viewpoint, viewport, Drawn::Surface, [&](QRTRefinementEngine& engine) {
            // The engine is told the number of coordinates before it refines, 0 if there are no
            // points or no textures.
            engine.SetTextureDimension(points && points->GetTextures() ? points->GetNumberOfTextureCoordinates() : 0);
            return engine.RefineFace(face, points);
        }))
        DrawQRTViz3DFace(face);
}

void QRTGLRender::DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport)
{
    if (!DrawRefined(viewpoint, viewport, Drawn::Line,
                     [&](QRTRefinementEngine& engine) { return engine.RefineEdge(edge, GetCurrentVertexBuffer()); }))
        DrawQRTViz3DEdge(edge);
}

// Unlike faces and edges, a line is refined without the current vertex buffer.
void QRTGLRender::DrawQRTVizUV3DLine(QRTVizUV3DLine* line, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport)
{
    if (!DrawRefined(viewpoint, viewport, Drawn::Line,
                     [&](QRTRefinementEngine& engine) { return engine.RefineLine(line); }))
        DrawQRTViz3DLine(line);
}

} // namespace QRTInternal
