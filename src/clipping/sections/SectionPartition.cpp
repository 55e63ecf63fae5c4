/*
 * Divides a large box into convex cells with the planes of the cutting sections, then joins the
 * cells into zones and finds which of them are full. The constructor does all of this in a fixed
 * order: gather cuts, make the box, cut, complete the faces, find the sections on them, spread the
 * zones. Cells refer to faces and faces to points by number, so neighbours share both. _distances
 * belongs to the cut in progress and links CutBy, Split, CutEdge and GetRim. MakeTree then turns
 * the faces between full and removed cells into borders of a tree.
 */
#include "clipping/sections/SectionPartition.h"

#include "clipping/sections/BorderTree.h"
#include "geometry/BoxRound.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace QRTInternal {

namespace {

// A cut can at most double the cells, and they are counted after it: 200,000 still pass, and up to
// 400,000 may exist when cutting stops.
constexpr std::size_t MostCells = 200'000;

// The smaller number goes into the upper half, so an edge has one key whichever way a face runs
// along it: 7 to 3 and 3 to 7 give the same.
std::uint64_t GetEdgeKey(int a, int b)
{
    return std::uint64_t(std::uint32_t(std::min(a, b))) << 32 | std::uint32_t(std::max(a, b));
}

constexpr int BitsOfMark = 18;

// Keeps the top 18 bits of the product, so a mark is below 262,144, the size that MakeBox gives
// the table. Two edges may share a mark; that costs a needless search in _middles, not a wrong
// answer.
std::size_t GetMark(std::uint64_t edge)
{
    constexpr std::uint64_t Golden = 0x9E3779B97F4A7C15; // spreads neighbours
    return edge * Golden >> (64 - BitsOfMark);
}

} // namespace

// The division drops its remainder, so the result grows in steps of 1000 and stays above a hundred
// times the biggest coordinate: 25 gives (2 + 1) * 1000 = 3000, and 0 gives 1000.
double SectionPartition::GetHalfOfBox(Geometries geometries)
{
    unsigned biggest = 0;
    for (const l_QRTVisClippingGeom* geometry : geometries)
        biggest = std::max(biggest, geometry->GetBiggestCoordinate());
    return (biggest / 10 + 1) * 1000.0;
}

SectionPartition::SectionPartition(Geometries geometries) : _boxGeometry(static_cast<int>(geometries.size()))
{
    const double half = GetHalfOfBox(geometries);
    // Follows the size of the box: a half of 3000 gives 0.00003. AddCuts gets the half back from
    // it, so it must be set first.
    _tolerance = Tolerance * half;

    AddCuts(geometries);
    if (_cuts.empty()) {
        _hasFailed = true;
        return;
    }
    // Must follow AddCuts, since cells are measured along the directions of the first cut.
    MakeBox(half);
    constexpr std::size_t FewSections = 16; // their order stays
    if (_cuts.size() <= FewSections)
        for (const Cut& cut : _cuts)
            CutBy(cut);
    else
        CutAll(0, _cuts.size());
    if (_hasFailed)
        return;
    // Faces that later cuts passed by may still lack points that neighbours put on their edges.
    // They need them before middles are taken and polygons handed out.
    for (Face& face : _faces)
        TakeNewPoints(face);
    FindFacesOnSections(geometries);
    FindZones();
}

// --- What cuts -------------------------------------------------------------------------------------------------------

