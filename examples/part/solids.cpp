#include "solids.h"

#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>
#include <set>
#include <tuple>
#include <unordered_map>

namespace {

constexpr float FullTurn = 2 * std::numbers::pi_v<float>;

QRTMathVectorf GetUnit(const QRTMathVectorf& vector)
{
    return vector / vector.Length();
}

/// Above 0 where the way from a over b to c turns to the left: twice the triangle's area.
double GetTurn(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b, const QRTMathPoint2Df& c)
{
    const double x = a.x, y = a.y; // floats would round away on which side c lies
    return (b.x - x) * (c.y - y) - (b.y - y) * (c.x - x);
}

/// The farther points lie from the origin, the coarser they are. Files may have some whose places aren't numbers.
template <class Point>
float GetReach(const std::vector<Point>& points)
{
    float reach = 0;
    for (const Point& p : points)
        if (const float distance = p.DistanceTo({}); std::isfinite(distance))
            reach = std::max(reach, distance);
    return reach;
}

/// How far rounding may have shifted points of outlines and paths, whose numbers people type.
template <class Point>
float GetRounding(const std::vector<Point>& points)
{
    return 5e-6f * GetReach(points);
}

/// Points of a mesh, of which each has one number. Those that only the rounding of floats keeps apart have the number of the
/// first one.
class PointNumbers
{
public:
    explicit PointNumbers(float reach) : _rounding(2.5e-7f * reach) {}

    int Find(const QRTMathPointf& point) ///< a new one where there was no point
    {
        const QRTMathVectorf around(_rounding, _rounding, _rounding);
        const Cell first = GetCell(point - around), last = GetCell(point + around); // mostly the same
        int number = static_cast<int>(_firsts.size());
        // No cell lies between an infinite place and the next one.
        for (float x = first[0]; x < last[0] + 1; ++x)
            for (float y = first[1]; y < last[1] + 1; ++y)
                for (float z = first[2]; z < last[2] + 1; ++z)
                    for (auto [at, end] = _known.equal_range(GetKey({x, y, z})); at != end; ++at) {
                        const Known& known = at->second;
                        if (known.point == point)
                            return known.number;
                        if (_firsts[known.number].DistanceTo(point) <= _rounding)
                            number = known.number;
                    }
        _known.emplace(GetKey(GetCell(point)), Known{point, number});
        if (number == static_cast<int>(_firsts.size()))
            _firsts.push_back(point);
        return number;
    }
    const QRTMathPointf& operator[](int number) const { return _firsts[number]; }

private:
    using Cell = std::array<float, 3>; // whole numbers
    struct Known
    {
        QRTMathPointf point;
        int number;
    };

    Cell GetCell(const QRTMathPointf& point) const
    {
        const float side = 16 * _rounding;
        return {std::floor(point.x / side), std::floor(point.y / side), std::floor(point.z / side)};
    }
    static std::size_t GetKey(const Cell& cell)
    {
        std::size_t key = 0;
        for (const float place : cell)
            key = 1000003 * key + std::hash<float>()(place);
        return key;
    }

    const float _rounding;
    std::vector<QRTMathPointf> _firsts;
    std::unordered_multimap<std::size_t, Known> _known; // by the cells in which the points lie
};

/// Neighbours that only rounding keeps apart, as where two arcs meet, become one.
/// True if the last point is the first one again.
template <class Point>
bool MergeNeighbours(std::vector<Point>& points)
{
    const auto isSame = [rounding = GetRounding(points)](const Point& a, const Point& b) {
        return a.DistanceTo(b) <= rounding;
    };
    points.erase(std::unique(points.begin(), points.end(), isSame), points.end());
    return points.size() > 1 && isSame(points.front(), points.back());
}

/// Each corner once, counter-clockwise.
void Tidy(Outline& outline)
{
    if (MergeNeighbours(outline))
        outline.pop_back();
    float area = 0;
    for (std::size_t i = 2; i < outline.size(); ++i)
        area += GetTurn(outline[0], outline[i - 1], outline[i]);
    if (area < 0)
        std::ranges::reverse(outline);
}

/// Leaves out triangles without area, as those on the axis of what is turned.
void AddQuad(Triangles& triangles, const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c,
             const QRTMathPointf& d)
{
    if (a != b && b != c)
        triangles.insert(triangles.end(), {a, b, c});
    if (c != d && d != a)
        triangles.insert(triangles.end(), {a, c, d});
}

/// Fills an outline with triangles between its corners: it cuts off one ear after the other.
class Filling
{
public:
    /// The outline runs counter-clockwise, its holes clockwise; all are places among the points.
    Filling(const Outline& points, std::vector<int> outline, std::vector<std::vector<int>> holes)
        : _points(points), _loop(std::move(outline))
    {
        // From right to left, each hole is joined to what lies on its right.
        const auto isLeft = [this](int a, int b) { return IsLeft(a, b); };
        for (std::vector<int>& hole : holes)
            std::ranges::rotate(hole, std::ranges::max_element(hole, isLeft));
        std::ranges::sort(holes, [&](const auto& a, const auto& b) { return isLeft(b[0], a[0]); });
        for (const std::vector<int>& hole : holes)
            Join(hole);
    }

