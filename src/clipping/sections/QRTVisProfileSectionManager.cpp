/*
 * Cuts space into cells by the given geometries and hands the outcome on in several shapes: a
 * tree, tetrahedra, values of zones, surfaces and triangles of the screen. The results stand in
 * one shared object: Divide() puts the partition there when it is first needed, and MakeCells()
 * fills the cells with tetrahedra on top of that. Surfaces and screen triangles are worked out
 * anew from the partition at each call. The questions about a point or a tetrahedron build
 * nothing, so they depend on what earlier calls have left.
 */
#include "clipping/sections/QRTVisProfileSectionManager.h"

#include "clipping/QRTVisClippingGeom.h"
#include "clipping/sections/QRTVisPolyhedronVertex.h"
#include "clipping/sections/QRTVisTetrahedron.h"
#include "clipping/sections/ScreenPartition.h"
#include "clipping/sections/SheetTree.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

using namespace QRTInternal;

// Members are destroyed from the last to the first, so the geometries held here outlive the
// partition that was made from their letters.
struct QRTVisProfileSectionManager::Results
{
    std::vector<QRTRef<QRTVisClippingGeom>> geometries;
    std::optional<SectionPartition> partition;
    std::vector<QRTRef<QRTVisTetrahedron>> tetrahedra;

    // The pointers are borrowed from the geometries and stand in the same order.
    std::vector<const l_QRTVisClippingGeom*> GetLetters() const
    {
        std::vector<const l_QRTVisClippingGeom*> letters;
        for (const QRTRef<QRTVisClippingGeom>& geometry : geometries)
            letters.push_back(geometry->GetLetter());
        return letters;
    }
    void MakeTetrahedra();
};

QRTVisProfileSectionManager::QRTVisProfileSectionManager() : _results(std::make_shared<Results>()) {}
QRTVisProfileSectionManager::QRTVisProfileSectionManager(const QRTVisProfileSectionManager&) = default;
QRTVisProfileSectionManager::~QRTVisProfileSectionManager() = default;

HRESULT QRTVisProfileSectionManager::SetClippingGeomList(const ::list<QRTVisClippingGeom>& geometries)
{
    // A new object takes the place of the old one instead of being emptied: copies of this manager
    // may still share the old one and keep their results. Null entries and geometries without a
    // letter are left out, so positions in this list can differ from those in the caller's.
    auto results = std::make_shared<Results>();
    for (QRTVisClippingGeom* geometry : geometries)
        if (geometry && geometry->GetLetter())
            results->geometries.emplace_back(geometry);
    _results = std::move(results);
    return S_OK;
}

bool QRTVisProfileSectionManager::Divide()
{
    // A partition that has failed is kept as well, so asking again gives the same answer without
    // dividing anew, until other geometries are set.
    if (!_results->partition)
        _results->partition.emplace(_results->GetLetters());
    return !_results->partition->HasFailed();
}

HRESULT QRTVisProfileSectionManager::GetTree(QRTSectionTree& tree)
{
    // The tree of sheets needs no partition and is tried first. An empty tree means that this way
    // doesn't suit the geometries; then the tree comes from the partition. Neither tree is kept.
    tree = MakeTreeOfSheets(_results->GetLetters());
    if (!tree.nodes.empty())
        return S_OK;
    if (!Divide())
        return E_FAIL;
    tree = _results->partition->MakeTree();
    return S_OK;
}

// --- Cells -----------------------------------------------------------------------------------------------------------

namespace {

/// A convex polygon from one of its points, or from its middle when others stand on its sides: no triangle is flat.
bool HasFlatCorner(const std::vector<int>& polygon, const std::vector<QRTMathPoint>& points)
{
    const std::size_t count = polygon.size();
    for (std::size_t i = 0; i < count; ++i) {
        // The sides that come in and go out at corner i; adding count before the remainder keeps
        // the index from going below 0 at the first corner.
        const QRTMathVector before = points[polygon[i]] - points[polygon[(i + count - 1) % count]],
                            after = points[polygon[(i + 1) % count]] - points[polygon[i]];
        // The length of the cross product is the product of both lengths and the sine of the turn,
        // so the limit is a sine of 1e-9 whatever the size of the polygon. With "<=" a repeated
        // point, where both sides of the comparison are 0, counts as flat too.
        if ((before ^ after).Length() <= 1e-9 * before.Length() * after.Length())
            return true;
    }
    return false;
}

QRTMathPoint GetMiddle(const std::vector<int>& numbers, const std::vector<QRTMathPoint>& points)
{
    // The list must not be empty, since the sum is divided by its size. A number that stands there
    // twice weighs double.
    QRTMathVector sum;
    for (const int number : numbers)
        sum += QRTMathVector(points[number]);
    sum *= 1.0 / static_cast<double>(numbers.size());
    return {sum.x, sum.y, sum.z};
}

std::pair<int, int> GetEdge(int a, int b)
{
    // Both directions of an edge give the same key: (7, 3) and (3, 7) become (3, 7). The result is
    // copied into a pair of values, since minmax returns references to the parameters.
    return std::minmax(a, b);
}

} // namespace

