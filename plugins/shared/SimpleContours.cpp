/*
 * Splits the inside of contours that neither touch nor cross into triangles, in one pass over
 * their points from left to right. FillSimpleContours hands the contours to a sweep, which links
 * the points of each to their neighbours, sorts them all and passes them one by one. At a point
 * two lines begin, one goes on or two end, and triangles are cut off as soon as the chain of
 * points beside it allows. A sign that contours meet stops the pass, and the caller gets an empty
 * list in place of half a filling.
 */
#include "shared/SimpleContours.h"

#include <algorithm>
#include <deque>
#include <set>
#include <utility>

namespace QRTInternal {

namespace {

/// Goes over the points from left to right, and upwards where they stand above each other. The lines that it has
/// reached are in order, and above every second one is a region to fill. Of each it keeps the chain of points, from the
/// bottom to the top, that parts what is filled from what is not yet.
class Sweep
{
public:
    Sweep(const float* points, std::size_t count) : _points(points), _neighbours(count), _places(count) {}

    void AddContour(std::int32_t first, std::int32_t size)
    {
        std::vector<std::int32_t> contour; // without points that are given again, as the first one often is
        for (std::int32_t point = first; point < first + size; ++point)
            if (contour.empty() || !IsSame(contour.back(), point))
                contour.push_back(point);
        while (contour.size() > 1 && IsSame(contour.front(), contour.back()))
            contour.pop_back();
        // Fewer than three points hold no area. A contour left out here never enters the order, so
        // the sweep does not ask for its neighbours.
        if (contour.size() < 3)
            return;
        for (std::size_t i = 0; i < contour.size(); ++i) {
            const std::int32_t from = contour[i], to = contour[(i + 1) % contour.size()];
            _neighbours[from].next = to;
            _neighbours[to].previous = from;
        }
        _order.insert(_order.end(), contour.begin(), contour.end());
    }

    /// False where contours touch or cross.
    bool Run()
    {
        // Sorting puts equal points next to each other, so a point that two contours share, or one
        // visits twice, is found before any line is made.
        std::ranges::sort(_order, [this](std::int32_t a, std::int32_t b) { return IsLeft(a, b); });
        return std::ranges::adjacent_find(_order, [this](std::int32_t a, std::int32_t b) { return IsSame(a, b); }) ==
                   _order.end() &&
               std::ranges::all_of(_order, [this](std::int32_t point) { return Pass(point); });
    }

    std::vector<std::int32_t> triangles;

private:
    struct Neighbours
    {
        std::int32_t previous, next;
    };
    struct Link
    {
        std::int32_t point;
        Link *below, *above;
    };
    struct Chain
    {
        Link *bottom = nullptr, *top = nullptr;
        Link* last = nullptr; ///< the one farthest to the right
    };
    // Runs from its left point to its right one, whichever way the contour goes; a vertical one
    // runs upwards. The chain has a meaning only while isFilledAbove is set.
    struct Line
    {
        std::int32_t from, to;
        bool isFilledAbove;
        Chain chain = {}; ///< of the region above it
    };
    struct IsLower
    {
        const Sweep* sweep;
        bool operator()(const Line* a, const Line* b) const { return sweep->BeginsLower(*a, *b); }
    };
    using Place = std::set<Line*, IsLower>::iterator;

