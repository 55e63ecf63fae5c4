/*
 * Reads and writes the measurable shape that a graphic primitive carries in its decoration. The
 * setters fill a Record for Write, which makes the short form; the getters ask Read for one kind,
 * and Read also decodes the two long forms. A getter that meets another kind returns S_OK and
 * leaves the caller's values alone, so ask GetType first. What a record leaves out is taken from
 * the geometry: the ends of a cylinder from its vertices, and the normal of a circle from its
 * points.
 */
#include "tessellation/QRTVisMeasurableGP.h"

#include "mathematics/QRTMathPlane.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "system/As.h"
#include "system/StoredNumber.h"
#include "tessellation/FloatArrays.h"

#include <bit>
#include <cmath>
#include <limits>
#include <memory>
#include <string>
#include <string_view>

// A decoration of today, and the two older ones that are still read; numbers have their highest byte first:
//
//     '3' · '1' + kind · floats         point (3) · axis (x and y) · values       of a cylinder, cone or torus
//                                       centre (3) · radius                       of a sphere or circle
//     '2' · '1' + kind · 6 bytes · doubles
//     1 and the old number of the kind, 32 bits each · doubles
//                                       point (3) · axis (3) · value              of a cylinder, cone or circle
//                                       centre (3) · radius                       of a sphere
//
// The first value is negative when the axis points down, whose z is not kept.

using namespace QRTInternal;

// The common form of all kinds between the getters, the setters and the bytes. A kind fills only
// what it has: a sphere leaves the axis null, and so does a circle read from a short record.
struct QRTVisMeasurableGP::Record
{
    QRTMathPoint point;
    QRTMathVector axis;
    // The radius of a cylinder, sphere or circle, the angle of a cone, or the first value of a
    // torus, which alone uses the second.
    double first = 0, second = 0;
};

namespace {

using Big64 = StoredNumber<std::uint64_t, std::endian::big>;

// Bytes before the numbers: two characters in the short form. Both long forms come to 8, as 2
// characters and 6 bytes or as two numbers of 4 bytes.
constexpr std::size_t ShortHeader = 2, LongHeader = 8;

// Tells which kinds keep an axis in the short form. A circle isn't among them, so its normal is
// lost there and GetCircle has to find it again.
bool HasAxis(QRTVisMeasurableType type)
{
    return type == QRTCylinderShape || type == QRTConeShape || type == QRTTorusShape;
}

// Owns the bytes handed out by the primitive. At and IsShort check no bounds, so the size must be
// tested before either is used.
struct Decoration
{
    std::unique_ptr<char[]> data;
    std::size_t size = 0;

