/*
 * Tells whether triangles, strips, fans and polylines touch an oriented box, and builds such a box
 * from six planes. For the tests, each vertex is moved by the optional matrix and placed in the
 * frame of the box, whose centre is the origin there. What lies wholly beyond one face drops out
 * first; then vertices, sides and, for triangles, the edges of the box are looked at, and the
 * first hit ends the run. CheckParallelepiped pairs the planes, intersects them in eight corners
 * and measures the half sides from these.
 */
#include "geometry/QRTBoxClash.h"

#include "mathematics/QRTTolerance.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace {

using Triple = std::array<float, 3>;

/// A point in the frame of the box, and beyond which faces it lies: -1, 0 or 1 for each axis.
struct Placed
{
    Triple at;
    std::array<int, 3> side;

    bool IsInside() const { return side[0] == 0 && side[1] == 0 && side[2] == 0; }
};

// The tolerance is added to the half sides once, here, so later comparisons with them need none of
// their own. The axes must have length 1, or Place measures wrong distances.
struct Box
{
    QRTMathPointf center;
    QRTMathVectorf axes[3];
    Triple half; // with the tolerance

    Box(const float* c, const float* a, const float* h, float tolerance)
        : center(c),
          axes{QRTMathVectorf(a), QRTMathVectorf(a + 3), QRTMathVectorf(a + 6)},
          half{h[0] + tolerance, h[1] + tolerance, h[2] + tolerance}
    {}

    // The dot product with a unit axis is the signed distance from the centre along it. With a
    // half side of 2 and a tolerance of 0.1, 2.05 gives side 0 and -2.2 gives -1. A point exactly
    // on the widened face has side 0.
    Placed Place(const float* coordinates, const QRT4x4Matrix* matrix) const
    {
        const QRTMathPointf point(coordinates);
        const QRTMathVectorf offset = (matrix ? *matrix * point : point) - center;
        Placed placed;
        for (int k = 0; k < 3; ++k) {
            placed.at[k] = offset * axes[k];
            placed.side[k] = placed.at[k] < -half[k] ? -1 : placed.at[k] > half[k] ? 1 : 0;
        }
        return placed;
    }

    bool Holds(int axis, float value) const { return std::abs(value) <= half[axis]; }
};

/// The segment passes through one of the faces that it crosses.
bool CutsFace(const Box& box, const Placed& a, const Placed& b)
{
    const double leastSquaredExtent = 1e6 * QRTGetDefaultTolerance().determinant;
    for (int k = 0; k < 3; ++k) {
        const float extent = b.at[k] - a.at[k];
        // Ends with the same side have neither face of this axis between them. A tiny extent is
        // left out too, as it is the divisor below.
        if (a.side[k] == b.side[k] || extent * extent < leastSquaredExtent)
            continue;
        for (const float face : {-box.half[k], box.half[k]}) {
            // The share of the way from a to b at which the face is met. From -3 to 1 with a half
            // side of 2, the face at -2 gives 0.25, and the face at 2 gives 1.25, which lies past
            // b.
            const float part = (face - a.at[k]) / extent;
            if (part < 0 || part > 1)
                continue;
            const int u = (k + 1) % 3, v = (k + 2) % 3;
            if (box.Holds(u, a.at[u] + part * (b.at[u] - a.at[u])) &&
                box.Holds(v, a.at[v] + part * (b.at[v] - a.at[v])))
                return true;
        }
    }
    return false;
}

QRTMathVectorf ToVector(const Triple& t)
{
    return {t[0], t[1], t[2]};
}

