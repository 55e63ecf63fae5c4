/*
 * Rebuilds an indexed triangle mesh so that vertices lying together become one and neighbouring
 * triangles run in strips and fans, and derives coarser levels from such a mesh. The constructor
 * of ConnectedMesh joins the vertices, settles a normal for each corner and links triangles over
 * common sides; Write then takes strips, after them fans, and lists what is left, with the isUsed
 * marks telling each step what the one before has taken. MakeLods reduces the triangles first and
 * sends the levels through MakeStripAndFan. The results are C allocations, so they go back through
 * the two clearing functions.
 */
#include "tessellation/StripAndFanStructure.h"

#include "geometry/BoxRound.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "outlines/EdgeTable.h"
#include "outlines/TrianglesOfPoints.h"
#include "primitives3d/PrimitivePieces.h"
#include "tessellation/Decimation.h"
#include "tessellation/MeetingNormals.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

using namespace QRTInternal;

namespace {

using Vector = QRTMathVectorf;

// SameVertex is used for more than positions: texture coordinates at a point and normals of
// written vertices are told apart by it too.
constexpr float SameNormal = 1e-6f, SameVertex = 0.001f;
// A row of n triangles takes n + 2 indices, so four need 6 instead of 12.
constexpr std::size_t LeastTriangles = 4; // of a strip or fan
constexpr int FloatsOfPoint = 3;

/// The triangles of isolated ones, strips and fans, as places of vertices.
template <class Use>
void ForEachMeshTriangle(const StripAndFanStructure& mesh, Use use)
{
    const auto count = [](int value) { return static_cast<unsigned>(value); };
    const auto lengths = [](const int* values) { return reinterpret_cast<const unsigned*>(values); };
    const TriangleLists<int> lists{mesh.triangles,       count(mesh.nbTriangles),   mesh.fans,
                                   count(mesh.nbFans),   lengths(mesh.fanLengths),  mesh.strips,
                                   count(mesh.nbStrips), lengths(mesh.stripLengths)};
    lists.ForEach([&](int a, int b, int c, int) {
        use(a, b, c);
        return false;
    });
}

int CountTriangles(const StripAndFanStructure& mesh)
{
    int count = 0;
    ForEachMeshTriangle(mesh, [&](int, int, int) { ++count; });
    return count;
}

/// A mesh whose points know their triangles, to be written out in strips and fans.
class ConnectedMesh
{
public:
    explicit ConnectedMesh(const StripAndFanStructure& mesh) : _withTextures(mesh.textureCoordinates)
    {
        PlaceNumbers joiner(GetTolerance(mesh));
        struct Corner
        {
            std::uint32_t point = None, texture = 0;
        };
        std::vector<Corner> corners(static_cast<std::size_t>(mesh.verticesSize) / FloatsOfPoint + 1);
        // Enters a vertex the first time a triangle names it and answers from its slot afterwards.
        // Vertices that no triangle uses never become points.
        const auto enter = [&](int place) {
            Corner& corner = corners[place / FloatsOfPoint];
            if (corner.point == None) {
                corner.point = joiner.Find(QRTMathPointf(mesh.vertices + place));
                if (corner.point == _points.size())
                    _points.push_back({joiner.GetAll()[corner.point], {}, {}});
                Point& point = _points[corner.point];
                if (_withTextures)
                    corner.texture = point.textures.Add(Vector(mesh.textureCoordinates + place), SameVertex);
                // A vertex beyond the end of the normals gets a null one: with 9 floats, place 6
                // still has its three, place 9 has none.
                const Vector normal = place + 2 < mesh.normalsSize ? Vector(mesh.normals + place) : Vector();
                point.normals.Add(normal, SameNormal);
            }
            return corner;
        };
        ForEachMeshTriangle(mesh, [&](int a, int b, int c) {
            const Corner entered[] = {enter(a), enter(b), enter(c)};
            const std::array points{entered[0].point, entered[1].point, entered[2].point};
            // Two corners that became one point leave no area, and Find would give the same corner
            // for both.
            if (points[0] == points[1] || points[1] == points[2] || points[2] == points[0])
                return;
            _triangles.push_back(
                {points, {entered[0].texture, entered[1].texture, entered[2].texture}, {}, {None, None, None}});
        });
        _trianglesOf.Read(_points.size(), std::span<const Triangle>(_triangles), &Triangle::points);
        // Waits until all vertices are entered, because a point's normals come from every vertex
        // joined in it and the best may arrive last.
        for (Triangle& triangle : _triangles)
            ChooseNormals(triangle);
        FindNeighbours(joiner.GetAll());
    }

