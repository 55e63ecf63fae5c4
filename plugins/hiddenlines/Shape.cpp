/*
 * Builds the triangle mesh of a shape for the drawing of its lines and answers questions about it.
 * Points, triangles and segments are collected first; Finish then mends the borders between faces,
 * gives the triangles one orientation, and derives normals, sides, sags, axes and clusters, in an
 * order on which the steps depend. Triangles, facets, normals, sags and sizes are parallel arrays,
 * with opaque triangles before firstGlass and glass behind it. Smooth sides are also kept as
 * bends, from which radii and sags come. Queries use the clusters and the rooms round them to pass
 * over distant triangles.
 */
#include "Shape.h"

#include "geometry/OrderInSpace.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>
#include <tuple>
#include <utility>

namespace HiddenLines {

using QRTInternal::EdgeTable;

// The larger sag of the two neighbours counts. A side without triangles gets 0, which Measure
// reads as not round.
float Shape::GetSag(const Side& side) const
{
    float sag = 0;
    for (const std::uint32_t triangle : side.triangles)
        if (triangle != None)
            sag = std::max(sag, sags[triangle].GetLargest());
    return sag;
}

// A box round both triangles narrows the search before Touch decides. Both numbers have to be real
// triangles, as None would be used as an index.
std::vector<std::uint32_t> Shape::GetTrianglesAround(const std::array<std::uint32_t, 2>& of) const
{
    Box box;
    for (const std::uint32_t triangle : of)
        for (const std::uint32_t point : triangles[triangle])
            box.Add(points[point]);
    std::vector<std::uint32_t> around = GetTrianglesIn(box);
    std::erase_if(around, [&](std::uint32_t t) { return !Touch(t, of[0]) && !Touch(t, of[1]); });
    return around;
}

std::vector<std::uint32_t> Shape::GetTrianglesIn(const Box& box) const
{
    std::vector<std::uint32_t> found;
    // A cluster ends where the next one begins, so the last entry of clusters is a mere end mark
    // and the loop below stops before it. Clusters of lines hold an empty range of triangles.
    const auto add = [&](const Cluster& cluster, const Cluster& next) {
        for (std::uint32_t t = cluster.triangles; t < next.triangles; ++t) {
            Box own;
            for (const std::uint32_t point : triangles[t])
                own.Add(points[point]);
            if (own.Touches(box))
                found.push_back(t);
        }
    };
    // At the first cluster of a room the whole room may be skipped. If a room had 8 clusters, i
    // would go from 8 to 15 and the loop's own step would take it to 16. Numbers are found in
    // ascending order.
    for (std::size_t i = 0; i + 1 < clusters.size(); ++i)
        if (i % ClustersInRoom == 0 && !rooms[i / ClustersInRoom].Touches(box))
            i += ClustersInRoom - 1;
        else if (clusters[i].box.Touches(box))
            add(clusters[i], clusters[i + 1]);
    return found;
}

// Over the triangle the height above its plane counts, elsewhere the nearest point of its sides.
// For corners (0,0,0), (1,0,0), (0,1,0) the point (0.2,0.2,3) gives 9, and (2,0,0) lies beside the
// second side and gives 1. The corners must span an area, or the divisions fail.
static double GetSquaredDistance(const QRTMathVector& point, const std::array<QRTMathVector, 3>& corners)
{
    const QRTMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
    double toSides = Box::Infinity;
    bool isBeside = false;
    for (int i = 0; i < 3; ++i) {
        const QRTMathVector side = corners[(i + 1) % 3] - corners[i], arm = point - corners[i];
        const double place = std::clamp(arm * side / side.SquaredLength(), 0.0, 1.0);
        toSides = std::min(toSides, (arm - side * place).SquaredLength());
        // A point is beside the triangle as soon as it lies outside one side, seen along the
        // normal. The order of the corners doesn't matter, as normal and sides turn together.
        isBeside |= (side ^ arm) * normal < 0;
    }
    const double height = (point - corners[0]) * normal;
    return isBeside ? toSides : height * height / normal.SquaredLength();
}

/// A round surface lies off its triangles, by half its sag in the mean. In a wall that is thinner than the sag a point may lie
/// anywhere, so only one that lies next to the triangles tells where it belongs: those may be flat.
bool Shape::IsNearerToOtherSide(const QRTMathVector& point, std::uint32_t triangle,
                                std::span<const std::uint32_t> around) const
{
    constexpr double NextToIt = 0.125;
    struct Nearest
    {
        double distance = Box::Infinity; // squared
        std::uint32_t triangle = None;
    } own, other;
    for (const std::uint32_t t : around) {
        const auto [a, b, c] = triangles[t];
        const double along = QRTMathVector(normals[triangle]) * QRTMathVector(normals[t]);
        // Triangles across the direction of the given one belong to neither side. Slivers drop out
        // here too: their normal is zero, and GetSquaredDistance could not divide by it.
        if (std::abs(along) < QRTInternal::LeastCosineOfSmooth)
            continue;
        Nearest& nearest = along > 0 ? own : other;
        const double distance =
            GetSquaredDistance(point, {QRTMathVector(points[a]), QRTMathVector(points[b]), QRTMathVector(points[c])});
        if (distance < nearest.distance)
            nearest = {distance, t};
    }
    // Without a triangle on either side there is no wall to decide about.
    if (own.triangle == None || other.triangle == None)
        return false;
    const auto getHeight = [&](std::uint32_t t) {
        return (point - QRTMathVector(points[triangles[t][0]])) * QRTMathVector(normals[t]);
    };
    const double toOwn = getHeight(own.triangle), toOther = getHeight(other.triangle);
    const Sag &ofOwn = sags[own.triangle], &ofOther = sags[other.triangle];
    // The normals are opposed, so within a wall the two heights add up to minus its thickness. In
    // a wall 1 thick with a sag of 2, a point 0.1 from the other side passes, as 0.1 < 0.125 *
    // 0.9; one at 0.2 does not, as 0.2 > 0.125 * 0.8.
    if (std::abs(toOwn + toOther) < std::max(ofOwn.GetLargest(), ofOther.GetLargest()))
        return std::abs(toOther) < NextToIt * std::abs(toOwn);
    // In a thicker wall the heights are measured from where the round surface lies in the mean,
    // not from the flat triangles.
    return std::abs(toOther - ofOther.GetMiddle()) < std::abs(toOwn - ofOwn.GetMiddle());
}

// --- Points and pieces -----------------------------------------------------------------------------------------------

void ShapeBuilder::SetLook(const QRTGraphicAttributeSet& look)
{
    // This replaces the whole list of curves, so it has to come before AddCurve, whose numbers are
    // places in that list.
    const bool isLine = look.GetType() == QRTGraphicAttributeSet::LineType;
    _shape.curves = {{look, QRTTessCurve, isLine}, {look, QRTTessOrdinary, isLine}};
}

// Equal positions get the same number, and this is how triangles added separately come to share
// corners. None may be passed on: AddTriangle, SetNormals, SetEnds and AddSegment drop what
// contains it.
std::uint32_t ShapeBuilder::AddPoint(const QRTMathVectorf& point)
{
    const QRTMathVectorf position(point.x + 0.0f, point.y + 0.0f, point.z + 0.0f); // there is one zero
    // Written as a negation so that it catches NaN as well. It also refuses finite points whose
    // squared length overflows a float: 1e20 squared is beyond the largest one.
    if (!(position * position < HUGE_VALF))
        return None;
    const std::uint32_t number = _numbers.Find(QRTMathPointf(position.x, position.y, position.z));
    // A number equal to the count means that the point is new. Both lists grow together, so a
    // number serves for either.
    if (number == _shape.points.size())
        _shape.points.push_back(position);
    return number;
}

static bool IsGone(const Shape::Triangle& triangle) // some of its points are one, or none
{
    const auto [a, b, c] = triangle;
    return a == b || b == c || c == a || a == None || b == None || c == None;
}

void ShapeBuilder::AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c)
{
    if (!IsGone({a, b, c}))
        AddTriangle({a, b, c}, _isGlass, {.isSkin = _isSkin});
}

