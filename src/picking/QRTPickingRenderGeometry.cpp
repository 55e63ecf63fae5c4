#include "mathematics/QRTTolerance.h"
#include "picking/QRTPickingRender.h"
#include "picking/RayTest.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace QRTInternal;

// Points and segments against the window, triangles against the ray through its middle.

namespace {

/// Depths a little before the near end and behind the far one count too.
bool IsBetweenEnds(float depth)
{
    const double tolerance = QRTGetDefaultTolerance().ratio;
    return -tolerance < depth && depth < 1 + tolerance;
}

/// Moves the first end onto the border, side by side, until it is inside or no side is left.
bool MeetsRectangle(const QRT2DViewport& rectangle, QRTMathPoint2Df first, const QRTMathPoint2Df& second)
{
    float xMin, xMax, yMin, yMax;
    rectangle.GetParameter(&xMin, &xMax, &yMin, &yMax);
    constexpr int Left = 8, Right = 4, Below = 2;
    const int secondCode = rectangle.CSoutcode(second);
    for (int sides = 0; sides <= 4; ++sides) {
        const int code = rectangle.CSoutcode(first);
        if (code & secondCode)
            return false;
        if (!code || !secondCode)
            return true;
        const QRTMathVector2Df way = second - first;
        if (code & (Left | Right)) {
            const float x = code & Left ? xMin : xMax;
            first = {x, first.y + (x - first.x) * way.y / way.x};
        } else {
            const float y = code & Below ? yMin : yMax;
            first = {first.x + (y - first.y) * way.x / way.y, y};
        }
    }
    return false;
}

} // namespace

// --- 2D --------------------------------------------------------------------------------------------------------------

int QRTPickingRender::PickPoint2D(const float* point, float dimension)
{
    if (!point || !_viewport2D || !_viewport2D->IsInside({point[0], point[0], point[1], point[1]}, 1) ||
        IsCursorOutsideClipped2DViewport())
        return 0;
    SetPickPath(_near, dimension);
    return 1;
}

/// In pixels from the cursor, where the window is upright whatever turns and slants this frame.
bool QRTPickingRender::MeetsTurnedWindow(const QRTMathPoint2Df& first, const QRTMathPoint2Df& second) const
{
    const Window& w = _window;
    const QRTMathPoint2Df cursor(_near.x, _near.y);
    const auto getWay = [&](float right, float down) {
        QRTMathPointf near, far;
        _viewpoint->ComputeModelFromPixel(w.x + right, w.y + down, near, far, _width, _height, _pixelsPerMillimetre,
                                          _pixelRatio);
        return QRTMathPoint2Df(near.x, near.y) - cursor;
    };
    const auto cross = [](const QRTMathVector2Df& a, const QRTMathVector2Df& b) { return a.x * b.y - a.y * b.x; };
    const QRTMathVector2Df across = getWay(_width, 0), down = getWay(0, _height);
    const float area = cross(across, down);
    if (area == 0)
        return false;
    const auto getPixel = [&](const QRTMathPoint2Df& point) {
        const QRTMathVector2Df way = point - cursor;
        return QRTMathPoint2Df(cross(way, down) / area * _width, cross(across, way) / area * _height);
    };
    return MeetsRectangle(QRT2DViewport(-w.halfWidth, w.halfWidth, -w.halfHeight, w.halfHeight), getPixel(first),
                          getPixel(second));
}

bool QRTPickingRender::MeetsWindow2D(const float* a, const float* b) const
{
    const QRTMathPoint2Df first(a), second(b);
    return _isTurned2D && _box2D ? MeetsTurnedWindow(first, second) : MeetsRectangle(*_viewport2D, first, second);
}

/// The hit is where the cursor is, not on the segment.
int QRTPickingRender::PickLine2D(const float* a, const float* b, float dimension)
{
    if (!a || !b || !_viewport2D || !_viewpoint)
        return 0;
    if (!MeetsWindow2D(a, b) || IsCursorOutsideClipped2DViewport())
        return 0;
    SetPickPath(_near, dimension);
    return 1;
}

bool QRTPickingRender::IsCursorIn(const float* a, const float* b, const float* c) const
{
    const QRTMathPoint2Df corner(a);
    const QRTMathVector2Df ab = QRTMathPoint2Df(b) - corner, ac = QRTMathPoint2Df(c) - corner,
                           toCursor = QRTMathPoint2Df(_near.x, _near.y) - corner;
    const float determinant = ab.x * ac.y - ab.y * ac.x;
    if (determinant == 0)
        return false;
    const float alongAB = (toCursor.x * ac.y - toCursor.y * ac.x) / determinant;
    const float alongAC = (toCursor.y * ab.x - toCursor.x * ab.y) / determinant;
    return alongAB >= 0 && alongAC >= 0 && alongAB + alongAC <= 1;
}