    const std::uint8_t* At(std::size_t i) const { return reinterpret_cast<const std::uint8_t*>(data.get()) + i; }
    bool IsShort() const { return data[0] == '3'; }
};

HRESULT GetKind(const Decoration& decoration, QRTVisMeasurableType& type)
{
    if (decoration.size < ShortHeader)
        return E_FAIL;
    const char version = decoration.data[0];
    int kind = decoration.data[1] - '1';
    if (version == '2' || version == '3') {
        // The two versions have different ranges. A short record can't say that the shape is
        // unknown, because SetUnknown stores that as an empty decoration.
        if (version == '2' ? kind < QRTUnknownShape || kind > QRTCircleShape
                           : kind < QRTPlaneShape || kind > QRTTorusShape)
            return E_FAIL;
    } else {
        constexpr std::uint32_t Missing = 6; // between the sphere and the line
        if (decoration.size < LongHeader)
            return E_FAIL;
        // The first number isn't compared with 1: whatever starts with neither '2' nor '3' is
        // taken for the oldest form.
        const std::uint32_t number = Big32::Read(decoration.At(4));
        if (number < 1 || number == Missing || number > QRTTorusShape + 2)
            return E_FAIL;
        // The old numbers start at 1 and leave out 6, so those above the gap move down by one
        // more: 5 becomes 4, and 7 becomes 5.
        kind = static_cast<int>(number < Missing ? number - 1 : number - 2);
    }
    type = static_cast<QRTVisMeasurableType>(kind);
    return S_OK;
}

/// Of a primitive, with its kind.
HRESULT GetDecoration(const QRTGraphicPrimitive* primitive, Decoration& decoration, QRTVisMeasurableType& type)
{
    char* data = nullptr;
    int size = 0;
    if (!primitive || FAILED(primitive->GetDecoration(data, size)))
        return E_FAIL;
    // Taken over at once, so the bytes are freed on every way out, also when GetKind fails.
    decoration.data.reset(data);
    decoration.size = static_cast<std::size_t>(size);
    if (size > 0)
        return GetKind(decoration, type);
    // An empty decoration isn't an error: the primitive has a shape that nobody described.
    type = QRTUnknownShape;
    return S_OK;
}

// Hands out the floats of a short record one by one, as doubles. Each call moves on by 4 bytes
// without looking at the end, so Read compares the size first and then calls in the order of the
// record.
class FloatReader
{
public:
    explicit FloatReader(const Decoration& decoration) : _at(decoration.At(ShortHeader)) {}
    double operator()()
    {
        const float value = std::bit_cast<float>(std::uint32_t{Big32::Read(_at)});
        _at += sizeof value;
        return value;
    }

private:
    const std::uint8_t* _at;
};

// The same for the long forms, in steps of 8 bytes from byte 8.
class DoubleReader
{
public:
    explicit DoubleReader(const Decoration& decoration) : _at(decoration.At(LongHeader)) {}
    double operator()()
    {
        const double value = std::bit_cast<double>(std::uint64_t{Big64::Read(_at)});
        _at += sizeof value;
        return value;
    }

private:
    const std::uint8_t* _at;
};

template <class Reader>
QRTMathPoint ReadPoint(Reader& read)
{
    // The order of the reads matters, as each one moves the reader. Declarations and a braced list
    // are evaluated from left to right; arguments in round brackets needn't be.
    const double x = read(), y = read();
    return {x, y, read()};
}

// Narrows to a float, so a value comes back with about seven digits. 1.0 is stored as the bytes 3F
// 80 00 00.
void Append(std::string& record, double value)
{
    const Big32 stored(std::bit_cast<std::uint32_t>(static_cast<float>(value)));
    record.append(reinterpret_cast<const char*>(&stored), sizeof stored);
}

void AppendPoint(std::string& record, const QRTMathPoint& point)
{
    for (int i = 0; i < 3; ++i)
        Append(record, point[i]);
}

/// use(point) for those that the surface is made of. False: there are none.
template <class Use>
bool ForEachPoint(QRT3DBoundingGP& surface, Use use)
{
    bool hasAny = false;
    const auto usePoint = [&](const float* point) {
        hasAny = true;
        use(PointAt(point));
    };
    int allocated = 0, count = 0;
    float* vertices = nullptr;
    surface.GetVertices(&allocated, &vertices, &count);
    if (auto* const face = As<QRT3DFaceGP>(&surface)) {
        auto* const compact = face->GetCompactFace();
        if (compact && vertices)
            ForEachTriangle(*compact, [&](unsigned i, unsigned j, unsigned k, int) {
                // The corners are places in the float array, not vertex numbers, so they aren't
                // multiplied by 3. A vertex shared by several triangles is used several times.
                for (const unsigned corner : {i, j, k})
                    usePoint(vertices + corner);
                return false;
            });
    } else {
        // Here count is in floats, three to a point; the test of i + 2 leaves out an incomplete
        // point at the end.
        for (int i = 0; vertices && i + 2 < count; i += 3)
            usePoint(vertices + i);
    }
    // Goes with GetVertices above and must follow the last use of the vertices.
    surface.ClearVertices(&allocated, &vertices, &count);
    return hasAny;
}

/// Lets the axis run from one end of the surface to the other, if the surface lies on the cylinder.
void FitToEnds(QRT3DBoundingGP& surface, QRTMathPoint& point, QRTMathVector& axis, double radius)
{
    // A point may be off the cylinder by less than a tenth of the radius, since the vertices
    // needn't match the stored floats exactly.
    constexpr double Tolerance = 0.1; // parts of the radius
    const double squared = axis.SquaredLength();
    if (squared == 0)
        return;
    double least = std::numeric_limits<double>::max(), greatest = -least;
    bool liesOnIt = true;
    const bool hasPoints = ForEachPoint(surface, [&](const QRTMathPoint& p) {
        // Measured in lengths of the axis vector, not in units of space: with an axis of length 2,
        // a point at height 4 gives 2 * 4 / 4 = 2.
        const double along = axis * (p - point) / squared;
        liesOnIt &= std::abs(p.DistanceTo(point + along * axis) - radius) < Tolerance * radius;
        least = std::min(least, along);
        greatest = std::max(greatest, along);
    });
    // Without points, off the cylinder or with all points at one height, the stored point and axis
    // remain.
    if (!hasPoints || !liesOnIt || !(greatest > least))
        return;
    // The point must move before the axis is stretched, as least refers to the old length. With
    // the point (0, 0, 0), the axis (0, 0, 1) and vertices from height 2 to 5, the point becomes
    // (0, 0, 2) and the axis (0, 0, 3).
    point += least * axis;
    axis *= greatest - least;
}

/// Of a circle through three of its points. False: the primitive has none, and the normal stays.
bool GetNormal(QRTGraphicPrimitive& primitive, const QRTMathPoint& center, QRTMathVector& normal)
{
    QRTMathVector toFirst, toLast, toMiddle, toQuarter;
    // Takes four samples along the curve; getPoint hides whether the points are reached through
    // places or lie in a row. The count must be at least 1.
    const auto read = [&](int count, auto getPoint) {
        toFirst = PointAt(getPoint(0)) - center;
        toLast = PointAt(getPoint(count - 1)) - center;
        toMiddle = PointAt(getPoint(count / 2)) - center;
        toQuarter = PointAt(getPoint(count / 4)) - center;
        return true;
    };
    bool hasPoints = false;
    if (auto* const edge = As<QRT3DEdgeGP>(&primitive)) {
        QRT3DBoundingGP *left, *right;
        float* vertices = nullptr;
        int *places = nullptr, count = 0;
        edge->Get(&left, &right, &vertices, &places, &count);
        // An edge shares the vertices of its surface, and its places lead to the first float of
        // each point.
        hasPoints = vertices && places && count > 0 && read(count, [&](int i) { return vertices + places[i]; });
    } else if (auto* const line = As<QRT3DLineGP>(&primitive)) {
        const float* const points = line->GetPoints();
        hasPoints = points && line->GetNbPoints() > 0 &&
                    read(line->GetNbPoints(), [&](int i) { return points + 3 * std::ptrdiff_t{i}; });
    }
    if (!hasPoints)
        return false;

    // The sine of the angle between the first and the last direction, here about 5.7 degrees.
    // Below it their product is too short to give a dependable normal.
    constexpr double NearlyAligned = 0.1;
    toFirst.Normalize();
    toLast.Normalize();
    QRTMathVector across = toFirst ^ toLast;
    // In a closed circle of 9 points, the samples are points 0, 8, 4 and 2, at 0, 360, 180 and 90
    // degrees. The first product and the one with the middle are about null, so the quarter gives
    // the normal.
    if (across.Length() < NearlyAligned)
        for (const QRTMathVector& between : {toMiddle, toQuarter}) // the middle of a whole circle faces its ends
            if (const QRTMathVector found = toFirst ^ between; found.Length() > across.Length())
                across = found;
    normal = QRTMathDirection(across);
    return true;
}

} // namespace

