/*
 * Takes triangles out of a mesh and returns index lists that still refer to the vertices of the
 * same buffer. MakeLevels builds one Decimation and reduces it further for each ratio, so each
 * level starts from the triangles and the accumulated error of the one before. Every round cuts
 * the triangle list into pieces, lets ForAll reduce them as separate Piece objects and joins their
 * results in order. A Piece plans for each point a cost and a target, then takes points out in
 * sweeps until few enough triangles are left. MakeCoarseLevel shares none of this: it lets one
 * vertex stand for all in its grid cell, which is rougher but reaches a fixed limit of triangles.
 */
#include "tessellation/Decimation.h"

#include "geometry/OrderInSpace.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "outlines/PointNumbers.h"
#include "outlines/TrianglesOfPoints.h"
#include "primitives3d/compact/TextureTriples.h"
#include "threads/ForAll.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <numbers>
#include <numeric>

// Points are taken out one after the other, each along one of its edges onto the point at its other end, so that a coarser
// mesh stands over the same vertices. The mesh is cut into pieces in the order of its triangles, and all threads work on
// them; points that several pieces share stay. The next round cuts elsewhere. Neighbours change with each point that goes, so a
// piece looks for them round the point, and not in an EdgeTable.

namespace QRTInternal {

namespace {

// The greatest 32-bit number stands for no target, no owner and no vertex, so numbers of points
// and vertices have to stay below it.
constexpr std::uint32_t None = ~0u;
// A mesh of at most this size is one piece without shared points. Half of it is the distance by
// which every other round moves its cuts.
constexpr std::uint32_t TrianglesOfPiece = 16000;
// A cost of infinity survives each std::max and loses each comparison with a finite cost, so one
// measure that refuses a target is enough to rule it out.
constexpr float Never = std::numeric_limits<float>::infinity();
constexpr float LargestTurn = 0.5f; // cosine: a triangle doesn't turn by more than 60 degrees

using Vector = QRTMathVectorf;

float GetLength(const Vector& v)
{
    return std::sqrt(v * v);
}

// The clamp keeps the foot of the perpendicular on the side between a and b. With a at 0, b at 4
// and the point at 6 on one axis, 24 / 16 = 1.5 becomes 1 and the distance is 2. If a and b
// coincide, it is the distance to a.
float GetDistance(const QRTMathPointf& point, const QRTMathPointf& a, const QRTMathPointf& b)
{
    const Vector along = b - a, way = point - a;
    const float square = along * along;
    return GetLength(way - along * (square > 0 ? std::clamp(way * along / square, 0.f, 1.f) : 0));
}

float GetDistance(const QRTMathPointf& point, const std::array<QRTMathPointf, 3>& triangle)
{
    const auto& [a, b, c] = triangle;
    const Vector normal = (b - a) ^ (c - a);
    // Both cross products turn with the order of the corners, so the test holds for either
    // winding. A point exactly above a side counts as inside.
    const auto isInside = [&](const QRTMathPointf& from, const QRTMathPointf& to) {
        return ((to - from) ^ (point - from)) * normal >= 0;
    };
    if (normal * normal > 0 && isInside(a, b) && isInside(b, c) && isInside(c, a))
        return std::abs((point - a) * normal) / GetLength(normal);
    // The foot lies outside the triangle, or the triangle has no area. Then one of its sides is
    // nearest.
    return std::min({GetDistance(point, a, b), GetDistance(point, b, c), GetDistance(point, c, a)});
}

/// A triangle between joined points. Its corners remember the vertices of the buffer, which differ by their normals.
struct Triangle
{
    std::array<std::uint32_t, 3> points, vertices;
    float error = 0;       // how far the surface it stands for may lie from it
    bool isMislit = false; // a corner has the normal of another side