int QRTPickingRender::PickTriangle2D(const float* a, const float* b, const float* c, int withEdges)
{
    if (!a || !b || !c)
        return 0;
    if (!_viewport2D) {
        const float inSpace[][3] = {{a[0], a[1], 0}, {b[0], b[1], 0}, {c[0], c[1], 0}};
        return PickTriangle3D(inSpace[0], inSpace[1], inSpace[2], nullptr, 0);
    }
    if (withEdges == 1 && (PickLine2D(a, b, DimensionOfSurface) || PickLine2D(a, c, DimensionOfSurface) ||
                           PickLine2D(b, c, DimensionOfSurface)))
        return 1;

    if (!IsCursorIn(a, b, c))
        return 0;
    SetPickPath(_near, DimensionOfSurface);
    return 1;
}

// --- 3D --------------------------------------------------------------------------------------------------------------

/// False: there is no ray, or the point lies before or behind it.
bool QRTPickingRender::FindDepth(const QRTMathPointf& point, float& depth) const
{
    const float squared = _ray.SquaredLength();
    depth = _ray * (point - _near) / squared;
    return squared != 0 && IsBetweenEnds(depth);
}

bool QRTPickingRender::IsBehindHit(const float* a, const float* b, const float* c) const
{
    constexpr float Rounding = 1e-6f;
    const auto getWay = [this](const float* corner) { return _ray * (QRTMathPointf(corner) - _near); };
    float depth = std::min({getWay(a), getWay(b), getWay(c)}) / _ray.SquaredLength();
    CorrectDepth(depth);
    return depth > _path.GetDeep() + Rounding;
}

/// Null: the point lies outside of the window, or a plane has cut it away.
std::optional<QRTPickingRender::Met> QRTPickingRender::FindPoint(const float* point)
{
    Met met{QRTMathPointf(point), 0};
    const bool isHit = _viewport3D->IsInside(point) && FindDepth(met.point, met.depth) && !IsRemoved(met.point);
    return isHit ? std::optional(met) : std::nullopt;
}

int QRTPickingRender::PickPoint3D(const float* point, float dimension, const float* direction, int element)
{
    const std::optional<Met> met = _viewport3D && point ? FindPoint(point) : std::nullopt;
    if (!met)
        return 0;
    const QRTMathVectorf along = direction ? QRTMathVectorf(direction) : met->point - _near;
    return SetPickPath(met->point, QRTMathDirectionf(along), met->depth, dimension, element);
}

bool QRTPickingRender::ClipToPlanes(QRTMathPointf& a, QRTMathPointf& b, int count) const
{
    float *x, *y, *z, *d;
    _viewport3D->GetPlanes(&x, &y, &z, &d);
    for (int i = 0; i < std::min(_viewport3D->GetNbPlanes(), count); ++i) {
        const auto getHeight = [&](const QRTMathPointf& p) { return x[i] * p.x + y[i] * p.y + z[i] * p.z + d[i]; };
        const float heightOfA = getHeight(a), heightOfB = getHeight(b);
        if (heightOfA > 0 && heightOfB > 0)
            return false;
        if (heightOfA > 0)
            a += (b - a) * (heightOfA / (heightOfA - heightOfB));
        else if (heightOfB > 0)
            b += (b - a) * (heightOfB / (heightOfA - heightOfB));
    }
    return true;
}

float QRTPickingRender::GetDistanceFromRay(const QRTMathPointf& point) const
{
    const QRTMathVectorf way = point - _near;
    return (way - _ray * (_ray * way / _ray.SquaredLength())).Length();
}

QRTMathPointf QRTPickingRender::FindNearestToRay(const float* a, const float* b) const
{
    QRTMathPointf first(a), second(b);
    ClipToPlanes(first, second, QRT3DViewport::MostPlanes);
    const QRTMathVectorf way = second - first, start = (first - _near) ^ _ray, side = way ^ _ray;
    const float squared = side.SquaredLength();
    return first + way * (squared > 0 ? std::clamp(-(start * side) / squared, 0.f, 1.f) : 0);
}

/// An end inside the window is the hit, of both the one nearer to the ray; else the middle of what lies in it.
std::optional<QRTPickingRender::Met> QRTPickingRender::FindOnLine(const float* a, const float* b)
{
    QRTMathPointf first(a), second(b);
    if (!ClipToPlanes(first, second, QRT3DViewport::MostPlanes))
        return std::nullopt;
    Met middle{first + (second - first) * 0.5f, 0};
    if (!FindDepth(middle.point, middle.depth))
        return std::nullopt;
    if (GetDistanceFromRay(QRTMathPointf(b)) < GetDistanceFromRay(QRTMathPointf(a)))
        std::swap(a, b);
    for (const float* const end : {a, b})
        if (const std::optional<Met> met = FindPoint(end))
            return met;
    return IsRemoved(middle.point) ? std::nullopt : std::optional(middle);
}

int QRTPickingRender::PickLine3D(const float* a, const float* b, float dimension, const float* direction, int element)
{
    const std::optional<Met> met = _viewport3D && a && b ? FindOnLine(a, b) : std::nullopt;
    if (!met)
        return 0;
    const QRTMathVectorf along = direction ? QRTMathVectorf(direction) : QRTMathPointf(b) - QRTMathPointf(a);
    return SetPickPath(met->point, QRTMathDirectionf(along), met->depth, dimension, element);
}

