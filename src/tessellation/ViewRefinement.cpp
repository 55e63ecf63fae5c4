/*
 * Decides whether the deviation of a body from its shape shows in a render's view, and cuts its
 * faces and edges finer where it does. There are two measures: with a size of dots above 0, one
 * pixel length holds for the whole body; otherwise distance and view scale decide in IsSeen. Both
 * compare through IsLong, so the UV quality and the bound for unknown deviations apply alike.
 * GetShownSides and MakeShownSurface take an engine from MakeEngine, set a callback, refine, and
 * return what the callback gathered.
 */
#include "tessellation/ViewRefinement.h"

#include "foundation/QRTRender.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "outlines/RefinedSurface.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "system/QRTRef.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/QRTRefinementEngine.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "tessellation/QRTVizUVServices.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"
#include "viewpoints/WayOfDepth.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace QRTInternal {

namespace {

bool IsOff()
{
    // Read once, at the first call, so a later change of the environment has no effect. The
    // variable counts by being there, whatever its value.
    static const bool isOff = QRTGetEnv("UVNoDirectDraw") != nullptr;
    return isOff;
}

float GetScale(const QRT3DViewpoint& viewpoint, const QRTSupport& support)
{
    float width, height;
    support.GetWidthAndHeight(width, height);
    return viewpoint.GetScaleFactor(width, height, support.GetMMInSupportUnit(), support.GetRatioWH());
}

float GetDistance(const QRT3DViewpoint& viewpoint, const QRT3DBoundingSphere& bounds)
{
    // The depth of the centre less the radius, which can be negative: a depth of 3 and a radius of
    // 4 give -1, and IsSeen then takes it as close.
    if (viewpoint.GetProjectionType() == QRTPerspectiveProjection)
        return (bounds.GetCenter() - viewpoint.GetOrigin()) * GetWayOfLeastDepth(viewpoint) - bounds.GetRadius();
    return viewpoint.GetFocusDistance() / viewpoint.GetInverseMatrix().GetLargestScaling();
}

bool IsLong(float deviation, float pixel)
{
    constexpr float Unknown = 0x1p63f; // nobody has said how much it deviates
    // With a quality of 1 and a pixel of 0.5, a deviation of 0.6 gives 1.2 and is long, while 0.4
    // gives 0.8 and is not. A pixel of 0 gives infinity or NaN, and both fail the test below.
    const float ratio = deviation / (QRTVizGetUVQuality() * pixel);
    return ratio >= 1 && ratio < Unknown;
}

bool IsSeen(const QRT3DViewpoint& viewpoint, const QRTSupport* support, float distance, float deviation)
{
    constexpr float Close = 1, WhileMoving = 3;
    // Comes first, so what is this near is refined even without a support or with an unknown
    // deviation.
    if (distance <= Close)
        return true;
    if (!support)
        return false;
    // The length of a pixel grows with the distance: a scale of 0.01 at distance 50 makes 0.5.
    // During an animation it counts as 1.5, so fewer things are refined while the view moves.
    return IsLong(deviation, (viewpoint.IsAnimated() ? WhileMoving : 1) * GetScale(viewpoint, *support) * distance);
}

} // namespace

HRESULT ActivateRefinement(QRTRender& render, int inside, const QRT3DBoundingSphere& bounds, float deviation)
{
    // Leaves the render's settings alone and succeeds even without a 3D view, because it comes
    // before that check.
    if (IsOff())
        return S_OK;
    const QRT3DViewpoint* const viewpoint = render.Get3DViewpoint();
    if (!viewpoint)
        return E_FAIL;
    if (!IsSeen(*viewpoint, render.GetSupport(), GetDistance(*viewpoint, bounds), deviation)) {
        render.ActivateRefinement(0);
        return S_OK;
    }
    render.ActivateRefinement(inside ? 1 : 2);
    render.SetQuality(deviation);
    return S_OK;
}

HRESULT ActivateRefinement(QRTRender& render, int inside, const QRTVizUV3DRep& body)
{
    const QRT3DBoundingSphere& bounds = body.GetBoundingElement();
    // Without dots the viewpoint stays null on purpose, which leads to the overload above. That
    // one asks the render again and reports a view that is really missing.
    const QRT3DViewpoint* const viewpoint = render.GetSizeOfDots() > 0 ? render.Get3DViewpoint() : nullptr;
    if (!viewpoint)
        return ActivateRefinement(render, inside, bounds, body.GetMesh0Quality());
    const bool isPerspective = viewpoint->GetProjectionType() == QRTPerspectiveProjection;
    const float depth = isPerspective ? (bounds.GetCenter() - viewpoint->GetOrigin()) * viewpoint->GetSightDirection()
                                      : viewpoint->GetMatrix().GetScaling();
    const float pixel = EvenRefinement::GetPixelOfShape(
        body, EvenRefinement::GetPixel(render.GetSizeOfDots(), isPerspective, depth, bounds.GetRadius()));
    // A pixel of 0 switches refinement off. Here the quality that the render gets is the pixel
    // length, not the deviation as in the other overload.
    render.ActivateRefinement(pixel > 0 ? QRTRender::EvenRefinement : 0);
    render.SetQuality(pixel);
    return S_OK;
}