// Keeps opaque triangles in front of glass. With two opaque ones and one glass, a new opaque one
// is pushed to place 3 and swapped with the glass at 2, and firstGlass becomes 3. The increment
// stands in the last swap because both swaps need the former value.
void ShapeBuilder::AddTriangle(const Shape::Triangle& triangle, bool isGlass, Shape::Facet facet)
{
    _shape.triangles.push_back(triangle);
    _shape.facets.push_back(facet);
    if (!isGlass) {
        std::swap(_shape.triangles[_shape.firstGlass], _shape.triangles.back());
        std::swap(_shape.facets[_shape.firstGlass++], _shape.facets.back());
    }
}

/// Normals of cylinders and cones turn one way alone, those of other round surfaces enclose an area, as the corners do.
bool ShapeBuilder::IsRolled(const Shape::Triangle& triangle, const std::array<QRTMathVectorf, 3>& normals) const
{
    // The bound applies to twice the area that the normals enclose, seen along the triangle's
    // normal, over their largest squared distance. On a sphere a right triangle with equal legs
    // gives about 0.5. If two corners share a normal, as along the line of a cone, it is 0.
    constexpr double Most = 0.0005;
    const QRTMathVector cross = GetCross(triangle), first(normals[1] - normals[0]), second(normals[2] - normals[0]);
    const double farthest = std::max({first.SquaredLength(), second.SquaredLength(), (second - first).SquaredLength()});
    return std::abs((first ^ second) * cross) < Most * farthest * cross.Length();
}

/// The normals of a round surface lean outwards in all corners of a facet. Where they do so nowhere the triangle is flat. Where
/// they do so along one side alone it is, too, and they were smoothed there.
void ShapeBuilder::SetNormals(const Shape::Triangle& triangle, const std::array<QRTMathVectorf, 3>& normals)
{
    constexpr double Least = 1e-6, Flat = 0.01; // squared: sines, and how they compare
    // AddTriangle stored nothing for such a triangle, so the facet found below would belong to
    // another one.
    if (IsGone(triangle))
        return;
    const QRTMathVector cross = GetCross(triangle);
    const double least = Least * cross.SquaredLength();
    std::array<double, 3> leans;
    // For normals of length one this is the squared sine of the lean times the squared length of
    // cross. The factor in least thus stands for a sine of 0.001.
    for (int i = 0; i < 3; ++i)
        leans[i] = (QRTMathVector(normals[i]) ^ cross).SquaredLength();
    const bool areKnown = least > 0 && std::ranges::find(normals, QRTMathVectorf()) == normals.end();
    // The facet of the triangle added last: glass stays at the end, an opaque one was swapped to
    // the place before firstGlass. SetNormals therefore has to follow its AddTriangle directly.
    Shape::Facet& facet = _shape.facets[_isGlass ? _shape.facets.size() - 1 : _shape.firstGlass - 1];
    facet.isFlat = areKnown && std::ranges::max(leans) <= least;
    facet.isRolled = areKnown && !facet.isFlat && IsRolled(triangle, normals);
    for (int i = 0; i < 3; ++i) {
        const int from = (i + 1) % 3, to = (i + 2) % 3;
        const double along = std::min(leans[from], leans[to]);
        // The side opposite corner i is noted if both its ends lean and the corner leans less than
        // a tenth as much. Sines of 0.2, 0.2 and 0.01 give 0.0001 < 0.01 * 0.04, so it is.
        if (along > least && leans[i] < Flat * along)
            _kinks.push_back({triangle[from], triangle[to]});
    }
}

