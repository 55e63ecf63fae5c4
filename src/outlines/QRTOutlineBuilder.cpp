#include "outlines/QRTOutlineBuilder.h"

#include "basics/QRTVisMultipleSort.h"
#include "geometry/CreateBoundingSphere.h"
#include "geometry/PointRounding.h"
#include "mathematics/QRTTolerance.h"
#include "outlines/KnownOutlines.h"
#include "outlines/OutlineVertices.h"
#include "outlines/RefinedSurface.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "threads/ForAll.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <map>
#include <numeric>
#include <string_view>
#include <tuple>

using namespace QRTInternal;

QRTOutlineBuilder::QRTOutlineBuilder(bool mayFacesMove) : _mayFacesMove(mayFacesMove) {}

QRTOutlineBuilder::~QRTOutlineBuilder() = default;

/// Also when one of them is none.
static bool AreParallel(const QRTMathVectorf& a, const QRTMathVectorf& b)
{
    const QRTMathVectorf across = a ^ b;
    const double angle = QRTGetDefaultTolerance().angle;
    return double{across * across} <= angle * angle * double{a * a} * double{b * b} && a * b >= 0;
}

static bool AreSame(const QRTMathPointf& a, const QRTMathPointf& b, float tolerance)
{
    return std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance && std::abs(a.z - b.z) <= tolerance;
}

float QRTOutlineBuilder::GetTolerance() const
{
    return static_cast<float>(_toleranceScale * QRTGetDefaultTolerance().merge);
}

bool QRTOutlineBuilder::PointsTheSameWay(const QRTMathVectorf& a, const QRTMathVectorf& b)
{
    return a * a > 0 && b * b > 0 && AreParallel(a, b);
}

void QRTOutlineBuilder::SetViewingParameters(const float* eye, const float* sight, int isPerspective)
{
    _eye = QRTMathPointf(eye);
    _sight = QRTMathVectorf(sight);
    _isPerspective = isPerspective != 0;
}

/// What is seen edge-on counts as turned away.
bool QRTOutlineBuilder::IsSeen(const QRTMathVectorf& normal, const QRTMathPointf& point) const
{
    const QRTMathVectorf sight = SightVector(point);
    const double turn = double{normal * sight}, tolerance = QRTGetDefaultTolerance().angle;
    return turn < 0 && turn * turn > tolerance * tolerance * double{normal * normal} * double{sight * sight};
}

/// The point of a triangle that lies nearest to a place.
static QRTMathVectorf FindNearest(const std::array<QRTMathVectorf, 3>& corners, const QRTMathVectorf& place)
{
    constexpr float Flat = 1e-12f;
    const QRTMathVectorf across = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
    bool isBeside = !(across * across > Flat);
    QRTMathVectorf nearest = corners[0];
    for (std::size_t i = 0; i < 3; ++i) {
        const QRTMathVectorf side = corners[(i + 1) % 3] - corners[i], way = place - corners[i];
        const float length = side * side, part = length > 0 ? std::clamp(side * way / length, 0.f, 1.f) : 0;
        const QRTMathVectorf onSide = corners[i] + side * part;
        if ((place - onSide) * (place - onSide) < (place - nearest) * (place - nearest))
            nearest = onSide;
        isBeside = isBeside || (side ^ way) * across < 0;
    }
    return isBeside ? nearest : place - across * ((place - corners[0]) * across / (across * across));
}

// --- Faces -------------------------------------------------------------------------------------------------------------

/// One face on its way into the tables.
class QRTOutlineBuilder::Feed
{
public:
    Feed(QRTOutlineBuilder& builder, const float* vertices, int* owner, const float* normals = nullptr)
        : _builder(builder), _vertices(vertices), _normals(normals)
    {
        if (!builder._isBuilt)
            builder._owners.push_back(owner);
    }