    std::vector<int> GetTriangles()
    {
        std::vector<int> triangles;
        float least = 0.1f; // slender ears come last
        for (std::size_t i = 0, tried = 0; _loop.size() > 2; ++i, ++tried) {
            const std::size_t ear = i % _loop.size();
            if (tried >= _loop.size()) {
                least = least > 1e-12f ? least / 10 : -1; // none at all: its lines cross
                tried = 0;
            }
            const int a = At(ear, -1), b = At(ear, 0), c = At(ear, 1);
            const bool hasArea = a != b && a != c; // else the loop stays there, or turns back
            if (hasArea && least >= 0 && !IsEar(ear, least))
                continue;
            if (hasArea)
                triangles.insert(triangles.end(), {a, b, c});
            _loop.erase(_loop.begin() + static_cast<std::ptrdiff_t>(ear));
            tried = 0;
        }
        return triangles;
    }

private:
    int At(std::size_t place, int step) const { return _loop[(place + _loop.size() + step) % _loop.size()]; }
    bool IsLeft(int a, int b) const
    {
        return std::tie(_points[a].x, _points[a].y) < std::tie(_points[b].x, _points[b].y);
    }
    double GetTurn(int a, int b, int c) const { return ::GetTurn(_points[a], _points[b], _points[c]); }

    float GetSquare(int a, int b) const { return _points[a].SquaredDistanceTo(_points[b]); }

    /// Whether nothing else lies in this corner, and it is at least so high for its longest side.
    bool IsEar(std::size_t place, float least) const
    {
        const int a = At(place, -1), b = At(place, 0), c = At(place, 1);
        const float longest = std::max({GetSquare(a, b), GetSquare(b, c), GetSquare(c, a)});
        return GetTurn(a, b, c) > least * longest && std::ranges::none_of(_loop, [&](int p) {
                   return p != a && p != b && p != c && GetTurn(a, b, p) >= 0 && GetTurn(b, c, p) >= 0 &&
                          GetTurn(c, a, p) >= 0;
               });
    }

    void Join(const std::vector<int>& hole)
    {
        std::vector<std::size_t> places(_loop.size());
        std::iota(places.begin(), places.end(), 0);
        const QRTMathPoint2Df from = _points[hole[0]];
        const auto getDistance = [&](std::size_t place) { return from.SquaredDistanceTo(_points[_loop[place]]); };
        std::ranges::sort(places, {}, getDistance);
        const auto nearest = std::ranges::find_if(places, [&](std::size_t place) { return Sees(hole[0], place); });
        const std::size_t place = nearest == places.end() ? places[0] : *nearest;
        std::vector<int> detour(hole);
        detour.insert(detour.end(), {hole[0], _loop[place]});
        _loop.insert(_loop.begin() + static_cast<std::ptrdiff_t>(place) + 1, detour.begin(), detour.end());
    }