    // Meant for one call, as the marks and lists stay filled. Strips may start at any triangle;
    // fans get what the strips have left around a point. Null if there is no memory for the
    // structure, otherwise the caller owns it.
    StripAndFanStructure* Write()
    {
        for (std::uint32_t t = 0; t < _triangles.size(); ++t)
            if (!_triangles[t].isUsed)
                WriteStrip(t);
        for (std::uint32_t point = 0; point < _points.size(); ++point)
            if (_trianglesOf[point].size() >= LeastTriangles)
                WriteFans(point);
        for (const Triangle& triangle : _triangles)
            for (int corner = 0; corner < 3 && !triangle.isUsed; ++corner)
                _list.push_back(Emit(triangle, corner));

        // From calloc and not new, to match std::free in ClearStripAndFanStructure. The zeros
        // replace the member initialisers, which don't run here, and leave arrays that aren't
        // filled null.
        auto* const result = static_cast<StripAndFanStructure*>(std::calloc(1, sizeof(StripAndFanStructure)));
        if (!result)
            return nullptr;
        result->vertices = Export(_vertices, result->verticesSize);
        result->normals = Export(_normals, result->normalsSize);
        int count = 0;
        if (_withTextures)
            result->textureCoordinates = Export(_textures, count);
        result->triangles = Export(_list, count);
        result->nbTriangles = count / 3;
        result->strips = Export(_strips, count);
        result->stripLengths = Export(_stripLengths, result->nbStrips);
        result->fans = Export(_fans, count);
        result->fanLengths = Export(_fanLengths, result->nbFans);
        return result;
    }

private:
    static constexpr std::uint32_t None = ~0u;

    struct Point
    {
        QRTMathPointf position;
        MeetingNormals normals;
        MeetingNormals textures; // the coordinates here: several where a texture ends, or meets itself
    };
    struct Triangle
    {
        std::array<std::uint32_t, 3> points, textures; // textures: numbers at their points
        std::array<Vector, 3> normals;
        std::array<std::uint32_t, 3> neighbours; // over the side opposite to each corner
        std::uint32_t lastRow = 0;               // that was tried with it
        bool isUsed = false;

        // 3 if the point is no corner. Callers use that to test for a side, and use 0 + 1 + 2 = 3
        // to get the third corner from two.
        int Find(std::uint32_t point) const
        {
            return static_cast<int>(std::ranges::find(points, point) - points.begin());
        }
    };
    /// Triangles one after the other; vertex i is a corner of triangle max(0, i - 2).
    struct Row
    {
        std::uint32_t number;
        std::vector<std::uint32_t> triangles;
        std::vector<int> corners;
    };

    /// Small parts in metres keep their points, and large ones in microns lose those that lie together.
    static float GetTolerance(const StripAndFanStructure& mesh)
    {
        constexpr float Smallest = 1, Largest = 10000; // the sizes for which lengths are what they say
        const QRTMathVectorf sides = GetBox({mesh.vertices, static_cast<std::size_t>(mesh.verticesSize)}).GetSize();
        const float size = std::max({sides.x, sides.y, sides.z, 0.f});
        // A size of 0.5 leads to a tolerance of 0.0005, one from 1 to 10000 to 0.001, and 50000 to
        // 0.005.
        const float scale = size < Smallest ? size / Smallest : size > Largest ? size / Largest : 1;
        return std::max(SameVertex * scale, 1e-30f);
    }

