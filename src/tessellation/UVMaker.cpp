/*
 * Turns a surfacic body into a rep whose mesh can be refined: faces, edges, wires and markers
 * become refinable ones, with an exact surface or circle attached where the measured shape fits
 * the vertices. UVMaker has to read the faces first, since edges look up the converted faces, the
 * places of the vertices and the triangles around them. Edges that are no circle and bring no
 * tangents get guessed ones, from GetMeetings and GuessedCurve. Along the way _deviation gathers
 * the greatest departure from flat or straight, which becomes the quality of the mesh and lets
 * QRTMakeUVRep drop bodies without curves.
 */
#include "foundation/OwnRep.h"
#include "mathematics/QRTMathConstants.h"
#include "outlines/EdgeTable.h"
#include "outlines/TrianglesOfPoints.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DInternalSmoothEdgeGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DLineGPWithCrvParams.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/compact/QRTVizExtendedPrimitiveSet.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "system/As.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/MeanNormals.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTUVCircle.h"
#include "tessellation/QRTUVCone.h"
#include "tessellation/QRTUVCylinder.h"
#include "tessellation/QRTUVPlane.h"
#include "tessellation/QRTUVSphere.h"
#include "tessellation/QRTVisMeasurableGP.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DLine.h"
#include "tessellation/QRTVizUV3DMarker.h"
#include "tessellation/QRTVizUV3DRep.h"

#include <array>
#include <cmath>
#include <cstring>
#include <memory>
#include <numbers>
#include <span>
#include <unordered_map>

using namespace QRTInternal;

namespace {

// --- Tangents --------------------------------------------------------------------------------------------------------

/// What the faces along an edge tell at one of its points.
struct MeetingOfFaces
{
    QRTMathVector tangent; // null: they don't tell it …
    QRTMathVector normal;  // … but face this way
    bool isCorner = false; // their edge turns there
};

/// What a polyline stands for: circles through three points each, and straight stretches between arcs.
class GuessedCurve
{
public:
    // Keeps references to both lists, so they must outlive the curve. A closed line needs at least
    // four points, the first being repeated as the last.
    GuessedCurve(const std::vector<QRTMathPoint>& points, const std::vector<MeetingOfFaces>& ofFaces)
        : _points(points),
          _ofFaces(ofFaces),
          _count(static_cast<std::ptrdiff_t>(points.size())),
          _isClosed(_count > 3 && points.front() == points.back())
    {}

    bool HasCorner() const
    {
        for (std::ptrdiff_t i = 1; i + 1 < _count; ++i)
            if (GetChord(i - 1, i) * GetChord(i, i + 1) < LeastCosineOfSmooth)
                return true;
        return false;
    }

    /// Null at a corner.
    QRTMathVector GetTangent(std::ptrdiff_t i) const
    {
        // Of use at an open end alone: its one neighbour, from which the tangent is carried over.
        // If that neighbour is a corner, there is nothing to carry.
        const std::ptrdiff_t next = i == 0 ? 1 : i - 1;
        const bool isBetween = _isClosed || (i > 0 && i + 1 < _count);
        if (IsCorner(i) || (!isBetween && IsCorner(next)))
            return {};
        if (isBetween)
            return GetTangentBetween(i);
        return GetAtOtherEnd(GetChord(next, i), _count > 2 ? GetTangentBetween(next) : GetChord(0, 1));
    }

private:
    bool IsCorner(std::ptrdiff_t i) const
    {
        const MeetingOfFaces meeting = _ofFaces.empty() ? MeetingOfFaces() : _ofFaces[static_cast<std::size_t>(i)];
        // The shape of the line is asked only where the faces give no tangent; what they do tell
        // goes before a guess.
        return meeting.isCorner || (meeting.tangent.SquaredLength() == 0 && (IsAtChamfer(i, 1) || IsAtChamfer(i, -1)));
    }
    /// One short chord between straight ones doesn't tell that it is round.
    bool IsAtChamfer(std::ptrdiff_t i, int toShort) const
    {
        // toShort is the direction in which the short chord lies: with i = 3 and toShort = 1 that
        // is 3 to 4, and the chords 3 to 2 and 4 to 5 must each be much longer than those beside
        // them.
        return Has(i - toShort) && Has(i + 2 * toShort) && IsMuchLonger(i, i - toShort) &&
               IsMuchLonger(i + toShort, i + 2 * toShort);
    }
    bool Has(std::ptrdiff_t i) const { return _isClosed || (i >= 0 && i < _count); }
    QRTMathVector GetWay(std::ptrdiff_t from, std::ptrdiff_t to) const
    {
        // A closed line has _count - 1 different points and wraps: with a _count of 5, index -1 is
        // point 3 and index 5 is point 1. The lowest index asked for is -3, which the smallest
        // closed line still turns into 0.
        const auto at = [&](std::ptrdiff_t i) {
            return _points[static_cast<std::size_t>(_isClosed ? (i + _count - 1) % (_count - 1) : i)];
        };
        return at(to) - at(from);
    }
    QRTMathDirection GetChord(std::ptrdiff_t from, std::ptrdiff_t to) const
    {
        return QRTMathDirection(GetWay(from, to));
    }

