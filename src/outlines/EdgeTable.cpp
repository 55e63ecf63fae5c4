/*
 * Finds which triangles of a mesh share each edge, and whether the mesh is closed. FindEdges sorts
 * the sides of all triangles by their end points: two uses of a side make an edge, more go to
 * AddPairs, and a single one stays open. Zip then matches open sides whose points differ but lie
 * within the tolerance, splits longer ones where shorter ones end, and records joined points and
 * stops. Only after that can the constructor renumber and sort the edges, since Zip works with the
 * original point numbers.
 */
#include "outlines/EdgeTable.h"

#include "geometry/PointRounding.h"
#include "outlines/PointNumbers.h"
#include "threads/ForAll.h"

#include <cmath>
#include <numeric>
#include <tuple>
#include <utility>

namespace QRTInternal {

/// Closes open sides from a point that two of them share, as far as they run along each other. Of layers that lie upon each other,
/// as paint does, each keeps its border.
class EdgeTable::Zip
{
public:
    // The places have to be known before the ends are chained, as GetPlace reads them. Each place
    // gets a linked list of the ends in it: _first holds the end added last, and _next leads to
    // those added before, up to Missing.
    Zip(EdgeTable& table, std::span<const std::pair<std::uint32_t, Use>> open, float tolerance)
        : _table(table),
          _tolerance(tolerance),
          _places(table._points.size(), Missing),
          _first(table._points.size(), Missing)
    {
        _sides.reserve(open.size());
        for (const auto& [low, use] : open) {
            // Restores the direction in which the triangle runs: a turned use with low 3 and high
            // 8 becomes {8, 3}.
            const std::array ends = use.isTurned ? std::array{use.high, low} : std::array{low, use.high};
            _sides.push_back({ends, ends, use.triangle});
        }
        FindPlaces();
        _next.resize(2 * _sides.size());
        for (std::uint32_t end = 0; end < _next.size(); ++end)
            _next[end] = std::exchange(_first[GetPlace(end)], end);
    }

    void Close()
    {
        // Sides that find partners become edges between two triangles. What is still open
        // afterwards is a border, perhaps only the rest of a longer side, and gets an edge with
        // Missing as its second triangle.
        for (std::uint32_t end = 0; end < _next.size(); ++end)
            CloseFrom(end);
        for (const Side& side : _sides)
            if (side.isOpen)
                AddEdge(side.ends[0], side.ends[1], {side.triangle, Missing}, false);
    }

private:
    struct Side
    {
        std::array<std::uint32_t, 2> ends;  // of what is open, as its triangle runs …
        std::array<std::uint32_t, 2> whole; // … and of all of it
        std::uint32_t triangle;
        bool isOpen = true;
    };
    // An end of a side is a number too: twice that of the side, and one more where the triangle runs to it.

    Side& GetSide(std::uint32_t end) { return _sides[end / 2]; }
    std::uint32_t& GetPoint(std::uint32_t end) { return _sides[end / 2].ends[end % 2]; }
    std::uint32_t GetPlace(std::uint32_t end) { return _places[GetPoint(end)]; }
    // Leads away from the given end to the other one of its side. The lowest bit tells the two
    // apart, so end ^ 1 is the opposite end: 6 and 7 both belong to side 3.
    QRTMathVectorf GetWay(std::uint32_t end)
    {
        return _table._points[GetPoint(end ^ 1)] - _table._points[GetPoint(end)];
    }

    void FindPlaces()
    {
        PlaceNumbers places(_tolerance);
        for (Side& side : _sides) {
            for (const std::uint32_t point : side.ends)
                if (_places[point] == Missing)
                    _places[point] = places.Find(_table._points[point]);
            // A side this short has no direction to compare. Its ends become one point and it gets
            // no edge.
            if (_places[side.ends[0]] == _places[side.ends[1]]) {
                Join(side.ends[0], side.ends[1]);
                side.isOpen = false;
            }
        }
    }

    /// Both triangles lie on one side of their common way.
    bool AreLayers(std::uint32_t end, std::uint32_t other)
    {
        // Both normals are taken along the same way, so they tell on which side of it each
        // triangle lies, however the triangle runs. A flat surface that goes on across the side
        // gives -1, two layers upon each other give 1.
        constexpr float Alike = 0.99f; // cosine
        const auto getNormal = [&](std::uint32_t of) {
            return _table.GetNormal(GetSide(of).triangle, GetPoint(end), GetPoint(end ^ 1));
        };
        return getNormal(end) * getNormal(other) > Alike;
    }