    const float* Get(std::int32_t point) const { return _points + 2 * static_cast<std::size_t>(point); }
    bool IsSame(std::int32_t a, std::int32_t b) const { return std::equal(Get(a), Get(a) + 2, Get(b)); }
    bool IsLeft(std::int32_t a, std::int32_t b) const
    {
        return std::lexicographical_compare(Get(a), Get(a) + 2, Get(b), Get(b) + 2);
    }
    /// Above 0 where the way over these points turns left.
    double GetTurn(std::int32_t a, std::int32_t b, std::int32_t c) const
    {
        // Twice the signed area of the triangle: (0,0), (1,0), (0,1) gives 1, and points on one
        // line give 0.
        const float *p = Get(a), *q = Get(b), *r = Get(c);
        return (double(q[0]) - p[0]) * (double(r[1]) - p[1]) - (double(q[1]) - p[1]) * (double(r[0]) - p[0]);
    }
    bool BeginsLower(const Line& a, const Line& b) const
    {
        // Lines from one point are ordered by their directions. Otherwise the start farther to the
        // right is measured against the other line, because only from there on do both lines
        // exist.
        if (a.from == b.from)
            return GetTurn(a.from, a.to, b.to) > 0;
        return IsLeft(a.from, b.from) ? GetTurn(a.from, a.to, b.from) > 0 : GetTurn(b.from, b.to, a.from) < 0;
    }
    bool EndsLower(const Line& a, const Line& b) const
    {
        // Lines may share their right end, where End takes both out. Otherwise the end that comes
        // first must lie strictly on its own side, so touching fails too.
        if (a.to == b.to)
            return true;
        return IsLeft(a.to, b.to) ? GetTurn(b.from, b.to, a.to) < 0 : GetTurn(a.from, a.to, b.to) > 0;
    }
    /// Lines that become neighbours must not meet: those that do are neighbours before.
    bool IsFree(Place upper) const
    {
        if (upper == _lines.begin() || upper == _lines.end())
            return true;
        const Line &a = **std::prev(upper), &b = **upper;
        return BeginsLower(a, b) && EndsLower(a, b);
    }

    bool Pass(std::int32_t point)
    {
        const auto [previous, next] = _neighbours[point];
        const bool wasPrevious = IsLeft(previous, point), wasNext = IsLeft(next, point);
        // A line is kept under the point whose next one is its other end. On the way from previous
        // to next the new line is therefore filed under this point, on the way back under
        // previous.
        if (wasPrevious != wasNext)
            return wasPrevious ? GoOn(_places[previous], point, next, point)
                               : GoOn(_places[point], point, previous, previous);
        return wasPrevious ? End(_places[previous], _places[point], point) : Begin(point, previous, next);
    }

    bool GoOn(Place place, std::int32_t point, std::int32_t to, std::int32_t side)
    {
        Line& line = **place;
        // The line changes inside the ordered set without being taken out. Its rank stays right
        // because the new piece starts where the old one ended, as long as it keeps clear of both
        // neighbours, which the return checks.
        line.from = point;
        line.to = to;
        _places[side] = place;
        // A line with nothing filled above it has a filled region right below, so the line before
        // it exists and owns the chain.
        if (line.isFilledAbove)
            AddBelow(line.chain, point);
        else
            AddAbove((*std::prev(place))->chain, point);
        return IsFree(place) && IsFree(std::next(place));
    }

    bool Begin(std::int32_t point, std::int32_t previous, std::int32_t next)
    {
        const auto [a, isNew] = _lines.insert(&_allLines.emplace_back(Line{point, previous, false}));
        const auto [b, isOther] = _lines.insert(&_allLines.emplace_back(Line{point, next, false}));
        // The set refuses a line that it can't tell from another: the point lies on a line already
        // there, or both new lines run in the same direction.
        if (!isNew || !isOther)
            return false;
        _places[previous] = a;
        _places[point] = b;
        const Place lower = std::next(a) == b ? a : b, upper = std::next(lower);
        if (upper != a && upper != b)
            return false;
        if (lower == _lines.begin() || !(*std::prev(lower))->isFilledAbove) {
            Link* const link = MakeLink(point);
            (*lower)->isFilledAbove = true;
            (*lower)->chain = {link, link, link};
        } else { // a hole parts the region where the last point sees it
            Chain &below = (*std::prev(lower))->chain, &above = (*upper)->chain;
            (*upper)->isFilledAbove = true;
            // The chain is cut at its last point. The part up to it stays with the region below,
            // and a copy of it starts the part above. Both then take the new point, so the two
            // regions share the edge between these points.
            Link* const last = below.last;
            Link* const copy = MakeLink(last->point);
            above = {copy, last == below.top ? copy : below.top, copy};
            if (last->above)
                Join(copy, last->above);
            last->above = nullptr;
            below.top = last;
            AddAbove(below, point);
            AddBelow(above, point);
        }
        return IsFree(lower) && IsFree(std::next(upper));
    }