    void AddTriangle(const int* corners, const std::array<bool, 3>& mayShow = {true, true, true}) ///< its edges
    {
        const int number = Add(corners[0], corners[0], corners[1], corners[2], false, true);
        if (!HasEdges(corners[0], corners[1], corners[2]))
            return;
        for (int i = 0; i < 3; ++i)
            if (mayShow[i])
                AddEdge(corners[i], corners[(i + 1) % 3], number);
    }
    void AddStrip(const int* corners, int length)
    {
        int number = NoTriangle;
        for (int k = 0; k + 2 < length; ++k) {
            const int before = number;
            number = AddNext(corners[k], corners[k + 1], corners[k + 2], k % 2 != 0, k == 0);
            AddEdge(corners[k], corners[k + 1], number, before);
            AddEdge(corners[k], corners[k + 2], number);
        }
        if (length > 2)
            AddEdge(corners[length - 2], corners[length - 1], number);
    }
    void AddFan(const int* corners, int length)
    {
        int number = NoTriangle;
        for (int k = 0; k + 2 < length; ++k) {
            const int before = number;
            number = AddNext(corners[0], corners[k + 1], corners[k + 2], false, k == 0);
            AddEdge(corners[0], corners[k + 1], number, before);
            AddEdge(corners[k + 1], corners[k + 2], number);
        }
        if (length > 2)
            AddEdge(corners[0], corners[length - 1], number);
    }

private:
    QRTMathPointf GetPoint(int index) const { return QRTMathPointf(_vertices + index); }
    /// Damaged ones have none, nor those without area: their neighbours meet.
    bool HasEdges(int first, int second, int third) const
    {
        if (!HasPlace(_vertices + first) || !HasPlace(_vertices + second) || !HasPlace(_vertices + third))
            return false;
        const QRTMathPointf a = GetPoint(first), b = GetPoint(second), c = GetPoint(third);
        const float tolerance = _builder.GetTolerance();
        if (AreSame(a, b, tolerance) || AreSame(b, c, tolerance) || AreSame(c, a, tolerance))
            return false;
        const bool isSliver = IsSliver(a, b - a, c - a);
        if (isSliver && !_builder._isBuilt)
            _builder.AddSliver({a, b, c});
        return !isSliver;
    }

    /// Of a strip or fan. Those at the pole of a ball have no area: their neighbours meet too.
    int AddNext(int a, int b, int c, bool isTurned, bool isFirst)
    {
        const int number = Add(a, a, b, c, isTurned, isFirst);
        return HasEdges(a, b, c) ? number : NoTriangle;
    }

    /// Its number. Triangles in one plane are seen alike: the first one decides.
    int Add(int seenAt, int a, int b, int c, bool isTurned, bool isFirst)
    {
        const std::size_t number = _builder._nextTriangle++;
        if (!_builder._isBuilt)
            _builder._triangles.push_back({false, false, static_cast<std::uint32_t>(_builder._owners.size() - 1)});
        else if (number >= _builder._triangles.size())
            return NoTriangle;
        Triangle& triangle = _builder._triangles[number];
        QRTMathVectorf normal = TriangleNormalDirection(GetPoint(a), GetPoint(b), GetPoint(c));
        if (_normals)
            normal = TurnWithSurface(normal, {a, b, c});
        if (isTurned)
            normal = -normal;
        if (!_builder._isBuilt) {
            const bool hasReference = _reference * _reference > QRTGetDefaultTolerance().squaredLength;
            triangle.liesInPlane = !isFirst && hasReference && AreParallel(_reference, normal);
            if (isFirst || normal * normal > QRTGetDefaultTolerance().squaredLength)
                _reference = normal;
            const QRTMathPointf first = GetPoint(a);
            if (triangle.liesInPlane)
                normal = GetAlike(_builder._planes.back().normal, normal);
            _builder._planes.push_back({normal, first + ((GetPoint(b) - first) + (GetPoint(c) - first)) * (1 / 3.f)});
        }
        triangle.isSeen =
            triangle.liesInPlane ? _builder._triangles[number - 1].isSeen : _builder.IsSeen(normal, GetPoint(seenAt));
        return static_cast<int>(number);
    }