/// An edge of the box passes through the triangle.
bool IsCutByBoxEdge(const Box& box, const std::array<Placed, 3>& triangle)
{
    const QRTMathVectorf a = ToVector(triangle[0].at), b = ToVector(triangle[1].at), c = ToVector(triangle[2].at);
    const QRTMathVectorf normal = (b - a) ^ (c - a);
    constexpr float ThinnestSine = 1e-5f; // what is thinner has no inside, and its sides were looked at
    // The length of the normal is the product of both sides and the sine between them. The equals
    // sign also catches coinciding vertices, where both sides of the comparison are 0.
    if (normal.SquaredLength() <= ThinnestSine * ThinnestSine * (b - a).SquaredLength() * (c - a).SquaredLength())
        return false;
    // For a point in the plane of the triangle: it is inside when the three products don't differ
    // in sign. With a (0, 0, 0), b (4, 0, 0), c (0, 4, 0) and p (1, 1, 0) they are 64, 128 and 64.
    // A 0 goes with either sign, so points on a side count.
    const auto isInside = [&](const QRTMathVectorf& p) {
        const float ab = ((b - a) ^ (p - a)) * normal, bc = ((c - b) ^ (p - b)) * normal,
                    ca = ((a - c) ^ (p - c)) * normal;
        return (ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0);
    };
    const double leastSquaredDifference = 1e6 * QRTGetDefaultTolerance().determinant;
    for (int k = 0; k < 3; ++k) {
        // Four edges run along each axis, twelve in all. The bits of `corner` choose the signs of
        // the other two coordinates: 1 puts u at its upper face and v at its lower one.
        for (int corner = 0; corner < 4; ++corner) {
            const int u = (k + 1) % 3, v = (k + 2) % 3;
            QRTMathVectorf from, to;
            from[k] = -box.half[k];
            to[k] = box.half[k];
            from[u] = to[u] = corner & 1 ? box.half[u] : -box.half[u];
            from[v] = to[v] = corner & 2 ? box.half[v] : -box.half[v];
            const float fromPlane = (from - a) * normal, toPlane = (to - a) * normal;
            if ((fromPlane > 0 && toPlane > 0) || (fromPlane < 0 && toPlane < 0))
                continue;
            const float difference = fromPlane - toPlane;
            // Values of 3 and -1 at the ends give 3 / 4 = 0.75 of the way. An edge that nearly
            // lies in the plane has no usable quotient, so its middle is tried.
            const float part = difference * difference < leastSquaredDifference ? 0.5f : fromPlane / difference;
            if (isInside(from + (to - from) * part))
                return true;
        }
    }
    return false;
}

// The box edges come last, and they are needed for a large triangle that the box pierces: all its
// vertices and sides may lie outside the box then.
bool Touches(const Box& box, const std::array<Placed, 3>& triangle)
{
    // Side 0 must not count here: three vertices between the two faces agree as well, but that
    // doesn't part them from the box.
    for (int k = 0; k < 3; ++k)
        if (triangle[0].side[k] && triangle[0].side[k] == triangle[1].side[k] &&
            triangle[0].side[k] == triangle[2].side[k])
            return false;
    return std::any_of(triangle.begin(), triangle.end(), [](const Placed& p) { return p.IsInside(); }) ||
           CutsFace(box, triangle[0], triangle[1]) || CutsFace(box, triangle[1], triangle[2]) ||
           CutsFace(box, triangle[2], triangle[0]) || IsCutByBoxEdge(box, triangle);
}

bool Touches(const Box& box, const Placed& a, const Placed& b)
{
    for (int k = 0; k < 3; ++k)
        if (a.side[k] && a.side[k] == b.side[k])
            return false;
    return a.IsInside() || b.IsInside() || CutsFace(box, a, b);
}

/// Where the i-th vertex begins.
class Vertices
{
public:
    Vertices(const float* coordinates, const void* indices, int indexType, int stride)
        : _coordinates(coordinates), _indices(indices), _indexType(indexType), _stride(stride)
    {}

    const float* operator[](int i) const
    {
        if (!_indices)
            return _coordinates + std::size_t(i) * std::max(_stride, 3);
        // With stride 1 the index is the place of a float, with a larger one the number of a
        // vertex: index 6 with stride 1 and index 2 with stride 3 both begin at float 6.
        return _coordinates + std::size_t(GetIndex(i)) * std::max(_stride, 1);
    }

private:
    std::uint32_t GetIndex(int i) const
    {
        switch (_indexType) {
        case QRTBoxClash::Index8:
            return static_cast<const std::uint8_t*>(_indices)[i];
        case QRTBoxClash::Index16:
            return static_cast<const std::uint16_t*>(_indices)[i];
        default:
            return static_cast<const std::uint32_t*>(_indices)[i];
        }
    }

    const float* _coordinates;
    const void* _indices;
    int _indexType, _stride;
};

/// Strips go on from their last two vertices, fans from the first and the last. Each vertex is placed once.
int CheckRun(const Box& box, const Vertices& vertices, int count, const QRT4x4Matrix* matrix, bool isFan)
{
    if (count < 3)
        return 0;
    // Each further vertex completes a triangle. Vertices 0 to 3 give 0 1 2 and 1 2 3 as a strip,
    // but 0 1 2 and 0 2 3 as a fan. Winding doesn't matter to the tests.
    std::array<Placed, 3> triangle{box.Place(vertices[0], matrix), box.Place(vertices[1], matrix), {}};
    for (int i = 2; i < count; ++i) {
        triangle[2] = box.Place(vertices[i], matrix);
        if (Touches(box, triangle))
            return 1;
        if (!isFan)
            triangle[0] = triangle[1];
        triangle[1] = triangle[2];
    }
    return 0;
}

} // namespace

int QRTBoxClash::CheckSingleTriangle(const float* center, const float* axes, const float* half, const float* triangle,
                                     const QRT4x4Matrix* matrix, float tolerance)
{
    return CheckRun(Box(center, axes, half, tolerance), Vertices(triangle, nullptr, Index32, 3), 3, matrix, false);
}