    // Answers the corner, 0 to 2, or -1. Callers may use it as an index unchecked only for
    // triangles taken from the list of that same point.
    int Find(std::uint32_t point) const
    {
        return points[0] == point ? 0 : points[1] == point ? 1 : points[2] == point ? 2 : -1;
    }
};

/// Numbers for the distinct positions.
std::vector<std::uint32_t> JoinPositions(std::span<const float> points, std::vector<QRTMathPointf>& joined)
{
    // Vertices that differ only in normal or texture get the same number here, so that the mesh
    // hangs together across creases. Triangle::vertices keeps them apart.
    PointNumbers known;
    std::vector<std::uint32_t> numbers(points.size() / 3);
    for (std::size_t i = 0; i < numbers.size(); ++i)
        numbers[i] = known.Find(QRTMathPointf(points.data() + 3 * i));
    joined.assign(known.GetAll().begin(), known.GetAll().end());
    return numbers;
}

/// Texture coordinates in the measure of the model, as if the texture lay once over all of it.
std::vector<Vector> MeasureTextures(const TriangleMesh& mesh)
{
    std::vector<Vector> textures;
    // An empty result tells GetTextureShift that there is nothing to measure.
    if (mesh.textures.empty())
        return textures;
    // Vertices without coordinates stay out of the box, or they would distort the range by which
    // the others are scaled.
    std::vector<float> known;
    for (std::size_t i = 0; i + 2 < mesh.textures.size(); i += 3)
        if (!LacksCoordinates(&mesh.textures[i]))
            known.insert(known.end(), &mesh.textures[i], &mesh.textures[i] + 3);
    const Vector extent = GetBox(known).GetSize();
    const float size = GetLength(GetBox(mesh.points).GetSize());
    // With a range of 4 and a model of size 100, a coordinate of 1 becomes 25. The low end of the
    // range isn't subtracted, as only differences of the results are used. An axis without extent
    // gives 0.
    const auto measure = [size](float value, float range) { return range > 0 ? value / range * size : 0; };
    // Each vertex gets an entry, even one without coordinates, because the result is indexed by
    // the vertex numbers of the buffer.
    for (std::size_t i = 0; i + 2 < mesh.textures.size(); i += 3)
        textures.push_back(LacksCoordinates(&mesh.textures[i])
                               ? Vector()
                               : Vector(measure(mesh.textures[i], extent.x), measure(mesh.textures[i + 1], extent.y),
                                        measure(mesh.textures[i + 2], extent.z)));
    return textures;
}

/// Where the surface looks at each vertex: the mean of the triangles that share it.
std::vector<Vector> GetNormals(const TriangleMesh& mesh)
{
    std::vector<Vector> normals(mesh.points.size() / 3);
    for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        const auto at = [&](int k) { return QRTMathPointf(mesh.points.data() + 3 * std::size_t{mesh.indices[i + k]}); };
        // Its length is twice the area of the triangle, so large triangles weigh more in the mean
        // than small ones.
        const Vector normal = (at(1) - at(0)) ^ (at(2) - at(0));
        for (int k = 0; k < 3; ++k)
            normals[mesh.indices[i + k]] += normal;
    }
    // A vertex that no triangle uses keeps a null normal, which must not be divided by its length.
    for (Vector& normal : normals)
        if (const float length = GetLength(normal); length > 0)
            normal /= length;
    return normals;
}

/// What the vertices of the buffer bring along.
struct VertexData
{
    std::vector<Vector> normals, textures; // no textures: there are none
};

/// Some triangles, and what may happen to their points.
class Piece
{
public:
    // The piece copies its triangles and numbers their points from 0, so its tables are only as
    // large as the piece and threads don't write to common data.
    Piece(std::span<Triangle> triangles, std::span<const QRTMathPointf> points, const VertexData& vertices,
          const std::vector<bool>& isShared)
        : _triangles(triangles.begin(), triangles.end()), _vertexNormals(vertices.normals), _textures(vertices.textures)
    {
        _names.reserve(triangles.size());
        for (const Triangle& triangle : _triangles)
            _names.insert(_names.end(), triangle.points.begin(), triangle.points.end());
        // The sorted names without repetitions translate both ways. Triangles with the points 7,
        // 9, 40 and 9, 12, 40 give the names 7, 9, 12, 40, so point 40 becomes 3 by the binary
        // search, and CopyTo reads 40 back from place 3.
        std::ranges::sort(_names);
        const auto repeated = std::ranges::unique(_names);
        _names.erase(repeated.begin(), repeated.end());
        for (Triangle& triangle : _triangles)
            for (std::uint32_t& point : triangle.points)
                point = static_cast<std::uint32_t>(std::ranges::lower_bound(_names, point) - _names.begin());
        for (const std::uint32_t name : _names) {
            _points.push_back(points[name]);
            // A shared point is fixed because another piece moves triangles round it at the same
            // time, and the seam would tear if only one of them took it out. It may still be the
            // target of its neighbours.
            _plans.push_back({Never, None, isShared[name] ? Plan::Fixed : Plan::Unknown});
        }
    }

    /// Until so many triangles are left, or none can go.
    void Reduce(std::size_t wanted)
    {
        // Sweep looks at the wanted number before each point it takes out, and one point usually
        // takes two triangles along, so the result can lie slightly below the number.
        while (_triangles.size() > wanted && Sweep(wanted)) {
        }
    }

    void CopyTo(std::vector<Triangle>& result) const
    {
        // The loop works on copies, so the piece itself keeps its own numbering.
        for (Triangle triangle : _triangles) {
            for (std::uint32_t& point : triangle.points)
                point = _names[point];
            result.push_back(triangle);
        }
    }

private:
    /// What taking a point out would cost, and onto which neighbour it would go.
    struct Plan
    {
        // Unknown: the next sweep makes a plan. Known: the plan stands until a neighbour goes.
        // Fixed: the point is shared or already gone, and no sweep plans it again.
        enum State : std::uint8_t { Unknown, Known, Fixed };
        float cost;
        std::uint32_t target;
        State state;
    };
    // The count tells what kind of edge leads to this neighbour: 1 is a border, 2 is the inside of
    // a surface, and more means that several sheets meet there.
    struct Neighbour
    {
        std::uint32_t point;
        int triangles; // that hold both
    };
    struct Fan
    {
        std::vector<Neighbour> neighbours;
        int borderCount = 0;
        bool isManifold = true;

        // Asks about the edge between the point that the fan was made for and the given one, not
        // whether the given point lies on some border elsewhere.
        bool IsBorder(std::uint32_t point) const
        {
            return std::ranges::any_of(neighbours, [&](Neighbour n) { return n.point == point && n.triangles == 1; });
        }
    };

    void ListTriangles()
    {
        // Sweep moves triangles to other places in their vector at its end, so the lists and
        // normals have to be made anew before the next one. Within a sweep they grow stale round
        // points that went, and isTouched keeps those surroundings from being read again.
        _trianglesOf.Read(_points.size(), std::span<const Triangle>(_triangles), &Triangle::points);
        _normals.resize(_triangles.size());
        for (std::size_t t = 0; t < _triangles.size(); ++t)
            _normals[t] = GetNormal(_triangles[t].points);
    }