// The number returned is the place in curves, to be used with AddSegment and SetEnds. It stays
// valid as long as SetLook isn't called again.
std::uint32_t ShapeBuilder::AddCurve(const QRTGraphicAttributeSet& look, bool isCutBorder)
{
    const bool isLine = look.GetType() == QRTGraphicAttributeSet::LineType;
    _shape.curves.push_back({look, QRTTessOrdinary, isLine, isCutBorder});
    return static_cast<std::uint32_t>(_shape.curves.size() - 1);
}

// The curves stay in the list and are merely marked, as the sides refer to them by number.
void ShapeBuilder::HideOutline()
{
    for (const std::uint32_t curve : {std::uint32_t{Curve::Silhouette}, std::uint32_t{Curve::FreeSides}, _ofSharpSides})
        _shape.curves[curve].isShown = false;
}

// If either point was refused the curve remains without ends; it never gets one alone.
void ShapeBuilder::SetEnds(std::uint32_t curve, std::uint32_t first, std::uint32_t last)
{
    if (first == None || last == None)
        return;
    _shape.curves[curve].hasEnds = true;
    _shape.curves[curve].ends = {GetPoint(first), GetPoint(last)};
}

// Ends are stored in ascending order so that AddSides can match segments with edges, and a flag
// keeps the direction: 7 to 3 becomes low 3, high 7, turned. Segments without length are dropped,
// which Join relies on when two ends become one point.
void ShapeBuilder::AddSegment(std::uint32_t from, std::uint32_t to, std::uint32_t curve, bool isCorner)
{
    if (from != to && from != None && to != None)
        _segments.push_back({std::min(from, to), std::max(from, to), curve, from > to, isCorner});
}

// --- Neighbours ------------------------------------------------------------------------------------------------------

QRTMathVector ShapeBuilder::GetCross(const Shape::Triangle& triangle) const
{
    // Computed in double from the float points. The length is twice the area, and the direction
    // follows the order of the corners.
    const QRTMathVector origin(_shape.points[triangle[0]]);
    return (QRTMathVector(_shape.points[triangle[1]]) - origin) ^ (QRTMathVector(_shape.points[triangle[2]]) - origin);
}

/// Those that lie together follow each other.
void ShapeBuilder::SortTriangles(std::size_t begin, std::size_t end)
{
    constexpr std::size_t Few = 16;
    if (end - begin <= Few)
        return;
    // The order counts from 0 within the range, hence the offset by begin. The box of the shape
    // has to be known by now.
    const std::vector<std::uint32_t> order =
        QRTInternal::FindOrderInSpace(_shape.box, end - begin, [&](std::uint32_t i) {
            const auto [a, b, c] = _shape.triangles[begin + i];
            return (_shape.points[a] + _shape.points[b] + _shape.points[c]) / 3.f;
        });
    const auto sort = [&](auto& all) {
        // Facets go through the same order as triangles, from a copy, since a place may be
        // overwritten before it is read.
        const std::vector former(all.begin() + begin, all.begin() + end);
        std::ranges::transform(order, all.begin() + begin, [&](std::uint32_t i) { return former[i]; });
    };
    sort(_shape.triangles);
    sort(_shape.facets);
}

// The two groups are sorted apart, or glass would get in front of firstGlass. Triangle numbers
// change here, so an edge table made before is out of date.
void ShapeBuilder::SortTriangles()
{
    SortTriangles(0, _shape.firstGlass);
    SortTriangles(_shape.firstGlass, _shape.triangles.size());
}

// To be called once, as the shape is moved out. After the last sorting triangles keep their
// numbers, on which the arrays made from FindNormals on depend.
Shape ShapeBuilder::Finish()
{
    for (const QRTMathVectorf& point : _shape.points)
        _shape.box.Add(point);
    SortTriangles();
    EdgeTable table = GetEdges();
    // A round splits one side of a triangle at most, and a triangle has three. Split goes before
    // Join because the stops name triangles by number and Join removes some; both read from the
    // table, which is renewed afterwards.
    for (int side = 0; side < 3 && !(table.GetJoined().empty() && table.GetStops().empty()); ++side) {
        Split(table.GetStops());
        Join(table.GetJoined());
        SortTriangles();
        table = GetEdges();
    }
    // Turned triangles change which edges count as twisted, so the table is made again.
    if (TurnAlike(table))
        table = GetEdges();
    // AddSides needs the normals and fills the bends. ForgetKinks has to thin these out before
    // sags and axes are taken from them.
    FindNormals();
    AddSides(table);
    ForgetKinks();
    FindSags();
    FindAxes();
    MakeClusters();
    Measure();
    // Needs isInsideOut and the final isClosed, which Measure has just set.
    ForgetAxesOfHoles();
    if (_shape.IsLabel() || std::ranges::any_of(_shape.curves, &Curve::isCutBorder))
        FindBorders();
    return std::move(_shape);
}

