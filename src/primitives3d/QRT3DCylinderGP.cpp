/*
 * Keeps a cylinder as one circle of points and an axis; the second circle is the first one moved
 * along the axis, worked out when it is needed. The normals of the wall lie in a collector that
 * all cylinders share under one lock, and `_ring` tells which set belongs to this one. Axis and
 * points must therefore be there before ShareNormals, an order that the constructor and UnStream
 * both keep. The long Get joins points and normals, index by index, into two fans and a strip.
 */
#include "primitives3d/QRT3DCylinderGP.h"

#include "foundation/QRTRender.h"
#include "geometry/QRTCylinderNormalCollector.h"
#include "looks/QRTMappingOperator.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTTolerance.h"
#include "primitives3d/DetailCulling.h"
#include "primitives3d/TextureCoordinates.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <numbers>

using namespace QRTInternal;

namespace {

/// The rings of normals live as long as there are cylinders.
class Normals
{
public:
    // Each constructor must get here exactly once, directly or by delegation, because the
    // destructor takes one user off.
    static void AddUser()
    {
        const std::lock_guard guard(lock);
        if (users++ == 0)
            collector = new QRTCylinderNormalCollector;
    }
    static void RemoveUser()
    {
        const std::lock_guard guard(lock);
        // The sets go with the collector, so no `_ring` means anything after the last cylinder.
        // The next one starts with a new collector.
        if (--users == 0) {
            collector->Release();
            collector = nullptr;
        }
    }
    // Runs `use` under the lock and returns its result by value. There must be a living cylinder,
    // or the collector is null. `use` mustn't call With, AddUser or RemoveUser: the mutex isn't
    // recursive, and the thread would wait for itself.
    template <class Use>
    static auto With(Use use)
    {
        const std::lock_guard guard(lock);
        return use(*collector);
    }

private:
    // These are initialised before any code runs, so cylinders that are static objects in other
    // files can count themselves at once.
    static constinit inline std::mutex lock;
    static constinit inline QRTCylinderNormalCollector* collector = nullptr;
    static constinit inline int users = 0;
};

// The vector must not be zero, as its length is the divisor. (0, 3, 4) made 10 long is multiplied
// by 10 / 5 = 2.
void SetLength(QRTMathVectorf& vector, float length)
{
    vector = vector * (length / std::sqrt(vector * vector));
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRT3DCylinderGP::QRT3DCylinderGP()
{
    Normals::AddUser();
}

// The copy uses the same set of normals. The other cylinder is still counted while this one is
// added, so the collector can't go in between.
QRT3DCylinderGP::QRT3DCylinderGP(const QRT3DCylinderGP& other)
    : QRT3DBoundingGP(other),
      _inverseLength(other._inverseLength),
      _ring(other._ring),
      _points(other._points),
      _textures(other._textures)
{
    std::copy_n(other._axis, 3, _axis);
    Normals::AddUser();
}

QRT3DCylinderGP::~QRT3DCylinderGP()
{
    Normals::RemoveUser();
}

// Delegating first counts the cylinder before ShareNormals needs the collector, and lets the
// destructor take it off again if something below throws. A radius that is 0, negative or NaN
// leaves an axis without points.
QRT3DCylinderGP::QRT3DCylinderGP(float* centre, float* axis, float radius, float sag) : QRT3DCylinderGP()
{
    SetAxis(axis);
    if (!(radius > 0))
        return;
    // After these two steps the sag lies between 0 and the radius. With a radius of 10, a sag of
    // 12 becomes 1, and one of 0 or NaN becomes 0.1.
    if (sag >= radius)
        sag = radius / 10;
    if (!(sag > 0))
        sag = radius / 100;

    Base base = GetBase();
    QRTMathVectorf e1(base.e1), e2(base.e2);
    SetLength(e1, radius);
    SetLength(e2, radius);
    constexpr float FullTurn = 2 * std::numbers::pi_v<float>;
    // A segment of angle a has a sag of radius * (1 - cos(a / 2)), solved here for a. A radius of
    // 10 and a sag of 1 give 6.283 / 0.902 = 6.97, so 7 segments; a sag of 0.1 gives 22.2, so 22.
    const double segments =
        std::floor((FullTurn + QRTGetDefaultTolerance().angle) / (2 * std::acos(1 - double{sag} / radius)) + 0.5);
    // It is clamped while still a double, since a tiny sag can give a number too large for an int.
    // A sag near the radius gives 2, which encloses nothing, so 3 is the least.
    const int count = static_cast<int>(std::clamp(segments, 3., double{MostSegments}));
    const float step = FullTurn / static_cast<float>(count);
    const QRTMathVectorf unit = QRTMathVectorf(_axis) * _inverseLength;
    // Point i and normal i of the ring are used together, so the points must go round as the
    // collector's normals do. From e2 to e1 is counter-clockwise, seen from the tip of the axis.
    // Backwards starts at a full turn, the same place as 0.
    const bool isForwards = QRTCylinderNormalCollector::TurnsForwards(unit);
    for (int i = 0; i < count; ++i) {
        const float angle = isForwards ? i * step : FullTurn - i * step;
        const QRTMathPointf point = QRTMathPointf(centre) + e2 * std::cos(angle) + e1 * std::sin(angle);
        _points.insert(_points.end(), {point.x, point.y, point.z});
    }
    ShareNormals(base);
    ComputeBox();
}

/// An axis without length gets a small one along x.
void QRT3DCylinderGP::SetAxis(const float* axis)
{
    std::copy_n(axis, 3, _axis);
    const float small = QRTCylinderNormalCollector::GetSmallComponent();
    QRTMathVectorf vector(_axis);
    double length = std::sqrt(double{vector * vector});
    const bool hasDirection =
        std::any_of(_axis, _axis + 3, [&](float part) { return std::abs(part) >= small * length; });
    // The first test is negated so that a NaN ends here too.
    if (!(length > 0) || !hasDirection) {
        _axis[0] = static_cast<float>(QRTGetDefaultTolerance().length);
        _axis[1] = _axis[2] = 0;
        // Read back from the stored float, so that the inverse fits the axis as it is kept.
        length = _axis[0];
    }
    _inverseLength = static_cast<float>(1 / length);
}

// Gives two unit vectors across the axis, which SetAxis must have set. The reference mustn't lie
// along the axis, or the cross product vanishes: an axis with some x isn't along y, one with some
// y isn't along z, and any other runs nearly along z. (0, 0, 5) takes x as its reference, so e1 is
// (0, 1, 0) and e2 is (1, 0, 0).
QRT3DCylinderGP::Base QRT3DCylinderGP::GetBase() const
{
    const QRTMathVectorf axis(_axis), unit = axis * _inverseLength;
    const float small = QRTCylinderNormalCollector::GetSmallComponent();
    const QRTMathVectorf reference = std::abs(unit.x) >= small   ? QRTMathVectorf(0, 1, 0)
                                     : std::abs(unit.y) >= small ? QRTMathVectorf(0, 0, 1)
                                                                 : QRTMathVectorf(1, 0, 0);
    QRTMathVectorf e1 = axis ^ reference, e2 = e1 ^ axis;
    SetLength(e1, 1);
    SetLength(e2, 1);
    Base base;
    std::copy_n(e1.Data(), 3, base.e1);
    std::copy_n(e2.Data(), 3, base.e2);
    return base;
}

// Call it again when the axis or the number of points changes, as both go into the request. e2
// comes first because the circle starts there.
void QRT3DCylinderGP::ShareNormals(const Base& base)
{
    const QRTMathVectorf unit = QRTMathVectorf(_axis) * _inverseLength;
    _ring = Normals::With([&](QRTCylinderNormalCollector& collector) {
        return collector.AddNormalSet(unit.Data(), base.e2, base.e1, GetCount());
    });
}

// --- Geometry --------------------------------------------------------------------------------------------------------

void QRT3DCylinderGP::Get(float* axisDirection, float* e2, float* e1, float* length, float* centre)
{
    Normals::With(
        [&](QRTCylinderNormalCollector& collector) { collector.GetVectorBase(_ring, axisDirection, e2, e1); });
    *length = _inverseLength > 0 ? 1 / _inverseLength : 0;
    // This is the middle of the bounding sphere, halfway along the cylinder, and not the centre
    // given to the constructor.
    std::copy_n(GetSphereCenter(), 3, centre);
}

// `points` is the cylinder's own array: don't delete it, and don't keep it over a change of the
// points. Without points both pointers are null and both axes zero.
void QRT3DCylinderGP::Get(float** points, int* n, float** normals, float* axis, float* unitAxis)
{
    *n = GetCount();
    *points = _points.empty() ? nullptr : _points.data();
    *normals = nullptr;
    if (!_points.empty())
        *normals = Normals::With([&](QRTCylinderNormalCollector& collector) { return collector.GetNormalSet(_ring); });
    for (int i = 0; i < 3; ++i) {
        axis[i] = _points.empty() ? 0 : _axis[i];
        unitAxis[i] = axis[i] * _inverseLength;
    }
}

// Float i belongs to coordinate i % 3, so (1, 0, 0) with the axis (0, 0, 5) becomes (1, 0, 5).
std::vector<float> QRT3DCylinderGP::GetSecondCircle() const
{
    std::vector<float> points = _points;
    for (std::size_t i = 0; i < points.size(); ++i)
        points[i] += _axis[i % 3];
    return points;
}

void QRT3DCylinderGP::ComputeBox()
{
    if (_points.empty())
        return;
    std::vector<float> both = GetSecondCircle();
    both.insert(both.end(), _points.begin(), _points.end());
    // The box comes first, since the sphere goes through its corners. Four segments of radius 1
    // and length 5 along z have half sizes of 1, 1 and 2.5, so the sphere's radius is sqrt(8.25),
    // about 2.87.
    SetBox(both.data(), static_cast<int>(both.size()));
    const QRTMathVectorf half(GetBoxDimensions());
    SetSphereCenter(GetBoxCenter());
    SetSphereRadius(std::sqrt(half * half));
}

void QRT3DCylinderGP::GetVertices(int* allocated, float** vertices, int* count)
{
    const std::vector<float> second = GetSecondCircle();
    *allocated = 1;
    *count = static_cast<int>(4 * _points.size());
    float* place = *vertices = *count ? new float[*count] : nullptr;
    place = std::copy(_points.begin(), _points.end(), place);
    // Ends and wall have their own copies: 4 points give 4 + 8 + 4 = 16 vertices. Without points
    // nothing is written through the null `place`.
    for (std::size_t i = 0; i < _points.size(); i += 3) {
        place = std::copy_n(&_points[i], 3, place);
        place = std::copy_n(&second[i], 3, place);
    }
    std::copy(second.begin(), second.end(), place);
}

/// The ends turn opposite ways, each seen from outside.
void QRT3DCylinderGP::Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
                          int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths,
                          int** fans, int* nbFans, int** fanLengths)
{
    QRT3DBoundingGP::Get(allocated, vertices, nbVertexCoords, normals, nbNormalCoords, triangles, nbTriangles, strips,
                         nbStrips, stripLengths, fans, nbFans, fanLengths);
    *allocated = 1;
    const int n = GetCount();
    if (n == 0)
        return;
    float *points, *ring, axis[3], unitAxis[3];
    int count;
    Get(&points, &count, &ring, axis, unitAxis);
    const std::vector<float> second = GetSecondCircle();
    // Where TurnsForwards holds, the constructor's points run counter-clockwise round the axis.
    // The first end looks against the axis and needs the other way, so `at` then goes backwards:
    // with n = 4, i = 0 gives 9, the x of the last point.
    const bool isForwards = !QRTCylinderNormalCollector::TurnsForwards(QRTMathVectorf(unitAxis));
    const auto at = [&](int i) { return 3 * (isForwards ? i : n - 1 - i); };

    *nbVertexCoords = *nbNormalCoords = 12 * n;
    float* vertex = *vertices = new float[12 * n];
    float* normal = *normals = new float[12 * n];
    // Vertex and normal are written together, so the two arrays stay in step.
    const auto add = [&](const float* point, const float* direction, float sign) {
        vertex = std::copy_n(point, 3, vertex);
        for (int i = 0; i < 3; ++i)
            *normal++ = sign * direction[i];
    };
    for (int i = 0; i < n; ++i)
        add(points + at(i), axis, -1);
    // Both points of a pair share a normal, because the wall is straight along the axis.
    for (int i = 0; i < n; ++i) {
        add(points + at(i), ring + at(i), 1);
        add(&second[at(i)], ring + at(i), 1);
    }
    // Goes back, since this end is seen from the opposite side.
    for (int i = n - 1; i >= 0; --i)
        add(&second[at(i)], axis, 1);

    *nbStrips = 1;
    *stripLengths = new int[1]{2 * n + 2};
    *strips = new int[2 * n + 2];
    // The wall has the vertices n to 3n - 1, and its first pair comes again to close it. With n =
    // 4 the strip is 12, 15 and so on to 33, then 12, 15.
    for (int i = 0; i < 2 * n; ++i)
        (*strips)[i] = 3 * (n + i);
    (*strips)[2 * n] = 3 * n;
    (*strips)[2 * n + 1] = 3 * (n + 1);
    *nbFans = 2;
    *fanLengths = new int[2]{n, n};
    *fans = new int[2 * n];
    for (int i = 0; i < n; ++i) {
        (*fans)[i] = 3 * i;
        (*fans)[n + i] = 3 * (3 * n + i);
    }
}

// --- Textures --------------------------------------------------------------------------------------------------------

void QRT3DCylinderGP::GetTextureCoordinates(float** coordinates, int* dimension) const
{
    GetTextureCoordinates(coordinates);
    *dimension = TextureDimension;
}

void QRT3DCylinderGP::GetTextureCoordinates(float** coordinates) const
{
    *coordinates = _textures.empty() ? nullptr : const_cast<float*>(_textures.data());
}

void QRT3DCylinderGP::SetTextureCoordinates(float* coordinates, int dimension)
{
    // Each of the 4n vertices needs `dimension` floats. Unfit input is ignored, and the old
    // coordinates stay.
    if (1 <= dimension && dimension <= TextureDimension && !_points.empty() && coordinates)
        _textures = WidenTextureCoordinates(coordinates, dimension, 4 * _points.size() / 3);
}

void QRT3DCylinderGP::ComputeTextureCoordinates(const QRTMappingOperator& mapping)
{
    const int n = GetCount();
    if (n == 0)
        return;
    float *points, *ring, axis[3], unitAxis[3];
    int count;
    Get(&points, &count, &ring, axis, unitAxis);
    const float opposite[] = {-axis[0], -axis[1], -axis[2]};
    const std::vector<float> second = GetSecondCircle();
    // The result has four blocks: first end, second end, then the wall's first and second circle,
    // not in pairs. With n = 4 they start at the floats 0, 12, 24 and 36. Each end passes one
    // normal for all its points.
    _textures.resize(4 * _points.size());
    float* const result = _textures.data();
    mapping.ComputeTextureCoordinates(points, n, opposite, 1, nullptr, 0, result);
    mapping.ComputeTextureCoordinates(second.data(), n, axis, 1, nullptr, 0, result + 3 * n);
    mapping.ComputeTextureCoordinates(points, n, ring, n, nullptr, 0, result + 6 * n);
    mapping.ComputeTextureCoordinates(second.data(), n, ring, n, nullptr, 0, result + 9 * n);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRT3DCylinderGP::Draw(QRTRender& render)
{
    render.Draw3DCylinder(*this, 0);
}

int QRT3DCylinderGP::DetailCulling(QRTRender* render)
{
    return QRTInternal::IsSurfaceInSight(*this, render);
}

// --- Stream ----------------------------------------------------------------------------------------------------------

void QRT3DCylinderGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::Cylinder3D);
    QRT3DBoundingGP::Stream(streamer, 0);
    // Both counts come first, so that UnStream can check the size before it takes memory.
    streamer.WriteInt(GetCount());
    streamer.WriteInt(static_cast<int>(_textures.size() / 3));
    streamer.WriteFloat(_axis, 3);
    streamer.WriteFloat(_points.data(), static_cast<int>(_points.size()));