    /// Of unit length; null for a triangle without an area.
    Vector GetNormal(const std::array<std::uint32_t, 3>& p) const
    {
        const Vector normal = (_points[p[1]] - _points[p[0]]) ^ (_points[p[2]] - _points[p[0]]);
        const float length = GetLength(normal);
        return length > 0 ? normal / length : Vector();
    }

    void Look(std::uint32_t point, Fan& fan) const
    {
        // The same fan serves for many points, which saves allocations. What the last one left has
        // to go first.
        fan.neighbours.clear();
        for (const std::uint32_t t : _trianglesOf[point])
            for (const std::uint32_t other : _triangles[t].points) {
                if (other == point)
                    continue;
                const auto known = std::ranges::find(fan.neighbours, other, &Neighbour::point);
                if (known == fan.neighbours.end())
                    fan.neighbours.push_back({other, 1});
                else
                    ++known->triangles;
            }
        fan.borderCount = static_cast<int>(std::ranges::count(fan.neighbours, 1, &Neighbour::triangles));
        // Round an inner point there are as many neighbours as triangles, such as 6 and 6. An open
        // fan has one neighbour more, such as 4 for 3 triangles, and two of them at the border.
        // Two open fans that meet in the point have four border neighbours and are refused.
        const int expected = static_cast<int>(_trianglesOf[point].size()) + (fan.borderCount ? 1 : 0);
        fan.isManifold = (fan.borderCount == 0 || fan.borderCount == 2) &&
                         static_cast<int>(fan.neighbours.size()) == expected &&
                         std::ranges::all_of(fan.neighbours, [](Neighbour n) { return n.triangles <= 2; });
    }

    /// Only the triangles at the edge between the two may connect their surroundings, else the surface would be pinched.
    bool IsPinched(std::uint32_t point, std::uint32_t target, const Fan& fan) const
    {
        // Counts the neighbours that both ends of the edge have in common. An inner edge has two,
        // the tips of its two triangles, and a border edge has one. A further one would leave
        // triangles folded onto each other. A point with a single triangle stays, since that
        // triangle would vanish with it.
        int common = 0;
        for (const Neighbour neighbour : fan.neighbours)
            if (neighbour.point != target)
                for (const std::uint32_t t : _trianglesOf[neighbour.point])
                    if (_triangles[t].Find(target) >= 0) {
                        ++common;
                        break;
                    }
        return common != (fan.IsBorder(target) ? 1 : 2) || _trianglesOf[point].size() < 2;
    }

    /// The greatest height between the fan round a point and the one that comes in its place. It lies at the point, or where
    /// an old side crosses a new one.
    float GetHeight(std::uint32_t point, std::uint32_t target, const Fan& fan) const
    {
        // The unit normals are summed without regard to area. Heights are measured along this
        // direction, and sides are tested for crossing as seen along it.
        Vector normal;
        const auto triangles = _trianglesOf[point];
        for (const std::uint32_t t : triangles)
            normal += _normals[t];
        const float length = GetLength(normal);
        // The normals cancel each other, as where two sheets lie back to back, and there is no
        // direction to measure in.
        if (length == 0)
            return Never;
        normal /= length;

        const QRTMathPointf origin = _points[point];
        const Vector toTarget = _points[target] - origin;
        float height = 0;
        for (const std::uint32_t t : triangles) {
            std::array<std::uint32_t, 3> moved = _triangles[t].points;
            const int corner = _triangles[t].Find(point);
            // Triangles at the edge to the target disappear, so there is nothing to compare.
            if (_triangles[t].Find(target) >= 0)
                continue;
            moved[corner] = target;
            const Vector turned = GetNormal(moved);
            // A new triangle without an area has a null normal and is refused here as well. What
            // passes has a positive product with the mean normal, by which the next step divides.
            if (turned * _normals[t] < LargestTurn || turned * normal <= 0)
                return Never;
            // The removed point, where the new triangle covers it
            const Vector a = _points[moved[(corner + 1) % 3]] - origin, b = _points[moved[(corner + 2) % 3]] - origin;
            // The height at which the line through the removed point along the normal meets the
            // plane of the new triangle. If that plane lies level and the target 0.2 below the
            // point, this is -0.2. It counts only if the point is seen within the triangle.
            const float over = toTarget * turned / (turned * normal);
            const auto isLeft = [&](const Vector& from, const Vector& to) { return ((from ^ to) * normal) >= 0; };
            if (isLeft(toTarget, a) && isLeft(a, b) && isLeft(b, toTarget))
                height = std::max(height, std::abs(over));
        }
        // Old sides from the point, new sides from the target
        for (const Neighbour old : fan.neighbours) {
            if (old.point == target)
                continue;
            const Vector p = _points[old.point] - origin;
            for (const Neighbour other : fan.neighbours) {
                if (other.point == target || other.point == old.point)
                    continue;
                const Vector q = _points[other.point] - _points[target];
                const float across = (p ^ q) * normal;
                if (across == 0)
                    continue;
                // Solves p * s = toTarget + q * t as seen along the normal: s runs along the old
                // side and t along the new one. Only crossings strictly between the ends count,
                // since the removed point was measured above and the outer corners don't move.
                const float s = ((toTarget ^ q) * normal) / across, t = ((toTarget ^ p) * normal) / across;
                if (s > 0 && s < 1 && t > 0 && t < 1)
                    height = std::max(height, std::abs((toTarget + q * t - p * s) * normal));
            }
        }
        return height;
    }

