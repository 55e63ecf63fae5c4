/*
 * Turns a polygon into a binary tree of upright planes that tells inside from outside by the
 * even-odd rule. Sides with the whole polygon on one hand form a chain of nodes; Add divides the
 * others by lines, again and again, until no side is left in a half. Such a half is all inside or
 * all outside, so one test beside the dividing side settles it. In the nodes, above is the left of
 * a line and below its right.
 */
#include "clipping/PolygonTree.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

namespace {

struct Side
{
    QRTMathPoint from, to;

    QRTMathVector GetDirection() const { return to - from; }
};

/// The line through a side, and how far points lie to its left.
class Line
{
public:
    explicit Line(const Side& side) : _along(side.GetDirection())
    {
        // Unit length makes Measure a distance, which can be compared with GetHair.
        _along.Normalize();
        // A quarter turn counterclockwise: the direction (1, 0) gets (0, 1) as its left.
        _left = QRTMathVector(-_along.y, _along.x, 0);
        _offset = -(_left * QRTMathVector(side.from));
    }

    double Measure(const QRTMathPoint& point) const { return _left * QRTMathVector(point) + _offset; }
    double MeasureAlong(const QRTMathPoint& point) const { return _along * QRTMathVector(point); }
    QRTSectionTree::Node GetNode() const
    {
        return {{_left.x, _left.y, 0, _offset}, QRTSectionTree::Removed, QRTSectionTree::Removed};
    }

private:
    QRTMathVector _along, _left;
    double _offset;
};

/// Cuts by the lines through the sides. Those with the whole polygon on one hand come first, one below the other: a convex
/// polygon needs no more, and whoever closes solids can treat them as one.
class TreeMaker
{
public:
    explicit TreeMaker(const Polygon& polygon)
    {
        for (std::size_t i = 0; i < polygon.size(); ++i) {
            _sides.push_back({polygon[i], polygon[(i + 1) % polygon.size()]});
            // The greatest coordinate sets the scale, not the width, since rounding grows with the
            // distance from the origin.
            _size = std::max({_size, std::abs(polygon[i].x), std::abs(polygon[i].y)});
        }
        // This has to wait until _size is final. Sides between repeated points have no direction
        // to make a line of.
        std::erase_if(_sides, [&](const Side& side) { return side.GetDirection().Length() <= GetHair(); });
    }

    QRTSectionTree Make()
    {
        std::vector<Side> around, others;
        for (const Side& side : _sides)
            (IsAround(side) ? around : others).push_back(side);
        _isLarge = others.size() > Large;
        if (_isLarge) { // below all the first ones each way would be long
            others = _sides;
            around.clear();
        }
        for (const Side& side : around) {
            // The hand with the polygon leads to the node that comes next: the first node has
            // index 0 and links to 1. The other hand stays Removed.
            QRTSectionTree::Node node = Line(side).GetNode();
            (IsAnyLeft(Line(side)) ? node.above : node.below) = static_cast<std::int32_t>(_tree.nodes.size() + 1);
            _tree.nodes.push_back(node);
        }
        if (!others.empty()) {
            // Add puts its first node at nodes.size(), which is just where the last link of the
            // chain points.
            Add(others); // where the last one points
        } else if (!around.empty()) {
            // Without other sides the last link would point past the end, so an answer replaces
            // it. That need not be Kept: an outline that runs around twice is crossed twice and
            // counts as outside.
            QRTSectionTree::Node& last = _tree.nodes.back();
            const bool isLeft = last.above >= 0;
            (isLeft ? last.above : last.below) = GetState(around.back(), isLeft);
        }
        // An empty tree would keep everything, but a polygon without usable sides keeps nothing.
        if (_tree.nodes.empty())
            _tree.nodes.push_back({{1, 0, 0, 0}, QRTSectionTree::Removed, QRTSectionTree::Removed});
        // The tree is moved out, so Make is good for one call.
        return std::move(_tree);
    }

private:
    double GetHair() const { return 1e-9 * _size; }
    bool IsAnyLeft(const Line& line) const
    {
        // Starts are enough, as each side ends where the next one starts, but for the hairs left
        // out.
        return std::ranges::any_of(_sides, [&](const Side& side) { return line.Measure(side.from) > GetHair(); });
    }
    bool IsAround(const Side& side) const
    {
        const Line line(side);
        bool isLeft = false, isRight = false;
        for (const Side& other : _sides) {
            const double place = line.Measure(other.from);
            // Points within a hair of the line are on neither hand, so the side's own ends don't
            // count.
            isLeft |= place > GetHair();
            isRight |= place < -GetHair();
            if (isLeft && isRight)
                return false;
        }
        return true;
    }

    /// Beside the middle of a side: what crosses the way from there tells.
    std::int32_t GetState(const Side& side, bool isLeft) const
    {
        const Line line(side);
        const double middle = (line.MeasureAlong(side.from) + line.MeasureAlong(side.to)) / 2;
        bool isInside = false;
        for (const Side& other : _sides) {
            const double a = line.MeasureAlong(other.from) - middle, b = line.MeasureAlong(other.to) - middle;
            // A corner right on the way counts as 0, not above it. So an outline that passes
            // through there is counted once, and one that turns back there twice or not at all.
            // Different signs also keep a - b from being 0.
            if ((a > 0) == (b > 0))
                continue;
            const double from = line.Measure(other.from),
                         place = from + (line.Measure(other.to) - from) * (a / (a - b));
            // The hair leaves out the side itself and others on its line. Beside the bottom of a
            // unit square, the top crosses on the left at 1, so that is inside; on the right
            // nothing crosses.
            isInside ^= isLeft ? place > GetHair() : place < -GetHair();
        }
        return isInside ? QRTSectionTree::Kept : QRTSectionTree::Removed;
    }