    /// As far as normals at its corners let it. A smooth surface turns between these.
    QRTMathVectorf TurnWithSurface(const QRTMathVectorf& normal, const std::array<int, 3>& corners) const
    {
        constexpr float Leeway = 0.1f; // a sine
        std::array<QRTMathVectorf, 3> ofSurface;
        for (std::size_t i = 0; i < 3; ++i)
            ofSurface[i] = QRTMathVectorf(_normals + corners[i]);
        const float length =
            (ofSurface[0] + ofSurface[1] + ofSurface[2]) * normal < 0 ? -normal.Length() : normal.Length();
        if (length == 0)
            return normal;
        const QRTMathVectorf direction = normal * (1 / length), nearest = FindNearest(ofSurface, direction),
                             off = direction - nearest;
        const float distance = off.Length();
        if (!(distance > Leeway))
            return normal;
        QRTMathVectorf turned = nearest + off * (Leeway / distance);
        turned.Normalize();
        return turned * length;
    }

    /// The direction of the first one, as long as the other one: that tells how large the triangle is.
    static QRTMathVectorf GetAlike(const QRTMathVectorf& direction, const QRTMathVectorf& normal)
    {
        const float size = normal * normal;
        return size > QRTGetDefaultTolerance().squaredLength ? direction * std::sqrt(size / (direction * direction))
                                                             : direction;
    }

    /// Between triangles in one plane there is no edge.
    void AddEdge(int a, int b, int triangle, int before = NoTriangle)
    {
        if (triangle == NoTriangle)
            std::swap(triangle, before);
        if (_builder._isBuilt || triangle == NoTriangle ||
            (before != NoTriangle && _builder._triangles[triangle].liesInPlane))
            return;
        const std::array<int, 2> triangles = {before == NoTriangle ? triangle : before,
                                              before == NoTriangle ? NoTriangle : triangle};
        _builder._edges.push_back(_builder.MakeEdge(GetNumber(a), GetNumber(b), triangles));
    }

    std::uint32_t GetNumber(int index) ///< of its point
    {
        auto& latest = _latest[static_cast<std::size_t>(index) / 3 % _latest.size()];
        if (latest.first != index + 1)
            latest = {index + 1, _builder._points.Find(GetPoint(index))};
        return latest.second;
    }

    QRTOutlineBuilder& _builder;
    const float *_vertices, *_normals;
    QRTMathVectorf _reference;
    std::array<std::pair<int, std::uint32_t>, 64> _latest{}; // indices + 1 with their numbers: neighbours share them
};

static QRTViz3DFace* GetLists(QRT3DFaceGP& face)
{
    int created;
    return static_cast<QRTViz3DFace*>(face.GetVizPrimitive(created));
}

void QRTOutlineBuilder::SetLooksOnce(bool on, bool mayComeBack)
{
    _looksOnce = on;
    _mayComeBack = mayComeBack;
    _faces.clear(); // whose outlines nobody wanted
}

/// Of the faces that are seen once.
void QRTOutlineBuilder::AddWhatMayShow()
{
    OutlineVertices vertices(_isPerspective, _eye, _sight, GetTolerance());
    for (const QRTRef<QRT3DFaceGP>& face : _faces)
        vertices.AddFace(*GetLists(*face), *face->GetVertexBuffer());
    vertices.Join();
    for (std::size_t i = 0; i < _faces.size(); ++i) {
        Feed feed(*this, _faces[i]->GetVertexBuffer()->GetVertices(), reinterpret_cast<int*>(_faces[i].Get()));
        vertices.ForEachTriangle(i, [&](const std::array<int, 3>& corners, const std::array<bool, 3>& mayShow) {
            feed.AddTriangle(corners.data(), mayShow);
        });
    }
}