/// Each cell is filled from its middle: both cells at a face have the same triangles there.
void QRTVisProfileSectionManager::Results::MakeTetrahedra()
{
    const std::vector<SectionPartition::Face>& faces = partition->GetFaces();
    // A copy, because middles of faces are appended below; the numbers of the partition's own
    // points stay as they are.
    std::vector<QRTMathPoint> points = partition->GetPoints();
    std::vector<std::vector<std::array<int, 3>>> triangles(faces.size());
    std::vector<std::vector<SectionPartition::Section>> sections(points.size());
    for (std::size_t i = 0; i < faces.size(); ++i) {
        const std::vector<int>& outline = faces[i].points;
        // Such a face gets no triangles, so no tetrahedra stand on it and nothing is joined there.
        if (outline.size() < 3)
            continue;
        // A corner gathers the sections of the faces that meet in it. Repeats do no harm, since
        // the vertex adds just what isn't in its list yet.
        for (const int point : outline)
            sections[point].insert(sections[point].end(), faces[i].sections.begin(), faces[i].sections.end());
        // Take a square 0, 1, 2, 3 with point 4 on the side from 0 to 1. A fan from 0 would begin
        // with the flat triangle 0, 4, 1; from the middle there are five triangles, none of them
        // flat.
        if (HasFlatCorner(outline, points)) {
            // The number is taken before the point is appended, and its sections are appended too,
            // so that points and sections keep the same length.
            const int middle = static_cast<int>(points.size());
            points.push_back(GetMiddle(outline, points));
            sections.push_back(faces[i].sections);
            for (std::size_t k = 0; k < outline.size(); ++k)
                triangles[i].push_back({middle, outline[k], outline[(k + 1) % outline.size()]});
        } else {
            // A fan from the first corner: four corners give the two triangles 0, 1, 2 and 0, 2,
            // 3.
            for (std::size_t k = 2; k < outline.size(); ++k)
                triangles[i].push_back({outline[0], outline[k - 1], outline[k]});
        }
    }

    // Cells share these vertices: number i here is point i. Tetrahedra recognise common corners by
    // the address of the vertex, so a point must not get a second one.
    std::vector<QRTRef<QRTVisPolyhedronVertex>> vertices;
    for (std::size_t i = 0; i < points.size(); ++i) {
        vertices.push_back(QRTMake<QRTVisPolyhedronVertex>(points[i]));
        for (const auto& [geometry, number] : sections[i])
            vertices.back()->AddGeomAndSectionNum(geometry, number);
    }

    const auto join = [](QRTVisTetrahedron* a, int faceOfA, QRTVisTetrahedron* b, int faceOfB) {
        a->SetAdjacentTetrahedron(faceOfA, b);
        b->SetAdjacentTetrahedron(faceOfB, a);
    };
    std::vector<std::vector<QRTVisTetrahedron*>> onFaces(faces.size()); // of the first cell at each
    for (const SectionPartition::Cell& cell : partition->GetCells()) {
        std::vector<int> corners;
        for (const int face : cell.faces)
            corners.insert(corners.end(), faces[face].points.begin(), faces[face].points.end());
        // A corner stands in the list once for each face round it, in a cube three times. Without
        // repeats the middle is the plain mean of the corners.
        std::ranges::sort(corners);
        corners.erase(std::unique(corners.begin(), corners.end()), corners.end());
        const auto middle = QRTMake<QRTVisPolyhedronVertex>(GetMiddle(corners, points));

        // Holds, for an edge on the surface of this cell, the first tetrahedron that has it and
        // the number of its face through that edge and the middle. It starts empty for each cell,
        // as the middle is another one.
        std::map<std::pair<int, int>, std::pair<QRTVisTetrahedron*, int>> open;
        for (const int face : cell.faces) {
            std::vector<QRTVisTetrahedron*> own;
            for (const auto& [a, b, c] : triangles[face]) {
                auto made = QRTRef<QRTVisTetrahedron>::Take(
                    QRTVisTetrahedron::Create(middle.Get(), vertices[a].Get(), vertices[b].Get(), vertices[c].Get()));
                made->SetZoneNum(cell.zone);
                own.push_back(made.Get());
                // The middle is vertex 0 and a, b, c are 1 to 3. A face has the number of the
                // vertex opposite to it, so edge b-c belongs to face 1, c-a to face 2 and a-b to
                // face 3: hence i + 1.
                const std::pair<int, int> edges[] = {GetEdge(b, c), GetEdge(c, a), GetEdge(a, b)};
                for (int i = 0; i < 3; ++i) {
                    // The first tetrahedron at an edge is stored; the next one finds it there and
                    // both are joined.
                    const auto [other, isFirst] = open.try_emplace(edges[i], made.Get(), i + 1);
                    if (!isFirst)
                        join(made.Get(), i + 1, other->second.first, other->second.second);
                }
                // Moved last, since the steps above still take the pointer from it. This list
                // keeps the tetrahedra alive for the plain pointers in the tables.
                tetrahedra.push_back(std::move(made));
            }
            // Both cells at a face run through the same triangles in the same order, so equal
            // positions mean the same triangle. Face 0 lies opposite the middle, which makes it
            // the one on the border of the cell.
            if (onFaces[face].empty())
                onFaces[face] = std::move(own);
            else
                for (std::size_t i = 0; i < own.size(); ++i)
                    join(own[i], 0, onFaces[face][i], 0);
        }
    }
}

