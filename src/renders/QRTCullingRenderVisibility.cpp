#include "mathematics/QRTMathPlane.h"
#include "primitives3d/QRT3DLineGP.h"
#include "renders/QRTCullingRender.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <cmath>

// What can be seen: in the view, large enough, before the see-through plane, and not behind the occlusion maps.

namespace {

constexpr short ShowsHidden = 2;        // occlusion mode: what is hidden is marked, and what is seen left out
constexpr float Uncovered = 0.9999999f; // a window depth from which on nothing was drawn

bool IsFinite(const QRT3DBoundingSphere& sphere)
{
    return sphere.HasFinitePart() && !sphere.HasInfinitePart();
}

} // namespace

/// What keeps its size on the screen counts with its length in the model.
float QRTCullingRender::GetRadius(const QRT3DBoundingSphere& sphere) const
{
    constexpr float Nothing = 1e-6f;
    if (sphere.GetRadiusMM() <= Nothing)
        return sphere.GetRadius();
    const float depth = std::abs(_camera.GetDepth(sphere.GetCenter()));
    const float millimetre = depth == 0 ? 1 : depth * _scaleFactor;
    return sphere.GetRadius() + sphere.GetRadiusMM() * millimetre * _pixelsPerMillimetre;
}

int QRTCullingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, QRTGraphicMaterial*)
{
    _testedRep = &rep;
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTCullingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere,
                                 const QRTRep& rep, QRTGraphicMaterial*)
{
    _testedRep = &rep;
    if (!_viewport3D || !IsInView(sphere))
        return 0;
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTCullingRender::IsInside(const QRT3DBoundingSphere& sphere)
{
    return _viewport3D && IsFinite(sphere) && _camera.IsInside(sphere.GetCenter(), GetRadius(sphere));
}

int QRTCullingRender::IsSeen(const float* point, const float* normal)
{
    return !CanHideBacks() || _camera.IsFacing(QRTMathPointf(point), QRTMathVectorf(normal));
}

bool QRTCullingRender::IsInView(const QRT3DBoundingSphere& sphere) const
{
    return !sphere.IsEmpty() && (sphere.HasInfinitePart() || !_camera.IsOutside(sphere.GetCenter(), GetRadius(sphere)));
}

bool QRTCullingRender::IsSmall(const QRT3DBoundingSphere& sphere) const
{
    if (!IsFinite(sphere))
        return false;
    const float size = GetRadius(sphere);
    const float threshold = _viewpoint3D ? _modelCulling * _camera.GetDepth(sphere.GetCenter()) : _modelCulling;
    return size != 0 && threshold > size;
}

bool QRTCullingRender::IsBehindSeeThroughPlane(const QRT3DBoundingSphere& sphere) const
{
    const QRTMathPlane* const plane = _support->GetSeeThruPlane();
    if (!plane || !_viewpoint3D || !_viewpoint3D->IsMain3DViewpoint())
        return false;
    const QRTMathPointf center = GetProduct() * sphere.GetCenter();
    const double distance = plane->SignedDistanceTo({center.x, center.y, center.z});
    return distance < -sphere.GetRadius() * GetProduct().GetLargestScaling();
}

int QRTCullingRender::IsToSmall(const QRT3DBoundingSphere& sphere)
{
    if (!_support)
        return 0;
    const bool isSmall = IsSmall(sphere), seesThrough = _support->GetSeeThruMode();
    const short occlusion = _support->GetOcclusionMode();
    if (isSmall || (!occlusion && !seesThrough))
        return isSmall;
    if (seesThrough && IsBehindSeeThroughPlane(sphere))
        return 1;
    if (occlusion == ShowsHidden && _elementType == QRTTransparent)
        return 1;
    if (!IsFinite(sphere) || (_elementType != QRTSolids && _elementType != QRTSurfaces))
        return 0;
    const bool isHidden = ComputeOcclusion(sphere);
    if (occlusion != ShowsHidden)
        return isHidden;
    const bool isGroup = _testedRep && _testedRep->GetChildren();
    if (isHidden && !isGroup)
        MarkHiddenSphere(sphere);
    return !isHidden && !isGroup;
}

void QRTCullingRender::MarkHiddenSphere(const QRT3DBoundingSphere& sphere)
{
    const QRT3DViewpoint* const viewpoint = Get3DViewpoint();
    if (!viewpoint)
        return;
    const QRTMathVectorf up = viewpoint->GetUpDirection() * sphere.GetRadius(),
                         right = viewpoint->GetRightDirection() * sphere.GetRadius();
    const QRTMathPointf center = sphere.GetCenter();
    const QRTMathPointf corners[] = {center + up + right, center - up + right, center - up - right,
                                     center + up - right};
    constexpr int CornerCount = 4, Copied = 1, Closed = 2;
    auto* const mark = new QRT3DLineGP(corners[0].Data(), CornerCount, Copied, Closed);
    Draw3DLine(*mark);
    mark->Release();
}

// --- Occlusion -----------------------------------------------------------------------------------------------------------

namespace {

/// The cells of a map that a rectangle of the window covers.
struct Cells
{
    int left, right, bottom, top; // both ends belong to it
};

/// 1: everything there is nearer than `depth`; 0: something isn't; -1: a finer map may tell.
int IsCovered(const float* map, int size, const Cells& cells, float depth)
{
    for (int y = cells.bottom; y <= cells.top; ++y)
        for (int x = cells.left; x <= cells.right; ++x)
            if (const float value = map[size * y + x]; value > depth)
                return value < Uncovered ? 0 : -1;
    return 1;
}

} // namespace

int QRTCullingRender::ComputeOcclusion(const QRT3DBoundingSphere& sphere)
{
    if (!_support || !_support->GetOcclusionMode() || !_viewpoint3D)
        return 0;
    const QRTMathPointf center = GetProduct() * sphere.GetCenter();
    const float radius = GetProduct().GetLargestScaling() * sphere.GetRadius();
    const QRT3DViewpoint& view = *_viewpoint3D;
    const QRTMathVectorf sight = view.GetSightDirection();

    const float nearest = (center - view.GetOrigin()) * sight - radius;
    const float nearPlane = view.GetNearPlane(), farPlane = view.GetFarPlane(), length = farPlane - nearPlane;
    const bool isPerspective = view.GetProjectionType() == QRTPerspectiveProjection;
    if (nearest <= (isPerspective ? 0 : nearPlane) || length <= 0)
        return 0;
    const float depth =
        isPerspective ? farPlane * (nearest - nearPlane) / (length * nearest) : (nearest - nearPlane) / length;
    if (depth > Uncovered)
        return 0;

    // The window's rectangle round the sphere: that of a box round it, seen from the front.
    const QRTMathVectorf right = view.GetRightDirection() * radius, up = view.GetUpDirection() * radius;
    constexpr float Far = 3e38f;
    float left = Far, bottom = Far, rightmost = -Far, top = -Far; // in parts of the window, y upwards
    for (const float side : {-1.f, 1.f})
        for (const float along : {-radius, radius}) {
            const QRTMathPointf corner = center + sight * along + (right + up) * side;
            QRTMathPoint2Df pixel;
            view.ComputePixelFromModel(corner, pixel, _width, _height, _pixelsPerMillimetre, _pixelRatio);
            const float x = pixel.x / _width, y = 1 - pixel.y / _height;
            left = std::min(left, x);
            rightmost = std::max(rightmost, x);
            bottom = std::min(bottom, y);
            top = std::max(top, y);
        }
    if (!(rightmost >= 0 && left < 1 && top >= 0 && bottom < 1))
        return 0;

    float *finest, *maps[4]; // the coarsest first
    _support->GetOcclusionMaps(&finest, &maps[3], &maps[2], &maps[1], &maps[0]);
    int size = 8;
    for (const float* map : maps) {
        const auto cellAt = [&](float part) {
            return std::clamp(static_cast<int>(std::floor(part * size)), 0, size - 1);
        };
        const int answer = IsCovered(map, size, {cellAt(left), cellAt(rightmost), cellAt(bottom), cellAt(top)}, depth);
        if (answer >= 0)
            return answer;
        size *= 2;
    }
    return 0;
}