/// Of the faces that are seen once, with their vertices, and of the eye.
std::uint64_t QRTOutlineBuilder::GetKey() const
{
    std::uint64_t key = _isPerspective;
    const auto add = [&key](const auto* values, std::size_t count) {
        const std::string_view bytes(reinterpret_cast<const char*>(values), count * sizeof *values);
        key = (key ^ std::hash<std::string_view>()(bytes)) * 0x9E3779B97F4A7C15;
    };
    const float tolerance = GetTolerance();
    add(&tolerance, 1);
    add(_isPerspective ? _eye.Data() : _sight.Data(), 3);
    const float* vertices = nullptr;
    for (const QRTRef<QRT3DFaceGP>& face : _faces) {
        const QRTVizVertexBuffer& buffer = *face->GetVertexBuffer();
        if (vertices != buffer.GetVertices()) { // else they share them
            vertices = buffer.GetVertices();
            add(vertices, 3 * std::size_t{buffer.GetNumberOfVertices()});
        }
        WithTriangleLists(*GetLists(*face), [&add](const auto& lists) {
            const auto addLists = [&add](const auto* indices, const unsigned* lengths, unsigned count) {
                add(lengths, count);
                add(indices, std::accumulate(lengths, lengths + count, std::size_t{0}));
            };
            const unsigned form[] = {lists.step, sizeof *lists.triangles};
            add(form, std::size(form));
            add(lists.triangles, 3 * std::size_t{lists.triangleCount});
            addLists(lists.fans, lists.fanLengths, lists.fanCount);
            addLists(lists.strips, lists.stripLengths, lists.stripCount);
        });
    }
    return key;
}

/// False: nobody saw the same faces from here.
bool QRTOutlineBuilder::TakeKnownOutlines(std::uint64_t key)
{
    KnownOutlines::Outline known;
    if (!KnownOutlines::Get().Find(key, known))
        return false;
    _outlinePoints = std::move(known.points);
    _outwards = std::move(known.outwards);
    _outlineOwners.reserve(known.owners.size());
    for (const int face : known.owners)
        _outlineOwners.push_back(face < 0 ? nullptr : reinterpret_cast<int*>(_faces[face].Get()));
    return true;
}

void QRTOutlineBuilder::KeepOutlines(std::uint64_t key) const
{
    std::vector<std::pair<const int*, int>> numbers = {{nullptr, -1}};
    for (const QRTRef<QRT3DFaceGP>& face : _faces)
        numbers.emplace_back(reinterpret_cast<const int*>(face.Get()), static_cast<int>(numbers.size()) - 1);
    std::ranges::sort(numbers);
    KnownOutlines::Outline known = {_outlinePoints, _outwards, {}};
    known.owners.reserve(_outlineOwners.size());
    for (const int* const owner : _outlineOwners)
        known.owners.push_back(
            std::ranges::lower_bound(numbers, owner, {}, &std::pair<const int*, int>::first)->second);
    KnownOutlines::Get().Add(key, std::move(known));
}