// Bit i of a triangle stands for the side from corner i to the next one. For the triangle 4, 9, 2
// a side between 2 and 9 sets bit 1, whichever way it runs.
void ShapeBuilder::FindBorders()
{
    _shape.borders.resize(_shape.triangles.size());
    for (const Shape::Side& side : _shape.sides) {
        // One neighbour exactly: a line that lies beside the surface has none and isn't open in
        // this sense.
        const bool isOpen = std::ranges::count(side.triangles, None) == 1;
        if (!_shape.curves[side.curve].isCutBorder && !(isOpen && _shape.IsLabel()))
            continue;
        for (const std::uint32_t triangle : side.triangles)
            for (int i = 0; i < 3 && triangle != None; ++i) {
                const Shape::Triangle& corners = _shape.triangles[triangle];
                if (std::minmax(corners[i], corners[(i + 1) % 3]) == std::minmax(side.from, side.to))
                    _shape.borders[triangle] |= static_cast<std::uint8_t>(1 << i);
            }
    }
}

// _sizes keeps twice the area of each triangle, from which widths and radii follow later. Slivers
// get a zero normal, which other steps take as a sign that the direction is unknown.
void ShapeBuilder::FindNormals()
{
    _sizes.reserve(_shape.triangles.size());
    _shape.normals.reserve(_shape.triangles.size());
    for (const Shape::Triangle& triangle : _shape.triangles) {
        const auto [a, b, c] = triangle;
        const QRTMathVector normal = GetCross(triangle);
        const double size = normal.Length();
        _sizes.push_back(static_cast<float>(size));
        const bool hasDirection =
            !QRTInternal::IsSliver(_numbers[a], _numbers[b] - _numbers[a], _numbers[c] - _numbers[a]);
        _shape.normals.emplace_back(hasDirection ? normal / size : QRTMathVector());
    }
}

/// Some faces of a solid may run the other way than those beside them. They turn as most that hang together with them do.
/// False: nothing has to, or there is no inside.
bool ShapeBuilder::TurnAlike(const EdgeTable& table)
{
    // With a border the shape encloses nothing. Past this test each edge has two triangles, so the
    // numbers below can be used as indices without asking for None.
    const std::span<const EdgeTable::Edge> edges = table.GetEdges();
    if (std::ranges::none_of(edges, &EdgeTable::Edge::isTwisted) ||
        std::ranges::any_of(edges, &EdgeTable::Edge::IsBorder))
        return false;
    struct Neighbour
    {
        std::uint32_t triangle;
        bool runsAlike;
    };
    std::vector<std::vector<Neighbour>> neighbours(_shape.triangles.size());
    for (const auto& [ends, triangles, isTwisted] : edges)
        for (const int i : {0, 1})
            neighbours[triangles[i]].push_back({triangles[1 - i], !isTwisted});
    enum Turn : char { Unknown, Stays, Turns };
    std::vector<Turn> turns(_shape.triangles.size(), Unknown);
    for (std::uint32_t start = 0; start < turns.size(); ++start) {
        if (turns[start] != Unknown)
            continue;
        std::vector<std::uint32_t> together{start};
        turns[start] = Stays;
        // The list grows while it is walked, so each connected group is gathered from its first
        // triangle. Every triangle enters once, and the first neighbour to reach it decides its
        // turn.
        for (std::size_t i = 0; i < together.size(); ++i)
            for (const Neighbour& next : neighbours[together[i]])
                if (turns[next.triangle] == Unknown) {
                    // Across a twisted edge the turn changes, across others it is passed on: Stays
                    // leads to Turns there, and Turns back to Stays.
                    turns[next.triangle] = (turns[together[i]] == Stays) == next.runsAlike ? Stays : Turns;
                    together.push_back(next.triangle);
                }
        const auto turned = std::ranges::count(together, Turns, [&](std::uint32_t t) { return turns[t]; });
        // The minority is swapped. If 7 of 10 are marked as Turns, the 3 that stay are turned
        // instead. With 5 of 10 the marked ones are swapped, so the first triangle keeps its
        // direction.
        const Turn wanted = 2 * static_cast<std::size_t>(turned) > together.size() ? Stays : Turns;
        for (const std::uint32_t t : together)
            if (turns[t] == wanted)
                std::swap(_shape.triangles[t][1], _shape.triangles[t][2]);
    }
    return true;
}