    /// Of the normals at each corner the one that suits the triangle best.
    void ChooseNormals(Triangle& triangle) const
    {
        const auto& [a, b, c] = triangle.points;
        // Follows the winding a, b, c and isn't normalised. At a crease, where joined vertices
        // bring several normals, it keeps each triangle with those of its own side, even if the
        // mesh gave this corner another.
        const Vector normal = (_points[b].position - _points[a].position) ^ (_points[c].position - _points[a].position);
        for (int corner = 0; corner < 3; ++corner)
            triangle.normals[corner] = _points[triangle.points[corner]].normals.GetNearest(normal);
    }

    // Gives the place of the x of a written vertex for this corner. A vertex is shared if point,
    // texture number and normal agree; otherwise a new one is appended to all lists in step.
    int Emit(const Triangle& triangle, int corner)
    {
        const std::uint32_t point = triangle.points[corner];
        const std::uint32_t texture = triangle.textures[corner];
        // The texture number fills the upper 32 bits and the point the lower: texture 1 at point 5
        // is 0x100000005.
        auto& [normals, places] = _emitted[std::uint64_t{texture} << 32 | point];
        const std::uint32_t number = normals.Add(triangle.normals[corner], SameVertex);
        // Normals and places grow together, so a number that already has a place is known. A
        // normal within the tolerance takes the vertex written first, along with its normal.
        if (number < places.size())
            return places[number];
        const int place = static_cast<int>(_vertices.size());
        places.push_back(place);
        const auto append = [](std::vector<float>& list, const auto& v) { list.insert(list.end(), {v.x, v.y, v.z}); };
        append(_vertices, _points[point].position);
        append(_normals, triangle.normals[corner]);
        if (_withTextures)
            append(_textures, _points[point].textures[texture]);
        return place;
    }

    void FindNeighbours(std::span<const QRTMathPointf> points)
    {
        std::vector<EdgeTable::Triangle> triangles;
        for (const Triangle& triangle : _triangles)
            triangles.push_back(triangle.points);
        const EdgeTable table(points, triangles);
        for (const auto& [ends, both, isTwisted] : table.GetEdges()) {
            const auto hasSide = [&](std::uint32_t t) {
                return t != None && std::max(_triangles[t].Find(ends[0]), _triangles[t].Find(ends[1])) < 3;
            };
            if (hasSide(both[0]) && hasSide(both[1])) // else they share a part of their sides alone
                for (const int i : {0, 1}) {
                    Triangle& triangle = _triangles[both[i]];
                    // The corner that isn't on the side is what remains of 3: for a side between
                    // corners 0 and 2 it is 1.
                    triangle.neighbours[3 - triangle.Find(ends[0]) - triangle.Find(ends[1])] = both[1 - i];
                }
        }
    }

    Row BeginRow(std::uint32_t seed, std::vector<int> corners)
    {
        // A new number makes the marks of earlier rows worthless at once, so a row that was tried
        // and dropped needs no undoing.
        _triangles[seed].lastRow = ++_rowCount;
        return {_rowCount, {seed}, std::move(corners)};
    }

    /// Over the side between two points, if the row can go on there.
    std::uint32_t FindNext(const Row& row, std::uint32_t a, std::uint32_t b) const
    {
        const Triangle& last = _triangles[row.triangles.back()];
        const int cornerA = last.Find(a), cornerB = last.Find(b);
        const std::uint32_t next = last.neighbours[3 - cornerA - cornerB];
        if (next == None)
            return None;
        const Triangle& found = _triangles[next];
        // In a row the two triangles share one index at this point, so texture and normal must
        // agree. The texture numbers can be compared because both count within the same point.
        const auto isSame = [&](int corner, int other) {
            return last.textures[corner] == found.textures[other] &&
                   IsWithin(last.normals[corner] - found.normals[other], SameNormal);
        };
        // The row's own number stops a closed ring, which would otherwise be followed round
        // without end.
        const bool canFollow = !found.isUsed && found.lastRow != row.number && isSame(cornerA, found.Find(a)) &&
                               isSame(cornerB, found.Find(b));
        return canFollow ? next : None;
    }