    /// As much turned from the chord, the other way.
    static QRTMathDirection GetAtOtherEnd(const QRTMathDirection& chord, const QRTMathDirection& tangent)
    {
        // Mirrors the tangent at the chord, as an arc leans from it equally at both ends: chord
        // (1, 0) and tangent (0.8, 0.6) give (0.8, -0.6). The sign of the chord doesn't matter.
        return QRTMathDirection(2 * (chord * tangent) * chord - tangent);
    }
    QRTMathDirection GetTangentOfCircle(std::ptrdiff_t i) const
    {
        // Dividing each chord by its squared length makes the sum the tangent, at the middle
        // point, of the circle through all three, so the shorter chord counts more. QRTEpsilon
        // keeps a repeated point from causing a division by zero.
        const QRTMathVector in = GetWay(i - 1, i), out = GetWay(i, i + 1);
        return QRTMathDirection(in / std::max(in.SquaredLength(), QRTEpsilon) +
                                out / std::max(out.SquaredLength(), QRTEpsilon));
    }
    /// Along the next chord if the faces meet so, the circle before runs into it, or it is too long for a round one. The longer
    /// chord is tried first: it would pass for one of a wide circle that runs into the shorter one.
    QRTMathDirection GetTangentBetween(std::ptrdiff_t i) const
    {
        constexpr double Straight = 0.05; // of the turn between the chords
        const QRTMathDirection ofCircle = GetTangentOfCircle(i);
        const int toShorter = GetWay(i - 1, i).SquaredLength() < GetWay(i, i + 1).SquaredLength() ? -1 : 1;
        // toCircle is the side on which the arc is supposed to lie; the chord on the other side is
        // the one tested for being straight.
        for (const int toCircle : {toShorter, -toShorter}) {
            const QRTMathDirection last = GetChord(i + toCircle, i), next = GetChord(i, i - toCircle);
            // The allowance shrinks with the turn: chords that turn by a sine of 0.2 leave 0.01. A
            // null tangent fails, since 0 isn't less than 0. So do chords without a turn, for
            // which the circle gives the same direction anyway.
            const auto areSame = [&](const QRTMathVector& tangent, const QRTMathVector& other) { // none isn't
                return (tangent ^ other).Length() < Straight * (last ^ next).Length() * tangent.Length();
            };
            QRTMathVector ofLast;
            if (Has(i + 2 * toCircle))
                ofLast = GetAtOtherEnd(last, GetTangentOfCircle(i + toCircle));
            // next leads away from the arc, which is backwards along the line if the arc lies
            // ahead; the sign puts that right.
            if ((!_ofFaces.empty() && areSame(_ofFaces[static_cast<std::size_t>(i)].tangent, next)) ||
                areSame(ofLast, next) || (IsMuchLonger(i, i - toCircle) && !areSame(ofLast, ofCircle)))
                return toCircle < 0 ? next : -next;
        }
        return ofCircle;
    }
    /// Than the chords beside it: nobody cuts a curve so, it is straight.
    bool IsMuchLonger(std::ptrdiff_t from, std::ptrdiff_t to) const
    {
        // Beyond an open end there is no chord, which counts as a short one. A chord of 10 needs
        // neighbours under 2.5.
        constexpr double Much = 4;
        const double length = GetWay(from, to).Length();
        const auto isShort = [&](std::ptrdiff_t at, std::ptrdiff_t next) {
            return !Has(next) || GetWay(at, next).Length() * Much < length;
        };
        return isShort(from, 2 * from - to) && isShort(to, 2 * to - from);
    }

    const std::vector<QRTMathPoint>& _points;
    const std::vector<MeetingOfFaces>& _ofFaces;
    std::ptrdiff_t _count;
    bool _isClosed; // the last point is the first one
};

/// Empty: the line has a corner. The faces may tell how they meet at each point.
std::vector<float> GuessTangents(const std::vector<QRTMathPoint>& points, const std::vector<MeetingOfFaces>& ofFaces)
{
    const GuessedCurve curve(points, ofFaces);
    // A corner in the chords leaves the whole line without tangents. One that IsCorner finds takes
    // them from its own point and from an open end beside it.
    if (curve.HasCorner())
        return {};
    std::vector<float> tangents;
    for (std::size_t i = 0; i < points.size(); ++i) {
        QRTMathVector tangent = curve.GetTangent(static_cast<std::ptrdiff_t>(i));
        // Takes out the part along the normal, so that the tangent lies in the faces. A null
        // normal changes nothing.
        if (!ofFaces.empty())
            tangent -= tangent * ofFaces[i].normal * ofFaces[i].normal;
        tangent.Normalize();
        for (int k = 0; k < 3; ++k)
            tangents.push_back(static_cast<float>(tangent[k]));
    }
    return tangents;
}

/// The greatest distance from the chords, as the refinement measures it.
double GetDeviation(const std::vector<QRTMathPoint>& points, const std::vector<float>& tangents)
{
    double greatest = 0;
    for (std::size_t i = 0; i + 1 < points.size() && !tangents.empty(); ++i)
        for (const std::size_t end : {i, i + 1}) {
            const QRTMathVector tangent(QRTMathVectorf(tangents.data() + Dimension * end));
            // With a unit tangent this is the chord's length times the sine of the angle between
            // them: 10 with a sine of 0.1 gives 1.
            greatest = std::max(greatest, (tangent ^ (points[i + 1] - points[i])).Length());
        }
    return greatest;
}

// --- The maker -------------------------------------------------------------------------------------------------------

class UVMaker
{
public:
    // A body whose sag is 0 still gets a tolerance of Tiny, else rounding would keep exact shapes
    // from fitting. The body is referred to and must outlive the maker.
    explicit UVMaker(const QRTSurfacicRep& body) ///< that isn't in edit mode
        : _body(body), _tolerance(std::max(body.GeomSag(), Tiny)), _buffer(body.GetVertexBuffer())
    {}