/// Sections in one plane share it, whichever way they look.
void SectionPartition::AddCuts(Geometries geometries)
{
    const double reach = _tolerance / Tolerance;
    for (int g = 0; g < static_cast<int>(geometries.size()); ++g) {
        const std::span sections = geometries[g]->GetSections();
        for (int s = 0; s < static_cast<int>(sections.size()); ++s) {
            if (!sections[s].IsCutting())
                continue;
            const QRTMathVector normal = sections[s].plane.GetNormal();
            const Plane plane{normal, -(normal * QRTMathVector(sections[s].plane.GetOrigin()))};
            // As both sides contain the half of the box, normals may differ by less than 1e-7. The
            // sign turns a plane that looks the other way: normal (0, 0, 1) with offset -5 matches
            // (0, 0, -1) with offset 5.
            const auto isSame = [&](const Plane& other) {
                const double sign = other.normal * normal < 0 ? -1 : 1;
                return (other.normal * sign - normal).Length() * reach < 10 * _tolerance &&
                       std::abs(other.offset * sign - plane.offset) < _tolerance;
            };
            const auto found = std::ranges::find_if(_planes, isSame);
            // Taken before the push: if nothing was found, this is the old size and so the place
            // of the new plane.
            const int number = static_cast<int>(found - _planes.begin());
            if (found == _planes.end())
                _planes.push_back(plane);
            _cuts.push_back({{g, s}, &sections[s], number});
        }
    }
}

/// The middle ones first: what they part need not be cut twice.
void SectionPartition::CutAll(std::size_t from, std::size_t to)
{
    if (from >= to || _hasFailed)
        return;
    // The range ends before its upper bound. For 17 cuts the order begins 8, 4, 2, 1, 0, 3.
    const std::size_t middle = from + (to - from) / 2;
    CutBy(_cuts[middle]);
    CutAll(from, middle);
    CutAll(middle + 1, to);
}

// --- Cells -----------------------------------------------------------------------------------------------------------

void SectionPartition::MakeBox(double half)
{
    _marksOfMiddles.resize(std::size_t{1} << BitsOfMark);
    // The bits of i choose the signs of x, y and z: point 5 is (half, -half, half).
    for (int i = 0; i < 8; ++i)
        _points.emplace_back(i & 1 ? half : -half, i & 2 ? half : -half, i & 4 ? half : -half);
    // In the order +x, -x, -y, +y, +z, -z, each counterclockwise as seen from outside.
    constexpr int Sides[6][4] = {{1, 3, 7, 5}, {0, 4, 6, 2}, {0, 1, 5, 4}, {2, 6, 7, 3}, {4, 5, 7, 6}, {0, 2, 3, 1}};
    _cells.resize(1);
    for (int side = 0; side < 6; ++side) {
        // Having a section, a side of the box ends a zone like any other; plane -1 keeps it out of
        // FindFacesOnSections and of the tree.
        _faces.push_back({{std::begin(Sides[side]), std::end(Sides[side])}, {0, -1}, -1, {{_boxGeometry, side}}});
        _cells[0].faces.push_back(side);
    }
    Measure(_cells[0]);
}

void SectionPartition::Measure(Cell& cell) const
{
    const QRTMathPlane& axes = _cuts[0].shape->plane;
    BoxRound<QRTMathPoint> box;
    for (const int face : cell.faces)
        for (const int point : _faces[face].points) {
            const QRTMathVector place(_points[point]);
            box.Add({place * axes.GetFirstDirection(), place * axes.GetSecondDirection(), place * axes.GetNormal()});
        }
    cell.box = {box.low, box.high};
}

namespace {

// Takes, for each axis, the end of the box where the measure is least. If even that sum is above
// 0, the whole box is outside: outwards (1, 0, 0) with offset -5 gives 1 for x from 6 to 9, but -1
// for x from 4 to 9.
bool LiesOutside(const QRTMathBox& box, const HalfSpace& space)
{
    const auto getLeast = [](double along, double low, double high) { return along * (along > 0 ? low : high); };
    const QRTMathVector& way = space.outwards;
    return getLeast(way.x, box.low.x, box.high.x) + getLeast(way.y, box.low.y, box.high.y) +
               getLeast(way.z, box.low.z, box.high.z) + space.offset >
           0;
}

} // namespace