    /// How far the surface moves where it is folded, if further than known. A thin plate that loses a corner has no height
    /// there.
    float GetFoldShift(std::uint32_t point, std::uint32_t target, const Fan& fan, float shift) const
    {
        constexpr float Flat = 0.9f; // cosine
        const auto triangles = _trianglesOf[point];
        // While the normals lie within some 26 degrees of the first one, the height measured
        // before is good enough, and the costlier distances are spared.
        if (std::ranges::all_of(triangles, [&](auto t) { return _normals[t] * _normals[triangles[0]] > Flat; }))
            return shift;
        // From the surface round the point, or from the one that comes in its place
        const auto getDistance = [&](const QRTMathPointf& from, std::uint32_t middle) {
            // The second argument chooses the surface: with the point itself in the middle it is
            // the old fan, with the target it is the new one.
            float distance = Never;
            for (const std::uint32_t t : triangles) {
                // The caller takes the greater of this distance and the shift, so once it is no
                // greater than the shift the exact value doesn't matter.
                if (distance <= shift)
                    break;
                if (middle == target && _triangles[t].Find(target) >= 0)
                    continue;
                std::array<QRTMathPointf, 3> corners;
                for (int k = 0; k < 3; ++k)
                    corners[k] = _points[_triangles[t].points[k] == point ? middle : _triangles[t].points[k]];
                distance = std::min(distance, GetDistance(from, corners));
            }
            return distance;
        };
        // Measures both ways: the removed point against the new fan, then the middles of the new
        // sides against the old one. Each result raises the shift, which lets the following
        // searches stop earlier.
        shift = std::max(shift, getDistance(_points[point], target));
        for (const Neighbour other : fan.neighbours)
            if (other.point != target)
                shift =
                    std::max(shift, getDistance(_points[target] + (_points[other.point] - _points[target]) / 2, point));
        return shift;
    }

    /// How far the border moves when a point of it goes.
    float GetBorderShift(std::uint32_t point, std::uint32_t target, const Fan& fan) const
    {
        for (const Neighbour other : fan.neighbours)
            if (other.triangles == 1 && other.point != target) {
                // The border will run straight from the target to the other border neighbour, and
                // the distance of the point from that line is the shift. With those at 0 and (4,
                // 0) and the point at (1, 0.5), it is 2 / 4 = 0.5.
                const Vector along = _points[other.point] - _points[target];
                const float length = GetLength(along);
                return length > 0 ? GetLength((_points[point] - _points[target]) ^ along) / length : Never;
            }
        return Never;
    }

    /// Where corners go when their point is taken out: on each side of a crease they follow the triangle that goes there,
    /// and those of further sides go where the surface looks most alike.
    struct Ways
    {
        struct Way
        {
            std::uint32_t from, to;
        };
        // An inner edge has two triangles, so two ways are enough. On a crease they start from
        // different vertices, one for each side.
        std::array<Way, 2> ways{};
        std::size_t count = 0;
        std::uint32_t target = None;
    };
    std::uint32_t Follow(const Ways& found, std::uint32_t vertex) const
    {
        // A corner with the same vertex as one of the vanishing triangles stays on its side of the
        // crease.
        for (std::size_t i = 0; i < found.count; ++i)
            if (found.ways[i].from == vertex)
                return found.ways[i].to;
        // Relies on at least one way having been found, which holds as long as the target is a
        // neighbour of the point.
        std::uint32_t best = found.ways[0].to;
        for (const std::uint32_t t : _trianglesOf[found.target]) {
            const std::uint32_t other = _triangles[t].vertices[_triangles[t].Find(found.target)];
            if (_vertexNormals[other] * _vertexNormals[vertex] > _vertexNormals[best] * _vertexNormals[vertex])
                best = other;
        }
        return best;
    }
    Ways FindWays(std::uint32_t point, std::uint32_t target) const
    {
        Ways found;
        found.target = target;
        for (const std::uint32_t t : _trianglesOf[point])
            if (const int corner = _triangles[t].Find(target); corner >= 0 && found.count < found.ways.size())
                found.ways[found.count++] = {_triangles[t].vertices[_triangles[t].Find(point)],
                                             _triangles[t].vertices[corner]};
        return found;
    }

    /// Whether a triangle is lit like another side of the body once its corner has gone to the target.
    bool IsMislit(const Triangle& triangle, const Vector& normal, const Vector& turned, std::uint32_t point,
                  const Ways& ways) const
    {
        // Once mislit, a triangle stays so. Otherwise the new vertex normal may deviate from the
        // triangle by up to 60 degrees, or as far as the old one already did: a product that was 1
        // may fall to 0.5, while one that was 0.3 may not fall below 0.3.
        const std::uint32_t vertex = triangle.vertices[triangle.Find(point)];
        return triangle.isMislit ||
               _vertexNormals[Follow(ways, vertex)] * turned < std::min(LargestTurn, _vertexNormals[vertex] * normal);
    }