int QRTBoxClash::CheckTriangleStrip(const float* center, const float* axes, const float* half, const float* coordinates,
                                    int count, const void* indices, int indexType, const QRT4x4Matrix* matrix,
                                    float tolerance)
{
    return CheckRun(Box(center, axes, half, tolerance), Vertices(coordinates, indices, indexType, 1), count, matrix,
                    false);
}

int QRTBoxClash::CheckTriangleFan(const float* center, const float* axes, const float* half, const float* coordinates,
                                  int count, const void* indices, int indexType, const QRT4x4Matrix* matrix,
                                  float tolerance)
{
    return CheckRun(Box(center, axes, half, tolerance), Vertices(coordinates, indices, indexType, 1), count, matrix,
                    true);
}

int QRTBoxClash::CheckPolyline(const float* center, const float* axes, const float* half, const float* coordinates,
                               int count, int open, const void* indices, int indexType, int stride,
                               const QRT4x4Matrix* matrix, float tolerance)
{
    // A single point has no segment and gives 0, even when it lies in the box.
    if (count < 2)
        return 0;
    const Box box(center, axes, half, tolerance);
    const Vertices vertices(coordinates, indices, indexType, stride);
    const Placed first = box.Place(vertices[0], matrix);
    Placed last = first;
    for (int i = 1; i < count; ++i) {
        const Placed next = box.Place(vertices[i], matrix);
        if (Touches(box, last, next))
            return 1;
        last = next;
    }
    return !open && Touches(box, last, first);
}

// --- A box of six planes -----------------------------------------------------------------------------------------------

namespace {

struct Plane
{
    QRTMathPointf point;
    QRTMathVectorf normal;
};

// Cramer's rule, in doubles. The determinant is the volume that the three normals span; near 0 the
// planes have no single common point. Normals along x, y and z with offsets 1, 2 and 3 give the
// point (1, 2, 3).
std::optional<QRTMathPointf> Intersect(const Plane& a, const Plane& b, const Plane& c)
{
    const QRTMathVector na(a.normal), nb(b.normal), nc(c.normal);
    const double determinant = na * (nb ^ nc);
    if (std::abs(determinant) < QRTGetDefaultTolerance().determinant)
        return std::nullopt;
    const auto offset = [](const Plane& plane) { return QRTMathVector(plane.normal) * QRTMathVector(plane.point); };
    const QRTMathVector at = ((nb ^ nc) * offset(a) + (nc ^ na) * offset(b) + (na ^ nb) * offset(c)) / determinant;
    return QRTMathPointf(static_cast<float>(at.x), static_cast<float>(at.y), static_cast<float>(at.z));
}

using Planes = std::array<Plane, 6>;
using Pairs = std::array<std::array<Plane, 2>, 3>;
using Corners = std::array<QRTMathPointf, 8>;

/// False: a normal is no direction.
bool ReadPlanes(const float* points, const float* normals, bool areUnits, Planes& planes)
{
    const double least = 1000 * QRTGetDefaultTolerance().squaredLength;
    for (int i = 0; i < 6; ++i) {
        planes[i] = {QRTMathPointf(points + 3 * i), QRTMathVectorf(normals + 3 * i)};
        if (areUnits)
            continue;
        if (planes[i].normal.SquaredLength() <= least)
            return false;
        planes[i].normal.Normalize();
    }
    return true;
}

/// Planes belong together whose normals are most opposite. The first of each pair make a direct frame.
Pairs PairPlanes(const Planes& planes)
{
    Pairs pairs;
    bool isPaired[6] = {};
    int count = 0;
    for (int i = 0; i < 6; ++i) {
        if (isPaired[i])
            continue;
        int partner = -1;
        float nearest = 0;
        for (int j = i + 1; j < 6; ++j) {
            // For unit normals this is 0 when they are opposite, 2 when they are square and 4 when
            // they are equal.
            const float distance = (planes[i].normal + planes[j].normal).SquaredLength();
            if (!isPaired[j] && (partner < 0 || distance < nearest)) {
                partner = j;
                nearest = distance;
            }
        }
        // Planes leave in twos, so a free plane i has another free one after it. Hence `partner`
        // isn't -1 here, and `count` ends at 3.
        isPaired[i] = isPaired[partner] = true;
        pairs[count++] = {planes[i], planes[partner]};
    }
    // Exchanging two axes turns the sign of the triple product.
    if (pairs[0][0].normal * (pairs[1][0].normal ^ pairs[2][0].normal) < 0)
        std::swap(pairs[1], pairs[2]);
    return pairs;
}

/// False: the planes enclose nothing.
bool FindCorners(const Pairs& pairs, Corners& corners, QRTMathPointf& middle)
{
    QRTMathVectorf sum;
    for (int i = 0; i < 8; ++i) {
        // Each bit of i chooses one plane of a pair. For i = 5, binary 101, these are the second,
        // the first and the second.
        const auto corner = Intersect(pairs[0][i & 1], pairs[1][i >> 1 & 1], pairs[2][i >> 2 & 1]);
        if (!corner)
            return false;
        corners[i] = *corner;
        sum += QRTMathVectorf(*corner);
    }
    middle = QRTMathPointf() + sum * 0.125f;
    return true;
}

/// The farthest corner along each axis, and how far the corners differ in that.
float MeasureHalfSides(const Corners& corners, const QRTMathPointf& center, const std::array<QRTMathVectorf, 3>& axes,
                       float* half)
{
    float spread = 0;
    for (int k = 0; k < 3; ++k) {
        // In an exact rectangular box all corners are equally far along an axis. Distances from
        // 1.9 to 2 give a half side of 2, which reaches every corner, and a spread of 0.1.
        float least = std::numeric_limits<float>::max(), most = 0;
        for (const QRTMathPointf& corner : corners) {
            const float along = std::abs((corner - center) * axes[k]);
            least = std::min(least, along);
            most = std::max(most, along);
        }
        half[k] = most;
        spread = std::max(spread, most - least);
    }
    return spread;
}

/// The axis of the longest side stays, the others are set square to it.
bool MakeSquare(std::array<QRTMathVectorf, 3>& axes, const float* half)
{
    const int longest = static_cast<int>(std::max_element(half, half + 3) - half);
    int second = (longest + 1) % 3, third = (longest + 2) % 3;
    // Of the other two axes, the one closer to square becomes `second`. It only turns within the
    // plane it shares with the longest, while `third` is computed anew as the normal of that
    // plane.
    if (std::abs(axes[third] * axes[longest]) < std::abs(axes[second] * axes[longest]))
        std::swap(second, third);
    const float least = static_cast<float>(QRTGetDefaultTolerance().length);
    QRTMathVectorf square = axes[longest] ^ axes[second];
    if (square.Length() < least)
        return false;
    square.Normalize();
    axes[third] = square;
    axes[second] = square ^ axes[longest];
    axes[second].Normalize();
    return true;
}

} // namespace