/// Faces meet along a straight border also where one of them has more points on it: the triangles of the other one are split
/// there. Their other sides have their turn later.
void ShapeBuilder::Split(std::span<const EdgeTable::Stop> stops)
{
    using Side = std::array<std::uint32_t, 2>;
    struct Piece
    {
        Shape::Triangle triangle;
        bool isGlass;
        Shape::Facet facet;
    };
    std::vector<Piece> pieces;
    std::map<Side, std::vector<std::uint32_t>> ways; // along the sides that are split
    std::uint32_t last = None;
    for (auto stop = stops.begin(); stop != stops.end();) {
        // A copy, since the stop it comes from is passed in the next loop. Stops of one side have
        // to follow each other, in order from side[0] to side[1].
        const auto [number, side, point] = *stop;
        std::vector<std::uint32_t> way{side[0]};
        for (; stop != stops.end() && stop->triangle == number && stop->side == side; ++stop)
            way.push_back(stop->point);
        way.push_back(side[1]);
        // A second side of the same triangle is passed over: its number now stands for a piece
        // that may not have that side.
        if (std::exchange(last, number) == number)
            continue;
        const std::uint32_t apex = Shape::GetApex(_shape.triangles[number], side[0], side[1]);
        // With side 1 to 2, stops 8 and 9 and apex 3, the triangle becomes 1, 8, 3 and the pieces
        // are 8, 9, 3 and 9, 2, 3. They inherit its facet and its glass.
        _shape.triangles[number] = {way[0], way[1], apex};
        for (std::size_t i = 2; i < way.size(); ++i)
            pieces.push_back({{way[i - 1], way[i], apex}, number >= _shape.firstGlass, _shape.facets[number]});
        ways[side] = std::move(way);
    }
    // The pieces were held back until now because adding an opaque one moves a glass triangle to
    // the end, and the stops would then name the wrong one.
    for (const auto& [triangle, isGlass, facet] : pieces)
        AddTriangle(triangle, isGlass, facet);
    // The list is emptied first, as AddSegment appends to it while the former one is read.
    for (const Segment& segment : std::exchange(_segments, {})) {
        const std::uint32_t from = segment.GetFrom(), to = segment.GetTo();
        const auto ahead = ways.find({from, to}), back = ways.find({to, from});
        if (ahead == ways.end() && back == ways.end())
            _segments.push_back(segment);
        for (std::size_t i = 1; ahead != ways.end() && i < ahead->second.size(); ++i)
            AddSegment(ahead->second[i - 1], ahead->second[i], segment.curve, segment.isCorner);
        // The way runs against the segment here, so each part is turned round to keep its
        // direction. For the way 1, 8, 9, 2 a segment from 2 to 1 becomes 8 to 1, 9 to 8 and 2 to
        // 9.
        for (std::size_t i = 1; ahead == ways.end() && back != ways.end() && i < back->second.size(); ++i)
            AddSegment(back->second[i], back->second[i - 1], segment.curve, segment.isCorner);
    }
}

/// Faces whose borders were rounded apart meet again: points that lie next to each other become one.
void ShapeBuilder::Join(std::span<const std::uint32_t> joined)
{
    if (joined.empty())
        return;
    // joined holds for each point the number of the one that replaces it, so it needs an entry for
    // all points. Replaced points stay in the list, and the other numbers remain valid.
    const auto replace = [&](std::uint32_t& number) { number = joined[number]; };
    for (Shape::Triangle& triangle : _shape.triangles)
        std::ranges::for_each(triangle, replace);
    for (std::array<std::uint32_t, 2>& kink : _kinks)
        std::ranges::for_each(kink, replace);
    // Counted while the collapsed triangles are still there, or the border between opaque and
    // glass would be lost.
    _shape.firstGlass -=
        static_cast<std::uint32_t>(std::ranges::count_if(std::span(_shape.triangles).first(_shape.firstGlass), IsGone));
    // A facet has no corners of its own, so its place leads to its triangle. Facets must therefore
    // be erased before the triangles move up.
    std::erase_if(_shape.facets, [&](const Shape::Facet& facet) {
        return IsGone(_shape.triangles[static_cast<std::size_t>(&facet - _shape.facets.data())]);
    });
    std::erase_if(_shape.triangles, IsGone);
    for (const Segment& segment : std::exchange(_segments, {}))
        AddSegment(joined[segment.GetFrom()], joined[segment.GetTo()], segment.curve, segment.isCorner);
}

/// The segments take the places of the sides on which they lie.
void ShapeBuilder::AddSides(const EdgeTable& table)
{
    const auto getEnds = [](const Segment& segment) { return std::array{segment.low, segment.high}; };
    // Between the same two points a segment that isn't a corner sorts first and survives unique,
    // since false comes before true. Among equals the one added earlier stays.
    std::ranges::stable_sort(_segments, {},
                             [&](const Segment& segment) { // of those between two points the first one stays
                                 return std::pair(getEnds(segment), segment.isCorner);
                             });
    const auto last = std::ranges::unique(_segments, {}, getEnds);
    _segments.erase(last.begin(), last.end());

    _shape.isClosed = table.IsClosed();
    const std::span<const EdgeTable::Edge> edges = table.GetEdges();
    _shape.sides.reserve(edges.size() + _segments.size());
    auto segment = _segments.begin();
    const auto addSegment = [&](const std::array<std::uint32_t, 2>& triangles) {
        _shape.sides.push_back({segment->GetFrom(), segment->GetTo(), triangles, segment->curve});
        ++segment;
    };
    // Segments and edges are walked side by side, which needs both in ascending order of their
    // ends. Segments that come before the current edge lie on no triangle and become lines of
    // their own.
    for (auto edge = edges.begin(); edge != edges.end(); ++edge) {
        const auto& [ends, triangles, isTwisted] = *edge;
        while (segment != _segments.end() && getEnds(*segment) < ends)
            addSegment({None, None});
        // A corner between faces that go on in each other isn't drawn. The segment is passed over,
        // and the edge is then treated like one without a segment.
        if (segment != _segments.end() && getEnds(*segment) == ends && segment->isCorner && IsFlat(*edge))
            ++segment;
        if (segment != _segments.end() && getEnds(*segment) == ends) {
            // More than two triangles meet where several edges have the same ends. The side then
            // keeps one neighbour and None, and the remaining edges are skipped so that it is
            // added once.
            const bool areSeveral = edge + 1 != edges.end() && edge[1].ends == ends;
            addSegment({triangles[0], areSeveral ? None : triangles[1]});
            while (edge + 1 != edges.end() && edge[1].ends == ends)
                ++edge;
        } else if (edge->IsBorder())
            _shape.sides.push_back({ends[0], ends[1], triangles, Curve::FreeSides});
        else
            AddFold({ends[0], ends[1], triangles, Curve::Silhouette, isTwisted});
    }
    while (segment != _segments.end())
        addSegment({None, None});
}