/// A cell whose box lies outside of one of these is not cut.
std::vector<HalfSpace> SectionPartition::GetReach(const Cut& cut) const
{
    const HalfSpace plane{_planes[cut.plane].normal, _planes[cut.plane].offset};
    std::vector<HalfSpace> reach{plane, plane.GetOther()};
    reach.insert(reach.end(), cut.shape->limits.begin(), cut.shape->limits.end());
    // Boxes of cells are measured from the origin along these axes, so the normals are turned into
    // them while the offsets stay as they are.
    const QRTMathPlane& axes = _cuts[0].shape->plane;
    for (HalfSpace& space : reach)
        space.outwards = {space.outwards * axes.GetFirstDirection(), space.outwards * axes.GetSecondDirection(),
                          space.outwards * axes.GetNormal()};
    return reach;
}

void SectionPartition::CutBy(const Cut& cut)
{
    if (_hasFailed)
        return;
    const Plane& plane = _planes[cut.plane];
    // Distances within the tolerance become exactly 0. Later steps can thus compare with 0, and a
    // plane that passes close to a point goes through it instead of cutting off a sliver.
    _distances.clear();
    for (const QRTMathPoint& point : _points) {
        const double distance = plane.Measure(point);
        _distances.push_back(std::abs(distance) < _tolerance ? 0 : distance);
    }
    const std::vector<HalfSpace> reach = GetReach(cut);
    // Cells that Split appends during the loop already lie below this plane and need no visit.
    const int count = static_cast<int>(_cells.size());
    for (int cell = 0; cell < count; ++cell) {
        if (std::ranges::any_of(reach, [&](const HalfSpace& space) { return LiesOutside(_cells[cell].box, space); }))
            continue;
        bool isAbove = false, isBelow = false;
        for (const int face : _cells[cell].faces) {
            // Split must see the edges as they are now. Otherwise it would cut an edge that is
            // already in two pieces as a whole, and the faces beside it would no longer share
            // their points.
            TakeNewPoints(_faces[face]);
            for (const int point : _faces[face].points) {
                isAbove |= _distances[point] > 0;
                isBelow |= _distances[point] < 0;
            }
        }
        if (isAbove && isBelow && IsReached(_cells[cell], cut))
            Split(cell, cut);
    }
    _hasFailed = _cells.size() > MostCells;
}

/// Edges that were cut for a neighbour.
void SectionPartition::TakeNewPoints(Face& face)
{
    // After an insertion i stays, as the first half of the edge may have been cut too: with 12
    // between 3 and 7, and 15 between 3 and 12, the row 3, 7 becomes 3, 12, 7 and then 3, 15, 12,
    // 7.
    for (std::size_t i = 0; i < face.points.size();) {
        const std::size_t next = i + 1 < face.points.size() ? i + 1 : 0;
        const std::uint64_t edge = GetEdgeKey(face.points[i], face.points[next]);
        const auto middle = _marksOfMiddles[GetMark(edge)] ? _middles.find(edge) : _middles.end();
        if (middle == _middles.end())
            ++i;
        else
            face.points.insert(face.points.begin() + static_cast<std::ptrdiff_t>(i) + 1, middle->second);
    }
}

/// Where the plane would cut the cell, as points in a row round it.
std::vector<int> SectionPartition::GetRim(const Cell& cell, const Plane& plane) const
{
    // Split calls this when the faces are cut, so the corners of the rim, new ones included, have
    // distance 0. What is left to find is their order.
    std::vector<int> rim;
    for (const int face : cell.faces)
        for (const int point : _faces[face].points)
            if (_distances[point] == 0)
                rim.push_back(point);
    std::ranges::sort(rim);
    rim.erase(std::unique(rim.begin(), rim.end()), rim.end());
    // The face between the two cells then has no points, but it still links them.
    if (rim.size() < 3)
        return {};

    // The mean point lies within the convex outline, so the angle round it puts the corners in a
    // row.
    QRTMathVector sum;
    for (const int point : rim)
        sum += QRTMathVector(_points[point]);
    sum *= 1.0 / static_cast<double>(rim.size());
    const QRTMathPoint middle(sum.x, sum.y, sum.z);
    const QRTMathPlane axes(middle, plane.normal);
    std::vector<std::pair<double, int>> turns;
    for (const int point : rim) {
        double u = 0, v = 0;
        axes.Project(_points[point], u, v);
        turns.emplace_back(std::atan2(v, u), point);
    }
    std::ranges::sort(turns);
    std::ranges::transform(turns, rim.begin(), &std::pair<double, int>::second);
    return rim;
}