    struct Halves
    {
        std::vector<Side> left, right;
    };
    Halves Cut(const std::vector<Side>& sides, const Line& line) const
    {
        Halves halves;
        for (const Side& side : sides) {
            const double a = line.Measure(side.from), b = line.Measure(side.to), hair = GetHair();
            // The node itself stands for sides on its line. The chosen one goes here, and each
            // half gets at most one piece of any other, so both halves are shorter than the list
            // and Add comes to an end.
            if (std::abs(a) <= hair && std::abs(b) <= hair)
                continue;
            if (a >= -hair && b >= -hair) {
                halves.left.push_back(side);
            } else if (a <= hair && b <= hair) {
                halves.right.push_back(side);
            } else {
                // Here the ends lie on different hands, each more than a hair away. With a = 2 and
                // b = -6 the place is a quarter of the way along.
                const QRTMathPoint place = side.from + side.GetDirection() * (a / (a - b));
                (a > 0 ? halves.left : halves.right).push_back({side.from, place});
                (a > 0 ? halves.right : halves.left).push_back({place, side.to});
            }
        }
        return halves;
    }

    struct Counts
    {
        std::size_t left = 0, right = 0;
    };
    Counts CountHalves(const std::vector<Side>& sides, const Line& line) const
    {
        Counts counts;
        for (const Side& side : sides) {
            const double a = line.Measure(side.from), b = line.Measure(side.to);
            // A side that would be cut counts on both hands, one on the line on neither, just as
            // Cut hands them out.
            counts.left += std::max(a, b) > GetHair();
            counts.right += std::min(a, b) < -GetHair();
        }
        return counts;
    }

    /// Across the longer way, with as many of them on both hands.
    static Side GetMiddle(const std::vector<Side>& sides)
    {
        std::vector<double> x, y;
        for (const Side& side : sides) {
            x.push_back((side.from.x + side.to.x) / 2);
            y.push_back((side.from.y + side.to.y) / 2);
        }
        const auto getSize = [](const std::vector<double>& places) {
            const auto [least, most] = std::ranges::minmax(places);
            return most - least;
        };
        const bool isWide = getSize(x) > getSize(y);
        std::vector<double>& places = isWide ? x : y;
        // Puts the median in its place without sorting the rest: of the middles 9, 1 and 4 it is
        // 4.
        std::ranges::nth_element(places, places.begin() + static_cast<std::ptrdiff_t>(places.size() / 2));
        const double middle = places[places.size() / 2];
        return isWide ? Side{{middle, 0, 0}, {middle, 1, 0}} : Side{{0, middle, 0}, {1, middle, 0}};
    }

    /// Of some of them the one whose line cuts the fewest others. Where there are many, both halves should be small, too, and a
    /// line between them may do better.
    Side Choose(const std::vector<Side>& sides) const
    {
        constexpr std::size_t Most = 16;
        const bool areMany = _isLarge && sides.size() > Many;
        // For many sides the greater half counts twice: 40 and 45 make 85 + 45 = 130.
        const auto getWork = [&](const Counts& counts) {
            return counts.left + counts.right + (areMany ? std::max(counts.left, counts.right) : 0);
        };
        const Side* best = nullptr;
        std::size_t least = 0;
        // Tries at most 16 sides, spread over the list: of 100 every seventh, which makes 15.
        for (std::size_t i = 0; i < sides.size(); i += sides.size() / Most + 1)
            if (const std::size_t work = getWork(CountHalves(sides, Line(sides[i]))); !best || work < least) {
                best = &sides[i];
                least = work;
            }
        if (areMany) {
            const Side middle = GetMiddle(sides);
            const Counts counts = CountHalves(sides, Line(middle));
            // A line between the sides uses up none of them, so the greater half must be clearly
            // smaller than the list: of 100 sides fewer than 75. Otherwise the division might not
            // end.
            if (getWork(counts) < least && std::max(counts.left, counts.right) < sides.size() / 4 * 3)
                return middle;
        }
        return *best;
    }

    /// All in one cell.
    std::int32_t Add(const std::vector<Side>& sides)
    {
        const Side chosen = Choose(sides);
        const Halves halves = Cut(sides, Line(chosen));
        // The index is kept, not a reference, because the calls below add nodes and may move the
        // whole vector.
        const std::size_t place = _tree.nodes.size();
        _tree.nodes.push_back(Line(chosen).GetNode());
        // A chosen side was already cut to this cell, so the place beside its middle belongs to
        // the cell.
        const std::int32_t left = halves.left.empty() ? GetState(chosen, true) : Add(halves.left);
        const std::int32_t right = halves.right.empty() ? GetState(chosen, false) : Add(halves.right);
        _tree.nodes[place].above = left;
        _tree.nodes[place].below = right;
        return static_cast<std::int32_t>(place);
    }

    /// Lines between the sides are drawn as planes, too: frames with smaller polygons are quicker without them.
    static constexpr std::size_t Large = 500, Many = 64;

    std::vector<Side> _sides;
    double _size = 0;
    bool _isLarge = false;
    QRTSectionTree _tree;
};

} // namespace

QRTSectionTree MakePolygonTree(const Polygon& polygon)
{
    return TreeMaker(polygon).Make();
}

} // namespace QRTInternal