/// Two faces of a cut, or one and a wall of the part, go on in each other there.
bool ShapeBuilder::IsFlat(const EdgeTable::Edge& edge) const
{
    // The cosine of about 11 degrees.
    constexpr float Smooth = 0.98f;
    const auto [first, second] = edge.triangles;
    return second != None && _shape.normals[first] * _shape.normals[second] > Smooth;
}

/// A side in which the surface turns. Seen level, the silhouette of a surface that is almost flat runs between triangles that
/// hardly part.
void ShapeBuilder::AddFold(const Shape::Side& side)
{
    // For normals of length one the distance nearly equals a small angle in radians: 1 degree
    // gives 0.01745. Below Rounding the triangles count as one plane and no side is added.
    constexpr float Rounding = 1e-6f, Flat = 1e-4f; // how far the normals part: next to the angle
    const QRTMathVectorf &first = _shape.normals[side.triangles[0]], &ofSecond = _shape.normals[side.triangles[1]];
    if (first == QRTMathVectorf() || ofSecond == QRTMathVectorf())
        return;
    const QRTMathVectorf second = side.isTwisted ? -ofSecond : ofSecond;
    const float turn = (second - first).Length();
    if (turn >= Rounding)
        _shape.sides.push_back(side);
    // A sharp turn is far above Rounding, so the side at the back is the one just added. A sharp
    // side is no bend.
    if (QRTInternal::IsSharp(first, second))
        _shape.sides.back().curve = _ofSharpSides;
    else
        _bends.push_back({side, turn < Flat ? 0 : turn});
}

/// Whether the surface takes a sharp turn within itself there, as a tube does in a mitre: both triangles reach far beyond the same
/// end of the side. Where it looks up or down its normals hardly part.
bool ShapeBuilder::IsMitre(const Shape::Side& side) const
{
    const QRTMathVector from(_shape.points[side.from]), way = QRTMathVector(_shape.points[side.to]) - from;
    const double length = way.Length();
    std::array<QRTMathVector2D, 2> arms; // along the side, from its nearer end, and away from it
    for (const int i : {0, 1}) {
        const QRTMathVector toCorner = QRTMathVector(_shape.points[_shape.GetApex(side.triangles[i], side)]) - from;
        const double place = toCorner * way / length;
        // The first number is 0 between the ends, negative before the first and positive beyond
        // the last; the second is the distance from the line of the side.
        arms[i] = {place - std::clamp(place, 0., length), (toCorner ^ way).Length() / length};
    }
    // Compares the cosine between one arm and the other continued across the side. For arms (3, 1)
    // and (3, 1) it is (1 - 9) / 10, a mitre; for (3, 1) and (-3, 1) it is 10 / 10, a straight
    // band cut aslant.
    return arms[0].y * arms[1].y - arms[0].x * arms[1].x <
           QRTInternal::LeastCosineOfSmooth * arms[0].Length() * arms[1].Length();
}

/// Where the triangles on both sides are flat the surface isn't round, nor is it across a mitre.
void ShapeBuilder::ForgetKinks()
{
    // Kinks were noted in the direction of their triangle. Both ends and list are sorted so that a
    // side is found whichever way it was noted.
    for (std::array<std::uint32_t, 2>& kink : _kinks)
        std::ranges::sort(kink);
    std::ranges::sort(_kinks);
    std::erase_if(_bends, [&](const Bend& bend) {
        const std::array<std::uint32_t, 2> side{bend.side.from, bend.side.to};
        // Each of the two triangles may have noted the side, so a single entry means that just one
        // of them is flat there. The bend goes, but the side stays in the shape.
        return std::ranges::equal_range(_kinks, side).size() > 1 || (bend.turn > 0 && IsMitre(bend.side));
    });
}

float ShapeBuilder::GetLength(const Shape::Side& side) const
{
    return (_shape.points[side.to] - _shape.points[side.from]).Length();
}

// Twice the area over the length of the side is the width of a triangle across it. A bend with a
// turn of 0 must not be asked.
float ShapeBuilder::GetRadius(const Bend& bend) const
{
    const auto [first, second] = bend.side.triangles;
    const float length = GetLength(bend.side);
    return QRTInternal::GetRadius(_sizes[first] / length, _sizes[second] / length, bend.turn);
}

