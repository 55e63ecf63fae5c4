#include "tessellation/ViewRefinement.h"

#include "foundation/QRTRender.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "primitives3d/compact/PackedIndices.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "system/QRTRef.h"
#include "tessellation/QRTRefinementEngine.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUVServices.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

namespace QRTInternal {

namespace {

bool IsOff()
{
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
    if (viewpoint.GetProjectionType() == QRTPerspectiveProjection)
        return (bounds.GetCenter() - viewpoint.GetOrigin()) * viewpoint.GetSightDirection() - bounds.GetRadius();
    return viewpoint.GetFocusDistance() * viewpoint.GetMatrix().GetScaling();
}

bool IsLong(float deviation, float pixel)
{
    constexpr float Unknown = 0x1p63f; // nobody has said how much it deviates
    const float ratio = deviation / (QRTVizGetUVQuality() * pixel);
    return ratio >= 1 && ratio < Unknown;
}

bool IsSeen(const QRT3DViewpoint& viewpoint, const QRTSupport* support, float distance, float deviation)
{
    constexpr float Close = 1, WhileMoving = 3;
    if (distance <= Close)
        return true;
    if (!support)
        return false;
    return IsLong(deviation, (viewpoint.IsAnimated() ? WhileMoving : 1) * GetScale(viewpoint, *support) * distance);
}

} // namespace

HRESULT ActivateRefinement(QRTRender& render, int inside, const QRT3DBoundingSphere& bounds, float deviation)
{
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

std::vector<float> GetShownTriangles(QRTVizUV3DFace& face, QRTVizVertexBuffer* buffer, const QRTRender& render,
                                     const QRT3DBoundingSphere& bounds, float deviation)
{
    std::vector<float> triangles;
    QRT3DViewpoint* const viewpoint = render.Get3DViewpoint();
    const QRTSupport* const support = render.GetSupport();
    if (IsOff() || !viewpoint || !support || !IsSeen(*viewpoint, support, GetDistance(*viewpoint, bounds), deviation))
        return triangles;
    QRT3DViewport everywhere;
    const auto engine = QRTRef<QRTRefinementEngine>::Take(QRTRefinementEngine::GetEngine(QRTUsualEngine, QRTOwnEngine));
    engine->SetQuality(deviation);
    engine->SetScale(GetScale(*viewpoint, *support));
    engine->SetViewpoint(viewpoint);
    engine->SetViewport(&everywhere);
    engine->ActivateFrustumCulling(0);
    engine->SetMeshCallback(
        [](void* client, QRTRefinementEngine::MeshCBData& mesh) {
            auto& triangles = *static_cast<std::vector<float>*>(client);
            const std::size_t count = std::size_t{3} * mesh.triangleCount;
            const PackedIndices corners(const_cast<void*>(mesh.triangles), mesh.indexType, count);
            for (std::size_t i = 0; i < count; ++i) {
                const float* const point = mesh.vertices + std::size_t{3} * corners.Get(i);
                triangles.insert(triangles.end(), point, point + 3);
            }
        },
        &triangles);
    engine->RefineFace(&face, buffer);
    return triangles;
}

bool EvenRefinement::IsSeen(float deviation, float pixel)
{
    return !IsOff() && IsLong(deviation, pixel);
}

EvenRefinement::EvenRefinement(float deviation, float pixel)
    : _viewpoint(QRTMake<QRT3DViewpoint>()),
      _engine(QRTRef<QRTRefinementEngine>::Take(QRTRefinementEngine::GetEngine(QRTUsualEngine, QRTOwnEngine)))
{
    _viewpoint->SetProjectionType(QRTParallelProjection);
    _engine->SetQuality(deviation);
    _engine->SetScale(pixel / GetDistance(*_viewpoint, {}));
    _engine->SetViewpoint(_viewpoint.Get());
    _engine->SetViewport(&_everywhere);
    _engine->ActivateFrustumCulling(0);
}

EvenRefinement::~EvenRefinement() = default;

} // namespace QRTInternal