    /// The end of another open side that runs the same way from there. Damaged bodies may have thousands in one point.
    std::uint32_t FindPartner(std::uint32_t end)
    {
        // Closed and moved ends count as looks too, so the limit bounds the walk through the list
        // and not just the number of candidates.
        constexpr int MostLooks = 100;
        const QRTMathVectorf way = GetWay(end);
        float least = _tolerance;
        std::uint32_t partner = Missing;
        int looks = 0;
        for (std::uint32_t other = _first[GetPlace(end)]; other != Missing && looks < MostLooks; other = _next[other]) {
            ++looks;
            // An end that CloseFrom has moved stays in the list of its old place, so its present
            // place has to be compared. The last test keeps a side from being its own partner.
            if (!GetSide(other).isOpen || GetPlace(other) != GetPlace(end) || other / 2 == end / 2)
                continue;
            const QRTMathVectorf ofOther = GetWay(other);
            const float longest = std::sqrt(std::max(way * way, ofOther * ofOther));
            // The distance of the shorter side's far end from the line of the longer one. For (10,
            // 0, 0) and (4, 0.1, 0) the cross product has length 1, and 1 / 10 gives 0.1. Far ends
            // in one place count as no distance at all.
            const float apart = GetPlace(other ^ 1) == GetPlace(end ^ 1) ? 0 : (way ^ ofOther).Length() / longest;
            if (way * ofOther > 0 && apart <= least && !AreLayers(end, other)) {
                least = apart;
                partner = other;
            }
        }
        return partner;
    }

    /// The longer side goes on from where the shorter one ends, and meets the next one.
    void CloseFrom(std::uint32_t end)
    {
        std::uint32_t other = Missing;
        while (GetSide(end).isOpen && (other = FindPartner(end)) != Missing) {
            // From here on `end` belongs to the longer side, which may be the partner, so the loop
            // goes on with whichever side has something left. Each pass closes at least the
            // shorter one, which makes the loop end.
            if (GetWay(end).SquaredLength() < GetWay(other).SquaredLength())
                std::swap(end, other);
            Side &longer = GetSide(end), &shorter = GetSide(other);
            const std::uint32_t from = GetPoint(end), to = GetPoint(other ^ 1);
            // Neighbours that are turned alike run through a common side in opposite directions:
            // one begins at the shared place and the other ends there. Equal lowest bits mean that
            // both begin or both end there, so the edge is twisted.
            AddEdge(from, to, {longer.triangle, shorter.triangle}, end % 2 == other % 2);
            Join(from, GetPoint(other));
            shorter.isOpen = false;
            if (GetPlace(other ^ 1) == GetPlace(end ^ 1)) {
                Join(to, GetPoint(end ^ 1));
                longer.isOpen = false;
            } else {
                // A side of length 10 that meets one of length 4 gets a stop at 4, and its
                // remaining 6 look for a partner from there. The stop names the whole side, since
                // `ends` is shortened by the next line.
                _table._stops.push_back({longer.triangle, longer.whole, to});
                GetPoint(end) = to;
            }
        }
    }

    void AddEdge(std::uint32_t from, std::uint32_t to, const std::array<std::uint32_t, 2>& triangles, bool isTwisted)
    {
        _table._edges.push_back({{from, to}, triangles, isTwisted});
        _table._isClosed = _table._isClosed && triangles[1] != Missing && !isTwisted;
    }

    /// The first of them stands for both.
    void Join(std::uint32_t point, std::uint32_t other)
    {
        std::vector<std::uint32_t>& joined = _table._joined;
        if (point == other)
            return;
        // The table is made at the first real join. While it is empty, the constructor knows that
        // no point number has changed.
        if (joined.empty()) {
            joined.resize(_table._points.size());
            std::iota(joined.begin(), joined.end(), 0);
        }
        const auto find = [&joined](std::uint32_t number) {
            // Each step also lets the number skip one link, which keeps the chains short for later
            // searches.
            while (joined[number] != number)
                number = joined[number] = joined[joined[number]];
            return number;
        };
        const auto [first, second] = std::minmax({find(point), find(other)});
        // The smaller number becomes the root, so links only lead downwards. The constructor
        // relies on this when it resolves all of them in one ascending pass: with 7 to 5 and 5 to
        // 2, 5 is done before 7 looks there.
        joined[second] = first;
    }