void QRTOutlineBuilder::AddSurface(QRT3DBoundingGP& surface)
{
    const bool isRefined = surface.IsAKindOf(RefinedSurface::MetaObject());
    if (_looksOnce && !_isBuilt && !isRefined && surface.IsAKindOf(QRT3DFaceGP::MetaObject())) {
        auto& face = static_cast<QRT3DFaceGP&>(surface);
        if (GetLists(face) && face.GetVertexBuffer() && face.GetVertexBuffer()->GetVertices())
            _faces.emplace_back(&face);
        return;
    }
    int allocated = 0, vertexCount = 0, normalCount = 0, triangleCount = 0, stripCount = 0, fanCount = 0;
    float *vertices = nullptr, *normals = nullptr;
    int *triangles = nullptr, *strips = nullptr, *stripLengths = nullptr, *fans = nullptr, *fanLengths = nullptr;
    surface.Get(&allocated, &vertices, &vertexCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    if (vertices)
        AddTesselation(vertices, triangles, triangleCount, strips, stripLengths, stripCount, fans, fanLengths, fanCount,
                       reinterpret_cast<int*>(&surface), isRefined ? normals : nullptr);
    surface.Clear(&allocated, &vertices, &vertexCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                  &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
}

void QRTOutlineBuilder::AddTesselation(const float* vertices, const int* triangles, int triangleCount,
                                       const int* strips, const int* stripLengths, int stripCount, const int* fans,
                                       const int* fanLengths, int fanCount, int* owner, const float* normals)
{
    if (_mayFacesMove && _isBuilt && _nextTriangle == 0) // the first faces of another picture
        ClearOutlinesTables();
    Feed feed(*this, vertices, owner, normals);
    if (!_isBuilt && _triangles.empty()) { // few bodies have more than one large face
        const auto count = static_cast<std::size_t>(triangleCount);
        _triangles.reserve(count);
        _planes.reserve(count);
        _edges.reserve(3 * count);
    }
    for (int i = 0; i < triangleCount; ++i)
        feed.AddTriangle(triangles + 3 * i);
    for (int i = 0; i < stripCount; strips += stripLengths[i++])
        feed.AddStrip(strips, stripLengths[i]);
    for (int i = 0; i < fanCount; fans += fanLengths[i++])
        feed.AddFan(fans, fanLengths[i]);
}

static bool IsSmaller(const QRTMathPointf& a, const QRTMathPointf& b)
{
    return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z);
}

QRTOutlineBuilder::Ends QRTOutlineBuilder::GetEnds(const QRTMathPointf& a, const QRTMathPointf& b)
{
    return IsSmaller(b, a) ? Ends{b.x, b.y, b.z, a.x, a.y, a.z} : Ends{a.x, a.y, a.z, b.x, b.y, b.z};
}

QRTOutlineBuilder::Edge QRTOutlineBuilder::MakeEdge(std::uint32_t a, std::uint32_t b,
                                                    const std::array<int, 2>& triangles) const
{
    return IsSmaller(_points[b], _points[a]) ? Edge{{b, a}, triangles} : Edge{{a, b}, triangles};
}

/// The neighbour on its long side meets those on the short ones. Where two slivers share their long side each has a stop there,
/// and what ends at one passes the other.
void QRTOutlineBuilder::AddSliver(const std::array<QRTMathPointf, 3>& corners)
{
    const auto getDistance = [](const QRTMathPointf& a, const QRTMathPointf& b) { return (b - a) * (b - a); };
    const auto getOpposite = [&](int i) { return getDistance(corners[(i + 1) % 3], corners[(i + 2) % 3]); };
    const int middle = std::ranges::max({0, 1, 2}, {}, getOpposite);
    std::vector<std::array<QRTMathPointf, 3>> due = {
        {corners[(middle + 1) % 3], corners[(middle + 2) % 3], corners[middle]}};
    while (!due.empty()) {
        const auto [from, to, stop] = due.back();
        due.pop_back();
        const float length = getDistance(from, to), toStop = getDistance(from, stop);
        if (!(toStop < length && getDistance(stop, to) < length)) // rounding
            continue;
        const auto [known, isNew] = _stops.try_emplace(GetEnds(from, to), stop);
        if (isNew || known->second == stop)
            continue;
        const bool isNearer = toStop < getDistance(from, known->second);
        const QRTMathPointf first = isNearer ? stop : known->second, second = isNearer ? known->second : stop;
        due.push_back({from, second, first});
        due.push_back({first, to, second});
    }
}

/// Edges that lie on each other become one, which has a triangle on either side.
void QRTOutlineBuilder::JoinEdges()
{
    constexpr std::uint32_t None = ~std::uint32_t{0};
    LargeVector<std::uint32_t> table(std::bit_ceil(2 * _edges.size()), None); // each edge stands at its hash or behind
    for (std::size_t i = _edges.size(); i-- > 0;) {
        Edge& edge = _edges[i];
        const std::uint64_t hash = (std::uint64_t{edge.ends[0]} << 32 | edge.ends[1]) * 0x9E3779B97F4A7C15;
        std::size_t place = hash >> 32;
        const auto getEntry = [&]() -> std::uint32_t& { return table[place & (table.size() - 1)]; };
        while (getEntry() != None && _edges[getEntry()].ends != edge.ends)
            ++place;
        if (getEntry() == None) {
            getEntry() = static_cast<std::uint32_t>(i);
            continue;
        }
        Edge& joined = _edges[getEntry()];
        if (joined.triangles[1] == NoTriangle)
            joined.triangles[1] = edge.triangles[0];
        edge.triangles[0] = NoTriangle;
    }
    SplitOpenEdges();
    JoinOpenEdges();
}

/// At the stops of slivers. The pieces come behind the last edge, and have their turn there.
void QRTOutlineBuilder::SplitOpenEdges()
{
    for (std::size_t i = 0; !_stops.empty() && i < _edges.size(); ++i) {
        const std::array<int, 2> triangles = _edges[i].triangles;
        if (triangles[0] == NoTriangle || triangles[1] != NoTriangle)
            continue;
        const auto found = _stops.find(GetEnds(i));
        if (found == _stops.end())
            continue;
        _edges[i].triangles[0] = NoTriangle;
        const std::uint32_t stop = _points.Find(found->second);
        for (const int end : {0, 1})
            _edges.push_back(MakeEdge(_edges[i].ends[end], stop, triangles));
    }
}

/// Two borders whose triangles lie upon each other rather than side by side.
bool QRTOutlineBuilder::AreLayers(std::size_t edge, std::size_t other) const
{
    constexpr float Alike = 0.99f; // cosine
    const QRTMathPointf &start = GetEnd(edge, 0), &end = GetEnd(edge, 1);
    QRTMathVectorf first = (end - start) ^ (_planes[_edges[edge].triangles[0]].middle - start),
                   second = (end - start) ^ (_planes[_edges[other].triangles[0]].middle - start);
    first.Normalize();
    second.Normalize();
    return first * second > Alike;
}

/// Where a ring closes rounding may part its ends, so that the order of points doesn't bring their edges together.
void QRTOutlineBuilder::JoinOpenEdges()
{
    using Cell = std::array<double, 3>;
    float farthest = 0;
    for (const QRTMathPointf& point : GetPoints())
        farthest = std::max({farthest, std::abs(point.x), std::abs(point.y), std::abs(point.z)});
    const float tolerance = std::max(GetTolerance(), RoundingOfPoints * farthest);
    std::multimap<Cell, std::size_t> open; // by the cell of the first point
    const auto getCell = [&](const QRTMathPointf& point, const std::array<int, 3>& shift) {
        constexpr double Size = 64; // tolerances
        Cell cell;
        for (int i = 0; i < 3; ++i)
            cell[i] = std::floor((double{point[i]} / tolerance + shift[i]) / Size);
        return cell;
    };
    const auto findTwin = [&](std::size_t edge, int end) { // that begins at this end
        const QRTMathPointf first = GetEnd(edge, end), second = GetEnd(edge, 1 - end);
        for (int corner = 0; corner < 8; ++corner) {
            const Cell cell = getCell(first, {corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1});
            for (auto [entry, last] = open.equal_range(cell); entry != last; ++entry)
                if (AreSame(GetEnd(entry->second, 0), first, tolerance) &&
                    AreSame(GetEnd(entry->second, 1), second, tolerance) && !AreLayers(edge, entry->second))
                    return entry;
        }
        return open.end();
    };

    std::size_t kept = 0;
    for (std::size_t i = 0; i < _edges.size(); ++i) {
        const Edge edge = _edges[i];
        if (edge.triangles[0] == NoTriangle) // joined
            continue;
        const bool isOpen = edge.triangles[1] == NoTriangle;
        if (isOpen) {
            auto twin = findTwin(i, 0);
            if (twin == open.end())
                twin = findTwin(i, 1);
            if (twin != open.end()) {
                _edges[twin->second].triangles[1] = edge.triangles[0];
                open.erase(twin);
                continue;
            }
        }
        _edges[kept] = edge;
        if (isOpen)
            open.emplace(getCell(GetEnd(kept, 0), {}), kept);
        ++kept;
    }
    _edges.resize(kept);
}

// --- Outlines ----------------------------------------------------------------------------------------------------------

void QRTOutlineBuilder::ComputeOutlines()
{
    ClearOutlines();
    const bool areSeenOnce = !_faces.empty(), mayBeKnown = areSeenOnce && _mayComeBack && _triangles.empty();
    const std::uint64_t key = mayBeKnown ? GetKey() : 0;
    if (!mayBeKnown || !TakeKnownOutlines(key)) {
        if (areSeenOnce)
            AddWhatMayShow();
        if (!_edges.empty())
            ChooseOutlines();
        if (mayBeKnown)
            KeepOutlines(key);
    }
    if (areSeenOnce)
        ClearOutlinesTables();
}

void QRTOutlineBuilder::ChooseOutlines()
{
    if (!_isBuilt) {
        JoinEdges();
        _volume = 0;
        for (const Plane& plane : _planes)
            _volume += double{plane.normal * (plane.middle - _planes[0].middle)};
    }
    _isBuilt = true;
    _nextTriangle = 0;
    const auto isSeen = [this](int triangle) { return _triangles[triangle].isSeen; };
    for (std::size_t i = _edges.size(); i-- > 0;) {
        const auto& triangles = _edges[i].triangles;
        const bool isBorder = _edges[i].IsBorder();
        if (isBorder || isSeen(triangles[0]) != isSeen(triangles[1]))
            AddOutline(GetEnd(i, 0), GetEnd(i, 1), isBorder ? QRTMathVectorf() : GetOutward(i), GetOwner(triangles[0]),
                       GetOwner(triangles[1]));
    }
}

bool QRTOutlineBuilder::MayShow(std::size_t edge) const
{
    const auto [first, second] = GetNormals(edge);
    return !PointsTheSameWay(first, second);
}

QRTOutlineBuilder::Sides QRTOutlineBuilder::GetSides(std::size_t edge) const
{
    const auto& [ends, triangles] = _edges[edge];
    const auto [first, second] = GetNormals(edge);
    return {ends, first, second, IsTurned(edge, first), GetOwner(triangles[0]) != GetOwner(triangles[1])};
}

/// On both sides of an edge; 0 where there is no triangle. They point away from the triangles, whichever way these turn.
std::pair<QRTMathVectorf, QRTMathVectorf> QRTOutlineBuilder::GetNormals(std::size_t edge) const
{
    const auto [first, second] = _edges[edge].triangles;
    if (first == NoTriangle || second == NoTriangle)
        return {first == NoTriangle ? QRTMathVectorf() : _planes[first].normal,
                second == NoTriangle ? QRTMathVectorf() : _planes[second].normal};
    const Plane &a = _planes[first], &b = _planes[second];
    const bool pointsInwards = (a.normal - b.normal) * (b.middle - a.middle) > 0;
    return pointsInwards ? std::pair(-a.normal, -b.normal) : std::pair(a.normal, b.normal);
}

std::array<QRTMathVectorf, 2> QRTOutlineBuilder::GetMiddles(std::size_t edge) const
{
    std::array<QRTMathVectorf, 2> middles;
    for (const int i : {0, 1})
        if (const int triangle = _edges[edge].triangles[i]; triangle != NoTriangle)
            middles[i] = _planes[triangle].middle - QRTMathPointf();
    return middles;
}

bool QRTOutlineBuilder::IsTurned(std::size_t edge, const QRTMathVectorf& normal) const
{
    const int first = _edges[edge].triangles[0];
    return first != NoTriangle && _planes[first].normal * normal < 0;
}

/// Its triangles turn against each other. Slivers tell nothing.
bool QRTOutlineBuilder::TurnsBack(std::size_t edge) const
{
    constexpr float Sliver = 1e-3f; // width, in edges
    const QRTMathPointf &start = GetEnd(edge, 0), &end = GetEnd(edge, 1);
    const QRTMathVectorf way = end - start;
    float sides[2];
    for (const int i : {0, 1}) {
        const Plane& plane = _planes[_edges[edge].triangles[i]];
        if (!(plane.normal.Length() > Sliver * (way * way)))
            return false;
        sides[i] = plane.normal * (way ^ (plane.middle - start));
    }
    return (sides[0] > 0) == (sides[1] > 0);
}

/// The volume within triangles is negative where they turn inwards. A body may have several lumps, and some may be mirrored.
std::vector<char> QRTOutlineBuilder::FindHollows() const
{
    LargeVector<int> next(_triangles.size()); // of the same lump; the last one stands for it
    std::iota(next.begin(), next.end(), 0);
    const auto getLump = [&next](int triangle) {
        while (next[triangle] != triangle)
            triangle = next[triangle] = next[next[triangle]];
        return triangle;
    };
    for (int i = 0; i < static_cast<int>(_triangles.size()); ++i)
        if (_triangles[i].liesInPlane)
            next[getLump(i)] = getLump(i - 1);
    for (const Edge& edge : _edges)
        if (!edge.IsBorder())
            next[getLump(edge.triangles[0])] = getLump(edge.triangles[1]);

    LargeVector<double> volumes(_triangles.size());
    for (int i = 0; i < static_cast<int>(_triangles.size()); ++i)
        volumes[getLump(i)] += double{_planes[i].normal * (_planes[i].middle - _planes[0].middle)};
    std::vector<char> hollows(_edges.size());
    ForAllStretches(_edges.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i)
            hollows[i] = _edges[i].IsBorder() || TurnsBack(i);
    });
    for (std::size_t i = 0; i < _edges.size(); ++i)
        if (hollows[i])
            volumes[getLump(std::ranges::max(_edges[i].triangles))] = 0;
    for (int i = 0; i < static_cast<int>(_triangles.size()); ++i)
        next[i] = getLump(i);
    ForAllStretches(_edges.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            const double volume = volumes[next[std::ranges::max(_edges[i].triangles)]];
            hollows[i] = IsTurned(i, GetNormals(i).first) ? volume > 0 : volume < 0;
        }
    });
    return hollows;
}