/// For a whole body as the render's view shows it. Null: just as it is.
static QRTRef<QRTRefinementEngine> MakeEngine(QRT3DViewport& everywhere, const QRTRender& render,
                                              const QRT3DBoundingSphere& bounds, float deviation)
{
    QRT3DViewpoint* const viewpoint = render.Get3DViewpoint();
    const QRTSupport* const support = render.GetSupport();
    const float pixel = render.GetEvenPixel();
    // With dots the render's even pixel has already settled the question, and 0 means no
    // refinement. Only without dots is the distance tested.
    if (IsOff() || !viewpoint || !support ||
        (render.GetSizeOfDots() > 0 ? pixel == 0
                                    : !IsSeen(*viewpoint, support, GetDistance(*viewpoint, bounds), deviation)))
        return nullptr;
    auto engine = QRTRef<QRTRefinementEngine>::Take(QRTRefinementEngine::GetEngine(QRTUsualEngine, QRTOwnEngine));
    engine->SetQuality(deviation);
    engine->SetPixel(pixel);
    engine->SetScale(GetScale(*viewpoint, *support));
    engine->SetViewpoint(viewpoint);
    // Handed over by address, so callers declare the viewport before the engine reference, which
    // is then released first.
    engine->SetViewport(&everywhere);
    engine->ActivateFrustumCulling(0);
    return engine;
}

std::vector<float> GetShownSides(QRTVizUV3DEdge& edge, QRTVizVertexBuffer* buffer, const QRTRender& render,
                                 const QRT3DBoundingSphere& bounds, float deviation)
{
    QRT3DViewport everywhere;
    const QRTRef<QRTRefinementEngine> engine = MakeEngine(everywhere, render, bounds, deviation);
    std::vector<float> sides;
    if (!engine)
        return sides;
    engine->SetBarsCallback(
        [](void* client, QRTRefinementEngine::BarsCBData& bars) {
            auto& ends = *static_cast<std::vector<float>*>(client);
            const PackedIndices numbers(const_cast<void*>(bars.indices), bars.indexType, bars.count);
            // Topology 0 holds separate pairs, anything else a connected line: four points give
            // 0-1, 2-3 in the first case and 0-1, 1-2, 2-3 in the second. The test on i + 1 also
            // covers an empty set and a last point without a partner.
            const std::uint32_t step = bars.topology == 0 ? 2 : 1;
            for (std::uint32_t i = 0; i + 1 < bars.count; i += step)
                for (const std::uint32_t end : {i, i + 1}) {
                    const float* const point = bars.points + Dimension * (bars.indices ? numbers.Get(end) : end);
                    ends.insert(ends.end(), point, point + Dimension);
                }
        },
        &sides);
    // The callback must be set by now, and it writes into a local vector, so the engine may not
    // call it after this function.
    engine->RefineEdge(&edge, buffer);
    return sides;
}

