/*
 * Collects triangles from faces, decides for each whether it faces the eye, and reports the edges
 * where that changes, along with free borders. The first picture fills tables of triangles,
 * planes, points and edges that refer to each other by number; later pictures refresh just the
 * facing flags, so faces must come in the same order. Faces looked at once are queued instead,
 * reduced to what may show, and their tables dropped afterwards; their outlines may also come from
 * a store keyed by content. Viewing parameters must be set before faces are added, because the
 * flags are computed on arrival.
 */
#include "outlines/QRTOutlineBuilder.h"

#include "geometry/CreateBoundingSphere.h"
#include "mathematics/QRTTolerance.h"
#include "outlines/KnownOutlines.h"
#include "outlines/OutlineVertices.h"
#include "outlines/RefinedSurface.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "threads/ForAll.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <string_view>
#include <tuple>

using namespace QRTInternal;

QRTOutlineBuilder::QRTOutlineBuilder(bool mayFacesMove) : _mayFacesMove(mayFacesMove) {}

QRTOutlineBuilder::~QRTOutlineBuilder() = default;

/// Also when one of them is none.
static bool AreParallel(const QRTMathVectorf& a, const QRTMathVectorf& b)
{
    // The cross product's length is |a||b| times the sine of the angle, so comparing squares needs
    // no root. The last test rules out opposite vectors, whose sine is 0 too. With a zero vector
    // both sides are 0, and "<=" lets it pass.
    const QRTMathVectorf across = a ^ b;
    const double angle = QRTGetDefaultTolerance().angle;
    return double{across * across} <= angle * angle * double{a * a} * double{b * b} && a * b >= 0;
}

static bool IsSmaller(const QRTMathPointf& a, const QRTMathPointf& b)
{
    return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z);
}

float QRTOutlineBuilder::GetTolerance() const
{
    return static_cast<float>(_toleranceScale * QRTGetDefaultTolerance().merge);
}

bool QRTOutlineBuilder::PointsTheSameWay(const QRTMathVectorf& a, const QRTMathVectorf& b)
{
    // Zero vectors are kept out here since AreParallel accepts them. MayShow relies on it: a
    // border has a zero normal on one side and must count as visible.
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
    // The product is negative when the normal points against the line of sight. Squares again
    // replace roots, so neither length matters: normal (0,0,1) and sight (0,0,-2) give -2, and 4
    // is compared with 4 times the squared tolerance. A zero normal gives 0 and is never seen.
    const QRTMathVectorf sight = SightVector(point);
    const double turn = double{normal * sight}, tolerance = QRTGetDefaultTolerance().angle;
    return turn < 0 && turn * turn > tolerance * tolerance * double{normal * normal} * double{sight * sight};
}

/// The point of a triangle that lies nearest to a place.
static QRTMathVectorf FindNearest(const std::array<QRTMathVectorf, 3>& corners, const QRTMathVectorf& place)
{
    // A triangle with almost no area has no usable plane, so the nearest point is then sought on
    // its sides alone. The negated comparison also catches a NaN.
    constexpr float Flat = 1e-12f;
    const QRTMathVectorf across = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
    bool isBeside = !(across * across > Flat);
    QRTMathVectorf nearest = corners[0];
    for (std::size_t i = 0; i < 3; ++i) {
        const QRTMathVectorf side = corners[(i + 1) % 3] - corners[i], way = place - corners[i];
        // The clamp keeps the foot of the perpendicular between both ends of the side; a side of
        // length 0 yields its first corner instead of a division by zero.
        const float length = side * side, part = length > 0 ? std::clamp(side * way / length, 0.f, 1.f) : 0;
        const QRTMathVectorf onSide = corners[i] + side * part;
        if ((place - onSide) * (place - onSide) < (place - nearest) * (place - nearest))
            nearest = onSide;
        isBeside = isBeside || (side ^ way) * across < 0;
    }
    // When the place lies above the triangle, it is dropped onto the plane: corners (0,0,0),
    // (1,0,0), (0,1,0) and place (0.25,0.25,1) give (0.25,0.25,0). Otherwise the best point of the
    // three sides holds.
    return isBeside ? nearest : place - across * ((place - corners[0]) * across / (across * across));
}