/// Between two triangles, when the surface is round there, or hardly seen. In a corner of a hollow the side that is seen edge-on
/// covers nothing.
QRTMathVectorf QRTOutlineBuilder::GetOutward(std::size_t edge) const
{
    constexpr float Round = 0.8f, Steep = 0.06f;
    const QRTMathPointf& point = GetEnd(edge, 0);
    auto [first, second] = GetNormals(edge);
    const bool isHollow = IsTurned(edge, first) ? _volume > 0 : _volume < 0;
    const bool isCovered = !isHollow || IsSeen(first, point) || IsSeen(second, point);
    QRTMathVectorf sight = SightVector(point);
    for (QRTMathVectorf* const direction : {&first, &second, &sight})
        direction->Normalize();
    const bool isSteep = isCovered && std::max(-(first * sight), -(second * sight)) < Steep;
    return first * second > Round || isSteep ? first + second : QRTMathVectorf();
}

void QRTOutlineBuilder::AddOutline(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathVectorf& outward,
                                   int* firstOwner, int* secondOwner)
{
    _outlinePoints.insert(_outlinePoints.end(), {a.x, a.y, a.z, b.x, b.y, b.z});
    _outlineOwners.insert(_outlineOwners.end(), {firstOwner, secondOwner});
    _outwards.push_back(outward);
}

void QRTOutlineBuilder::GetOutlines(float** points, int* count, int*** owners)
{
    *points = _outlinePoints.empty() ? nullptr : _outlinePoints.data();
    *count = GetOutlineCount();
    *owners = _outlineOwners.empty() ? nullptr : _outlineOwners.data();
}

void QRTOutlineBuilder::ClearOutlines()
{
    _outlinePoints = {};
    _outlineOwners = {};
    _outwards = {};
}

void QRTOutlineBuilder::ClearOutlinesTables()
{
    _triangles = {};
    _planes = {};
    _nextTriangle = 0;
    _owners = {};
    _points = {};
    _edges = {};
    _stops.clear();
    _faces.clear();
    _isBuilt = false;
}