    /// How wide the surface is that gets the light of another side when a point goes.
    float GetLightShift(std::uint32_t point, std::uint32_t target) const
    {
        const Ways ways = FindWays(point, target);
        float shift = 0;
        for (const std::uint32_t t : _trianglesOf[point]) {
            std::array<std::uint32_t, 3> moved = _triangles[t].points;
            std::ranges::replace(moved, point, target);
            if (_triangles[t].Find(target) >= 0 || !IsMislit(_triangles[t], _normals[t], GetNormal(moved), point, ways))
                continue;
            const Vector a = _points[moved[1]] - _points[moved[0]], b = _points[moved[2]] - _points[moved[0]];
            // Twice the area divided by the longest side is the least height of the triangle, thus
            // its width. With sides of 3, 4 and 5 it is 12 / 5 = 2.4.
            shift = std::max(shift, GetLength(a ^ b) / std::max({GetLength(a), GetLength(b), GetLength(b - a)}));
        }
        return shift;
    }

    /// How far the texture moves over the surface when a point goes.
    float GetTextureShift(std::uint32_t point, std::uint32_t target) const
    {
        if (_textures.empty())
            return 0;
        const Ways ways = FindWays(point, target);
        float shift = 0;
        for (const std::uint32_t t : _trianglesOf[point]) {
            const Triangle& triangle = _triangles[t];
            if (triangle.Find(target) >= 0)
                continue;
            const int corner = triangle.Find(point), next = (corner + 1) % 3, last = (corner + 2) % 3;
            // The target is the origin here, and a and b lead to the two corners that stay.
            // GetHeight has to come first, for it refuses new triangles without an area, and the
            // area is a divisor below.
            const Vector a = _points[triangle.points[next]] - _points[target],
                         b = _points[triangle.points[last]] - _points[target], p = _points[point] - _points[target],
                         normal = a ^ b;
            const Vector origin = _textures[Follow(ways, triangle.vertices[corner])],
                         alongA = _textures[triangle.vertices[next]] - origin,
                         alongB = _textures[triangle.vertices[last]] - origin;
            const float area = normal * normal;
            // The texture that the new triangle shows at the removed point, from the shares of a
            // and b in p. If p is half of a, the shares are 0.5 and 0, which gives the origin plus
            // half of alongA. The difference from the old texture there is the shift.
            const Vector there = origin + alongA * ((p ^ b) * normal / area) + alongB * ((a ^ p) * normal / area);
            shift = std::max(shift, GetLength(there - _textures[triangle.vertices[corner]]));
        }
        return shift;
    }

    Plan MakePlan(std::uint32_t point, Fan& fan)
    {
        constexpr std::size_t MostTriangles = 128; // the middle of a disc stays until its rim is coarser
        const std::size_t count = _trianglesOf[point].size();
        // Beyond the limit the search would take too long, because GetHeight compares the
        // neighbours in pairs. The plan is Known, so it is made again only after a neighbour has
        // gone.
        if (count == 0 || count > MostTriangles)
            return {Never, None, Plan::Known};
        Look(point, fan);
        if (!fan.isManifold)
            return {Never, None, Plan::Known};

        // The neighbour that lies nearest to all planes round the point is most probably the best one.
        struct Candidate
        {
            float distance;
            std::uint32_t target;
        };
        std::array<Candidate, 3> best;
        best.fill({Never, None});
        for (const Neighbour neighbour : fan.neighbours) {
            // A border point may go only along the border, or the outline would be drawn inwards.
            if (fan.borderCount && neighbour.triangles != 1)
                continue;
            const Vector way = _points[neighbour.point] - _points[point];
            float distance = 0;
            for (const std::uint32_t t : _trianglesOf[point])
                distance = std::max(distance, std::abs(way * _normals[t]));
            distance += 1e-3f * GetLength(way); // of equal ones the nearer
            Candidate candidate{distance, neighbour.point};
            // Keeps the three best in ascending order, and the one that is displaced moves on to
            // the next place. If 2 comes to 1, 3, 5, it takes the second place, 3 the third, and 5
            // drops out.
            for (Candidate& place : best)
                if (candidate.distance < place.distance)
                    std::swap(candidate, place);
        }
        Plan plan{Never, None, Plan::Known};
        for (const Candidate& candidate : best) {
            // The places ascend, so when this estimate already exceeds the cost of the plan, those
            // behind it do so too. None means that there were fewer than three candidates.
            if (candidate.target == None || plan.cost < candidate.distance)
                break;
            if (IsPinched(point, candidate.target, fan))
                continue;
            float cost = GetHeight(point, candidate.target, fan);
            if (fan.borderCount)
                cost = std::max(cost, GetBorderShift(point, candidate.target, fan));
            // The cost is the greatest of the shifts and not their sum. Therefore a candidate that
            // is already too dear needs no further measuring, and the fold, which takes longest,
            // comes last.
            if (cost < plan.cost)
                cost =
                    std::max({cost, GetLightShift(point, candidate.target), GetTextureShift(point, candidate.target)});
            if (cost < plan.cost)
                cost = GetFoldShift(point, candidate.target, fan, cost);
            if (cost < plan.cost)
                plan = {cost, candidate.target, Plan::Known};
        }
        return plan;
    }