// --- Faces -------------------------------------------------------------------------------------------------------------

/// One face on its way into the tables.
class QRTOutlineBuilder::Feed
{
public:
    // The owner is recorded once per Feed and only while the tables are being filled; the
    // triangles that follow refer to it as the last entry. Later pictures reuse the recorded
    // owners.
    Feed(QRTOutlineBuilder& builder, const float* vertices, int* owner, const float* normals = nullptr)
        : _builder(builder), _vertices(vertices), _normals(normals)
    {
        if (!builder._isBuilt)
            builder._owners.push_back(owner);
    }

    // A separate triangle counts as the first of its group, so it never inherits its visibility
    // from the one before.
    void AddTriangle(const int* corners) { Add(corners[0], corners, false, true); }
    void AddTriangle(const int* corners, const std::array<bool, 3>& mayShow) ///< its sides
    {
        AddTriangle(corners);
        // One byte per triangle, in step with _corners; bit k stands for mayShow[k]. True, false,
        // true becomes 1 | 4 = 5.
        _builder._sides.push_back(static_cast<std::uint8_t>(mayShow[0] | mayShow[1] << 1 | mayShow[2] << 2));
    }
    void AddStrip(const int* corners, int length)
    {
        // Each triangle starts one corner later, which reverses the winding of every second one;
        // the flag turns its normal back. Five corners give three triangles, fewer than three give
        // none.
        for (int k = 0; k + 2 < length; ++k)
            Add(corners[k], corners + k, k % 2 != 0, k == 0);
    }
    void AddFan(const int* corners, int length)
    {
        for (int k = 0; k + 2 < length; ++k)
            Add(corners[0], std::array{corners[0], corners[k + 1], corners[k + 2]}.data(), false, k == 0);
    }

private:
    QRTMathPointf GetPoint(int index) const { return QRTMathPointf(_vertices + index); }

    /// Triangles in one plane are seen alike: the first one decides.
    void Add(int seenAt, const int* corners, bool isTurned, bool isFirst)
    {
        // While the tables are being filled this equals the size of _triangles, so the number is
        // the index of the entry pushed next. In later pictures it finds the triangle's old entry
        // again, which is why the order must not change.
        const std::size_t number = _builder._nextTriangle++;
        if (!_builder._isBuilt)
            _builder._triangles.push_back({false, false, static_cast<std::uint32_t>(_builder._owners.size() - 1)});
        else if (number >= _builder._triangles.size())
            return;
        const int a = corners[0], b = corners[1], c = corners[2];
        Triangle& triangle = _builder._triangles[number];
        QRTMathVectorf normal = TriangleNormalDirection(GetPoint(a), GetPoint(b), GetPoint(c));
        if (_normals)
            normal = TurnWithSurface(normal, {a, b, c});
        if (isTurned)
            normal = -normal;
        if (!_builder._isBuilt) {
            // Compared with the last normal of sufficient length in this strip or fan. A triangle
            // with almost no area doesn't become the reference, or its random direction would
            // decide for those behind it.
            const bool hasReference = _reference * _reference > QRTGetDefaultTolerance().squaredLength;
            triangle.liesInPlane = !isFirst && hasReference && AreParallel(_reference, normal);
            if (isFirst || normal * normal > QRTGetDefaultTolerance().squaredLength)
                _reference = normal;
            const QRTMathPointf first = GetPoint(a);
            // Taking over the neighbour's direction makes both normals exactly parallel, so small
            // differences don't add up along a strip.
            if (triangle.liesInPlane)
                normal = GetAlike(_builder._planes.back().normal, normal);
            // The middle is the first corner plus a third of the offsets to the other two, which
            // keeps the sums small far from the origin. Corners (0,0,0), (3,0,0), (0,3,0) give
            // (1,1,0).
            _builder._planes.push_back({normal, first + ((GetPoint(b) - first) + (GetPoint(c) - first)) * (1 / 3.f)});
            // In a turned triangle two corners change places, so that their order agrees with the
            // turned normal.
            _builder._corners.push_back(GetNumbers(a, isTurned ? c : b, isTurned ? b : c));
        }
        // A triangle in its neighbour's plane copies that flag, so rounding can't produce an
        // outline inside a flat area seen nearly edge-on. The entry before exists, because the
        // first of a group never has liesInPlane set.
        triangle.isSeen =
            triangle.liesInPlane ? _builder._triangles[number - 1].isSeen : _builder.IsSeen(normal, GetPoint(seenAt));
    }