// `center`, `axes` and `half` come out as the clash tests take them. When the answer is 0, the
// first two are untouched, but `half` may already hold the first measurement.
int QRTBoxClash::CheckParallelepiped(const float* points, const float* normals, int unitNormals, float* center,
                                     float* axes, float* half, QRT4x4Matrix** frame, int mode,
                                     float orthogonalityTolerance, float spreadTolerance)
{
    // Cleared before the first return, so that after a failure the caller finds no matrix to
    // delete.
    if (frame)
        *frame = nullptr;
    Planes planes;
    if (!ReadPlanes(points, normals, unitNormals, planes))
        return 0;
    const Pairs pairs = PairPlanes(planes);
    std::array<QRTMathVectorf, 3> directions;
    for (int k = 0; k < 3; ++k) {
        // The normals of a pair point apart, so the difference averages them: (1, 0, 0) and (-1,
        // 0, 0) give (2, 0, 0). Normals that nearly agree cancel out and leave no axis.
        directions[k] = pairs[k][0].normal - pairs[k][1].normal;
        if (directions[k].SquaredLength() < QRTGetDefaultTolerance().squaredLength)
            return 0;
        directions[k].Normalize();
    }
    Corners corners;
    QRTMathPointf middle;
    if (!FindCorners(pairs, corners, middle))
        return 0;
    const float spread = MeasureHalfSides(corners, middle, directions, half);

    if (mode == MadeRectangular) {
        if (!MakeSquare(directions, half))
            return 0;
        // The axes have turned, so the first half sides no longer fit. The spread is dropped, as
        // neither tolerance counts in this mode.
        MeasureHalfSides(corners, middle, directions, half);
    } else {
        const bool isSquare = std::abs(directions[0] * directions[1]) <= orthogonalityTolerance &&
                              std::abs(directions[1] * directions[2]) <= orthogonalityTolerance &&
                              std::abs(directions[2] * directions[0]) <= orthogonalityTolerance;
        // Rectangular goes on whatever the spread is.
        if (mode == RectangularAndEven && spread > spreadTolerance)
            return 0;
        if (!isSquare) {
            if (!frame)
                return 0;
            *frame = new QRT4x4Matrix;
            QRT4x4Matrix(directions[0], directions[1], directions[2], -QRTMathVectorf(middle))
                .GetInvertedMatrix(**frame);
        }
    }
    std::copy_n(middle.Data(), 3, center);
    for (int k = 0; k < 3; ++k)
        std::copy_n(directions[k].Data(), 3, axes + 3 * k);
    return 1;
}