/// A section that ends before the cell, or only touches it, leaves it in one piece.
bool SectionPartition::IsReached(const Cell& cell, const Cut& cut) const
{
    const std::vector<l_QRTVisClippingGeom::Limit>& limits = cut.shape->limits;
    if (limits.empty())
        return true;
    const Plane& plane = _planes[cut.plane];
    const QRTMathPlane axes(QRTMathPoint() - plane.normal * plane.offset, plane.normal);
    std::vector<QRTMathPoint> met;
    for (const int face : cell.faces) {
        const std::vector<int>& points = _faces[face].points;
        for (std::size_t i = 0; i < points.size(); ++i) {
            const int from = points[i], to = points[(i + 1) % points.size()];
            // With opposite signs a / (a - b) lies between 0 and 1: distances 2 and -6 meet the
            // plane after a quarter of the edge. Faces beside each other give the same point
            // twice, which adds no area below.
            const double a = _distances[from], b = _distances[to];
            if (a == 0)
                met.push_back(_points[from]);
            else if (a * b < 0)
                met.push_back(_points[from] + (_points[to] - _points[from]) * (a / (a - b)));
        }
    }
    if (met.size() < 3)
        return false;
    QRTMathVector sum;
    for (const QRTMathPoint& point : met)
        sum += QRTMathVector(point);
    sum *= 1.0 / static_cast<double>(met.size());
    const QRTMathPoint middle(sum.x, sum.y, sum.z);
    const auto getTurn = [&](const QRTMathPoint& point) {
        const QRTMathVector way = point - middle;
        return std::atan2(way * axes.GetSecondDirection(), way * axes.GetFirstDirection());
    };
    std::ranges::sort(met, {}, getTurn);
    for (const HalfSpace& limit : limits)
        Clip(met, limit);
    // What remains must be wider than a line.
    double width = 0;
    for (const QRTMathPoint& point : met)
        width = std::max(width, (point - met.front()).SquaredLength());
    // A fan of triangles round the first point gives twice the area. A strip of length L and width
    // w compares about 2Lw with 3 * tolerance * L, so it must be wider than 1.5 tolerances. If the
    // limits left nothing, 0 > 0 is false.
    QRTMathVector area;
    for (std::size_t i = 2; i < met.size(); ++i)
        area += (met[i - 1] - met.front()) ^ (met[i] - met.front());
    return area.Length() > 3 * _tolerance * std::sqrt(width);
}

int SectionPartition::CutEdge(int from, int to)
{
    // The first face to ask makes the point, the one beside it finds the same number. The ends
    // must lie on different sides of the plane, which keeps a - b from being 0.
    const auto [middle, isNew] = _middles.try_emplace(GetEdgeKey(from, to), static_cast<int>(_points.size()));
    if (isNew) {
        _marksOfMiddles[GetMark(GetEdgeKey(from, to))] = true;
        const double a = _distances[from], b = _distances[to];
        const QRTMathPoint point = _points[from] + (_points[to] - _points[from]) * (a / (a - b));
        _points.push_back(point);
        // Keeps the distances in step with the points; GetRim finds the new point by this 0.
        _distances.push_back(0);
    }
    return middle->second;
}