    /// Whether a straight way leads there within the outline, to the right.
    bool Sees(int from, std::size_t place) const
    {
        const int before = At(place, -1), to = At(place, 0), after = At(place, 1);
        if (IsLeft(to, from))
            return false;
        const bool isLeftOfBoth = GetTurn(before, to, from) > 0 && GetTurn(to, after, from) > 0,
                   isLeftOfOne = GetTurn(before, to, from) > 0 || GetTurn(to, after, from) > 0;
        if (GetTurn(before, to, after) > 0 ? !isLeftOfBoth : !isLeftOfOne)
            return false;
        for (std::size_t i = 0; i < _loop.size(); ++i) {
            const int a = At(i, 0), b = At(i, 1);
            if (GetTurn(from, to, a) * GetTurn(from, to, b) < 0 && GetTurn(a, b, from) * GetTurn(a, b, to) < 0)
                return false;
        }
        return true;
    }

    const Outline& _points;
    std::vector<int> _loop;
};

using Ring = std::vector<QRTMathPointf>;

/// A plane across a path.
struct Station
{
    QRTMathPointf place;
    QRTMathVectorf normal;
};

/// The angle at which one who looks along the way sees a level line of this plane. Steep ways and planes don't count.
float GetLean(const QRTMathVectorf& way, const QRTMathVectorf& normal)
{
    if (std::max(std::abs(way.z), std::abs(normal.z)) > 0.9f)
        return 0;
    const QRTMathVectorf up(0, 0, 1), left = up ^ way, line = up ^ normal;
    return std::atan(line * (way ^ left) / (line * left));
}

/// Pushes the last ring on from one station to the next, and turns it on its way, by a few degrees at a time.
void Push(std::vector<Ring>& rings, const Station& from, const Station& to, float angle)
{
    const int steps = 1 + static_cast<int>(std::abs(angle) / 0.07f); // more at once folds round bars sharply
    const float cosine = std::cos(angle / steps), sine = std::sin(angle / steps);
    const QRTMathVectorf way = GetUnit(to.place - from.place), first = from.normal / (way * from.normal),
                         last = to.normal / (way * to.normal);
    for (int step = 1; step <= steps; ++step) {
        const float part = static_cast<float>(step) / steps;
        const QRTMathPointf center = from.place + (to.place - from.place) * part;
        const QRTMathVectorf normal = first + (last - first) * part;
        Ring ring = rings.back();
        for (QRTMathPointf& p : ring) {
            const QRTMathVectorf arm = p - center, turned = arm * cosine + (way ^ arm) * sine;
            p = center + turned - way * (turned * normal);
        }
        rings.push_back(ring);
    }
}

/// The points at each place of the path, in the plane that halves its bend, and between where the outline turns.
std::vector<Ring> GetRings(const Outline& points, const std::vector<QRTMathPointf>& path, bool isClosed)
{
    const std::size_t last = path.size() - 1;
    const auto getWay = [&](std::size_t i) { return GetUnit(path[i + 1] - path[i]); };
    const QRTMathVectorf start = getWay(0), end = getWay(last - 1), seam = isClosed ? GetUnit(start + end) : start,
                         up = std::abs(start.z) > 0.999f ? QRTMathVectorf(0, 1, 0) : QRTMathVectorf(0, 0, 1),
                         left = GetUnit(up ^ start), upright = start ^ left;
    std::vector<Ring> rings(1);
    float reach = 0;
    for (const QRTMathPoint2Df& p : points) {
        const QRTMathVectorf arm = left * p.x + upright * p.y;
        rings[0].push_back(path[0] + arm - start * (arm * seam / (start * seam)));
        reach = std::max(reach, arm.Length());
    }

    Station from{path[0], seam};
    for (std::size_t i = 1; i <= last; ++i) {
        const QRTMathVectorf way = getWay(i - 1);
        const Station to{path[i], i < last ? GetUnit(way + getWay(i)) : isClosed ? seam : end};
        const float before = isClosed ? 0 : GetLean(way, from.normal), after = isClosed ? 0 : GetLean(way, to.normal);
        const float room = 2 * reach / std::min(way * from.normal, way * to.normal);
        if (std::abs(before) + std::abs(after) > 0.2f && (to.place - from.place).Length() > 2 * room) {
            // A long piece turns near its ends, and is upright between them.
            const Station first{from.place + way * room, way}, second{to.place - way * room, way};
            Push(rings, from, first, -before);
            Push(rings, first, second, 0);
            Push(rings, second, to, after);
        } else
            Push(rings, from, to, after - before);
        from = to;
    }
    if (isClosed)
        rings.back() = rings.front();
    return rings;
}

using Segment = std::pair<int, int>; // between two points

/// Takes segments that go on from each other, as a line through its points. Each stands there in both directions.
std::vector<int> TakeLine(std::set<Segment>& segments)
{
    std::vector<int> line{segments.begin()->first};
    for (int end = 0; end < 2; ++end) {
        for (;;) {
            const auto next = segments.lower_bound({line.back(), 0});
            if (next == segments.end() || next->first != line.back())
                break;
            const auto [from, to] = *next;
            segments.erase({from, to});
            segments.erase({to, from});
            line.push_back(to);
        }
        std::ranges::reverse(line);
    }
    return line;
}

QRTGraphicAttributeSet GetLook(unsigned type, Color color)
{
    QRTGraphicAttributeSet look;
    look.SetType(type);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(color.red, color.green, color.blue, color.alpha);
    look.SetTransparentMode(color.alpha < 255);
    return look;
}

QRT3DFaceGP* AddFace(QRTSurfacicRep& body, std::vector<float>& vertices, std::vector<QRTMathVectorf>& normals,
                     const std::vector<int>& triangles, const QRTGraphicAttributeSet& look)
{
    std::vector<float> directions;
    for (QRTMathVectorf& normal : normals) {
        normal.Normalize();
        directions.insert(directions.end(), {normal.x, normal.y, normal.z});
    }
    const int floats = static_cast<int>(vertices.size());
    constexpr char Copy = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
    auto* const face = new QRT3DFaceGP(vertices.data(), floats, directions.data(), floats, triangles.data(),
                                       static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, Copy);
    body.AddGeomFace(face, new QRTGraphicAttributeSet(look)); // takes both over
    body.AddBoundingElement({QRTMathPointf(face->GetSphereCenter()), face->GetSphereRadius(), 0});
    return face;
}

/// Triangles that know their neighbours, and with them the smooth surfaces that they form.
class Skin
{
public:
    Skin(const Triangles& triangles, float sharp) : _smoothCosine(std::cos(sharp * FullTurn / 360))
    {
        PointNumbers numbers(GetReach(triangles));
        for (std::size_t i = 0; i + 2 < triangles.size(); i += 3)
            AddTriangle(numbers, &triangles[i]);
        for (std::size_t corner = 0; corner < _triangles.size(); ++corner) {
            Segment side(static_cast<int>(corner), static_cast<int>(GetNext(corner)));
            if (_points[side.second] < _points[side.first])
                std::swap(side.first, side.second);
            _sides[{_points[side.first], _points[side.second]}].push_back(side);
        }

        _parents.resize(_normals.size());
        std::iota(_parents.begin(), _parents.end(), 0);
        _fans.resize(_triangles.size());
        std::iota(_fans.begin(), _fans.end(), 0);
        for (const auto& [segment, sides] : _sides)
            if (IsSmooth(sides)) {
                _parents[FindSurface(sides[0])] = FindSurface(sides[1]);
                _fans[Find(_fans, sides[0].first)] = Find(_fans, sides[1].first);
                _fans[Find(_fans, sides[0].second)] = Find(_fans, sides[1].second);
            }
    }