/// Where a rod bends, its own axis is the nearest one.
void ShapeBuilder::FindAxes()
{
    for (const Bend& bend : _bends) {
        // Flat bends have no radius and so no axis.
        if (bend.turn == 0)
            continue;
        const auto [first, second] = bend.side.triangles;
        const QRTMathVectorf toOther = _shape.points[_shape.GetApex(second, bend.side)] - _shape.points[bend.side.from];
        QRTMathVectorf toAxis = _shape.normals[first] + _shape.normals[second] * (bend.side.isTwisted ? -1.f : 1.f);
        const float ahead = _shape.normals[first] * toOther;
        // The sum of the normals points along the middle between them and is scaled to the radius.
        // If the second triangle rises ahead of the first one's normal the surface is hollow, and
        // the axis lies on that side; otherwise the sign turns the vector inwards.
        toAxis *= std::copysign(GetRadius(bend) / toAxis.Length(), ahead);
        // Both lists stay empty in a shape without round bends, so readers have to check the size.
        _shape.toAxis.resize(_shape.points.size());
        _isAxisAhead.resize(_shape.points.size());
        for (const std::uint32_t point : {bend.side.from, bend.side.to})
            if (QRTMathVectorf& known = _shape.toAxis[point];
                known == QRTMathVectorf() || toAxis.SquaredLength() < known.SquaredLength()) {
                // A zero vector means that nothing is known yet. Of several axes at a point the
                // shortest distance stays, along with its direction, as the two belong together.
                known = toAxis;
                _isAxisAhead[point] = ahead > 0; // where the normals lead
            }
    }
}

/// Their borders show, however narrow they are.
void ShapeBuilder::ForgetAxesOfHoles()
{
    if (!_shape.isClosed)
        return;
    // Where the normals point outwards, an axis ahead of them lies outside the material, as in a
    // bore. In a shape that is inside out the same holds for an axis behind them.
    for (std::size_t i = 0; i < _shape.toAxis.size(); ++i)
        if (_isAxisAhead[i] != _shape.isInsideOut)
            _shape.toAxis[i] = {};
}

/// Across a smooth side the surface is round, unless one facet is flat there: by its normals, or because it is far larger than its
/// neighbour and ends in a rounding, as the stretches of a belt do. But where the neighbour bends no more on its other side, both
/// follow a circle that was divided unevenly. Both triangles of a facet lie as far from the surface: those of a cone have one long
/// side and a short one.
void ShapeBuilder::FindSags()
{
    constexpr float MostBesideRounding = 1.6f, MostInCircle = 6; // widths of the neighbour
    constexpr float Alike = 0.7f, Coarsest = 0.75f;              // angle in a circle
    // Each bend is used twice, once from either triangle, so the functions passed in write to the
    // first number alone.
    const auto forEachUse = [&](bool areFlat, auto use) {
        for (const Bend& bend : _bends)
            if ((bend.turn == 0) == areFlat)
                for (const int i : {0, 1})
                    use(bend, bend.side.triangles[i], bend.side.triangles[1 - i]);
    };
    // Has to be complete before the next pass, which compares a radius with the smallest one of
    // the neighbour, its other sides included.
    std::vector<float> own(_shape.triangles.size(), HUGE_VALF); // the smallest radius of each triangle
    forEachUse(false, [&](const Bend& bend, std::uint32_t triangle, std::uint32_t) {
        own[triangle] = std::min(own[triangle], GetRadius(bend));
    });
    std::vector<Shape::Sag> sags(_shape.triangles.size());
    std::ranges::transform(_shape.facets, sags.begin(),
                           [](const Shape::Facet& facet) { return Shape::Sag{.isRolled = facet.isRolled}; });
    forEachUse(false, [&](const Bend& bend, std::uint32_t triangle, std::uint32_t other) {
        if (_shape.facets[triangle].isFlat && !_shape.facets[other].isFlat)
            return;
        // The first part is the angle that the triangle itself would take of the circle, shared
        // out by width: equal widths give just the turn. The second part holds as long as the
        // neighbour bends hardly more sharply elsewhere.
        const bool isCircle = 2 * bend.turn * _sizes[triangle] < Coarsest * (_sizes[triangle] + _sizes[other]) &&
                              Alike * GetRadius(bend) < own[other];
        const float length = GetLength(bend.side), ofOther = _sizes[other] / length;
        // Beside a neighbour 2 wide, a triangle 100 wide counts as 3.2 if it ends in a rounding
        // and as 12 if both follow a circle.
        const float width =
            std::min(_sizes[triangle] / length, (isCircle ? MostInCircle : MostBesideRounding) * ofOther);
        const QRTMathVectorf toOther = _shape.points[_shape.GetApex(other, bend.side)] - _shape.points[bend.side.from];
        // If the neighbour falls away behind the normal the surface bulges above the triangle,
        // otherwise it lies below.
        float& sag = _shape.normals[triangle] * toOther < 0 ? sags[triangle].above : sags[triangle].below;
        // The height of an arc over its chord, about width times angle over 8. Widths of 2 and 2
        // with a turn of 0.1 give 4 / 4 * 0.1 / 4 = 0.025.
        sag = std::max(sag, width * width / (width + std::min(width, ofOther)) * bend.turn / 4);
    });
    _shape.sags = sags;
    // Sags of 0.02 and 0.03 in one facet both become 0.03, while a 0 stays: a triangle found flat
    // on that side isn't made round by its neighbour.
    const auto raise = [](float& sag, float beside) {
        if (sag > 0)
            sag = std::max(sag, beside);
    };
    // Reads from the local copy and writes to the shape, so a sag moves on by one triangle and the
    // order of the bends doesn't matter. Where the neighbour is twisted its above is this one's
    // below.
    forEachUse(true, [&](const Bend& bend, std::uint32_t triangle, std::uint32_t other) {
        const Shape::Sag& sag = sags[other];
        raise(_shape.sags[triangle].above, bend.side.isTwisted ? sag.below : sag.above);
        raise(_shape.sags[triangle].below, bend.side.isTwisted ? sag.above : sag.below);
        _shape.sags[triangle].isRolled &= sag.isRolled;
    });
}