/// What lies above the plane stays in the cell, the rest becomes a new one.
void SectionPartition::Split(int number, const Cut& cut)
{
    const int other = static_cast<int>(_cells.size());
    std::vector<int> above, below;
    for (const int i : std::vector(_cells[number].faces)) {
        std::vector<int> upper, lower;
        bool isAbove = false, isBelow = false;
        const std::vector<int> points = _faces[i].points;
        for (std::size_t k = 0; k < points.size(); ++k) {
            const int from = points[k], to = points[(k + 1) % points.size()];
            const double a = _distances[from], b = _distances[to];
            // A corner on the plane goes to both parts, yet a face that merely touches the plane
            // is not divided, as it lacks one of the two signs.
            if (a >= 0)
                upper.push_back(from);
            if (a <= 0)
                lower.push_back(from);
            isAbove |= a > 0;
            isBelow |= a < 0;
            if (a * b < 0) {
                const int middle = CutEdge(from, to);
                upper.push_back(middle);
                lower.push_back(middle);
            }
        }
        if (isAbove && isBelow) {
            const int piece = static_cast<int>(_faces.size());
            // The lower piece takes over plane and cells. The neighbour keeps the upper piece
            // under its old number and gets the lower one as a further face.
            Face face = _faces[i];
            face.points = std::move(lower);
            _faces[i].points = std::move(upper);
            for (const int beside : face.cells)
                if (beside >= 0 && beside != number)
                    _cells[beside].faces.push_back(piece);
            _faces.push_back(std::move(face));
            above.push_back(i);
            below.push_back(piece);
        } else {
            (isAbove ? above : below).push_back(i);
        }
    }
    // Replaced in its place, so the cell above a plane stays at 0 and the one below at 1 through
    // later splits. MakeTree relies on this.
    for (const int face : below)
        std::ranges::replace(_faces[face].cells, number, other);

    Cell whole;
    whole.faces = above;
    whole.faces.insert(whole.faces.end(), below.begin(), below.end());
    Face between;
    between.points = GetRim(whole, _planes[cut.plane]);
    between.cells[0] = number;
    between.cells[1] = other;
    between.plane = cut.plane;
    const int piece = static_cast<int>(_faces.size());
    _faces.push_back(std::move(between));
    above.push_back(piece);
    below.push_back(piece);
    _cells[number].faces = std::move(above);
    _cells.push_back({std::move(below)});
    // CutBy skips cells by their boxes, so both parts are measured before the next cut.
    Measure(_cells[number]);
    Measure(_cells[other]);
}

// --- Zones -----------------------------------------------------------------------------------------------------------

QRTMathPoint SectionPartition::GetMiddle(std::vector<int> points) const
{
    // A point shared by several faces would otherwise pull the middle towards itself. At least one
    // point is needed.
    std::ranges::sort(points);
    points.erase(std::unique(points.begin(), points.end()), points.end());
    QRTMathVector sum;
    for (const int point : points)
        sum += QRTMathVector(_points[point]);
    sum *= 1.0 / static_cast<double>(points.size());
    return {sum.x, sum.y, sum.z};
}

namespace {

// Beyond a limit, the way past it counts if it is longer: a point 0.1 from the plane but 5 past a
// limit is 5 away, and a section at 2 wins. Equal distances leave the first one; if nothing cuts,
// the answer is 0.
int FindNearest(std::span<const l_QRTVisClippingGeom::Section> sections, const QRTMathPoint& point)
{
    int nearest = 0;
    double least = std::numeric_limits<double>::max();
    for (int i = 0; i < static_cast<int>(sections.size()); ++i) {
        const QRTMathPlane& plane = sections[i].plane;
        double distance = std::abs((point - plane.GetOrigin()) * QRTMathVector(plane.GetNormal()));
        if (distance >= least || !sections[i].IsCutting())
            continue;
        for (const l_QRTVisClippingGeom::Limit& limit : sections[i].limits)
            distance = std::max(distance, limit.Measure(point));
        if (distance < least) {
            least = distance;
            nearest = i;
        }
    }
    return nearest;
}

} // namespace