    void ReadFaces();
    void ReadEdges();
    void ReadOthers();
    // Measured against the tolerance and not against 0, so that rounding in a flat body isn't
    // taken for a curve.
    bool HasCurves() const { return _deviation > _tolerance * std::numeric_limits<float>::epsilon(); }
    float GetDeviation() const { return static_cast<float>(_deviation * Margin); }
    QRTVizVertexBuffer* GetBuffer() const { return _buffer.Get(); }
    std::vector<QRTVizPrimitiveSet*> TakeSets();

private:
    static constexpr float Tiny = 1e-4f;
    static constexpr double Margin = 1 + 1e-5; // over the rounding to floats

    // The two lists run in step, except that ReadEdges may leave a look without a primitive.
    struct Set
    {
        std::vector<QRTVizPrimitive*> primitives;
        std::vector<QRTGraphicAttributeSet> looks;

        void Add(QRTVizPrimitive* primitive, const QRTGraphicAttributeSet* look)
        {
            primitives.push_back(primitive);
            looks.push_back(look ? *look : QRTGraphicAttributeSet());
        }
    };
    struct Triangle
    {
        const QRTVizUV3DFace* face;
        std::array<unsigned, 3> vertices;
    };
    struct EndOfSide // of which the triangles along it tell one or none
    {
        QRTMathVector tangent; // of the curve in which they meet
        QRTMathVector normal;  // where they are smooth, or one is alone
    };

    QRTViz3DFace* GetCompact(int i) const;
    void ReadFace(QRT3DFaceGP& face, const std::vector<unsigned>& corners, const float* normal,
                  const QRTGraphicAttributeSet* look);
    template <class Use>
    void ForEachEdge(Use use);
    std::vector<unsigned> GetVertices(QRT3DEdgeGP& edge) const;
    void ReadEdge(QRT3DEdgeGP& edge, Set& set, const QRTGraphicAttributeSet* look);
    QRTVizUV3DLine* MakeWire(QRT3DLineGP& line);
    QRTVizUV3DFace* FindFace(const QRT3DBoundingGP* face) const;
    std::array<std::uint32_t, 3> GetPlaces(const Triangle& triangle) const;
    const unsigned* FindVertex(const Triangle& triangle, std::uint32_t place) const;
    std::vector<unsigned> GetNumbersIn(const QRTVizUV3DFace* face, const std::vector<unsigned>& numbers) const;
    QRTMathVectorf GetNormal(const QRTViz3DFace& face, unsigned number) const;
    EndOfSide GetEnd(unsigned at, unsigned towards) const;
    std::vector<MeetingOfFaces> GetMeetings(const std::vector<unsigned>& numbers) const;
    QRTRef<QRTUVGeometry> GetSurface(QRT3DFaceGP& face, const std::vector<unsigned>& corners) const;
    QRTRef<QRTUVGeometry> GetCurve(QRTGraphicPrimitive& primitive, const std::vector<QRTMathPoint>& points) const;
    const float* GetVertex(unsigned number) const { return _buffer->GetVertices() + Dimension * number; }