bool QRTVisProfileSectionManager::MakeCells()
{
    if (!Divide())
        return false;
    // An empty list stands for "not made yet", so later calls use the tetrahedra that are there.
    if (_results->tetrahedra.empty())
        _results->MakeTetrahedra();
    return true;
}

HRESULT QRTVisProfileSectionManager::GetTetrahedronList(::list<QRTVisTetrahedron>& tetrahedra)
{
    // Emptied before anything can fail, so that no former tetrahedra are left in it.
    tetrahedra.RemoveAll();
    if (!MakeCells())
        return E_FAIL;
    for (const QRTRef<QRTVisTetrahedron>& tetrahedron : _results->tetrahedra)
        tetrahedra.Append(tetrahedron.Get());
    return S_OK;
}

HRESULT QRTVisProfileSectionManager::GetFullZones(QRTRawCollint& zones)
{
    zones.RemoveAll();
    // The values come from the partition alone, but the tetrahedra are made as well, because
    // ComputeVertexInsideZoneNum searches them and can't make them itself.
    if (!MakeCells())
        return E_FAIL;
    for (int zone = 1; zone <= _results->partition->GetZoneCount(); ++zone)
        zones.Append(_results->partition->IsZoneFull(zone));
    return S_OK;
}

// --- Surfaces --------------------------------------------------------------------------------------------------------

namespace {

template <class T>
T* Copy(const std::vector<T>& values)
{
    // No values give a null pointer, which the caller may pass to delete[] like the others.
    T* const copy = values.empty() ? nullptr : new T[values.size()];
    std::ranges::copy(values, copy);
    return copy;
}

} // namespace