    void AddFaces(QRTSurfacicRep& body, const QRTGraphicAttributeSet& look)
    {
        for (std::size_t corner = 0; corner < _triangles.size(); ++corner)
            AddCorner(_surfaces[Find(_parents, static_cast<int>(corner / 3))], corner);
        for (auto& [number, surface] : _surfaces)
            surface.face = AddFace(body, surface.vertices, surface.normals, surface.triangles, look);
    }

    /// After the faces, whose vertices they name.
    void AddEdges(QRTSurfacicRep& body)
    {
        std::map<std::pair<int, int>, std::set<Segment>> borders; // between two surfaces each
        for (const auto& [segment, sides] : _sides)
            if (!IsSmooth(sides))
                borders[std::minmax(FindSurface(sides.front()), FindSurface(sides.back()))].insert(
                    {segment, {segment.second, segment.first}});
        for (auto& [pair, segments] : borders) {
            const Surface &first = _surfaces[pair.first], &second = _surfaces[pair.second];
            while (!segments.empty()) {
                std::vector<int> line = TakeLine(segments);
                for (int& point : line)
                    point = first.places.lower_bound({point, 0})->second;
                body.AddGeomEdge(new QRT3DEdgeGP(first.face, second.face, line.data(), static_cast<int>(line.size())));
            }
        }
    }

private:
    struct Surface
    {
        // Of points among the floats of its vertices, with their fans: both sides of an edge have their own normals.
        std::map<std::pair<int, int>, int> places;
        std::vector<float> vertices;
        std::vector<QRTMathVectorf> normals;
        std::vector<int> triangles;
        QRT3DFaceGP* face = nullptr;
    };