    void Append(Row& row, std::uint32_t triangle, int corner)
    {
        _triangles[triangle].lastRow = row.number;
        row.triangles.push_back(triangle);
        row.corners.push_back(corner);
    }

    // Tries to leave the seed over each of its three sides and writes the first strip that is long
    // enough. If none is, the seed stays free for the fans or the list.
    void WriteStrip(std::uint32_t seed)
    {
        for (int k = 0; k < 3; ++k) {
            // A rotation, so the winding stays: k = 0 gives corners 1, 2, 0, and the strip leaves
            // over the side from 2 to 0.
            Row strip = BeginRow(seed, {(k + 1) % 3, (k + 2) % 3, k});
            // The last two vertices make the side over which the strip goes on.
            for (;;) {
                const std::size_t count = strip.corners.size();
                const auto getPoint = [&](std::size_t i) {
                    const std::uint32_t owner = strip.triangles[i < 2 ? 0 : i - 2];
                    return _triangles[owner].points[strip.corners[i]];
                };
                const std::uint32_t a = getPoint(count - 2), b = getPoint(count - 1);
                const std::uint32_t next = FindNext(strip, a, b);
                if (next == None)
                    break;
                const int cornerA = _triangles[next].Find(a), cornerB = _triangles[next].Find(b);
                // Every second triangle of a strip is read backwards.
                const bool isEven = strip.triangles.size() % 2 == 0;
                // Neighbours that look the same way run along their common side in opposite
                // directions. With one triangle so far the next must have b just before a; with
                // two, the last of which is read backwards, a just before b.
                if (isEven ? (cornerA + 1) % 3 != cornerB : (cornerB + 1) % 3 != cornerA)
                    break; // it looks the other way
                Append(strip, next, 3 - cornerA - cornerB);
            }
            if (strip.triangles.size() >= LeastTriangles) {
                Write(strip, _strips, _stripLengths);
                return;
            }
        }
    }

    // Triangles are marked as used here, once a row is accepted. The lengths count vertices: 4
    // triangles store 6.
    void Write(const Row& row, std::vector<int>& list, std::vector<int>& lengths)
    {
        for (std::size_t i = 0; i < row.corners.size(); ++i)
            list.push_back(Emit(_triangles[row.triangles[i < 2 ? 0 : i - 2]], row.corners[i]));
        for (const std::uint32_t t : row.triangles)
            _triangles[t].isUsed = true;
        lengths.push_back(static_cast<int>(row.corners.size()));
    }

    // Each triangle still free around the point is tried as a beginning, and the fan grows from it
    // in one direction of turning. One point may get several fans.
    void WriteFans(std::uint32_t centre)
    {
        for (const std::uint32_t seed : _trianglesOf[centre]) {
            if (_triangles[seed].isUsed)
                continue;
            const int corner = _triangles[seed].Find(centre);
            Row fan = BeginRow(seed, {corner, (corner + 1) % 3, (corner + 2) % 3});
            for (;;) {
                const std::uint32_t side = _triangles[fan.triangles.back()].points[fan.corners.back()];
                const std::uint32_t next = FindNext(fan, centre, side);
                // A full ring ends at its seed, which bears the row's number. Six triangles around
                // the centre then give 8 indices, the first outer point being named twice.
                if (next == None)
                    break;
                const int own = _triangles[next].Find(centre);
                if (_triangles[next].points[(own + 1) % 3] != side)
                    break; // it looks the other way
                Append(fan, next, (own + 2) % 3);
            }
            if (fan.triangles.size() >= LeastTriangles)
                Write(fan, _fans, _fanLengths);
        }
    }