float QRTPickingRender::GetDeterminant(const QRTMathVectorf& normal) const
{
    const float determinant = normal * _ray;
    const double angle = QRTGetDefaultTolerance().angle,
                 squares = QRTMathVector(normal).SquaredLength() * QRTMathVector(_ray).SquaredLength();
    return angle * angle * squares >= double{determinant} * determinant ? 0 : determinant;
}

/// As each triangle has that lies in the window and not under its middle.
bool QRTPickingRender::HasSideInWindow(const TriangleOnRay& triangle, float& depth) const
{
    if (IsBesideWindow(triangle.a.Data(), triangle.b.Data(), triangle.c.Data()))
        return false;
    const QRTMathPointf corners[] = {triangle.a, triangle.b, triangle.c, triangle.a};
    for (int i = 0; i < 3; ++i) {
        QRTMathPointf first = corners[i], second = corners[i + 1];
        if (ClipToPlanes(first, second, QRT3DViewport::FrustumPlanes) &&
            FindDepth(first + (second - first) * 0.5f, depth))
            return true;
    }
    return false;
}

/// The first of the rays that meets the triangle tells how deep it lies. Planes of the window aren't asked: far from the origin
/// they are rounded by more than a narrow window is wide, and triangles would be lost that a ray meets near a side.
bool QRTPickingRender::MeetsRay(const TriangleOnRay& triangle, float& depth)
{
    const float determinant = GetDeterminant(triangle.normal);
    if (determinant == 0)
        return false;
    if (triangle.IsMet(_near, _ray, determinant)) {
        depth = triangle.GetDepth(_near, _ray);
        return true;
    }
    if (_findsBeside)
        return HasSideInWindow(triangle, depth);
    if (!_usesWindowForFaces)
        return false;
    for (const Ray& ray : GetCornerRays())
        if (triangle.IsMet(ray.near, ray.far - ray.near, determinant)) {
            depth = triangle.GetDepth(ray.near, ray.far - ray.near);
            return true;
        }
    return false;
}

bool QRTPickingRender::IsBesideWindow(const float* a, const float* b, const float* c) const
{
    float *x, *y, *z, *d;
    _viewport3D->GetPlanes(&x, &y, &z, &d);
    for (int i = 0; i < std::min(_viewport3D->GetNbPlanes(), QRT3DViewport::FrustumPlanes); ++i) {
        const auto isOutside = [&](const float* p) { return x[i] * p[0] + y[i] * p[1] + z[i] * p[2] + d[i] > 0; };
        if (isOutside(a) && isOutside(b) && isOutside(c))
            return true;
    }
    return false;
}

int QRTPickingRender::PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int element)
{
    if (!_viewport3D || !_viewpoint || !a || !b || !c)
        return 0;
    const TriangleOnRay triangle(a, b, c);
    float depth;
    if (!MeetsRay(triangle, depth) || !IsBetweenEnds(depth))
        return 0;

    // Rays through corners of the window meet the triangle beside the cursor: the hit is put on its plane.
    const QRTMathVectorf &ab = triangle.ab, &ac = triangle.ac, &n = triangle.normal;
    const QRTMathVectorf place = _near + _ray * depth - triangle.a;
    const QRTMathPointf at =
        triangle.a + ab * ((ac ^ n) * place / ((ac ^ n) * ab)) + ac * ((ab ^ n) * place / ((ab ^ n) * ac));

    const QRTMathDirectionf direction(normal ? QRTMathVectorf(normal) : ab ^ ac);
    const bool isCutSolid =
        (IsCut() || HasFilters()) && _currentAttribute.GetType() == QRTGraphicAttributeSet::SolidType;
    const Corners3 corners = isCutSolid ? GetCornersInCut(a, b, c) : Corners3{triangle.a, triangle.b, triangle.c};
    const bool isUnderCursor = triangle.IsMet(_near, _ray, GetDeterminant(triangle.normal)), isThere = !IsRemoved(at);
    if (!PickEdges(corners[0].Data(), corners[1].Data(), corners[2].Data(), at, direction, element,
                   isUnderCursor && isThere ? std::optional(depth) : std::nullopt)) {
        if ((_findsBeside && !isUnderCursor) || !isThere)
            return 0;
        SetPickPath(at, direction, depth, DimensionOfSurface, element);
    }
    return 1;
}

/// Edges and corners in the window win over the inside; of several edges the one that is met nearest to the hit. False: none is
/// there, or something lies before it. However near a corner beside the cursor is, what covers the surface under it comes first.
bool QRTPickingRender::PickEdges(const float* a, const float* b, const float* c, const QRTMathPointf& at,
                                 const QRTMathDirectionf& normal, int element, std::optional<float> depthUnderCursor)
{
    std::optional<Met> nearest;
    for (const auto& [from, to] : {std::pair(a, b), {a, c}, {b, c}}) {
        const std::optional<Met> met = FindOnLine(from, to);
        if (met && (!nearest || at.DistanceTo(met->point) < at.DistanceTo(nearest->point)))
            nearest = met;
    }
    return nearest &&
           SetPickPath(nearest->point, normal, depthUnderCursor.value_or(nearest->depth), DimensionOfSurface, element);
}