/// The cells tell, not the planes: where these hardly differ, a face may lie a hair beside its section or be too thin to have a
/// middle, and one such gap would join what is removed with what is kept.
void SectionPartition::FindFacesOnSections(Geometries geometries)
{
    std::vector<QRTMathPoint> middles;
    for (const Cell& cell : _cells) {
        std::vector<int> points;
        for (const int face : cell.faces)
            points.insert(points.end(), _faces[face].points.begin(), _faces[face].points.end());
        middles.push_back(GetMiddle(std::move(points)));
    }
    for (int g = 0; g < _boxGeometry; ++g) {
        const std::vector<int> levels = geometries[g]->GetLevels(middles, _tolerance / Tolerance);
        for (Face& face : _faces) {
            // The plane is tested first, because a side of the box has -1 for a cell and no level
            // to look up.
            if (face.plane < 0 || levels[face.cells[0]] == levels[face.cells[1]])
                continue;
            const QRTMathPoint place = face.points.empty() ? middles[face.cells[0]] : GetMiddle(face.points);
            face.sections.push_back({g, FindNearest(geometries[g]->GetSections(), place)});
            // A face without area has its section by now and keeps zones apart, but it does not
            // tell which side goes.
            if (face.points.size() < 3)
                continue;
            // Where geometries disagree, both sides go.
            const int side = levels[face.cells[0]] > levels[face.cells[1]] ? 0 : 1;
            // The side with the higher level goes. Side 0 and then side 1 give 2, and no further
            // geometry changes that.
            face.removedSide = face.removedSide < 0 || face.removedSide == side ? side : 2;
        }
    }
}

void SectionPartition::FindZones()
{
    std::vector<int> waiting;
    for (int first = 0; first < static_cast<int>(_cells.size()); ++first) {
        if (_cells[first].zone)
            continue;
        // Pushed before the count is read, so zones begin at 1 and 0 means a cell not yet visited.
        _isZoneFull.push_back(true);
        const int zone = GetZoneCount();
        waiting = {first};
        _cells[first].zone = zone;
        while (!waiting.empty()) {
            const int cell = waiting.back();
            waiting.pop_back();
            for (const int number : _cells[cell].faces) {
                const Face& face = _faces[number];
                const int side = face.cells[0] == cell ? 0 : 1;
                if (face.removedSide == side || face.removedSide == 2)
                    _isZoneFull[zone - 1] = false;
                const int next = face.cells[1 - side];
                if (!face.sections.empty() || next < 0 || _cells[next].zone)
                    continue;
                // Marked when it starts waiting, not when it is taken, so no cell waits twice.
                _cells[next].zone = zone;
                waiting.push_back(next);
            }
        }
    }
}

// --- The tree --------------------------------------------------------------------------------------------------------

QRTSectionTree SectionPartition::MakeTree() const
{
    std::vector<BorderTree::Border> borders;
    for (const Face& face : _faces) {
        // The end of the partition counts as not full, so without the test of the plane the box
        // itself would become a border.
        const bool isFullAbove = IsFull(face.cells[0]), isFullBelow = IsFull(face.cells[1]);
        if (face.plane < 0 || face.points.size() < 3 || isFullAbove == isFullBelow)
            continue;
        BorderTree::Border border{{}, face.plane, isFullBelow};
        for (const int point : face.points)
            border.polygon.push_back(_points[point]);
        borders.push_back(std::move(border));
    }
    std::vector<HalfSpace> planes;
    for (const Plane& plane : _planes)
        planes.push_back({plane.normal, plane.offset});
    BorderTree maker(std::move(planes), _tolerance);
    // No borders may mean that all is kept or that all is removed, and the zones tell which.
    // Without cuts there are no full zones either, hence the look at _hasFailed.
    if (borders.empty() && !_hasFailed && !std::ranges::count(_isZoneFull, true)) // all goes
        return {{{{1, 0, 0, 0}, QRTSectionTree::Removed, QRTSectionTree::Removed}}};
    maker.Add(std::move(borders), QRTSectionTree::Kept);
    return maker.GetTree();
}

} // namespace QRTInternal