    const QRTSurfacicRep& _body;
    double _tolerance, _deviation = 0;
    QRTRef<QRTVizVertexBuffer> _buffer;
    std::unordered_map<const QRT3DBoundingGP*, QRTVizUV3DFace*> _faces;
    // Vertices that stand together have one number here, so that faces with vertices of their own
    // can be followed across their borders.
    std::vector<std::uint32_t> _places; // of the vertices
    std::vector<Triangle> _triangles;
    TrianglesOfPoints _trianglesAt; // places
    std::array<Set, QRTVizNoGeomType> _sets;
    // Collected first, because a face is told the number of its edges before it gets them.
    std::unordered_map<QRTVizUV3DFace*, std::vector<QRTVizUV3DEdge*>> _borders;
};

/// Null: it isn't over the body's vertices.
QRTViz3DFace* UVMaker::GetCompact(int i) const
{
    QRT3DFaceGP* const face = _body.GeomFace(i);
    auto* const compact = face ? face->GetCompactFace() : nullptr;
    return compact && face->GetVertexBuffer() == _body.GetVertexBuffer() ? compact : nullptr;
}

static std::vector<unsigned> GetCorners(QRTViz3DFace& face)
{
    std::vector<unsigned> corners;
    ForEachTriangle(face, [&](unsigned i, unsigned j, unsigned k, int) {
        for (const unsigned place : {i, j, k})
            corners.push_back(place / FloatsOfVertex);
        return false;
    });
    return corners;
}

void UVMaker::ReadFaces()
{
    std::vector<std::vector<unsigned>> corners(_buffer ? _body.GeomNumberOfFaces() : 0);
    const auto forEachFace = [&](auto use) {
        for (std::size_t i = 0; i < corners.size(); ++i)
            if (QRTViz3DFace* const compact = GetCompact(static_cast<int>(i)))
                use(static_cast<int>(i), *compact, corners[i]);
    };
    const auto readCorners = [&](bool areRound) {
        forEachFace([areRound](int, QRTViz3DFace& compact, std::vector<unsigned>& ofFace) {
            if (areRound == !compact.GetNormal())
                ofFace = GetCorners(compact);
        });
    };
    readCorners(true);
    // At this moment the lists of faces with one normal for the whole are still empty, so just the
    // round ones are passed on. The buffer is replaced by the answer, so vertices have to be
    // looked up after this step.
    _buffer = KeepPartsFlat(_buffer.Get(), corners);
    readCorners(false);
    forEachFace([this](int i, QRTViz3DFace& compact, const std::vector<unsigned>& ofFace) {
        ReadFace(*_body.GeomFace(i), ofFace, compact.GetNormal(), _body.GeomFaceAttribut(i));
    });
    std::vector<EdgeTable::Triangle> triangles;
    for (const Triangle& triangle : _triangles)
        triangles.push_back(triangle.vertices);
    const std::size_t count = _buffer ? _buffer->GetNumberOfVertices() : 0;
    _places = FindPlaces({_buffer ? _buffer->GetVertices() : nullptr, Dimension * count}, triangles);
    // Needs _places, as GetPlaces reads them. The triangles are filed under places, so one look-up
    // finds those of all faces that meet at a point.
    _trianglesAt.Read(count, std::span<const Triangle>(_triangles),
                      [this](const Triangle& triangle) { return GetPlaces(triangle); });
}

std::array<std::uint32_t, 3> UVMaker::GetPlaces(const Triangle& triangle) const
{
    const auto& [a, b, c] = triangle.vertices;
    return {_places[a], _places[b], _places[c]};
}

/// Null: none of its vertices stands there.
const unsigned* UVMaker::FindVertex(const Triangle& triangle, std::uint32_t place) const
{
    // Compares places and not numbers, as the triangle may have its own vertex there. The pointer
    // leads into the triangle and lasts as long as it does.
    const auto found = std::ranges::find(triangle.vertices, place, [this](unsigned vertex) { return _places[vertex]; });
    return found != triangle.vertices.end() ? &*found : nullptr;
}

void UVMaker::ReadFace(QRT3DFaceGP& face, const std::vector<unsigned>& corners, const float* normal,
                       const QRTGraphicAttributeSet* look)
{
    auto* const refinable = new QRTVizUV3DCanonicalFace(corners.data(), static_cast<unsigned>(corners.size() / 3),
                                                        nullptr, 0, nullptr, nullptr, 0, nullptr, Index32, normal, 1);
    refinable->CompressIndices();
    refinable->SetGeometry(GetSurface(face, corners).Get());
    refinable->SetId(face.GetGeometricModelId());
    _faces[&face] = refinable;
    _sets[QRTVizFaces].Add(refinable, look);
    for (std::size_t i = 0; i < corners.size(); i += 3)
        _triangles.push_back({refinable, {corners[i], corners[i + 1], corners[i + 2]}});

    // A face with one normal for the whole adds nothing to the deviation, so its vertices aren't
    // looked at.
    const float* const normals = normal ? nullptr : _buffer->GetNormals();
    for (std::size_t i = 0; normals && i < corners.size(); ++i) {
        // Runs round the triangle: after corner 5 comes corner 3 again.
        const unsigned from = corners[i], to = corners[i % 3 == 2 ? i - 2 : i + 1];
        const QRTMathVector way = PointAt(GetVertex(to)) - PointAt(GetVertex(from));
        // The side's part along the normal tells how far the other end lies off the tangent plane:
        // a side of 10 with a normal that leans by a sine of 0.1 counts 1.
        for (const unsigned end : {from, to})
            if (end < _buffer->GetNumberOfNormals())
                _deviation =
                    std::max(_deviation, std::abs(way * QRTMathVector(QRTMathVectorf(normals + Dimension * end))));
    }
}

// --- Exact shapes ----------------------------------------------------------------------------------------------------

/// What the face says it is, if it is.
QRTRef<QRTUVGeometry> UVMaker::GetSurface(QRT3DFaceGP& face, const std::vector<unsigned>& corners) const
{
    // The type that the face names is taken if every corner lies on that shape within the
    // tolerance; otherwise the answer is null and the face has no exact surface.
    const QRTVisMeasurableGP measure(&face);
    QRTVisMeasurableType type;
    QRTMathPoint point;
    QRTMathVector axis;
    double value = 0;
    if (FAILED(measure.GetType(type)) || corners.empty())
        return nullptr;
    // Reads point by reference, so it must be filled by the measure, or set for the plane, before
    // the test runs.
    const auto liesOnIt = [&](const auto& getDistance) {
        return std::all_of(corners.begin(), corners.end(), [&](unsigned corner) {
            return std::abs(getDistance(PointAt(GetVertex(corner)) - point)) <= _tolerance;
        });
    };
    const auto take = [](QRTUVGeometry* geometry) { return QRTRef<QRTUVGeometry>::Take(geometry); };
    if (type == QRTCylinderShape && SUCCEEDED(measure.GetCylinder(point, axis, value))) {
        const QRTMathDirection along(axis);
        if (liesOnIt([&](const QRTMathVector& offset) { return (along ^ offset).Length() - value; }))
            return take(new QRTUVCylinder(QRTMathPointf(point), QRTMathDirectionf(along), static_cast<float>(value)));
    } else if (type == QRTConeShape && SUCCEEDED(measure.GetCone(point, axis, value))) {
        const QRTMathDirection along(axis);
        const auto getDistance = [&](const QRTMathVector& offset) {
            // Here point is the tip and value the angle between axis and side. At 2 along and 2
            // across with 45 degrees both products are 1.41, so the distance is 0. The absolute
            // value admits both halves of the cone.
            return (along ^ offset).Length() * std::cos(value) - std::abs(along * offset) * std::sin(value);
        };
        if (liesOnIt(getDistance))
            return take(new QRTUVCone(QRTMathPointf(point), QRTMathDirectionf(along), static_cast<float>(value)));
    } else if (type == QRTSphereShape && SUCCEEDED(measure.GetSphere(point, value))) {
        if (liesOnIt([&](const QRTMathVector& offset) { return offset.Length() - value; }))
            return take(new QRTUVSphere(QRTMathPointf(point), {}, static_cast<float>(value)));
    } else if (type == QRTPlaneShape) {
        // No measure is asked for: the first corner and its normal make the plane, and the other
        // corners must agree with it.
        QRTMathVector across(GetNormal(*face.GetCompactFace(), corners[0]));
        across.Normalize();
        point = PointAt(GetVertex(corners[0]));
        // The last number puts the point on the plane: normal (0, 0, 1) at height 5 gives 0, 0, 1,
        // -5.
        const float equation[] = {static_cast<float>(across.x), static_cast<float>(across.y),
                                  static_cast<float>(across.z), static_cast<float>(-(across * QRTMathVector(point)))};
        // With a null normal each offset would pass the test, so that case is shut out first.
        if (across * across > 0 && liesOnIt([&](const QRTMathVector& offset) { return offset * across; }))
            return take(new QRTUVPlane(equation));
    }
    return nullptr;
}

QRTRef<QRTUVGeometry> UVMaker::GetCurve(QRTGraphicPrimitive& primitive, const std::vector<QRTMathPoint>& points) const
{
    const QRTVisMeasurableGP measure(&primitive);
    QRTVisMeasurableType type;
    QRTMathPoint center;
    QRTMathVector normal;
    double radius = 0;
    if (FAILED(measure.GetType(type)) || type != QRTCircleShape || FAILED(measure.GetCircle(center, normal, radius)))
        return nullptr;
    const QRTMathDirection across(normal);
    // Both tests are needed: the distance from the centre alone would also accept points all over
    // a sphere.
    const bool liesOnIt = std::all_of(points.begin(), points.end(), [&](const QRTMathPoint& point) {
        return std::abs(center.DistanceTo(point) - radius) <= _tolerance &&
               std::abs((point - center) * across) <= _tolerance;
    });
    if (!liesOnIt || radius <= 0)
        return nullptr;
    return QRTRef<QRTUVGeometry>::Take(
        new QRTUVCircle(QRTMathPointf(center), QRTMathDirectionf(across), static_cast<float>(radius)));
}

// --- Edges -----------------------------------------------------------------------------------------------------------

QRTVizUV3DFace* UVMaker::FindFace(const QRT3DBoundingGP* face) const
{
    const auto found = _faces.find(face);
    return found != _faces.end() ? found->second : nullptr;
}

/// The vertices of a face that stand where these do, and follow each other along its triangles.
std::vector<unsigned> UVMaker::GetNumbersIn(const QRTVizUV3DFace* face, const std::vector<unsigned>& numbers) const
{
    // At one place a face may have several vertices. The chain stays together by taking a triangle
    // that holds the vertex chosen before; the first point has none before it and looks for a
    // triangle that reaches the second. The list therefore needs at least two numbers, which
    // GetVertices sees to.
    std::vector<unsigned> own;
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        const unsigned* chosen = nullptr;
        for (const std::uint32_t t : _trianglesAt[_places[numbers[i]]]) {
            const Triangle& triangle = _triangles[t];
            if (triangle.face != face)
                continue;
            const bool follows = i > 0 ? std::ranges::count(triangle.vertices, own[i - 1]) > 0
                                       : FindVertex(triangle, _places[numbers[1]]) != nullptr;
            // The first triangle of the face serves until one that follows turns up.
            if (!chosen || follows)
                chosen = FindVertex(triangle, _places[numbers[i]]);
            if (follows)
                break;
        }
        // Where the face has no triangle the given vertex stands in, so that the list keeps its
        // length.
        own.push_back(chosen ? *chosen : numbers[i]);
    }
    return own;
}