void ShapeBuilder::MakeClusters()
{
    constexpr std::uint32_t Size = 64;
    const auto triangleCount = static_cast<std::uint32_t>(_shape.triangles.size());
    // Rounded up: 130 triangles take three clusters, which begin at 0, 64 and 128. Lines without
    // triangles get clusters of their own behind these.
    const std::uint32_t withTriangles = (triangleCount + Size - 1) / Size;
    std::vector<Shape::Cluster>& clusters = _shape.clusters;
    clusters.resize(withTriangles);
    std::uint32_t lineCount = 0; // beside the surface
    for (const Shape::Side& side : _shape.sides) {
        const bool isLine = side.triangles[0] == None;
        const std::uint32_t number = isLine ? withTriangles + lineCount++ / Size : side.triangles[0] / Size;
        if (number == clusters.size())
            clusters.emplace_back();
        ++clusters[number].sides;
        if (isLine) {
            clusters[number].box.Add(_shape.points[side.from]);
            clusters[number].box.Add(_shape.points[side.to]);
        }
    }
    // The end mark. Its counts are the totals, so that the last real cluster has an end too.
    clusters.emplace_back();
    for (std::uint32_t i = 0, sum = 0; i < clusters.size(); ++i) {
        clusters[i].triangles = std::min(i * Size, triangleCount);
        // Counts become ends here. Counts of 3 and 2 with the end mark give 3, 5 and 5.
        clusters[i].sides = sum += clusters[i].sides;
    }
    std::vector<Shape::Side> sorted(_shape.sides.size());
    // Each side steps its cluster's end back by one, so that in the end the number is the
    // cluster's beginning: 3, 5, 5 becomes 0, 3, 5. Running backwards keeps the order within a
    // cluster and lets lineCount retrace the numbers of the first pass.
    for (std::size_t i = sorted.size(); i-- > 0;) { // fills each cluster from its end on
        const std::uint32_t triangle = _shape.sides[i].triangles[0];
        const std::uint32_t number = triangle == None ? withTriangles + --lineCount / Size : triangle / Size;
        sorted[--clusters[number].sides] = _shape.sides[i];
    }
    _shape.sides = std::move(sorted);
    for (std::uint32_t t = 0; t < triangleCount; ++t)
        for (const std::uint32_t point : _shape.triangles[t])
            clusters[t / Size].box.Add(_shape.points[point]);
    _shape.rooms.resize((clusters.size() + Shape::ClustersInRoom - 1) / Shape::ClustersInRoom);
    // The end mark is left out, as it encloses nothing.
    for (std::size_t i = 0; i + 1 < clusters.size(); ++i) {
        _shape.rooms[i / Shape::ClustersInRoom].Add(clusters[i].box);
    }
}

void ShapeBuilder::Measure()
{
    for (const Shape::Sag& sag : _shape.sags)
        _shape.largestSag = std::max(_shape.largestSag, sag.GetLargest());
    // Curves that were added separately count as smooth once one of their sides borders on
    // something round. The outline curves keep the status given in SetLook.
    for (const Shape::Side& side : _shape.sides)
        if (side.curve > Curve::FreeSides && _shape.GetSag(side) > 0)
            _shape.curves[side.curve].status = QRTTessCurve;
    if (!_shape.isClosed)
        return;
    // Six times the enclosed volume, with a sign: a unit cube gives 6, or -6 if its triangles face
    // inwards. Measuring from a point of the shape keeps the terms small when it lies far from the
    // origin.
    double volume = 0;
    const QRTMathVector origin(_shape.points.front());
    for (const Shape::Triangle& triangle : _shape.triangles)
        volume += (QRTMathVector(_shape.points[triangle[0]]) - origin) * GetCross(triangle);
    _shape.isInsideOut = volume < 0;
    // Without volume there is no inside, and the shape counts as open from here on.
    _shape.isClosed = volume != 0;
    _shape.isConvex = _shape.isClosed && IsConvex();
}

/// Small shapes alone are looked at: of large ones many lines are hidden by others anyway.
bool ShapeBuilder::IsConvex() const
{
    constexpr std::size_t FewTriangles = 256;
    constexpr double Flat = 1e-6; // of the size
    const bool isPartlyGlass = 0 < _shape.firstGlass && _shape.firstGlass < _shape.triangles.size();
    const auto isFree = [](const Shape::Side& side) { return side.triangles[0] == None || side.triangles[1] == None; };
    // The cost is triangles times points, hence the limit. A shape that is all glass or all opaque
    // may pass, but a single line or open side rules it out.
    if (isPartlyGlass || _shape.triangles.size() > FewTriangles || std::ranges::any_of(_shape.sides, isFree))
        return false;
    // Points may rise above a plane by a millionth of the diagonal of the box, or rounding would
    // spoil flat faces with several triangles.
    const double highest = Flat * QRTMathVector(_shape.box.high - _shape.box.low).Length();
    for (std::size_t t = 0; t < _shape.triangles.size(); ++t) {
        const QRTMathVector outwards = QRTMathVector(_shape.normals[t]) * (_shape.isInsideOut ? -1 : 1);
        const QRTMathVector corner(_shape.points[_shape.triangles[t][0]]);
        const auto liesAbove = [&](const QRTMathVectorf& point) {
            return (QRTMathVector(point) - corner) * outwards > highest;
        };
        // A sliver has no direction to test against, so the answer is no rather than a guess.
        if (_shape.normals[t] == QRTMathVectorf() || std::ranges::any_of(_shape.points, liesAbove))
            return false;
    }
    return true;
}

} // namespace HiddenLines