    void AddTriangle(PointNumbers& numbers, const QRTMathPointf corners[3])
    {
        const int a = numbers.Find(corners[0]), b = numbers.Find(corners[1]), c = numbers.Find(corners[2]);
        const QRTMathVectorf normal = (numbers[b] - numbers[a]) ^ (numbers[c] - numbers[a]);
        if (!std::isnormal(normal.Length()))
            return; // files have triangles without area, too
        _triangles.insert(_triangles.end(), {numbers[a], numbers[b], numbers[c]});
        _points.insert(_points.end(), {a, b, c});
        _normals.push_back(GetUnit(normal));
    }

    static std::size_t GetNext(std::size_t corner) { return corner % 3 == 2 ? corner - 2 : corner + 1; }

    bool IsSmooth(const std::vector<Segment>& sides) const
    {
        return sides.size() == 2 && _normals[sides[0].first / 3] * _normals[sides[1].first / 3] >= _smoothCosine;
    }

    /// The one that stands for all that hang together with this one.
    static int Find(std::vector<int>& parents, int one)
    {
        while (parents[one] != one)
            one = parents[one] = parents[parents[one]];
        return one;
    }
    int FindSurface(const Segment& side) { return Find(_parents, side.first / 3); }

    void AddCorner(Surface& surface, std::size_t corner)
    {
        const QRTMathPointf point = _triangles[corner];
        const auto [place, isNew] = surface.places.try_emplace({_points[corner], Find(_fans, static_cast<int>(corner))},
                                                               static_cast<int>(surface.vertices.size()));
        if (isNew) {
            surface.vertices.insert(surface.vertices.end(), {point.x, point.y, point.z});
            surface.normals.emplace_back();
        }
        surface.triangles.push_back(place->second);
        // Each triangle counts by its angle there: however a surface is divided, its normals stay the same.
        const std::size_t next = GetNext(corner);
        const double angle = (_triangles[next] - point).AngleTo(_triangles[GetNext(next)] - point);
        surface.normals[place->second / 3] += _normals[corner / 3] * static_cast<float>(angle);
    }

    const float _smoothCosine;
    Triangles _triangles;
    std::vector<int> _points;                       // the number of the point at each corner
    std::map<Segment, std::vector<Segment>> _sides; // and those of the triangles that meet there, as corners
    std::vector<QRTMathVectorf> _normals;
    std::vector<int> _parents; // towards the triangle that stands for the surface
    std::vector<int> _fans;    // towards the corner that stands for those round a point up to the next sharp edges
    std::map<int, Surface> _surfaces;
};

/// The faces of a modeller's body, which its edges find by their points.
class Shell
{
public:
    explicit Shell(const std::vector<Face>& faces) : _faces(faces), _numbers(GetReachOfAll(faces))
    {
        for (std::size_t i = 0; i < _faces.size(); ++i) {
            Face& face = _faces[i];
            if (face.normals.empty())
                face.normals = GetNormals(face);
            for (std::size_t place = 0; place < face.points.size(); ++place)
                _places[_numbers.Find(face.points[place])].emplace(static_cast<int>(i), static_cast<int>(place));
        }
    }