/// Null: it has none.
QRTMathVectorf UVMaker::GetNormal(const QRTViz3DFace& face, unsigned number) const
{
    // The face's own normal goes before those of the buffer, which may hold fewer normals than
    // vertices.
    if (const float* const normal = face.GetNormal())
        return QRTMathVectorf(normal);
    const bool isKnown = _buffer->GetNormals() && number < _buffer->GetNumberOfNormals();
    return isKnown ? QRTMathVectorf(_buffer->GetNormals() + Dimension * number) : QRTMathVectorf();
}

/// Those in the first face. Empty: it isn't there.
std::vector<unsigned> UVMaker::GetVertices(QRT3DEdgeGP& edge) const
{
    QRT3DBoundingGP *first = nullptr, *second = nullptr;
    float* vertices = nullptr;
    int *places = nullptr, count = 0;
    edge.Get(&first, &second, &vertices, &places, &count);
    // An edge is given up if its first face wasn't converted, whatever the second is. ReadEdge
    // relies on that for face1.
    if (!FindFace(first) || !places || count < 2)
        return {};
    std::vector<unsigned> numbers(places, places + count);
    for (unsigned& number : numbers)
        number /= FloatsOfVertex;
    return numbers;
}

/// By all triangles along the side, whichever faces the edge knows.
UVMaker::EndOfSide UVMaker::GetEnd(unsigned at, unsigned towards) const
{
    constexpr double Smooth = 0.01; // the sine between faces that don't tell where they meet
    std::array<QRTMathVector, 2> normals;
    std::size_t count = 0;
    for (const std::uint32_t t : _trianglesAt[_places[at]]) {
        const Triangle& triangle = _triangles[t];
        if (!FindVertex(triangle, _places[towards]))
            continue;
        // A third triangle at the side leaves no single pair of normals to judge by, so nothing is
        // told.
        if (count == normals.size())
            return {};
        normals[count++] = QRTMathVector(GetNormal(*triangle.face, *FindVertex(triangle, _places[at])));
    }
    if (count == 0)
        return {};
    // Two surfaces meet in a line at right angles to both normals. With one triangle the product
    // of its normal with itself is null, and the normal is returned instead.
    QRTMathVector tangent = normals[0] ^ normals[count - 1];
    if (tangent.Length() < Smooth)
        return {{}, normals[0]};
    tangent.Normalize();
    return {tangent * (PointAt(GetVertex(towards)) - PointAt(GetVertex(at))) < 0 ? -tangent : tangent, {}};
}

