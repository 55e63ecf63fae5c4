/*
 * Lets a refinement engine produce the finer triangles and bars of a primitive and picks those as
 * they arrive. Each draw method hands its refine call to the template, which sets the callbacks,
 * runs the call and then adds what was met. Triangles take the same way through PickTextured as
 * unrefined faces, bars go to a NearestPiece, and an answer of false sends the draw method back to
 * the plain form.
 */
#include "picking/NearestPiece.h"
#include "primitives3d/compact/PackedIndices.h"
#include "tessellation/QRTRefinementEngine.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DLine.h"

using namespace QRTInternal;

// Primitives that are picked as finely as they are drawn. Where nothing needs to be finer they are picked as they are.

bool QRTPickingRender::PickRefined(QRTRefinementEngine::MeshCBData& mesh, int firstElement)
{
    const PackedIndices corners(const_cast<void*>(mesh.triangles), mesh.indexType, 3 * std::size_t{mesh.triangleCount});
    // The two lowest bits of the flags give the coordinates for each vertex. With two of them,
    // vertex 5 has its place at float 15 and its texture at float 10.
    constexpr std::uint32_t DimensionOfTextures = 3; // of the flags
    const std::uint32_t dimension = mesh.textures ? mesh.flags & DimensionOfTextures : 0;
    const auto at = [&](std::size_t i) {
        const std::size_t vertex = corners.Get(i);
        return Corner{mesh.vertices + 3 * vertex, dimension >= 2 ? mesh.textures + dimension * vertex : nullptr};
    };
    const bool isEachHit = !HasOneHitForEachFace();
    bool isHit = false;
    for (std::uint32_t i = 0; i < mesh.triangleCount && !(isHit && _stopsAfterFirst); ++i) {
        if (!PickTextured(at(3 * i), at(3 * i + 1), at(3 * i + 2), nullptr, nullptr,
                          firstElement + static_cast<int>(i)))
            continue;
        isHit = true;
        if (isEachHit) {
            AddPickPath();
            isHit = false;
        }
    }
    // True means that a hit still waits for the caller to add it; where each triangle is a hit
    // they have been added already and the answer is false.
    return isHit;
}

/// refine(engine) answers a failure where the primitive is fine as it is. Faces and curves come piece by piece, and are one hit,
/// unless each triangle is to be one.
template <class Refine>
bool QRTPickingRender::PickRefined(Refine refine)
{
    const auto engine = GetRefinementEngine(Get3DViewpoint(), _viewport3D);
    if (!engine)
        return false;
    // The callbacks capture nothing and get their state through the client pointer, so what has to
    // last from piece to piece stands here.
    struct Face
    {
        QRTPickingRender& render;
        bool isHit = false;
        int triangleCount = 0; // of the pieces before: each triangle has a number of its own
    } face{*this};
    engine->SetMeshCallback(
        [](void* client, QRTRefinementEngine::MeshCBData& mesh) {
            Face& face = *static_cast<Face*>(client);
            if (!(face.isHit && face.render._stopsAfterFirst))
                face.isHit |= face.render.PickRefined(mesh, face.triangleCount);
            // Counted even when the piece is skipped, so numbers stay unique: after a piece of 100
            // triangles, one of 50 has 100 to 149.
            face.triangleCount += static_cast<int>(mesh.triangleCount);
        },
        &face);
    NearestPiece nearest(*this);
    engine->SetBarsCallback(
        [](void* piece, QRTRefinementEngine::BarsCBData& bars) {
            const PackedIndices indices(const_cast<void*>(bars.indices), bars.indexType, bars.count);
            const auto at = [&](std::uint32_t i) {
                return bars.points + std::size_t{3} * (bars.indices ? indices.Get(i) : i);
            };
            // Topology 0 is separate pairs, else the points are connected. Four points give two
            // segments in the first case and three in the second, the last one first.
            const std::uint32_t step = bars.topology == 0 ? 2 : 1;
            for (std::uint32_t last = bars.count; last > 1; last -= std::min(step, last))
                static_cast<NearestPiece*>(piece)->PickSegment(at(last - 2), at(last - 1));
        },
        &nearest);
    // The callbacks run within this call, so hits can be added only after it.
    const bool isRefined = SUCCEEDED(refine(*engine));
    if (face.isHit)
        AddPickPath();
    if (nearest.Load())
        AddLineHit();
    return isRefined;
}

void QRTPickingRender::DrawQRTVizUV3DFace(QRTVizUV3DFace* face)
{
    if (!PickRefined([&](auto& engine) { return engine.RefineFace(face, _currentVertexBuffer); }))
        DrawQRTViz3DFace(face);
}

void QRTPickingRender::DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge)
{
    if (!PickRefined([&](auto& engine) { return engine.RefineEdge(edge, _currentVertexBuffer); }))
        DrawQRTViz3DEdge(edge);
}

void QRTPickingRender::DrawQRTVizUV3DLine(QRTVizUV3DLine* line)
{
    if (!PickRefined([&](auto& engine) { return engine.RefineLine(line); }))
        DrawQRTViz3DLine(line);
}