/// What lies on sections comes first in each zone, then the sides of the box. A point that several triangles share is given
/// once, with the normal of the first.
HRESULT QRTVisProfileSectionManager::ComputeFullZoneSurfaces(float*& vertices, float*& normals, int& floats,
                                                             int*& indices, int*& triangles, int& zones)
{
    if (!Divide())
        return E_FAIL;
    const SectionPartition& partition = *_results->partition;
    const std::vector<SectionPartition::Face>& faces = partition.GetFaces();

    std::vector<float> places, directions;
    std::vector<int> numbers, counts;
    // Here -1 means that the point hasn't been given yet. The table serves all zones together, so
    // a point shared by two kept zones has the normal from the earlier one.
    std::vector<int> indexOfPoint(partition.GetPoints().size(), -1);
    const auto addPoint = [&](int point, const QRTMathVector& normal) {
        if (indexOfPoint[point] < 0) {
            // The place is counted in floats, not in points: the third new point gets 6.
            indexOfPoint[point] = static_cast<int>(places.size());
            const QRTMathPointf place(partition.GetPoints()[point]);
            const QRTMathVectorf direction(normal);
            places.insert(places.end(), {place.x, place.y, place.z});
            directions.insert(directions.end(), {direction.x, direction.y, direction.z});
        }
        numbers.push_back(indexOfPoint[point]);
    };
    for (int zone = 1; zone <= partition.GetZoneCount(); ++zone) {
        if (!partition.IsZoneFull(zone))
            continue;
        const std::size_t before = numbers.size();
        for (const bool isOnBox : {false, true}) {
            for (const SectionPartition::Face& face : faces) {
                // Faces without a section are left out, on the box too. A negative plane marks a
                // side of the box.
                if (face.sections.empty() || (face.plane < 0) != isOnBox || face.points.size() < 3)
                    continue;
                const auto isOfZone = [&](int cell) { return cell >= 0 && partition.GetCells()[cell].zone == zone; };
                // If both cells belong to the zone, the first is taken and the face comes once. A
                // face between two kept zones comes once for each of them.
                const int side = isOfZone(face.cells[0]) ? 0 : 1;
                if (!isOfZone(face.cells[side]))
                    continue;
                // The normal leads into the zone: from a point of the face to the middle of the cell.
                const std::vector<QRTMathPoint>& points = partition.GetPoints();
                // The sum of the cross products of the fan is twice the area times the normal.
                // Flat triangles add nothing to it, so points on a side don't disturb the
                // direction.
                QRTMathVector normal;
                for (std::size_t i = 2; i < face.points.size(); ++i)
                    normal += (points[face.points[i - 1]] - points[face.points[0]]) ^
                              (points[face.points[i]] - points[face.points[0]]);
                normal.Normalize();
                // Corners repeat here and weigh unevenly in the mean, but it still lies in the
                // convex cell, which is enough to tell the side.
                std::vector<int> corners;
                for (const int other : partition.GetCells()[face.cells[side]].faces)
                    corners.insert(corners.end(), faces[other].points.begin(), faces[other].points.end());
                // If the face lies at z = 0, the middle at z = 0.5 and the normal is (0, 0, -1),
                // the product is -0.5 and the normal is turned to (0, 0, 1). The order of the
                // corners isn't turned with it.
                if (normal * (GetMiddle(corners, points) - points[face.points[0]]) < 0)
                    normal = -normal;
                for (std::size_t i = 2; i < face.points.size(); ++i)
                    for (const int point : {face.points[0], face.points[i - 1], face.points[i]})
                        addPoint(point, normal);
            }
        }
        // Removed zones have no entry: if zones 1 and 3 of three are kept, the second count
        // belongs to zone 3.
        counts.push_back(static_cast<int>((numbers.size() - before) / 3));
    }
    // No zone is kept. The caller's variables haven't been touched up to here.
    if (counts.empty())
        return E_FAIL;
    vertices = Copy(places);
    normals = Copy(directions);
    indices = Copy(numbers);
    triangles = Copy(counts);
    floats = static_cast<int>(places.size());
    zones = static_cast<int>(counts.size());
    return S_OK;
}