/// An edge has corners at creases, and where its faces turn at one place alone. Those of round walls whose facets are lit flat
/// turn on at the next one.
std::vector<MeetingOfFaces> UVMaker::GetMeetings(const std::vector<unsigned>& numbers) const
{
    constexpr double Crease = 0.3, Seen = 1e-3, MuchMore = 4; // sines
    const std::size_t last = numbers.size() - 1;
    // Two points have no inner one to judge; the empty list makes the guess go by the points
    // alone.
    if (last < 2)
        return {};
    const bool isClosed = _places[numbers[0]] == _places[numbers[last]];
    std::vector<MeetingOfFaces> meetings(numbers.size());
    std::vector<QRTMathVector> turns(numbers.size());
    for (std::size_t i = 0; i <= last; ++i) {
        EndOfSide before, after;
        // On a closed line the first and the last point are one, so the neighbour beyond them is
        // last - 1 or 1.
        if (i > 0 || isClosed)
            before = GetEnd(numbers[i], numbers[i > 0 ? i - 1 : last - 1]);
        if (i < last || isClosed)
            after = GetEnd(numbers[i], numbers[i < last ? i + 1 : 1]);
        // The tangent in before looks back along the line, so it is reversed here. For the same
        // reason the order of factors in the next sum gives both products the same sense of
        // turning; null parts add nothing.
        meetings[i].tangent = before.tangent.SquaredLength() > 0 ? -before.tangent : after.tangent;
        turns[i] = (after.tangent ^ before.tangent) + (before.normal ^ after.normal);
        // A normal is passed on only where the faces hardly turn, since GuessTangents flattens the
        // tangent against it.
        if (turns[i].Length() <= Seen)
            meetings[i].normal = before.normal.SquaredLength() > 0 ? before.normal : after.normal;
    }
    for (std::size_t i = 0; i <= last; ++i) {
        const double turn = turns[i].Length();
        // The neighbour must turn the same way and more than a quarter as much: beside a turn of
        // 0.2 one of 0.1 goes on, one of 0.04 doesn't.
        const auto turnsOn = [&](std::size_t next) {
            return turns[next].Length() <= Crease && turns[i] * turns[next] * MuchMore > turn * turn;
        };
        const bool isRound = (i > 0 ? turnsOn(i - 1) : isClosed && turnsOn(last - 1)) ||
                             (i < last ? turnsOn(i + 1) : isClosed && turnsOn(1));
        // Above 0.3 it is a corner whatever the neighbours do; from there down to 0.001 it is one
        // if no neighbour turns on.
        meetings[i].isCorner = turn > Crease || (turn > Seen && !isRound);
    }
    return meetings;
}

void UVMaker::ReadEdge(QRT3DEdgeGP& edge, Set& set, const QRTGraphicAttributeSet* look)
{
    const std::vector<unsigned> numbers = GetVertices(edge);
    if (numbers.empty())
        return;
    std::vector<QRTMathPoint> points;
    for (const unsigned number : numbers)
        points.push_back(PointAt(GetVertex(number)));

    QRT3DBoundingGP *first = nullptr, *second = nullptr;
    edge.GetBoundingGPs(&first, &second);
    QRTVizUV3DFace *const face1 = FindFace(first), *const face2 = FindFace(second);
    const bool isShared = face2 && face2 != face1;
    // Each face may have its own vertices along the edge, hence two lists. An edge with one face,
    // or with the same face on both sides, needs just the first.
    const auto inFirst = GetNumbersIn(face1, numbers), inSecond = isShared ? GetNumbersIn(face2, numbers) : inFirst;
    const auto make = [&]<class Edge>(Edge*) {
        return new Edge(inFirst.data(), static_cast<unsigned>(numbers.size()), Index32, 1, 1, 1, 0);
    };
    QRTVizUV3DEdge* refinable;
    std::vector<float> tangents;
    // For an exact circle the tangents are worked out just for the deviation; the edge itself gets
    // the geometry.
    if (const auto circle = GetCurve(edge, points)) {
        auto* const exact = make(static_cast<QRTVizUV3DCanonicalEdge*>(nullptr));
        exact->SetGeometry(circle.Get());
        refinable = exact;
        tangents.resize(Dimension * numbers.size());
        circle->ComputeTangents(Index32, 1, numbers.data(), _buffer->GetVertices(),
                                static_cast<unsigned>(numbers.size()), tangents.data());
    } else {
        // Tangents that the edge brings go before guessed ones, and there must be one for each
        // vertex.
        float* known = nullptr;
        if (SUCCEEDED(edge.GetTangents(&known)) && known)
            tangents.assign(known, known + Dimension * numbers.size());
        else
            tangents = GuessTangents(points, GetMeetings(numbers));
        auto* const curve = make(static_cast<QRTVizUV3DStdEdgeWithShortTangents*>(nullptr));
        if (!tangents.empty())
            curve->SetTangents(tangents.data());
        refinable = curve;
    }
    // The leading colons are needed because the member GetDeviation hides the function. Without
    // tangents the edge adds 0.
    _deviation = std::max(_deviation, ::GetDeviation(points, tangents));
    refinable->SetId(edge.GetGeometricModelId());
    refinable->SetFace1(face1);
    _borders[face1].push_back(refinable);
    if (isShared) {
        refinable->SetFace2(face2);
        _borders[face2].push_back(refinable);
        if (inSecond != inFirst)
            refinable->ChangeIndicesInFace2(inSecond.data(), Index32);
    }
    refinable->CompressIndices();
    set.Add(refinable, look);
}

