/*
 * Narrows a pick in a rectangular window to a polygon given in pixels. The tests of the base class
 * come first; what passes them is projected to a pixel and checked against the polygon by its
 * winding. For 3D views BeginDraw also lays a plane through each side along the line of sight, and
 * FindPlace uses these planes to settle whole bounds at once. They belong to one viewpoint, so
 * BeginDraw must run before bounds are tested in another.
 */
#include "picking/QRTPickingInsidePolygonRender.h"

#include "geometry/QRT3DBoundingSphere.h"
#include "picking/PolygonTests.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>

using namespace QRTInternal;

namespace {

// Positive where b is turned from a in the sense that leads from the x axis to the y axis, 0 where
// they are parallel or one has no length.
double Cross(const QRTMathVector2D& a, const QRTMathVector2D& b)
{
    return a.x * b.y - a.y * b.x;
}

/// Lines that only touch, or run along each other, don't cross.
bool Cross(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b, const QRTMathPoint2Df& c, const QRTMathPoint2Df& d)
{
    const QRTMathVector2D ab(b - a), cd(d - c), ac(c - a);
    const double determinant = Cross(ab, cd);
    if (determinant == 0)
        return false;
    // Both are fractions of the way along a segment. For (0, 0) to (4, 0) and (1, -1) to (1, 3)
    // the determinant is 16 and both are 4 / 16 = 0.25, so they cross at (1, 0). The open ranges
    // leave out the ends.
    const double alongAB = Cross(ac, cd) / determinant, alongCD = Cross(ac, ab) / determinant;
    return 0 < alongAB && alongAB < 1 && 0 < alongCD && alongCD < 1;
}

// Calls use for the sides in turn, with the one from the last point back to the first, until one
// call returns true. A use that returns false throughout makes it a plain loop.
template <class Use>
bool IsAnySide(const std::vector<float>& polygon, Use use)
{
    const std::size_t count = polygon.size() / 2;
    for (std::size_t i = 0; i < count; ++i)
        if (use(QRTMathPoint2Df(&polygon[2 * i]), QRTMathPoint2Df(&polygon[2 * ((i + 1) % count)])))
            return true;
    return false;
}

} // namespace

// The polygon is copied, two floats for each point; null points or a count of 0 or less leave it
// empty. IsConcavePolygon reads _polygon, so that member must be declared before _isConvex.
QRTPickingInsidePolygonRender::QRTPickingInsidePolygonRender(const QRTSupport& support, float x, float y,
                                                             float halfWidth, float halfHeight, const float* points,
                                                             int count, QRTPickPathList& list)
    : QRTPickingInsideRender(support, x, y, halfWidth, halfHeight, list),
      _polygon(points, points + (points && count > 0 ? 2 * std::ptrdiff_t{count} : 0)),
      _isConvex(IsConcavePolygon())
{}

std::unique_ptr<QRTPickingRender> QRTPickingInsidePolygonRender::MakeChild() const
{
    return std::unique_ptr<QRTPickingRender>(new QRTPickingInsidePolygonRender(*this));
}

void QRTPickingInsidePolygonRender::GetPolygonCoordinates(int* count, float** points)
{
    *count = static_cast<int>(_polygon.size() / 2);
    *points = _polygon.data();
}

/// It turns the same way at every corner. The name is an old one.
int QRTPickingInsidePolygonRender::IsConcavePolygon() const
{
    const std::size_t count = _polygon.size() / 2;
    bool turnsLeft = false, turnsRight = false;
    for (std::size_t i = 0; i < count; ++i) {
        const QRTMathPoint2Df corner(&_polygon[2 * i]);
        const QRTMathVector2D before(QRTMathPoint2Df(&_polygon[2 * ((i + count - 1) % count)]) - corner);
        const QRTMathVector2D after(QRTMathPoint2Df(&_polygon[2 * ((i + 1) % count)]) - corner);
        // Both vectors start at the corner, so a straight corner or a doubled point gives 0 and
        // counts as neither turn. Which sign means left doesn't matter, only whether both occur.
        const double turn = Cross(before, after);
        turnsLeft |= turn > 0;
        turnsRight |= turn < 0;
    }
    return !(turnsLeft && turnsRight);
}