QRTVisMeasurableGP::QRTVisMeasurableGP(QRTGraphicPrimitive* const& primitive) : _primitive(primitive) {}
QRTVisMeasurableGP::QRTVisMeasurableGP(const QRTVisMeasurableGP&) = default;
QRTVisMeasurableGP& QRTVisMeasurableGP::operator=(const QRTVisMeasurableGP&) = default;
QRTVisMeasurableGP::~QRTVisMeasurableGP() = default;

// --- Records ---------------------------------------------------------------------------------------------------------

HRESULT QRTVisMeasurableGP::GetType(QRTVisMeasurableType& type) const
{
    Decoration decoration;
    return GetDecoration(_primitive.Get(), decoration, type);
}

// Fills the record only if the primitive is of the given kind, and says so by isIt. Another kind
// isn't a failure: the result is S_OK and isIt is false. A record that is too short for its kind
// gives E_FAIL.
HRESULT QRTVisMeasurableGP::Read(QRTVisMeasurableType type, Record& record, bool& isIt) const
{
    Decoration decoration;
    QRTVisMeasurableType found;
    const HRESULT result = GetDecoration(_primitive.Get(), decoration, found);
    // Set before any return, because the getters pass it in without a value and test it whatever
    // the result is.
    isIt = false;
    if (FAILED(result) || found != type)
        return result;
    if (decoration.IsShort()) {
        // Counts the floats: 6 for a cylinder or cone, 7 for a torus, 4 for a sphere or circle.
        // With the header, a cylinder needs 2 + 6 * 4 = 26 bytes.
        const std::size_t count = HasAxis(type) ? 6 + (type == QRTTorusShape) : 4;
        if (decoration.size < ShortHeader + count * sizeof(float))
            return E_FAIL;
        FloatReader read(decoration);
        record.point = ReadPoint(read);
        if (HasAxis(type)) {
            record.axis.x = read();
            record.axis.y = read();
            // The axis had length 1 when it was written, so z follows from x and y. Rounding can
            // push their squares just above 1, and the limit at 0 keeps the root from becoming
            // NaN.
            record.axis.z = std::sqrt(std::max(0.0, 1 - record.axis.SquaredLength()));
        }
        record.first = read();
        // The axis (0.6, 0, -0.8) with radius 5 is stored as 0.6, 0 and -5. z first comes out as
        // 0.8, then the negative value turns it to -0.8, and the radius becomes 5 again.
        if (record.first < 0)
            record.axis.z = -record.axis.z;
        record.first = std::abs(record.first);
        if (type == QRTTorusShape)
            record.second = read();
    } else {
        const std::size_t count = type == QRTSphereShape ? 4 : 7;
        // The long forms have no layout for a torus. A sphere needs 8 + 4 * 8 = 40 bytes, the
        // other kinds 8 + 7 * 8 = 64.
        if (type == QRTTorusShape || decoration.size < LongHeader + count * sizeof(double))
            return E_FAIL;
        DoubleReader read(decoration);
        record.point = ReadPoint(read);
        // This axis has all three parts and is taken as it was stored, without being brought to
        // length 1.
        if (type != QRTSphereShape)
            record.axis = QRTMathVector(ReadPoint(read));
        record.first = read();
    }
    isIt = true;
    return S_OK;
}