template <class Use>
void UVMaker::ForEachEdge(Use use)
{
    for (int i = 0; _buffer && i < _body.GeomNumberOfEdges(); ++i)
        if (QRT3DEdgeGP* const edge = _body.GeomEdge(i))
            use(*edge, _sets[QRTVizEdges], _body.GeomEdgeAttributes());
    for (const QRTGeomType type : {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges}) {
        // This look lives for one set of edges, which is enough because Set::Add copies it.
        const QRTGraphicAttributeSet look = _body.GetLookOfSet(type);
        for (int i = 0; _buffer && i < _body.GeomNumberOfElt(type); ++i)
            if (auto* const edge = As<QRT3DEdgeGP>(_body.GeomElt(type, i)))
                use(*edge, _sets[type], &look);
    }
}

void UVMaker::ReadEdges()
{
    ForEachEdge([this](QRT3DEdgeGP& edge, Set& set, const QRTGraphicAttributeSet* look) { ReadEdge(edge, set, look); });
    // A body without edges may still have a look for lines. The set then holds a look and no
    // primitive, and TakeSets keeps it because it asks for looks and not for primitives.
    if (const auto& look = *_body.GeomEdgeAttributes();
        _borders.empty() && look.GetType() == QRTGraphicAttributeSet::LineType)
        _sets[QRTVizEdges].looks = {look}; // that of its outlines
    for (const auto& [face, edges] : _borders) {
        face->SetNumberOfEdges(static_cast<unsigned>(edges.size()));
        for (QRTVizUV3DEdge* const edge : edges)
            face->AddEdge(edge);
    }
}

// --- Wires and points ------------------------------------------------------------------------------------------------

/// Between the points of a line there are others only where it tells its curve.
QRTVizUV3DLine* UVMaker::MakeWire(QRT3DLineGP& line)
{
    float* floats;
    int count, type;
    line.Get(&floats, &count, &type);
    std::vector<QRTMathPoint> points;
    for (int i = 0; i < count; ++i)
        points.push_back(PointAt(floats + Dimension * static_cast<std::size_t>(i)));
    const auto make = [&]<class Line>(Line*) {
        return new Line(floats, static_cast<unsigned>(count), static_cast<unsigned>(type), 1, 0);
    };
    const auto circle = type == QRT3DLineGP::Polyline ? GetCurve(line, points) : nullptr;
    if (!circle)
        return make(static_cast<QRTVizUV3DLine*>(nullptr));
    // As with edges, these tangents serve the deviation alone; the line gets the circle.
    std::vector<float> tangents(Dimension * points.size());
    circle->ComputeTangents(floats, static_cast<unsigned>(count), tangents.data());
    _deviation = std::max(_deviation, ::GetDeviation(points, tangents));
    auto* const exact = make(static_cast<QRTVizUV3DCanonicalLine*>(nullptr));
    exact->SetGeometry(circle.Get());
    return exact;
}

void UVMaker::ReadOthers()
{
    for (int kind = 0; kind < QRTGeomFaces; ++kind) {
        const auto type = static_cast<QRTGeomType>(kind);
        for (int i = 0; i < _body.GeomNumberOfElt(type); ++i) {
            QRTGraphicPrimitive* const primitive = _body.GeomElt(type, i);
            // An element without a look of its own takes that of its set; without either, Set::Add
            // puts in the default.
            const QRTGraphicAttributeSet* look = _body.GeomEltAttribut(type, i);
            if (!look)
                look = _body.GeomEltAttribut(type);
            if (auto* const line = As<QRT3DLineGP>(primitive)) {
                QRTVizUV3DLine* const wire = MakeWire(*line);
                wire->SetId(line->GetGeometricModelId());
                _sets[type].Add(wire, look);
            } else if (auto* const marker = As<QRT3DMarkerGP>(primitive)) {
                float* points;
                int count;
                QRTSymbolType symbol;
                marker->Get(&points, &count, &symbol);
                auto* const mark = new QRTVizUV3DMarker(points, count, symbol, 1);
                mark->SetId(marker->GetGeometricModelId());
                _sets[type].Add(mark, look);
            }
        }
    }
}

// --- The rep ---------------------------------------------------------------------------------------------------------

std::vector<QRTVizPrimitiveSet*> UVMaker::TakeSets()
{
    std::vector<QRTVizPrimitiveSet*> sets;
    for (int type = 0; type < QRTVizNoGeomType; ++type) {
        Set& set = _sets[type];
        const std::size_t count = set.primitives.size();
        if (set.looks.empty())
            continue;
        auto* const primitives = new QRTVizPrimitive*[count];
        std::copy(set.primitives.begin(), set.primitives.end(), primitives);
        // One look for all allows the simple set; a single difference calls for a look for each
        // primitive.
        const bool isUniform = std::all_of(set.looks.begin(), set.looks.end(),
                                           [&](const QRTGraphicAttributeSet& look) { return look == set.looks[0]; });
        const auto kind = static_cast<QRTVizGeomType>(type);
        if (isUniform) {
            sets.push_back(
                new QRTVizSimplePrimitiveSet(static_cast<unsigned>(count), primitives, &set.looks[0], kind, 0));
        } else {
            auto* const looks = new QRTGraphicAttributeSet[count];
            std::copy(set.looks.begin(), set.looks.end(), looks);
            sets.push_back(new QRTVizExtendedPrimitiveSet(static_cast<unsigned>(count), primitives, looks, kind, 0));
        }
        // Emptied once its primitives are handed over, so that a second call can't hand them out
        // again.
        set = {};
    }
    return sets;
}