    /// Takes out the cheapest fifth, each surrounding once. False: nothing could go.
    bool Sweep(std::size_t wanted)
    {
        constexpr std::size_t Share = 5;
        ListTriangles();
        Fan fan;
        std::vector<float> costs;
        for (std::uint32_t point = 0; point < _plans.size(); ++point) {
            if (_plans[point].state == Plan::Unknown)
                _plans[point] = MakePlan(point, fan);
            // Points that can't go stay out of the list, or they would raise the limit of the
            // cheapest fifth.
            if (_plans[point].cost < Never)
                costs.push_back(_plans[point].cost);
        }
        if (costs.empty())
            return false;
        // Of 100 costs the limit is the one at place 20 in ascending order; with fewer than five
        // it is the lowest. Points whose cost equals the limit may go too.
        const auto limit = costs.begin() + static_cast<std::ptrdiff_t>(costs.size() / Share);
        std::ranges::nth_element(costs, limit);

        // Once a point goes, it and its neighbours are touched. A later point qualifies only if
        // neither it nor a neighbour is touched, so the lists and normals that it reads still
        // hold.
        std::vector<bool> isTouched(_points.size()), isGone(_triangles.size());
        std::size_t left = _triangles.size();
        const std::size_t before = left;
        for (std::uint32_t point = 0; point < _plans.size() && left > wanted; ++point) {
            const Plan plan = _plans[point];
            if (plan.cost > *limit || plan.cost == Never || isTouched[point])
                continue;
            Look(point, fan);
            if (std::ranges::any_of(fan.neighbours, [&](Neighbour n) { return isTouched[n.point]; }))
                continue;
            // A plan is renewed only when a direct neighbour goes. Since it was made, triangles
            // and vertices farther out, at the target for instance, may have changed, so what
            // depends on them is tested once more. A plan that fails is dropped until a neighbour
            // goes.
            if (IsPinched(point, plan.target, fan) || GetLightShift(point, plan.target) > plan.cost) {
                _plans[point] = {Never, None, Plan::Known};
                continue;
            }
            left -= TakeOut(point, plan, isGone);
            isTouched[point] = true;
            for (const Neighbour neighbour : fan.neighbours) {
                isTouched[neighbour.point] = true;
                // Fixed points must stay fixed, or the next sweep could take out one that another
                // piece holds.
                if (_plans[neighbour.point].state != Plan::Fixed)
                    _plans[neighbour.point].state = Plan::Unknown;
            }
        }
        // Closes the gaps without changing the order, on which the next cut into pieces depends.
        // The numbers of the triangles change by this.
        std::size_t kept = 0;
        for (std::size_t t = 0; t < _triangles.size(); ++t)
            if (!isGone[t])
                _triangles[kept++] = _triangles[t];
        _triangles.resize(kept);
        return kept < before;
    }

    std::size_t TakeOut(std::uint32_t point, const Plan& plan, std::vector<bool>& isGone)
    {
        const auto triangles = _trianglesOf[point];
        float error = 0;
        // Includes the triangles that vanish, as their neighbours now stand for their surface.
        // With errors of 0.1 and 0.3 and a cost of 0.2, all that remain get 0.5.
        for (const std::uint32_t t : triangles)
            error = std::max(error, _triangles[t].error);
        const Ways ways = FindWays(point, plan.target);
        std::size_t gone = 0;
        for (const std::uint32_t t : triangles) {
            Triangle& triangle = _triangles[t];
            if (triangle.Find(plan.target) >= 0) {
                isGone[t] = true;
                ++gone;
                continue;
            }
            const int corner = triangle.Find(point);
            std::array<std::uint32_t, 3> moved = triangle.points;
            moved[corner] = plan.target;
            // Has to come before the corner gets its new vertex and point, because IsMislit looks
            // for the old point in the triangle and compares with the old normal.
            triangle.isMislit = IsMislit(triangle, _normals[t], GetNormal(moved), point, ways);
            triangle.vertices[corner] = Follow(ways, triangle.vertices[corner]);
            triangle.points = moved;
            triangle.error = error + plan.cost;
        }
        // No triangle holds the point any longer, and this keeps later sweeps from planning it.
        _plans[point] = {Never, None, Plan::Fixed};
        return gone;
    }