HRESULT QRTVisMeasurableGP::Write(QRTVisMeasurableType type, const Record& record)
{
    if (!_primitive)
        return E_FAIL;
    std::string decoration = {'3', static_cast<char>('1' + type)};
    // A plane or a line ends after the two characters: the decoration tells the kind and nothing
    // else.
    if (type != QRTPlaneShape && type != QRTLineShape) {
        AppendPoint(decoration, record.point);
        QRTMathVector axis = record.axis;
        // Read finds z again only for an axis of length 1, so the length that the caller gave
        // isn't kept.
        axis.Normalize();
        if (HasAxis(type)) {
            Append(decoration, axis.x);
            Append(decoration, axis.y);
        }
        // Only kinds with an axis may carry its direction in the sign; the value itself must
        // therefore not be negative.
        Append(decoration, HasAxis(type) && axis.z < 0 ? -record.first : record.first);
        if (type == QRTTorusShape)
            Append(decoration, record.second);
    }
    _primitive->SetDecoration(decoration.data(), static_cast<int>(decoration.size()));
    return S_OK;
}

HRESULT QRTVisMeasurableGP::SetUnknown()
{
    // The size of 0 is what GetDecoration takes for an unknown shape. Without a primitive there is
    // nothing to do, which counts as success.
    if (_primitive)
        _primitive->SetDecoration(QRTGraphicPrimitive::GetUnknownDecoration(), 0);
    return S_OK;
}

// --- The shapes ------------------------------------------------------------------------------------------------------