    // A malloc copy that the caller owns. For an empty list, or without memory, it is null with a
    // count of 0, so a count never promises an array that isn't there.
    template <class T>
    static T* Export(const std::vector<T>& values, int& count)
    {
        count = static_cast<int>(values.size());
        T* const array = values.empty() ? nullptr : static_cast<T*>(std::malloc(values.size() * sizeof(T)));
        if (array)
            std::ranges::copy(values, array);
        else
            count = 0;
        return array;
    }

    const bool _withTextures;
    std::vector<Point> _points;
    std::vector<Triangle> _triangles;
    TrianglesOfPoints _trianglesOf;
    std::uint32_t _rowCount = 0;

    // Parallel lists: one place leads to the same vertex in each, but _textures stays empty
    // without texture coordinates.
    std::vector<float> _vertices, _normals, _textures;
    std::vector<int> _list, _strips, _stripLengths, _fans, _fanLengths;
    struct Vertices
    {
        MeetingNormals normals;
        std::vector<int> places; // of each
    };
    std::unordered_map<std::uint64_t, Vertices> _emitted; // of each point, and each of its places on the texture
};

void FreeArrays(StripAndFanStructure& mesh)
{
    for (void* const array : {static_cast<void*>(mesh.vertices), static_cast<void*>(mesh.normals),
                              static_cast<void*>(mesh.textureCoordinates), static_cast<void*>(mesh.triangles),
                              static_cast<void*>(mesh.strips), static_cast<void*>(mesh.stripLengths),
                              static_cast<void*>(mesh.fans), static_cast<void*>(mesh.fanLengths)})
        std::free(array);
}

/// How far a curved side lies from its chord, by the normals at its ends: a quarter of the length, times the tangents of
/// half the angles to the triangle.
double EstimateSag(const StripAndFanStructure& mesh)
{
    constexpr double LeastSag = 0.0001, LeastSine = 1e-6;
    double sum = 0;
    int count = 0;
    ForEachMeshTriangle(mesh, [&](int a, int b, int c) {
        const int places[] = {a, b, c};
        const auto getPoint = [&](int k) { return QRTMathPointf(mesh.vertices + places[k]); };
        Vector normal = (getPoint(1) - getPoint(0)) ^ (getPoint(2) - getPoint(0));
        const float length = normal.Length();
        if (length == 0 || mesh.normalsSize < mesh.verticesSize)
            return;
        normal /= length;
        // The tangent of half the angle is (1 - cosine) / sine. The clamp keeps rounding from
        // putting a negative number under the root, and a tiny sine counts as no slope instead of
        // being divided by.
        const auto getSlope = [&](int k) {
            const double cosine = std::clamp(double(Vector(mesh.normals + places[k]) * normal), -1.0, 1.0);
            const double sine = std::sqrt(1 - cosine * cosine);
            return sine < LeastSine ? 0 : (1 - cosine) / sine;
        };
        for (int k = 0; k < 3; ++k) {
            const int next = (k + 1) % 3;
            // A side of length 1 whose normals both lean by 0.1 radians gives about 0.25 * 1 *
            // (0.05 + 0.05) = 0.025.
            const double sag = 0.25 * (getPoint(next) - getPoint(k)).Length() * (getSlope(k) + getSlope(next));
            // Flat sides are left out, so that large plane areas don't pull down the mean of the
            // curved ones.
            if (sag > LeastSag) {
                sum += sag;
                ++count;
            }
        }
    });
    return count ? sum / count : 0;
}

bool AreRising(const double* ratios, int count)
{
    for (int i = 0; i + 1 < count; ++i)
        if (ratios[i] > ratios[i + 1] || ratios[i] <= 0 || ratios[i] >= 1)
            return false;
    return true;
}

} // namespace

