/*
 * Merges, transforms, clips and streams the spheres round 3D reps. As long as the base class
 * reports no finite part, centre and radius mean nothing, and merging replaces them. Clipping
 * works on a box instead of the sphere: the planes are brought into a frame whose axes they
 * follow, they cut the box round the sphere there, and the sphere round what is left goes back to
 * the original coordinates.
 */
#include "geometry/QRT3DBoundingSphere.h"

#include "command/QRTRecord.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathTransformation.h"
#include "mathematics/QRTTolerance.h"
#include "streams/QRTStreamer.h"

#include <optional>
#include <vector>

QRT3DBoundingSphere::QRT3DBoundingSphere(const QRT2DBoundingBox& box)
    : QRTBoundingElement(box), _radiusMM(box.GetSizeMM())
{
    float xmin, xmax, ymin, ymax;
    box.GetParameter(&xmin, &xmax, &ymin, &ymax);
    const QRTMathPoint2Df center = box.GetCenter();
    _center = {center.x, center.y, 0};
    // This is more than the corners need: a box of 4 by 2 gets radius 4, though its corners are
    // only 2.24 away from the centre.
    _radius = std::max(xmax - xmin, ymax - ymin);
}

QRT3DBoundingSphere& QRT3DBoundingSphere::operator+=(const QRT3DBoundingSphere& other)
{
    // Also replaces a sphere whose numbers aren't finite, so that these don't spread into the
    // result.
    if (other.HasFinitePart() && !HasVolume()) {
        _center = other._center;
        _radius = other._radius;
        _radiusMM = other._radiusMM;
    } else if (other.HasVolume()) {
        const float distance = _center.DistanceTo(other._center);
        const float difference = other._radius - _radius;
        if (difference > distance) { // the other one holds this one
            _center = other._center;
            _radius = other._radius;
        } else if (difference > -distance) { // neither holds the other
            // The distance can't be 0 here, because for equal centres one sphere holds the other.
            // Example: radii 1 and 2 with centres at 0 and 4 give t = 0.125, so the new centre is
            // at 0.375 * 0 + 0.625 * 4 = 2.5 and the radius is 3.5. That reaches from -1 to 6, the
            // outer ends of both.
            const float t = difference / distance * 0.5f;
            const QRTMathVectorf center =
                (0.5f - t) * QRTMathVectorf(_center) + (0.5f + t) * QRTMathVectorf(other._center);
            _center = QRTMathPointf(center.Data());
            _radius = (_radius + distance + other._radius) * 0.5f;
        }
        _radiusMM = std::max(_radiusMM, other._radiusMM);
    }
    // The flags are merged last, because HasVolume() above asks for those from before.
    QRTBoundingElement::operator+=(other);
    return *this;
}

QRT3DBoundingSphere& QRT3DBoundingSphere::operator*=(const QRT4x4Matrix& matrix)
{
    if (HasFinitePart()) {
        matrix.multiply(_center);
        const float scaling = matrix.GetLargestScaling();
        // Within a thousandth of 1 the radius stays exactly as it is, so rounding in matrices that
        // only turn and move doesn't add up. The radius in millimetres isn't scaled at all.
        if (scaling < 0.999 || scaling > 1.001)
            _radius *= scaling;
    }
    return *this;
}

namespace {

/// Planes that run along the axes of one frame, so that they cut a box in it.
struct BoxPlanes
{
    struct Plane
    {
        int axis;
        double offset;     // along the axis
        bool keepsGreater; // the side with greater coordinates remains
    };
    QRTMathAxis frame;
    std::vector<Plane> planes;