QRTRef<QRT3DFaceGP> MakeShownSurface(QRTVizUV3DFace& face, QRTVizVertexBuffer* buffer, const QRTRender& render,
                                     const QRT3DBoundingSphere& bounds, float deviation)
{
    QRT3DViewport everywhere;
    const QRTRef<QRTRefinementEngine> engine = MakeEngine(everywhere, render, bounds, deviation);
    if (!engine)
        return nullptr;
    struct Shown
    {
        std::vector<float> points, normals;
    } shown;
    engine->SetMeshCallback(
        [](void* client, QRTRefinementEngine::MeshCBData& mesh) {
            constexpr float None[Dimension] = {};
            auto& [points, normals] = *static_cast<Shown*>(client);
            // The number of corners, not of triangles. Each corner gets its own point and normal,
            // even where triangles share a vertex, and further calls append to the same arrays.
            const std::size_t count = Dimension * mesh.triangleCount;
            const PackedIndices corners(const_cast<void*>(mesh.triangles), mesh.indexType, count);
            for (std::size_t i = 0; i < count; ++i) {
                const std::size_t place = Dimension * corners.Get(i);
                const float* const point = mesh.vertices + place;
                // One normal for the whole mesh goes before normals per vertex. With neither,
                // zeros keep both arrays equally long, as the single size passed for both below
                // requires.
                const float* const normal = mesh.faceNormal ? mesh.faceNormal
                                            : mesh.normals  ? mesh.normals + place
                                                            : None;
                points.insert(points.end(), point, point + Dimension);
                normals.insert(normals.end(), normal, normal + Dimension);
            }
        },
        &shown);
    engine->RefineFace(&face, buffer);
    if (shown.points.empty())
        return nullptr;
    std::vector<int> places(shown.points.size() / Dimension);
    // Each place is the offset of a corner's first coordinate. Two triangles have 18 coordinates
    // and so the places 0, 3, 6, 9, 12 and 15.
    for (std::size_t i = 0; i < places.size(); ++i)
        places[i] = static_cast<int>(Dimension * i);
    const auto size = static_cast<int>(shown.points.size());
    // The flags ask for copies of points and normals, because both vectors end with this function.
    return QRTRef<QRT3DFaceGP>::Take(
        new RefinedSurface(shown.points.data(), size, shown.normals.data(), size, places.data(),
                           static_cast<int>(places.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                           QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals));
}

/// Lines show corners that no shading does, so half a pixel counts.
float EvenRefinement::GetPixel(double sizeOfDots, bool isPerspective, float depth, float radius)
{
    constexpr float HalvesOfDot = 4, Nearest = 0.125f; // of the radius: one sees a small share of it from there
    // With dots of 2, a depth of 10 and a radius of 4, this is 0.5 * 6 = 3. At a depth of 3 the
    // eye is within the sphere, and the floor of 0.5 gives 0.25 instead of a negative length.
    return static_cast<float>(sizeOfDots) / HalvesOfDot *
           (isPerspective ? std::max(depth - radius, Nearest * radius) : depth);
}

float EvenRefinement::GetPixelOfShape(const QRTVizUV3DRep& body, float pixel)
{
    constexpr std::size_t MostTriangles = 500'000;
    constexpr int MostHalvings = 3; // of a side, which make four triangles of one
    constexpr float Hair = 1e-3f;   // who works the same length out in another way finds the same power
    std::size_t triangles = 1;
    const QRTVizPrimitiveSet* const faces = body.GetSet(QRTVizFaces);
    for (unsigned i = 0; faces && i < faces->GetNumberOfPrimitives(); ++i)
        if (const auto* const face = static_cast<const QRTViz3DFace*>(faces->GetPrimitive(i)))
            triangles += face->GetNVert() / 3;
    int halvings = 0;
    // Finds how often all sides can be halved within the limit. 10,000 triangles become 40,000,
    // then 160,000, and a third time would make 640,000, so the answer is 2.
    while (halvings < MostHalvings && triangles << 2 * (halvings + 1) <= MostTriangles)
        ++halvings;
    const float deviation = body.GetMesh0Quality();
    // Rounds down to a power of two: 3 becomes 2, and 0.3 becomes 0.25. The hair lifts 3.9999 to 4
    // rather than dropping it to 2.
    float shown = std::exp2(std::floor(std::log2(pixel) + Hair));
    // Coarsens the pixel while the deviation is too long for the halvings left. With a quality of
    // 1, a deviation of 10 and one halving, 2 grows to 8. With no halving it grows to 16, which is
    // longer than the deviation, so the body keeps its own shape.
    while (halvings < MostHalvings && IsLong(deviation, shown * static_cast<float>(halvings + 1)))
        shown *= 2;
    return !IsOff() && IsLong(deviation, shown) ? shown : 0;
}

// The engine gets the addresses of the viewpoint and the viewport. Both are declared before it in
// the class and so are destroyed after it; keep that order.
EvenRefinement::EvenRefinement(float deviation, float pixel)
    : _viewpoint(QRTMake<QRT3DViewpoint>()),
      _engine(QRTRef<QRTRefinementEngine>::Take(QRTRefinementEngine::GetEngine(QRTUsualEngine, QRTOwnEngine)))
{
    _engine->SetQuality(deviation);
    _engine->SetPixel(pixel);
    _engine->SetViewpoint(_viewpoint.Get());
    _engine->SetViewport(&_everywhere);
    _engine->ActivateFrustumCulling(0);
}

// Defined here, where the viewpoint and engine types that the header only declares are complete.
EvenRefinement::~EvenRefinement() = default;

} // namespace QRTInternal