HRESULT QRTVisProfileSectionManager::ComputeScreenBasedPartitioning(QRT3DViewpoint* viewpoint, QRT3DViewport* viewport,
                                                                    const QRT4x4Matrix& matrix, float width,
                                                                    float height, float pixelsPerMillimetre,
                                                                    float ratio, float*& triangles, int& triangleCount,
                                                                    int*& sectionCounts, int& sectionTotal,
                                                                    int*& frontAttributes, float*& planes)
{
    // Written as !(width > 0), the test refuses NaN as well as zero and negative sizes.
    if (!viewpoint || !viewport || !(width > 0) || !(height > 0))
        return E_FAIL;
    triangles = planes = nullptr;
    sectionCounts = frontAttributes = nullptr;
    triangleCount = sectionTotal = 0;
    QRTSectionTree tree;
    // GetTree can succeed without a partition, but DivideScreen below needs one, so Divide() has
    // to come first.
    if (!Divide() || GetTree(tree) != S_OK)
        return E_FAIL;

    std::vector<float> corners, equations;
    std::vector<int> counts, fronts;
    const ScreenView view{viewpoint, viewport, matrix, width, height, pixelsPerMillimetre, ratio};
    for (const ScreenPiece& piece : DivideScreen(_results->GetLetters(), *_results->partition, tree, view)) {
        // Each triangle of the fan repeats the planes of its piece. An outline of five corners
        // with two layers gives 3 triangles, 18 coordinates, 3 counts of 2 and 6 planes of four
        // floats.
        for (std::size_t i = 2; i < piece.outline.size(); ++i) {
            for (const std::size_t corner : {std::size_t{0}, i - 1, i})
                for (const double value : {piece.outline[corner].x, piece.outline[corner].y})
                    corners.push_back(static_cast<float>(value));
            counts.push_back(static_cast<int>(piece.layers.size()));
            fronts.push_back(piece.layers.empty() ? piece.startsRemoved : piece.layers.front().isFront);
            for (const ScreenPiece::Layer& layer : piece.layers)
                equations.insert(equations.end(), layer.plane.begin(), layer.plane.end());
        }
    }
    triangles = Copy(corners);
    sectionCounts = Copy(counts);
    frontAttributes = Copy(fronts);
    planes = Copy(equations);
    triangleCount = static_cast<int>(counts.size());
    sectionTotal = static_cast<int>(equations.size() / 4);
    return S_OK;
}

// --- Points ----------------------------------------------------------------------------------------------------------

HRESULT QRTVisProfileSectionManager::ComputeVertexInsideTetrahedra(const QRTMathPoint& point, const QRTMathPoint& a,
                                                                   const QRTMathPoint& b, const QRTMathPoint& c,
                                                                   const QRTMathPoint& d, int& inside)
{
    const auto isBeside = [&](const QRTMathPoint& from, const QRTMathPoint& second, const QRTMathPoint& third,
                              const QRTMathPoint& opposite) {
        // Both products tell on which side of the plane a point lies; equal signs mean the same
        // side. With the plane z = 0, a normal of (0, 0, 1), the opposite corner at z = 2 and the
        // point at z = -1, the result is -2: outside.
        const QRTMathVector normal = (second - from) ^ (third - from);
        return (normal * (opposite - from)) * (normal * (point - from)) >= 0;
    };
    // Each face is tested against the corner it lacks. The order of the corners doesn't matter,
    // but they must span a volume, since a product of 0 passes.
    inside = isBeside(a, b, c, d) && isBeside(a, c, d, b) && isBeside(a, b, d, c) && isBeside(b, c, d, a);
    return S_OK;
}

HRESULT QRTVisProfileSectionManager::ComputeVertexInsideTetrahedra(const QRTMathPoint& point,
                                                                   const QRTVisTetrahedron* tetrahedron, int& inside)
{
    if (!tetrahedron)
        return E_FAIL;
    QRTVisPolyhedronVertex* const* const v = tetrahedron->GetVertices();
    return ComputeVertexInsideTetrahedra(point, v[0]->GetVertex(), v[1]->GetVertex(), v[2]->GetVertex(),
                                         v[3]->GetVertex(), inside);
}

HRESULT QRTVisProfileSectionManager::ComputeVertexInsideZoneNum(const QRTMathPoint& point, int& zone) const
{
    zone = 0;
    // The first hit decides: on a border between zones that is the tetrahedron made earlier.
    // Without tetrahedra the loop ends at once and the call fails with zone 0.
    for (const QRTRef<QRTVisTetrahedron>& tetrahedron : _results->tetrahedra) {
        int inside = 0;
        ComputeVertexInsideTetrahedra(point, tetrahedron.Get(), inside);
        if (inside)
            return tetrahedron->GetZoneNum(zone);
    }
    return E_FAIL;
}

HRESULT QRTVisProfileSectionManager::IsFullTetrahedron(const QRTVisTetrahedron* tetrahedron, int& full) const
{
    // The zone number alone is checked against the present partition, not whether the tetrahedron
    // belongs to it.
    int zone = 0;
    if (!tetrahedron || !_results->partition || tetrahedron->GetZoneNum(zone) != S_OK || zone < 1 ||
        zone > _results->partition->GetZoneCount())
        return E_FAIL;
    full = _results->partition->IsZoneFull(zone);
    return S_OK;
}