    /// As far as normals at its corners let it. A smooth surface turns between these.
    QRTMathVectorf TurnWithSurface(const QRTMathVectorf& normal, const std::array<int, 3>& corners) const
    {
        constexpr float Leeway = 0.1f; // a sine
        std::array<QRTMathVectorf, 3> ofSurface;
        for (std::size_t i = 0; i < 3; ++i)
            ofSurface[i] = QRTMathVectorf(_normals + corners[i]);
        // If the triangle winds against its surface, the length becomes negative: the direction is
        // flipped for the comparison, and the multiplication at the end flips it back. The winding
        // thus survives the correction.
        const float length =
            (ofSurface[0] + ofSurface[1] + ofSurface[2]) * normal < 0 ? -normal.Length() : normal.Length();
        if (length == 0)
            return normal;
        const QRTMathVectorf direction = normal * (1 / length), nearest = FindNearest(ofSurface, direction),
                             off = direction - nearest;
        const float distance = off.Length();
        // Within the leeway the triangle's own normal stands. Beyond it the direction is pulled in
        // towards the nearest surface normal: at a distance of 0.3, off is scaled by a third,
        // leaving 0.1 before normalizing.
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

    EdgeTable::Triangle GetNumbers(int a, int b, int c)
    {
        // One bad corner marks all three as missing. The entry is still stored, because _corners
        // must have one for each triangle.
        const bool isDamaged = !HasPlace(_vertices + a) || !HasPlace(_vertices + b) || !HasPlace(_vertices + c);
        return isDamaged ? EdgeTable::Triangle{EdgeTable::Missing, EdgeTable::Missing, EdgeTable::Missing}
                         : EdgeTable::Triangle{GetNumber(a), GetNumber(b), GetNumber(c)};
    }

    std::uint32_t GetNumber(int index) ///< of its point
    {
        // A small cache in front of _points. Index 195 is vertex 65 and goes to slot 1, where it
        // displaces index 3. Storing index + 1 keeps an empty slot from passing for index 0.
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

void QRTOutlineBuilder::SetLooksOnce(bool on, bool mayComeBack)
{
    _looksOnce = on;
    _mayComeBack = mayComeBack;
    _faces.clear(); // whose outlines nobody wanted
}

/// Of the faces that are seen once.
void QRTOutlineBuilder::AddWhatMayShow()
{
    // Every face must be added, and Join called, before the triangles are read out. Face i there
    // is _faces[i] here, and the corners are indices into that face's own vertices.
    OutlineVertices vertices(_isPerspective, _eye, _sight, GetTolerance());
    for (const QRTRef<QRT3DFaceGP>& face : _faces)
        vertices.AddFace(*face->GetCompactFace(), *face->GetVertexBuffer());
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
    // The key is made from contents rather than addresses, and each step mixes in the former
    // value, so the order of the faces counts as well.
    std::uint64_t key = _isPerspective;
    const auto add = [&key](const auto* values, std::size_t count) {
        const std::string_view bytes(reinterpret_cast<const char*>(values), count * sizeof *values);
        key = (key ^ std::hash<std::string_view>()(bytes)) * 0x9E3779B97F4A7C15;
    };
    const float tolerance = GetTolerance();
    add(&tolerance, 1);
    // The same choice as in SightVector: the value that doesn't affect this kind of view stays out
    // of the key.
    add(_isPerspective ? _eye.Data() : _sight.Data(), 3);
    const float* vertices = nullptr;
    for (const QRTRef<QRT3DFaceGP>& face : _faces) {
        const QRTVizVertexBuffer& buffer = *face->GetVertexBuffer();
        if (vertices != buffer.GetVertices()) { // else they share them
            vertices = buffer.GetVertices();
            add(vertices, 3 * std::size_t{buffer.GetNumberOfVertices()});
        }
        WithTriangleLists(*face->GetCompactFace(), [&add](const auto& lists) {
            const auto addLists = [&add](const auto* indices, const unsigned* lengths, unsigned count) {
                // Lengths go in beside the indices: the same seven indices split as 3 + 4 or as 4
                // + 3 form different triangles.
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
    // Owners are stored as positions in _faces, since addresses may differ the next time; -1
    // stands for no face. They are appended, so the outlines must have been cleared before.
    for (const int face : known.owners)
        _outlineOwners.push_back(face < 0 ? nullptr : reinterpret_cast<int*>(_faces[face].Get()));
    return true;
}

void QRTOutlineBuilder::KeepOutlines(std::uint64_t key) const
{
    // Maps addresses back to positions by binary search. The entry for null comes first, so the
    // first face is added at size 1 and gets number 0. Each owner is found, because
    // ComputeOutlines comes here only if no triangles from other surfaces were present.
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
    // Faces seen once are just queued here; their triangles are read in ComputeOutlines. Once
    // tables have been built, faces take the ordinary way below, as their triangles must be
    // counted again.
    if (_looksOnce && !_isBuilt && !isRefined && surface.IsAKindOf(QRT3DFaceGP::MetaObject())) {
        auto& face = static_cast<QRT3DFaceGP&>(surface);
        if (face.GetCompactFace() && face.GetVertexBuffer() && face.GetVertexBuffer()->GetVertices())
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
    // Gets the same variables that Get filled, and runs even if there were no vertices.
    surface.Clear(&allocated, &vertices, &vertexCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                  &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
}

void QRTOutlineBuilder::AddTesselation(const float* vertices, const int* triangles, int triangleCount,
                                       const int* strips, const int* stripLengths, int stripCount, const int* fans,
                                       const int* fanLengths, int fanCount, int* owner, const float* normals)
{
    // ChooseOutlines sets the counter back to 0, so this holds for the first faces after a
    // finished picture. Faces that may move can't reuse the old planes and edges.
    if (_mayFacesMove && _isBuilt && _nextTriangle == 0) // the first faces of another picture
        ClearOutlinesTables();
    Feed feed(*this, vertices, owner, normals);
    if (!_isBuilt && _triangles.empty()) { // few bodies have more than one large face
        const auto count = static_cast<std::size_t>(triangleCount);
        _triangles.reserve(count);
        _planes.reserve(count);
        _corners.reserve(count);
    }
    for (int i = 0; i < triangleCount; ++i)
        feed.AddTriangle(triangles + 3 * i);
    // The pointer advances by the length of the strip just read: with lengths 4 and 5 the second
    // strip starts at index 4. The fans below work alike.
    for (int i = 0; i < stripCount; strips += stripLengths[i++])
        feed.AddStrip(strips, stripLengths[i]);
    for (int i = 0; i < fanCount; fans += fanLengths[i++])
        feed.AddFan(fans, fanLengths[i]);
}

// --- Outlines ----------------------------------------------------------------------------------------------------------

void QRTOutlineBuilder::ComputeOutlines()
{
    ClearOutlines();
    // The key covers the queued faces alone, so stored outlines are used only when no other
    // triangles are in the tables. This has to be settled before AddWhatMayShow fills them.
    const bool areSeenOnce = !_faces.empty(), mayBeKnown = areSeenOnce && _mayComeBack && _triangles.empty();
    const std::uint64_t key = mayBeKnown ? GetKey() : 0;
    if (!mayBeKnown || !TakeKnownOutlines(key)) {
        if (areSeenOnce)
            AddWhatMayShow();
        if (!_triangles.empty())
            ChooseOutlines();
        if (mayBeKnown)
            KeepOutlines(key);
    }
    // These tables hold just what may show from this eye and would be wrong for another. The
    // outlines themselves remain.
    if (areSeenOnce)
        ClearOutlinesTables();
}

void QRTOutlineBuilder::ChooseOutlines()
{
    if (!_isBuilt) {
        _edges = EdgeTable(GetPoints(), _corners, GetTolerance(), _sides).TakeEdges();
        _corners = {};
        _sides = {};
        ForAllStretches(_edges.size(), [this](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i) // lines run alike, in whichever order the points came
                if (IsSmaller(GetEnd(i, 1), GetEnd(i, 0)))
                    std::swap(_edges[i].ends[0], _edges[i].ends[1]);
        });
        _volume = 0;
        // Each normal is twice as long as its triangle's area, so for a closed surface the sum is
        // six times the volume. Only its sign is used. Measuring from a middle of the body keeps
        // the terms small.
        for (const Plane& plane : _planes)
            _volume += double{plane.normal * (plane.middle - _planes[0].middle)};
    }
    _isBuilt = true;
    // The next picture starts again at the first triangle.
    _nextTriangle = 0;
    const auto isSeen = [this](std::uint32_t triangle) { return _triangles[triangle].isSeen; };
    for (std::size_t i = _edges.size(); i-- > 0;) {
        const auto& triangles = _edges[i].triangles;
        const bool isBorder = _edges[i].IsBorder();
        // The border test must come first: a border has no second triangle whose flag could be
        // read.
        if (isBorder || isSeen(triangles[0]) != isSeen(triangles[1]))
            AddOutline(GetEnd(i, 0), GetEnd(i, 1), isBorder ? QRTMathVectorf() : GetOutward(i), GetOwner(triangles[0]),
                       GetOwner(triangles[1]));
    }
}

bool QRTOutlineBuilder::MayShow(std::size_t edge) const
{
    // Two faces in one plane are seen or hidden together, so the edge between them never becomes
    // an outline.
    const auto [first, second] = GetNormals(edge);
    return !PointsTheSameWay(first, second);
}

QRTOutlineBuilder::Sides QRTOutlineBuilder::GetSides(std::size_t edge) const
{
    const auto& [ends, triangles, isTwisted] = _edges[edge];
    const auto [first, second] = GetNormals(edge);
    return {ends, first, second, IsTurned(edge, first), GetOwner(triangles[0]) != GetOwner(triangles[1])};
}

/// On both sides of an edge; 0 where there is no triangle. They point away from the triangles, whichever way these turn.
std::pair<QRTMathVectorf, QRTMathVectorf> QRTOutlineBuilder::GetNormals(std::size_t edge) const
{
    const auto [first, second] = _edges[edge].triangles;
    if (second == NoTriangle)
        return {_planes[first].normal, QRTMathVectorf()};
    const Plane &a = _planes[first], &b = _planes[second];
    // On a ridge with outward normals the difference points away from the second triangle. Middles
    // (-1,0,0) and (1,0,0) with normals (-1,0,1) and (1,0,1) give -4, so they stay; with both
    // reversed it is +4, and they are turned. In a hollow the result therefore runs against
    // outward triangles, which IsTurned detects.
    const bool pointsInwards = (a.normal - b.normal) * (b.middle - a.middle) > 0;
    return pointsInwards ? std::pair(-a.normal, -b.normal) : std::pair(a.normal, b.normal);
}

std::array<QRTMathVectorf, 2> QRTOutlineBuilder::GetMiddles(std::size_t edge) const
{
    std::array<QRTMathVectorf, 2> middles;
    // A side without a triangle keeps the default vector.
    for (const int i : {0, 1})
        if (const std::uint32_t triangle = _edges[edge].triangles[i]; triangle != NoTriangle)
            middles[i] = _planes[triangle].middle - QRTMathPointf();
    return middles;
}

bool QRTOutlineBuilder::IsTurned(std::size_t edge, const QRTMathVectorf& normal) const
{
    // The first triangle exists at a border too, so it serves as the measure: a negative product
    // means GetNormals has reversed the normals.
    return _planes[_edges[edge].triangles[0]].normal * normal < 0;
}

/// The volume within triangles is negative where they turn inwards. A body may have several lumps, and some may be mirrored.
std::vector<char> QRTOutlineBuilder::FindHollows() const
{
    LargeVector<int> next(_triangles.size()); // of the same lump; the last one stands for it
    std::iota(next.begin(), next.end(), 0);
    // Follows the links to the triangle that points to itself and shortens the path on the way:
    // with 3 to 2 to 1 to 0, the call for 3 links it straight to 1.
    const auto getLump = [&next](int triangle) {
        while (next[triangle] != triangle)
            triangle = next[triangle] = next[next[triangle]];
        return triangle;
    };
    for (const Edge& edge : _edges)
        if (!edge.IsBorder())
            next[getLump(edge.triangles[0])] = getLump(edge.triangles[1]);

    LargeVector<double> volumes(_triangles.size());
    for (int i = 0; i < static_cast<int>(_triangles.size()); ++i)
        volumes[getLump(i)] += double{_planes[i].normal * (_planes[i].middle - _planes[0].middle)};
    std::vector<char> hollows(_edges.size());
    // A lump with a border or a twisted edge has no reliable inside. Its volume is set to 0, which
    // fails both tests below, so none of its edges counts as hollow. This has to follow the
    // summing.
    for (const Edge& edge : _edges)
        if (edge.IsBorder() || edge.isTwisted)
            volumes[getLump(edge.triangles[0])] = 0;
    // getLump writes while it searches, so the links are resolved here; the threads below then
    // only read them. Each thread writes its own elements of hollows, which separate chars allow
    // and the packed bits of a vector<bool> wouldn't.
    for (int i = 0; i < static_cast<int>(_triangles.size()); ++i)
        next[i] = getLump(i);
    ForAllStretches(_edges.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            const double volume = volumes[next[_edges[i].triangles[0]]];
            // A positive volume means outward triangles, where reversed normals mark a hollow;
            // with inward triangles it is the other way round.
            hollows[i] = IsTurned(i, GetNormals(i).first) ? volume > 0 : volume < 0;
        }
    });
    return hollows;
}

/// Between two triangles, when the surface is round there, or hardly seen. In a corner of a hollow the side that is seen edge-on
/// covers nothing.
QRTMathVectorf QRTOutlineBuilder::GetOutward(std::size_t edge) const
{
    constexpr float Steep = 0.06f; // cosine
    const QRTMathPointf& point = GetEnd(edge, 0);
    // Without regard to the lump: _volume is the sum over all triangles, unlike in FindHollows.
    auto [first, second] = GetNormals(edge);
    const bool isHollow = IsTurned(edge, first) ? _volume > 0 : _volume < 0;
    const bool isCovered = !isHollow || IsSeen(first, point) || IsSeen(second, point);
    QRTMathVectorf sight = SightVector(point);
    // With unit length the products below are cosines, and a large triangle doesn't outweigh a
    // small one in the returned sum.
    for (QRTMathVectorf* const direction : {&first, &second, &sight})
        direction->Normalize();
    // Steep means that neither side turns towards the eye by a cosine of 0.06 or more, so both are
    // at least about 86.5 degrees away from facing it.
    const bool isSteep = isCovered && std::max(-(first * sight), -(second * sight)) < Steep;
    return !IsSharp(first, second) || isSteep ? first + second : QRTMathVectorf();
}

void QRTOutlineBuilder::AddOutline(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathVectorf& outward,
                                   int* firstOwner, int* secondOwner)
{
    // The three arrays grow in step: six floats, two owners and one vector for each outline.
    // GetOutline and IsOutlineOf compute their places from that.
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
    // Pointers handed out by GetOutlines can't be used after this.
    _outlinePoints = {};
    _outlineOwners = {};
    _outwards = {};
}

void QRTOutlineBuilder::ClearOutlinesTables()
{
    // Edges hold numbers of triangles and points, and triangles hold numbers of owners, so the
    // tables have to go together. The finished outlines stay, as ComputeOutlines needs when it
    // drops the tables at its end.
    _triangles = {};
    _planes = {};
    _nextTriangle = 0;
    _owners = {};
    _points = {};
    _corners = {};
    _sides = {};
    _edges = {};
    _faces.clear();
    _isBuilt = false;
}