QRTMathPoint2Df QRTPickingInsidePolygonRender::GetPixel(const QRTMathPointf& point) const
{
    const QRTViewpoint* const view = _viewpoint3D ? Get3DViewpoint() : _viewpoint;
    QRTMathPoint2Df pixel;
    if (view)
        view->ComputePixelFromModel(point, pixel, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    // The polygon counts y from the opposite edge of the window than the viewpoint does; getRay in
    // BeginDraw turns it back in the same way.
    return {pixel.x, _height - pixel.y};
}

void QRTPickingInsidePolygonRender::BeginDraw(QRTViewpoint& viewpoint)
{
    QRTPickingInsideRender::BeginDraw(viewpoint);
    _sides.clear();
    if (!_viewpoint3D)
        return;
    const auto getRay = [this](const QRTMathPoint2Df& pixel, QRTMathPointf& near, QRTMathPointf& far) {
        _viewpoint3D->ComputeModelFromPixel(pixel.x, _height - pixel.y, near, far, _width, _height,
                                            _pixelsPerMillimetre, _pixelRatio);
    };
    IsAnySide(_polygon, [&](const QRTMathPoint2Df& a, const QRTMathPoint2Df& b) {
        QRTMathPointf near, far, nextNear, nextFar;
        getRay(a, near, far);
        getRay(b, nextNear, nextFar);
        // Three points fix the plane: both ends of the ray through a, and the far end of that
        // through b. Equal corners give a normal without length and are left out, which also
        // avoids a division by 0. The normal may point to either side, as FindPlace takes absolute
        // distances.
        QRTMathVectorf normal = (far - near) ^ (nextFar - near);
        if (const float length = normal.Length(); length > 0)
            _sides.push_back({near, normal / length});
        return false;
    });
}

/// Bounds that no side cuts lie in the polygon or beside it as a whole, like their middle.
RegionRender::Place QRTPickingInsidePolygonRender::FindPlace(const QRT3DBoundingSphere& sphere)
{
    const Place place = QRTPickingInsideRender::FindPlace(sphere);
    // Inside the window isn't yet inside the polygon. A radius in millimetres isn't covered by the
    // test against the planes below, so such bounds count as crossing.
    if (place != Inside || sphere.GetRadiusMM() > 0)
        return place == Inside ? Crossing : place;
    QRT3DBoundingSphere inWorld = sphere;
    inWorld *= _path.GetMatrix();
    constexpr float Rounding = 1e-5f;
    // Floats get coarser with their size, so the slack grows with the distance from the origin: a
    // radius of 1 at 1000 from it reaches 1.01001.
    const float reach =
        inWorld.GetRadius() + Rounding * (inWorld.GetRadius() + QRTMathVectorf(inWorld.GetCenter()).Length());
    // The planes go on beyond the ends of their sides, so bounds beside the polygon may count as
    // crossing too. Those that touch no plane lie on one side of each, and the pixel of their
    // middle speaks for all of them.
    for (const Side& side : _sides)
        if (std::abs((inWorld.GetCenter() - side.point) * side.normal) <= reach)
            return Crossing;
    return WindsAround(_polygon, GetPixel(sphere.GetCenter())) ? Inside : Outside;
}

int QRTPickingInsidePolygonRender::IsOutside3D(const float* point)
{
    return QRTPickingInsideRender::IsOutside3D(point) || !WindsAround(_polygon, GetPixel(QRTMathPointf(point)));
}

int QRTPickingInsidePolygonRender::IsInside2D(const float* point)
{
    return QRTPickingInsideRender::IsInside2D(point) && WindsAround(_polygon, GetPixel({point[0], point[1], 0}));
}

bool QRTPickingInsidePolygonRender::IsLineInside(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b) const
{
    // Tells only that no side is crossed, which also holds for a line wholly outside; the ends
    // need a test of their own. In a polygon with a notch a line can cross sides though both ends
    // lie inside.
    return !IsAnySide(_polygon, [&](const QRTMathPoint2Df& c, const QRTMathPoint2Df& d) { return Cross(a, b, c, d); });
}

bool QRTPickingInsidePolygonRender::IsLineInside3D(const float* a, const float* b)
{
    return IsLineInside(GetPixel(QRTMathPointf(a)), GetPixel(QRTMathPointf(b)));
}

bool QRTPickingInsidePolygonRender::IsLineInside2D(const float* a, const float* b)
{
    return IsLineInside(GetPixel({a[0], a[1], 0}), GetPixel({b[0], b[1], 0}));
}