    void AddTo(QRTSurfacicRep& body, const std::vector<Edge>& edges, const QRTGraphicAttributeSet& look)
    {
        std::vector<Border> borders;
        for (const Edge& edge : edges)
            if (edge.size() > 1 && !_faces.empty())
                borders.push_back(FindBorder(edge));
        std::vector<QRT3DFaceGP*> added;
        for (Face& face : _faces) {
            std::vector<float> vertices;
            for (const QRTMathPointf& p : face.points)
                vertices.insert(vertices.end(), {p.x, p.y, p.z});
            added.push_back(AddFace(body, vertices, face.normals, GetFloatPlaces(face.triangles), look));
        }
        for (const Border& border : borders)
            body.AddGeomEdge(new QRT3DEdgeGP(added[border.first], added[border.second],
                                             GetFloatPlaces(border.line).data(), static_cast<int>(border.line.size())));
    }

private:
    using PlacesByFace = std::map<int, int>;
    struct Border
    {
        int first, second;     // faces; the same one where there is no other
        std::vector<int> line; // places among the points of the first one
    };

    static float GetReachOfAll(const std::vector<Face>& faces)
    {
        float reach = 0;
        for (const Face& face : faces)
            reach = std::max(reach, GetReach(face.points));
        return reach;
    }

    static std::vector<int> GetFloatPlaces(std::vector<int> points)
    {
        for (int& place : points)
            place *= 3;
        return points;
    }

    static std::vector<QRTMathVectorf> GetNormals(const Face& face)
    {
        std::vector<QRTMathVectorf> normals(face.points.size());
        for (std::size_t i = 0; i < face.triangles.size(); i += 3) {
            const int a = face.triangles[i], b = face.triangles[i + 1], c = face.triangles[i + 2];
            const QRTMathVectorf normal = (face.points[b] - face.points[a]) ^ (face.points[c] - face.points[a]);
            for (const int place : {a, b, c})
                normals[place] += normal;
        }
        return normals;
    }

    Border FindBorder(const Edge& edge)
    {
        std::vector<PlacesByFace> points;
        for (const QRTMathPointf& p : edge)
            points.push_back(_places[_numbers.Find(p)]);
        std::vector<int> touched; // the faces that have all of them
        for (const auto& [face, place] : points.front())
            if (std::ranges::all_of(points, [face = face](const PlacesByFace& p) { return p.contains(face); }))
                touched.push_back(face);
        Border border{0, 0, {}};
        if (touched.empty()) { // it lies beside the points of the faces: any face keeps its own
            for (const QRTMathPointf& p : edge) {
                border.line.push_back(static_cast<int>(_faces[0].points.size()));
                _faces[0].points.push_back(p);
                _faces[0].normals.emplace_back(0.f, 0.f, 1.f);
            }
            return border;
        }
        border.first = touched.front();
        border.second = touched.back();
        for (const PlacesByFace& point : points)
            border.line.push_back(point.at(border.first));
        return border;
    }

    std::vector<Face> _faces;
    PointNumbers _numbers;
    std::map<int, PlacesByFace> _places; // of each point
};

} // namespace

Outline MakeCircle(float radius, QRTMathPoint2Df center, int steps)
{
    Outline circle;
    for (int i = 0; i < steps; ++i) {
        const float angle = i * FullTurn / steps;
        circle.push_back({center.x + radius * std::cos(angle), center.y + radius * std::sin(angle)});
    }
    return circle;
}

Triangles Fill(const std::vector<QRTMathPointf>& polygon)
{
    QRTMathVectorf normal;
    for (std::size_t i = 2; i < polygon.size(); ++i)
        normal += (polygon[i - 1] - polygon[0]) ^ (polygon[i] - polygon[0]);
    if (!std::isnormal(normal.Length()))
        return {}; // it has no area, or some place isn't a number
    if (polygon.size() == 3)
        return polygon;
    const bool isAlongX = std::abs(normal.x) > std::abs(normal.y);
    const QRTMathVectorf right = GetUnit((isAlongX ? QRTMathVectorf(0, 1, 0) : QRTMathVectorf(1, 0, 0)) ^ normal),
                         up = GetUnit(normal ^ right);
    Outline flat;
    std::vector<int> loop;
    for (const QRTMathPointf& p : polygon) {
        flat.push_back({(p - polygon[0]) * right, (p - polygon[0]) * up});
        loop.push_back(static_cast<int>(std::ranges::find(polygon, p) - polygon.begin())); // the way to a hole and back
    }
    Triangles triangles;
    for (const int corner : Filling(flat, loop, {}).GetTriangles())
        triangles.push_back(polygon[corner]);
    return triangles;
}