HRESULT QRTVisMeasurableGP::GetPlane(QRTMathPlane&) const
{
    QRTVisMeasurableType type;
    // The record of a plane has no numbers, so the caller's plane stays as it is, and the result
    // tells only whether a kind could be read.
    return GetType(type);
}

HRESULT QRTVisMeasurableGP::SetPlane(const QRTMathPlane&)
{
    return Write(QRTPlaneShape, {});
}

HRESULT QRTVisMeasurableGP::GetLine(QRTMathPoint&, QRTMathPoint&) const
{
    QRTVisMeasurableType type;
    return GetType(type);
}

HRESULT QRTVisMeasurableGP::SetLine(const QRTMathPoint&, const QRTMathPoint&)
{
    return Write(QRTLineShape, {});
}

HRESULT QRTVisMeasurableGP::GetCylinder(QRTMathPoint& point, QRTMathVector& axis, double& radius) const
{
    Record record;
    bool isIt;
    const HRESULT result = Read(QRTCylinderShape, record, isIt);
    if (isIt) {
        // The record knows the axis as a line with a direction. If the primitive is a surface, its
        // vertices turn this into the bottom point and a vector as long as the cylinder.
        if (auto* const surface = As<QRT3DBoundingGP>(_primitive.Get()))
            FitToEnds(*surface, record.point, record.axis, record.first);
        point = record.point;
        axis = record.axis;
        radius = record.first;
    }
    return result;
}

HRESULT QRTVisMeasurableGP::SetCylinder(const QRTMathPoint& point, const QRTMathVector& axis, const double& radius)
{
    return Write(QRTCylinderShape, {point, axis, radius});
}

HRESULT QRTVisMeasurableGP::GetCone(QRTMathPoint& point, QRTMathVector& axis, double& angle) const
{
    Record record;
    bool isIt;
    const HRESULT result = Read(QRTConeShape, record, isIt);
    if (isIt) {
        point = record.point;
        axis = record.axis;
        angle = record.first;
    }
    return result;
}

HRESULT QRTVisMeasurableGP::SetCone(const QRTMathPoint& point, const QRTMathVector& axis, const double& angle)
{
    return Write(QRTConeShape, {point, axis, angle});
}

HRESULT QRTVisMeasurableGP::GetSphere(QRTMathPoint& center, double& radius) const
{
    Record record;
    bool isIt;
    const HRESULT result = Read(QRTSphereShape, record, isIt);
    if (isIt) {
        center = record.point;
        radius = record.first;
    }
    return result;
}

HRESULT QRTVisMeasurableGP::SetSphere(const QRTMathPoint& center, const double& radius)
{
    return Write(QRTSphereShape, {center, {}, radius});
}

HRESULT QRTVisMeasurableGP::GetCircle(QRTMathPoint& center, QRTMathVector& normal, double& radius) const
{
    Record record;
    bool isIt;
    const HRESULT result = Read(QRTCircleShape, record, isIt);
    if (isIt) {
        center = record.point;
        radius = record.first;
        // The points of the curve come first. The stored axis, which only the long forms have for
        // a circle, steps in when there are no points; with neither, the caller's normal stays.
        // The primitive can't be null here, as Read would have failed.
        if (!GetNormal(*_primitive, center, normal) && record.axis.SquaredLength() > 0)
            normal = record.axis;
    }
    return result;
}

HRESULT QRTVisMeasurableGP::SetCircle(const QRTMathPoint& center, const QRTMathVector& normal, const double& radius)
{
    return Write(QRTCircleShape, {center, normal, radius});
}

HRESULT QRTVisMeasurableGP::GetTorus(QRTMathPoint& center, QRTMathVector& axis, double& first, double& second) const
{
    Record record;
    bool isIt;
    const HRESULT result = Read(QRTTorusShape, record, isIt);
    if (isIt) {
        center = record.point;
        axis = record.axis;
        // Both values come back in the order that SetTorus was given them, without a check of
        // which is greater.
        first = record.first;
        second = record.second;
    }
    return result;
}

HRESULT QRTVisMeasurableGP::SetTorus(const QRTMathPoint& center, const QRTMathVector& axis, const double& first,
                                     const double& second)
{
    return Write(QRTTorusShape, {center, axis, first, second});
}