int MakeStripAndFan(const StripAndFanStructure* mesh, StripAndFanStructure** made)
{
    if (!mesh || !made || mesh->verticesSize < 1 || CountTriangles(*mesh) < 1)
        return 0;
    StripAndFanStructure* const result = ConnectedMesh(*mesh).Write();
    if (result)
        *made = result;
    return result != nullptr;
}

// Sets the caller's pointer to null, so that a second call does nothing.
void ClearStripAndFanStructure(StripAndFanStructure** mesh)
{
    if (!mesh || !*mesh)
        return;
    FreeArrays(**mesh);
    std::free(std::exchange(*mesh, nullptr));
}

int MakeLods(const StripAndFanStructure* mesh, int* levelCount, const double* ratios, double* sag, int computeSag,
             double** errors, StripAndFanStructure*** levels)
{
    constexpr int LeastMesh = 18, LargestMesh = 1500000, LeastLevel = 13;
    // This number goes both ways: it brings the levels wanted and takes back the levels made.
    // Clearing it first lets each early return report none.
    const int wanted = std::exchange(*levelCount, 0);
    *levels = nullptr;
    if (wanted < 1 || !mesh || !ratios || !AreRising(ratios, wanted))
        return 0;
    const int count = CountTriangles(*mesh);
    if (count < LeastMesh || count >= LargestMesh)
        return 0;
    *errors = nullptr;
    // Without computeSag the value that the caller gave stays, and it is added to each level's
    // error below.
    if (computeSag)
        *sag = EstimateSag(*mesh);

    std::vector<std::uint32_t> indices;
    ForEachMeshTriangle(*mesh, [&](int a, int b, int c) {
        for (const int place : {a, b, c})
            indices.push_back(static_cast<std::uint32_t>(place / FloatsOfPoint));
    });
    std::vector<double> shares(ratios, ratios + wanted);
    // Caps the share so that about 13 triangles stay: of 100, a share of 0.95 becomes 0.87.
    for (double& share : shares)
        share = std::min(share, 1 - double{LeastLevel} / count);
    const auto getAll = [size = static_cast<std::size_t>(mesh->verticesSize)](const float* values) {
        return std::span(values, values ? size : 0);
    };
    const std::vector<CoarserMesh> made =
        MakeLevels({getAll(mesh->vertices), indices, getAll(mesh->textureCoordinates)}, shares);
    if (made.empty())
        return 0;

    *levels = static_cast<StripAndFanStructure**>(std::calloc(made.size(), sizeof(StripAndFanStructure*)));
    *errors = static_cast<double*>(std::calloc(made.size(), sizeof(double)));
    for (const CoarserMesh& level : made) {
        std::vector<int> places;
        for (const std::uint32_t index : level.indices)
            places.push_back(static_cast<int>(index) * FloatsOfPoint);
        // A shallow copy that borrows vertices, normals and texture coordinates. Its triangles
        // point into places, which lives until the level is built, and zero strips and fans keep
        // the original ones from being read again.
        StripAndFanStructure coarser = *mesh;
        coarser.triangles = places.data();
        coarser.nbTriangles = static_cast<int>(places.size()) / 3;
        coarser.nbStrips = coarser.nbFans = 0;
        // Stops at the first failure, so the filled entries are those below *levelCount, without
        // gaps.
        if (!MakeStripAndFan(&coarser, &(*levels)[*levelCount]))
            break;
        (*errors)[(*levelCount)++] = *sag + level.mean;
    }
    return *levelCount > 0;
}

void ClearLods(StripAndFanStructure*** levels, double** errors, int levelCount)
{
    if (levelCount == 0)
        return;
    for (int i = 0; i < levelCount; ++i)
        ClearStripAndFanStructure(&(*levels)[i]);
    std::free(*levels);
    std::free(*errors);
}