Triangles Turn(Outline outline, int steps)
{
    const float rounding = GetRounding(outline);
    for (QRTMathPoint2Df& p : outline)
        if (std::abs(p.x) <= rounding)
            p.x = 0; // the end of a half circle would leave a needle along the axis
    Tidy(outline);
    Triangles triangles;
    const auto at = [&](const QRTMathPoint2Df& p, int step) {
        const float angle = step % steps * FullTurn / steps;
        return QRTMathPointf(p.x * std::cos(angle), p.x * std::sin(angle), p.y);
    };
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const QRTMathPoint2Df a = outline[i], b = outline[(i + 1) % outline.size()];
        for (int step = 0; step < steps; ++step)
            AddQuad(triangles, at(a, step), at(a, step + 1), at(b, step + 1), at(b, step));
    }
    return triangles;
}

Triangles Extrude(const Outline& outline, float height, const std::vector<Outline>& holes)
{
    return Sweep(outline, {{0, 0, std::min(height, 0.f)}, {0, 0, std::max(height, 0.f)}}, holes);
}

Triangles Sweep(const Outline& outline, std::vector<QRTMathPointf> path, const std::vector<Outline>& holes)
{
    const bool isClosed = MergeNeighbours(path);
    if (path.size() < 2)
        return {};

    std::vector<Outline> outlines{outline};
    outlines.insert(outlines.end(), holes.begin(), holes.end());
    Outline points;
    std::vector<std::vector<int>> loops; // places among the points
    for (Outline& loop : outlines) {
        Tidy(loop);
        if (!loops.empty())
            std::ranges::reverse(loop);
        loops.emplace_back(loop.size());
        std::iota(loops.back().begin(), loops.back().end(), static_cast<int>(points.size()));
        points.insert(points.end(), loop.begin(), loop.end());
    }

    const std::vector<Ring> rings = GetRings(points, path, isClosed);
    Triangles triangles;
    for (std::size_t i = 0; i + 1 < rings.size(); ++i)
        for (const std::vector<int>& loop : loops)
            for (std::size_t k = 0; k < loop.size(); ++k) {
                const int a = loop[k], b = loop[(k + 1) % loop.size()];
                const Ring &from = rings[i], &to = rings[i + 1];
                // Both sides of a sheet are parted along the same diagonal, so that they don't meet where it is twisted.
                if (std::tie(points[a].x, points[a].y) < std::tie(points[b].x, points[b].y))
                    AddQuad(triangles, from[a], from[b], to[b], to[a]);
                else
                    AddQuad(triangles, from[b], to[b], to[a], from[a]);
            }
    if (isClosed)
        return triangles;
    const std::vector<int> end = Filling(points, loops[0], {loops.begin() + 1, loops.end()}).GetTriangles();
    for (auto corner = end.rbegin(); corner != end.rend(); ++corner)
        triangles.push_back(rings.front()[*corner]);
    for (const int corner : end)
        triangles.push_back(rings.back()[corner]);
    return triangles;
}

QRTSurfacicRep* MakeBody(const Triangles& triangles, Color color, float sharp)
{
    auto* const body = new QRTSurfacicRep;
    Skin skin(triangles, sharp);
    skin.AddFaces(*body, GetLook(QRTGraphicAttributeSet::SolidType, color));
    skin.AddEdges(*body);
    body->SetGeomEdgesAttribut(GetLook(QRTGraphicAttributeSet::LineType, {0, 0, 0}));
    return body;
}

QRTSurfacicRep* MakeBody(const std::vector<Face>& faces, const std::vector<Edge>& edges, Color color)
{
    auto* const body = new QRTSurfacicRep;
    Shell(faces).AddTo(*body, edges, GetLook(QRTGraphicAttributeSet::SolidType, color));
    body->SetGeomEdgesAttribut(GetLook(QRTGraphicAttributeSet::LineType, {0, 0, 0}));
    return body;
}