/// Texts, arrows, isoparametric lines and the like have no place in one that can be refined.
bool HasElementsOfOtherKinds(const QRTSurfacicRep& body)
{
    for (int kind = 0; kind <= QRTGeomFaces; ++kind) {
        const auto type = static_cast<QRTGeomType>(kind);
        for (int i = 0; i < body.GeomNumberOfElt(type); ++i) {
            const QRTGraphicPrimitive* const element = body.GeomElt(type, i);
            // The chain relies on the order of the kinds: before QRTGeomIsos edges are kept, from
            // there up to QRTGeomPoints nothing, and after that lines and markers. Internal smooth
            // edges are ruled out by their class, as they would pass for lines.
            const bool isKept = type < QRTGeomIsos         ? As<QRT3DEdgeGP>(element) != nullptr
                                : type < QRTGeomPoints     ? false
                                : As<QRT3DLineGP>(element) ? !As<QRT3DInternalSmoothEdgeGP>(element)
                                                           : As<QRT3DMarkerGP>(element) != nullptr;
            if (!isKept)
                return true;
        }
    }
    return body.GeomNumberOfIsos() > 0;
}

/// The elements of a body in edit mode over one buffer, in which equal vertices are one: a face that repeats them would tear
/// where it is refined.
OwnRep<QRTSurfacicRep> JoinVertices(const QRTSurfacicRep& body)
{
    OwnRep<QRTSurfacicRep> joined(QRTSurfacicRep::CreateRep());
    // The elements aren't copied; each gets one more reference for the joined body.
    const auto share = [](auto* element) {
        element->AddRef();
        return element;
    };
    const auto copy = [](const QRTGraphicAttributeSet* look) {
        return look ? new QRTGraphicAttributeSet(*look) : nullptr;
    };
    for (int i = 0; i < body.GeomNumberOfFaces(); ++i)
        if (QRT3DFaceGP* const face = body.GeomFace(i); face && face->GetVertexBuffer())
            joined->AddGeomFace(share(face), copy(body.GeomFaceAttribut(i)));
    for (int i = 0; i < body.GeomNumberOfEdges(); ++i)
        if (QRT3DEdgeGP* const edge = body.GeomEdge(i))
            joined->AddGeomEdge(share(edge));
    joined->SetGeomEdgesAttribut(*body.GeomEdgeAttributes());
    for (int kind = 0; kind < QRTGeomFaces; ++kind) {
        const auto type = static_cast<QRTGeomType>(kind);
        for (int i = 0; i < body.GeomNumberOfElt(type); ++i)
            if (QRTGraphicPrimitive* const element = body.GeomElt(type, i))
                joined->AddGeomElt(type, share(element), copy(body.GeomEltAttribut(type, i)));
    }
    for (int i = 0; i < body.NumberOfLODs(); ++i)
        if (QRT3DFaceGP* const level = body.LODFace(i))
            joined->AddLOD(share(level), copy(body.LODFaceAttribut(i)), body.LODSag(i));
    joined->SetGeomSag(body.GeomSag());
    // Comes last, when all elements are in: leaving edit mode is what brings them over one buffer.
    joined->SetEditMode(0);
    return joined;
}

} // namespace

QRTVizUV3DRep* QRTInternal::MakeUVRep(const QRTSurfacicRep& source)
{
    if (HasElementsOfOtherKinds(source))
        return nullptr;
    // This must live to the end of the function, since both body and the maker refer to it.
    const auto joined = source.EditMode() ? JoinVertices(source) : nullptr;
    const QRTSurfacicRep& body = joined ? *joined : source;
    UVMaker maker(body);
    maker.ReadFaces();
    maker.ReadEdges();
    maker.ReadOthers();
    const std::vector<QRTVizPrimitiveSet*> made = maker.TakeSets();
    // TakeSets has already run, so the primitives belong to sets and go with them.
    if (!maker.GetBuffer()) {
        for (QRTVizPrimitiveSet* const set : made)
            set->Destroy();
        return nullptr;
    }
    auto* const sets = new QRTVizPrimitiveSet*[made.size()];
    std::copy(made.begin(), made.end(), sets);
    QRTVizUV3DRep* const rep = QRTVizUV3DRep::CreateRep(maker.GetBuffer(), static_cast<unsigned>(made.size()), sets);
    rep->KeepSidesOffBorders();
    rep->SetSag(body.GeomSag());
    // The 0 tells QRTMakeUVRep that there is nothing to refine.
    rep->SetMesh0Quality(maker.HasCurves() ? maker.GetDeviation() : 0);
    // Taken from source and not from body, as JoinVertices doesn't carry over the look of the body
    // itself.
    rep->TakeLook(source);
    if (!maker.GetBuffer()->GetTextures())
        rep->SetIsValidTC(0);
    // A level over another buffer is left out, since its indices count in that one.
    for (int i = 0; i < body.NumberOfLODs(); ++i)
        if (auto* const level = body.LODFace(i) ? body.LODFace(i)->GetCompactFace() : nullptr;
            level && body.LODFace(i)->GetVertexBuffer() == body.GetVertexBuffer())
            rep->AddLOD(new QRTViz3DFace(*level),
                        body.LODFaceAttribut(i) ? *body.LODFaceAttribut(i) : QRTGraphicAttributeSet(), body.LODSag(i));
    return rep;
}

// Answers null for a body without curves too; the finished rep is destroyed then, so the caller
// owns what isn't null.
QRTRep* QRTMakeUVRep(const QRTSurfacicRep& body)
{
    QRTVizUV3DRep* const rep = MakeUVRep(body);
    if (!rep || rep->GetMesh0Quality() > 0)
        return rep;
    rep->Destroy();
    return nullptr;
}