    std::vector<Triangle> _triangles;
    std::vector<Vector> _normals;
    // They only refer to the data of the Decimation, which has to outlive the piece, and are
    // indexed by vertices of the buffer, not by the numbers of the piece.
    std::span<const Vector> _vertexNormals, _textures; // of the buffer
    std::vector<QRTMathPointf> _points;
    std::vector<std::uint32_t> _names; // of the points, in the whole mesh
    std::vector<Plan> _plans;
    TrianglesOfPoints _trianglesOf;
};

/// Marks the points that triangles of several pieces hold; answers how many there are.
std::size_t FindSharedPoints(std::span<const Triangle> triangles, std::span<const std::size_t> ends,
                             std::size_t pointCount, std::vector<bool>& isShared)
{
    std::vector<std::uint32_t> owners(pointCount, None);
    isShared.assign(pointCount, false);
    std::size_t count = 0;
    // The triangle number runs on from piece to piece, so the ends have to ascend. Ends of 2 and 5
    // give triangles 0 and 1 to the first piece and 2 to 4 to the second.
    for (std::uint32_t piece = 0, t = 0; piece < ends.size(); ++piece)
        for (; t < ends[piece]; ++t)
            for (const std::uint32_t point : triangles[t].points) {
                if (owners[point] != None && owners[point] != piece && !isShared[point]) {
                    isShared[point] = true;
                    ++count;
                }
                owners[point] = piece;
            }
    return count;
}

/// Triangles that stand near each other come one after the other.
void SortInSpace(std::vector<Triangle>& triangles, std::span<const QRTMathPointf> points)
{
    // Reads the points as one row of floats, three for each, and needs at least one point.
    // ReducePieces returns early when there are no triangles.
    const auto box = GetBox({points[0].Data(), 3 * points.size()});
    std::vector<Triangle> sorted;
    sorted.reserve(triangles.size());
    for (const std::uint32_t t :
         FindOrderInSpace(box, triangles.size(), [&](std::uint32_t i) { return points[triangles[i].points[0]]; }))
        sorted.push_back(triangles[t]);
    triangles = std::move(sorted);
}

// Holds the state between the levels. Points and vertex data stay as they were read, while the
// triangles are replaced after each round, so a reduction can't be taken back.
class Decimation
{
public:
    explicit Decimation(const TriangleMesh& mesh) : _vertices{GetNormals(mesh), MeasureTextures(mesh)}
    {
        const std::vector<std::uint32_t> numbers = JoinPositions(mesh.points, _points);
        _triangles.reserve(mesh.indices.size() / 3);
        for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
            Triangle triangle;
            for (int k = 0; k < 3; ++k) {
                triangle.vertices[k] = mesh.indices[i + k];
                triangle.points[k] = numbers[mesh.indices[i + k]];
            }
            const auto& p = triangle.points;
            // Triangles with two corners at one position have no area and would spoil the count of
            // neighbours. The count from which MakeLevels starts is therefore that of the
            // remaining ones.
            if (p[0] != p[1] && p[1] != p[2] && p[2] != p[0])
                _triangles.push_back(triangle);
        }
    }

    std::size_t GetCount() const { return _triangles.size(); }
    /// Of a level. A string or wire that got crooked would vanish here and there where it is as thin as a pixel.
    float GetMostSag() const
    {
        BoxRound<QRTMathPointf> box;
        float area = 0;
        for (const Triangle& triangle : _triangles) {
            const auto& [a, b, c] = triangle.points;
            area += GetLength((_points[b] - _points[a]) ^ (_points[c] - _points[a])) / 2;
            for (const std::uint32_t point : triangle.points)
                box.Add(_points[point]);
        }
        constexpr float Slenderness = 20, Share = 1.f / 8;
        // The surface of a long tube is pi times thickness times length, which is solved for the
        // thickness. A wire of length 100 with an area of 314 is about 1 thick; 100 is more than
        // 20 times that, so it may sag by 0.125. Stouter bodies have no limit.
        const float length = GetLength(box.GetSize()), thickness = area / (std::numbers::pi_v<float> * length);
        return length > Slenderness * thickness ? Share * thickness : Never;
    }

    // Several rounds are needed because points on a seam can go only when the next cut lies
    // elsewhere. It gives up when a round removes 2 percent or less: from 100000 triangles, one
    // that leaves 98500 is the last.
    void Reduce(std::size_t wanted)
    {
        constexpr double LeastGain = 0.98;
        std::size_t before;
        do {
            before = _triangles.size();
            ReducePieces(wanted);
        } while (_triangles.size() > wanted && static_cast<double>(_triangles.size()) < LeastGain * double(before));
    }

    CoarserMesh GetMesh() const
    {
        CoarserMesh mesh{{}, 0, 0};
        mesh.indices.reserve(3 * _triangles.size());
        double sum = 0;
        for (const Triangle& triangle : _triangles) {
            mesh.indices.insert(mesh.indices.end(), triangle.vertices.begin(), triangle.vertices.end());
            mesh.sag = std::max(mesh.sag, triangle.error);
            // Each triangle counts the same for the mean, whatever its area, while the sag is that
            // of the worst one.
            sum += triangle.error;
        }
        mesh.mean = _triangles.empty() ? 0 : static_cast<float>(sum / static_cast<double>(_triangles.size()));
        return mesh;
    }

private:
    std::vector<std::size_t> CutToPieces()
    {
        std::vector<std::size_t> ends;
        // Cuts of successive rounds lie half a piece apart. With 40000 triangles the ends are
        // 16000, 32000, 40000 in the first round and 8000, 24000, 40000 in the second, if none
        // went in between.
        _isShifted = !_isShifted;
        for (std::size_t end = _isShifted ? TrianglesOfPiece : TrianglesOfPiece / 2; end < _triangles.size();
             end += TrianglesOfPiece)
            ends.push_back(end);
        ends.push_back(_triangles.size());
        return ends;
    }