    Base base{};
    float direction[3] = {};
    Normals::With(
        [&](QRTCylinderNormalCollector& collector) { collector.GetVectorBase(_ring, direction, base.e2, base.e1); });
    // If the ring's direction is zero or doesn't point to the axis's side, its vectors don't fit,
    // and new ones are made. GetBase would divide by 0 without an inverse length.
    if (!(QRTMathVectorf(direction) * QRTMathVectorf(_axis) > 0) && _inverseLength > 0)
        base = GetBase();
    streamer.WriteFloat(base.e2, 3);
    streamer.WriteFloat(base.e1, 3);
    streamer.WriteFloat(_textures.data(), static_cast<int>(_textures.size()));
}

void QRT3DCylinderGP::UnStream(QRTStreamer& streamer)
{
    QRT3DBoundingGP::UnStream(streamer);
    int count = 0, textureCount = 0;
    float axis[3];
    streamer.ReadInt(count);
    streamer.ReadInt(textureCount);
    streamer.ReadFloat(axis, 3);
    _points.clear();
    _textures.clear();
    // Counted in 64 bits, as four times the count may not fit an int. A count of 4 allows 0 or 16
    // texture points; with 16 it takes (12 + 48) * 4 = 240 bytes. If this fails, the points are
    // gone, but axis and ring are as before.
    const bool isSound =
        count >= 0 && (textureCount == 0 || textureCount == std::int64_t{4} * count) &&
        streamer.HasBytes((std::int64_t{3} * count + std::int64_t{3} * textureCount) * static_cast<int>(sizeof(float)));
    if (!isSound) {
        streamer.SetCorrupted();
        return;
    }
    SetAxis(axis);
    _points.resize(3 * std::size_t(count));
    streamer.ReadFloat(_points.data(), 3 * count);
    Base base;
    streamer.ReadFloat(base.e2, 3);
    streamer.ReadFloat(base.e1, 3);
    // The vectors are the stored ones, so that the normals start where the stored points do. The
    // points must have their size by now, as their number is passed on.
    ShareNormals(base);
    _textures.resize(3 * std::size_t(textureCount));
    streamer.ReadFloat(_textures.data(), 3 * textureCount);
}