    bool End(Place a, Place b, std::int32_t point)
    {
        const Place lower = std::next(a) == b ? a : b, upper = std::next(lower);
        if (upper != a && upper != b)
            return false;
        // The region between the lines closes here. Once the point is added, only the two ends of
        // the chain may be left; more would mean that a part was not filled.
        if ((*lower)->isFilledAbove) {
            Chain& chain = (*lower)->chain;
            AddAbove(chain, point);
            if (chain.top->below != chain.bottom)
                return false;
        } else { // the regions below and above go on as one
            Chain &below = (*std::prev(lower))->chain, &above = (*upper)->chain;
            AddAbove(below, point);
            AddBelow(above, point);
            // Both chains now have a link for this point. The one of the lower chain stays, and
            // the upper chain goes on from the link above its own.
            Join(below.top, above.bottom->above);
            below.top = above.top;
        }
        _lines.erase(lower);
        return IsFree(_lines.erase(upper));
    }

    Link* MakeLink(std::int32_t point) { return &_links.emplace_back(Link{point, nullptr, nullptr}); }
    static void Join(Link* below, Link* above)
    {
        below->above = above;
        above->below = below;
    }

    /// Fills what the point sees from the top of the chain on, and becomes that.
    void AddAbove(Chain& chain, std::int32_t point)
    {
        // Stops at the first corner that is flat or bends the wrong way. That corner waits in the
        // chain for a later point.
        for (const Link* next; (next = chain.top->below) && Fill(next->point, point, chain.top->point);)
            chain.top = chain.top->below;
        Link* const link = MakeLink(point);
        Join(chain.top, link);
        chain.top = chain.last = link;
    }
    void AddBelow(Chain& chain, std::int32_t point)
    {
        for (const Link* next; (next = chain.bottom->above) && Fill(chain.bottom->point, point, next->point);)
            chain.bottom = chain.bottom->above;
        Link* const link = MakeLink(point);
        Join(link, chain.bottom);
        chain.bottom = chain.last = link;
    }
    // The square (0,0), (1,0), (1,1), (0,1) is passed in the order 1, 4, 2, 3: point 2 gives the
    // triangle 1, 2, 4 through AddBelow, and point 3 gives 2, 3, 4 through AddAbove.
    bool Fill(std::int32_t a, std::int32_t b, std::int32_t c)
    {
        if (GetTurn(a, b, c) <= 0)
            return false;
        triangles.insert(triangles.end(), {a + 1, b + 1, c + 1});
        return true;
    }

    const float* const _points;
    std::vector<Neighbours> _neighbours;
    std::vector<std::int32_t> _order;
    // A deque leaves its elements in place while it grows, which the pointers in the set rely on;
    // the same goes for the links.
    std::deque<Line> _allLines;
    // The order asks this very sweep for its points, so a sweep must not be copied or moved.
    std::set<Line*, IsLower> _lines{IsLower{this}};
    std::vector<Place> _places; // of the line from each point to the next one of its contour
    std::deque<Link> _links;
};

} // namespace

std::vector<std::int32_t> FillSimpleContours(const float* points, int contours, const std::int32_t* sizes,
                                             std::size_t count, const std::vector<bool>* counts)
{
    Sweep sweep(points, count);
    // Contours that don't count still move the start on, so points keep their numbers in the whole
    // array.
    for (std::int32_t i = 0, first = 0; i < contours; first += std::max(sizes[i], 0), ++i)
        if (!counts || (*counts)[static_cast<std::size_t>(i)])
            sweep.AddContour(first, sizes[i]);
    if (!sweep.Run())
        return {};
    return std::move(sweep.triangles);
}

} // namespace QRTInternal