    void ReducePieces(std::size_t wanted)
    {
        if (_triangles.empty())
            return;
        std::vector<bool> isShared;
        std::vector<std::size_t> ends =
            _triangles.size() <= TrianglesOfPiece ? std::vector{_triangles.size()} : CutToPieces();
        constexpr std::size_t MostShared = 5; // a fifth of the points
        // A closed mesh has about half as many points as triangles, hence the division by 2. With
        // 40000 triangles, more than 4000 shared points show that the pieces are scattered, and
        // sorting makes them compact. That is done once, as the later steps keep the order.
        if (FindSharedPoints(_triangles, ends, _points.size(), isShared) * MostShared > _triangles.size() / 2 &&
            !_isSorted) {
            SortInSpace(_triangles, _points);
            _isSorted = true;
            // The ends are still right, since the number of triangles is the same, but other
            // points are shared now. With the old marks, pieces would take out points that others
            // hold.
            FindSharedPoints(_triangles, ends, _points.size(), isShared);
        }

        // Each piece shrinks in the same proportion. From 40000 to 10000 triangles the share is
        // 0.25, and a piece of 16000 is to keep 4000.
        const double share = double(wanted) / static_cast<double>(_triangles.size());
        std::vector<std::vector<Triangle>> results(ends.size());
        // The threads only read the common triangles, points and marks, and each call writes to
        // its own result. Joined by number, these don't depend on which thread finishes first.
        ForAll(ends.size(), [&](std::size_t i) {
            const std::size_t begin = i ? ends[i - 1] : 0, size = ends[i] - begin;
            Piece piece(std::span<Triangle>(_triangles).subspan(begin, size), _points, _vertices, isShared);
            piece.Reduce(static_cast<std::size_t>(share * static_cast<double>(size)));
            piece.CopyTo(results[i]);
        });
        _triangles.clear();
        for (const std::vector<Triangle>& result : results)
            _triangles.insert(_triangles.end(), result.begin(), result.end());
    }

    std::vector<QRTMathPointf> _points;
    VertexData _vertices;
    std::vector<Triangle> _triangles;
    bool _isShifted = false, _isSorted = false;
};

} // namespace

std::vector<CoarserMesh> MakeLevels(const TriangleMesh& mesh, std::span<const double> ratios)
{
    constexpr double LeastGain = 0.9; // a level has fewer triangles than the one before, or it isn't worth its room
    Decimation decimation(mesh);
    const double whole = static_cast<double>(decimation.GetCount());
    // Has to be measured before the first reduction, from the area and extent of the whole body.
    const float mostSag = decimation.GetMostSag();
    std::vector<CoarserMesh> levels;
    for (const double ratio : ratios) {
        const double before = static_cast<double>(decimation.GetCount());
        // A ratio is the part that goes, counted from the whole mesh and not from the last level:
        // 0.75 of 1000 triangles leaves 250. The ratios should ascend, as one that asks for no
        // further reduction ends the list.
        const double wanted = std::max(whole * (1 - ratio), 1.0);
        decimation.Reduce(static_cast<std::size_t>(wanted));
        const double count = static_cast<double>(decimation.GetCount());
        // Here and at the sag the loop ends for good, so there may be fewer levels than ratios.
        // Those that were made belong to the first ratios, in their order.
        if (count > LeastGain * before)
            break;
        CoarserMesh level = decimation.GetMesh();
        if (level.sag > mostSag)
            break;
        levels.push_back(std::move(level));
    }
    return levels;
}

CoarserMesh MakeCoarseLevel(const TriangleMesh& mesh, std::uint32_t mostTriangles)
{
    const auto box = GetBox(mesh.points);
    const Vector sides = box.GetSize();
    const float size = std::max({sides.x, sides.y, sides.z});

    // A surface in a grid of n cells a side has some 2 n² triangles on each side of it.
    CoarserMesh result{{}, 0, 0};
    // For 100 triangles it tries 11 cells a side, then 8, 6, 4, 3, 2 and 1, until few enough are
    // left. With a single cell all corners coincide and no triangle remains, so the loop ends.
    for (auto cells = static_cast<std::uint32_t>(std::sqrt(mostTriangles)) + 1;; cells = cells * 3 / 4) {
        result.indices.clear();
        std::vector<std::uint32_t> first(mesh.points.size() / 3, None); // the vertex that stands for each one
        std::vector<std::pair<std::uint64_t, std::uint32_t>> order;
        for (std::uint32_t vertex = 0; vertex < first.size(); ++vertex) {
            std::uint64_t cell = 0;
            for (int k = 0; k < 3; ++k) {
                const float at = size > 0 ? (mesh.points[3 * std::size_t{vertex} + k] - box.low[k]) / size : 0;
                // Each axis takes 20 bits of the key. That suffices, as the root of a 32-bit
                // number gives at most some 65537 cells. A vertex at the far end of the box has at
                // = 1 and would fall into a cell beyond the last, which std::min prevents.
                cell = cell << 20 | std::min(static_cast<std::uint32_t>(at * static_cast<float>(cells)), cells - 1);
            }
            order.emplace_back(cell, vertex);
        }
        // Brings the vertices of a cell together, the lowest number first, and that one stands for
        // the others in the loop below.
        std::ranges::sort(order);
        for (std::size_t i = 0, begin = 0; i < order.size(); ++i) {
            if (order[i].first != order[begin].first)
                begin = i;
            first[order[i].second] = order[begin].second;
        }
        for (std::size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
            const std::uint32_t a = first[mesh.indices[i]], b = first[mesh.indices[i + 1]],
                                c = first[mesh.indices[i + 2]];
            // A triangle with two corners in one cell has shrunk to a side or a point.
            if (a != b && b != c && c != a)
                result.indices.insert(result.indices.end(), {a, b, c});
        }
        // The diagonal of a cell, which is the farthest that a vertex can be moved within it. For
        // a size of 22 and 11 cells it is 2 * 1.73 = 3.46. The mean is just taken as half of that
        // and not measured.
        result.sag = size / static_cast<float>(cells) * std::numbers::sqrt3_v<float>;
        result.mean = result.sag / 2;
        if (result.indices.size() <= 3 * std::size_t{mostTriangles} || cells <= 1)
            return result;
    }
}

} // namespace QRTInternal