    EdgeTable& _table;
    const float _tolerance;
    std::vector<Side> _sides;
    std::vector<std::uint32_t> _places; // of points: one for all that lie next to each other
    std::vector<std::uint32_t> _first;  // end in a place …
    std::vector<std::uint32_t> _next;   // … and that after each end
};

EdgeTable::EdgeTable(std::span<const QRTMathPointf> points, std::span<const Triangle> triangles, float tolerance,
                     std::span<const std::uint8_t> sides)
    : _points(points), _triangles(triangles), _isClosed(!triangles.empty())
{
    const std::vector<std::pair<std::uint32_t, Use>> open = FindEdges(sides);
    if (open.empty())
        return;
    // Even with a tolerance of 0, points may differ by the rounding of their coordinates. There is
    // at least one point here, because there is an open side.
    const float rounding = GetRoundingOfPoints({points.front().Data(), 3 * points.size()});
    const auto paired = static_cast<std::ptrdiff_t>(_edges.size());
    Zip(*this, open, std::max(tolerance, rounding)).Close();
    for (std::uint32_t& point : _joined)
        point = _joined[point]; // each stands behind the one that it became
    for (Edge& edge : _edges) {
        if (!_joined.empty())
            edge.ends = {_joined[edge.ends[0]], _joined[edge.ends[1]]};
        if (edge.ends[0] > edge.ends[1])
            std::swap(edge.ends[0], edge.ends[1]);
    }
    // Joining can bring both ends of an edge together, and such an edge has no length left.
    std::erase_if(_edges, [](const Edge& edge) { return edge.ends[0] == edge.ends[1]; });
    // Without joins the edges from FindEdges are still in order and none of them was erased, so
    // `paired` still marks where those of Zip begin, and merging is enough. Joins change the
    // numbers, which calls for a full sort.
    if (_joined.empty()) {
        std::ranges::sort(_edges.begin() + paired, _edges.end(), {}, &Edge::ends);
        std::ranges::inplace_merge(_edges, _edges.begin() + paired, {}, &Edge::ends);
    } else
        std::ranges::sort(_edges, {}, &Edge::ends);
    // Zip may work along a side from either end. Sorting by the distance from its start puts the
    // stops of each side in the order in which its triangle passes them.
    std::ranges::sort(_stops, {}, [&](const Stop& stop) {
        return std::tuple(stop.triangle, stop.side, (points[stop.point] - points[stop.side[0]]).SquaredLength());
    });
}

QRTMathVectorf EdgeTable::GetNormal(std::uint32_t triangle, std::uint32_t from, std::uint32_t to) const
{
    QRTMathVectorf toMiddle;
    // The sum is three times the way from `from` to the triangle's middle. The factor doesn't
    // matter, as the normal is normalized; its direction depends on the side of the line on which
    // the triangle lies.
    for (const std::uint32_t corner : _triangles[triangle])
        toMiddle += _points[corner] - _points[from];
    QRTMathVectorf normal = (_points[to] - _points[from]) ^ toMiddle;
    normal.Normalize();
    return normal;
}

/// Those that one triangle alone uses are the answer.
std::vector<std::pair<std::uint32_t, EdgeTable::Use>> EdgeTable::FindEdges(std::span<const std::uint8_t> sides)
{
    constexpr std::uint8_t All = 7;
    LargeVector<std::uint8_t> counts(_triangles.size()); // which sides do
    ForAllStretches(_triangles.size(), [&](std::size_t begin, std::size_t end) {
        for (std::size_t t = begin; t < end; ++t) {
            const auto [a, b, c] = _triangles[t];
            const bool hasSides = a != Missing && a != b && b != c && c != a &&
                                  !IsSliver(_points[a], _points[b] - _points[a], _points[c] - _points[a]);
            // Bit i stands for the side from corner i to the next one: 5 has bits 0 and 2, thus
            // the sides a to b and c to a. Triangles without an area take part with none.
            counts[t] = !hasSides ? 0 : sides.empty() ? All : sides[t];
        }
    });
    LargeVector<std::uint32_t> ends(_points.size() + 1); // of the uses that begin at a point
    const auto forEachUse = [&](auto use) {
        for (std::uint32_t t = 0; t < _triangles.size(); ++t)
            for (int i = 0; i < 3; ++i)
                if (counts[t] >> i & 1) {
                    const std::uint32_t from = _triangles[t][i], to = _triangles[t][(i + 1) % 3];
                    use(std::min(from, to), Use{std::max(from, to), t, from > to});
                }
    };
    forEachUse([&](std::uint32_t low, const Use&) { ++ends[low]; });
    // Turns counts into starts: 2, 0, 3 and the spare 0 become 0, 2, 2, 5, so the last entry is
    // the total. Filling then moves each start to the end of its run, giving 2, 2, 5, which the
    // loop over the points reads as `last`.
    std::exclusive_scan(ends.begin(), ends.end(), ends.begin(), std::uint32_t{0});
    LargeVector<Use> uses(ends.back());
    forEachUse([&](std::uint32_t low, const Use& use) { uses[ends[low]++] = use; });

    std::vector<std::pair<std::uint32_t, Use>> open;
    _edges.reserve(uses.size() / 2);
    auto next = uses.begin();
    for (std::uint32_t low = 0; low < _points.size(); ++low) {
        const auto last = uses.begin() + ends[low];
        std::sort(next, last, [](const Use& a, const Use& b) {
            return std::pair(a.high, std::uint32_t{a.triangle}) < std::pair(b.high, std::uint32_t{b.triangle});
        });
        while (next != last) {
            const auto first = next;
            int balance = 0;
            // Uses in opposite directions cancel out. Two that run the same way leave 2 or -2,
            // which makes their edge twisted and the mesh not closed.
            for (; next != last && next->high == first->high; ++next)
                balance += next->isTurned ? 1 : -1;
            if (next - first == 1) {
                open.emplace_back(low, *first);
                continue;
            }
            _isClosed = _isClosed && balance == 0;
            if (next - first == 2)
                _edges.push_back({{low, first->high}, {first[0].triangle, first[1].triangle}, balance != 0});
            else
                AddPairs(low, {first, next});
        }
    }
    return open;
}

/// More than two triangles meet in a side, where solids touch in an edge. Two belong together when the solid lies between
/// them: it begins at one that runs backwards, and ends at the next one round the side.
void EdgeTable::AddPairs(std::uint32_t low, std::span<const Use> uses)
{
    const QRTMathVector origin(_points[low] - QRTMathPointf());
    const auto getPlace = [&](std::uint32_t point) { return QRTMathVector(_points[point] - QRTMathPointf()) - origin; };
    const std::uint32_t high = uses[0].high;
    const auto getArm = [&](const Use& use) {
        const auto [a, b, c] = _triangles[use.triangle];
        // Equal numbers cancel out in an exclusive or, so the third corner remains: 5 ^ 2 ^ 7 ^ 2
        // ^ 5 is 7.
        return getPlace(a ^ b ^ c ^ low ^ high);
    };
    // These axes stand at right angles to the side, with the first triangle at angle 0. As x is
    // longer than y by the length of `along`, the sine part below is multiplied by that length to
    // match.
    const QRTMathVector along = getPlace(high), y = along ^ getArm(uses[0]), x = y ^ along;
    std::vector<std::pair<double, Use>> round;
    for (const Use& use : uses) {
        const QRTMathVector arm = getArm(use);
        round.emplace_back(std::atan2(arm * y * along.Length(), arm * x), use);
    }
    std::ranges::stable_sort(round, {}, [](const auto& entry) { return entry.first; });
    bool isAnyPair = false;
    for (std::size_t i = 0; i < round.size(); ++i) {
        // The angles form a circle, so the last triangle is followed by the first. With turned
        // ones at -90 and 90 degrees and others at 0 and 180, the pairs are -90 with 0 and 90 with
        // 180.
        const Use &first = round[i].second, &next = round[(i + 1) % round.size()].second;
        if (first.isTurned && !next.isTurned) {
            _edges.push_back({{low, high}, {first.triangle, next.triangle}});
            isAnyPair = true;
        }
    }
    // This happens only when all uses run the same way, since otherwise some turned one would be
    // followed by one that isn't. The first two then stand for the side, as a twisted edge.
    if (!isAnyPair)
        _edges.push_back({{low, high}, {uses[0].triangle, uses[1].triangle}, true});
}

// Gives each vertex, three floats long, the number of its place. Points are numbered first, then a
// table is built over the renumbered triangles just to learn which places its zip joins. The
// results count places and not vertices, and joins can leave gaps in them.
std::vector<std::uint32_t> FindPlaces(std::span<const float> vertices, std::span<const EdgeTable::Triangle> triangles)
{
    PointNumbers points;
    std::vector<std::uint32_t> places;
    for (std::size_t i = 0; i < vertices.size(); i += 3)
        places.push_back(points.Find(QRTMathPointf(&vertices[i])));
    std::vector<EdgeTable::Triangle> between;
    for (const auto& [a, b, c] : triangles)
        between.push_back({places[a], places[b], places[c]});
    if (const EdgeTable table(points.GetAll(), between); !table.GetJoined().empty())
        for (std::uint32_t& place : places)
            place = table.GetJoined()[place];
    return places;
}

} // namespace QRTInternal