    // Needs at least one plane. The result is empty if some normal runs along none of the three
    // axes found.
    static std::optional<BoxPlanes> Find(const float* points, const float* normals, int count);
};

std::optional<BoxPlanes> BoxPlanes::Find(const float* points, const float* normals, int count)
{
    const auto tolerance = static_cast<float>(100 * QRTGetDefaultTolerance().angle);
    const auto direction = [&](int plane) { return QRTMathDirectionf(QRTMathVectorf(normals + 3 * plane)); };

    // The first normal, and the next ones that are square to all before, are the axes.
    QRTMathDirectionf axes[3] = {direction(0)};
    int found = 1;
    for (int plane = 1; plane < count && found < 3; ++plane) {
        const QRTMathDirectionf normal = direction(plane);
        if (std::all_of(axes, axes + found, [&](const auto& axis) { return std::abs(axis * normal) < tolerance; }))
            axes[found++] = normal;
    }
    // Only one direction was found, so any one square to it will do. If x is 0, the x axis is
    // square to it: the normal (0, 0, 1) gets (1, 0, 0) as second and (0, 1, 0) as third axis.
    if (found == 1)
        axes[1] = axes[0].x != 0 ? QRTMathDirectionf(-axes[0].y, axes[0].x, 0) : QRTMathDirectionf(1, 0, 0);
    if (found < 3)
        axes[2] = QRTMathDirectionf(axes[0] ^ axes[1]);

    BoxPlanes box;
    box.frame.SetDirections(QRTMathDirection(axes[0]), QRTMathDirection(axes[1]), QRTMathDirection(axes[2]));
    for (int plane = 0; plane < count; ++plane) {
        const QRTMathDirectionf normal = direction(plane);
        const auto* const axis = std::find_if(axes, axes + 3, [&](const QRTMathDirectionf& candidate) {
            // What remains of the normal without its part along the candidate is as long as the
            // sine of the angle between them. Opposite directions match too, so both sides of a
            // slab share one axis.
            return (normal - candidate * (normal * candidate)).Length() < tolerance;
        });
        if (axis == axes + 3)
            return std::nullopt;
        const QRTMathVector point(QRTMathVectorf(points + 3 * plane));
        // The offset is measured along the axis, not along the normal. A normal that runs against
        // the axis keeps the smaller coordinates.
        box.planes.push_back({static_cast<int>(axis - axes), QRTMathVector(*axis) * point, normal * *axis > 0});
    }
    return box;
}

} // namespace

void QRT3DBoundingSphere::GetClippedBoundingSphere(QRT3DBoundingSphere& clipped, const float* points,
                                                   const float* normals, int count) const
{
    constexpr int FirstClippedLevel = 8; // older sessions were recorded with unclipped spheres
    // Every early return below leaves this unclipped copy as the result. The flags and the radius
    // in millimetres also come from it.
    clipped = *this;
    if (count <= 0 ||
        (QRTRecord::IsReplay() && QRTRecord::GetSoftwareRecordLevel("IADRecordLevel") < FirstClippedLevel))
        return;
    const std::optional<BoxPlanes> box = BoxPlanes::Find(points, normals, count);
    if (!box)
        return;

    // From here to the diagonal all coordinates are those of the frame, in which each plane limits
    // just one of them.
    const QRTMathPoint center = QRTMathTransformation(box->frame, QRTMathOIJK) * QRTMathPoint(_center);
    const double radius = _radius;
    QRTMathPoint low = center - QRTMathVector(radius, radius, radius);
    QRTMathPoint high = center + QRTMathVector(radius, radius, radius);
    for (const BoxPlanes::Plane& plane : box->planes) {
        if (plane.keepsGreater)
            low[plane.axis] = std::max(low[plane.axis], plane.offset);
        else
            high[plane.axis] = std::min(high[plane.axis], plane.offset);

        // Where the centre is cut off, what remains is no wider than the circle in which the plane cuts the sphere.
        const double depth = plane.offset - center[plane.axis];
        if (plane.keepsGreater ? depth > 0 : depth < 0) {
            // A plane farther away than the radius misses the sphere, and the circle shrinks to 0
            // instead of giving the root of a negative number. Example: radius 5 and depth 4 leave
            // a circle of radius 3, so the box is 1 by 6 by 6 and its sphere has radius 4.27.
            const double circle = std::sqrt(std::max(radius * radius - depth * depth, 0.0));
            for (const int side : {(plane.axis + 1) % 3, (plane.axis + 2) % 3}) {
                high[side] = std::min(high[side], center[side] + circle);
                low[side] = std::max(low[side], center[side] - circle);
            }
        }
    }
    // The sphere goes round the corners of the box, so planes that cut nothing off still enlarge
    // it: radius 1 becomes 1.73. Where nothing stays, low may lie above high, but the length is
    // still not negative.
    const QRTMathVector diagonal = high - low;
    clipped._center = QRTMathPointf(QRTMathTransformation(QRTMathOIJK, box->frame) * (low + diagonal * 0.5));
    clipped._radius = static_cast<float>(diagonal.Length() * 0.5);
}

void QRT3DBoundingSphere::Stream(QRTStreamer& stream, int) const
{
    QRTBoundingElement::Stream(stream);
    // UnStream relies on this order: both radii, then the centre.
    const float values[] = {_radius, _radiusMM, _center.x, _center.y, _center.z};
    stream.WriteFloat(values, 5);
}

void QRT3DBoundingSphere::UnStream(QRTStreamer& stream)
{
    QRTBoundingElement::UnStream(stream);
    float values[5];
    stream.ReadFloat(values, 5);
    _radius = values[0];
    _radiusMM = values[1];
    _center = QRTMathPointf(values + 2);
}
