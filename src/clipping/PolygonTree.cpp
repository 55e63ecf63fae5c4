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
        _along.Normalize();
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
            _size = std::max({_size, std::abs(polygon[i].x), std::abs(polygon[i].y)});
        }
        std::erase_if(_sides, [&](const Side& side) { return side.GetDirection().Length() <= GetHair(); });
    }

    QRTSectionTree Make()
    {
        std::vector<Side> around, others;
        for (const Side& side : _sides)
            (IsAround(side) ? around : others).push_back(side);
        for (const Side& side : around) {
            QRTSectionTree::Node node = Line(side).GetNode();
            (IsAnyLeft(Line(side)) ? node.above : node.below) = static_cast<std::int32_t>(_tree.nodes.size() + 1);
            _tree.nodes.push_back(node);
        }
        if (!others.empty()) {
            Add(std::move(others)); // where the last one points
        } else if (!around.empty()) {
            QRTSectionTree::Node& last = _tree.nodes.back();
            const bool isLeft = last.above >= 0;
            (isLeft ? last.above : last.below) = GetState(around.back(), isLeft);
        }
        if (_tree.nodes.empty())
            _tree.nodes.push_back({{1, 0, 0, 0}, QRTSectionTree::Removed, QRTSectionTree::Removed});
        return std::move(_tree);
    }

private:
    double GetHair() const { return 1e-9 * _size; }
    bool IsAnyLeft(const Line& line) const
    {
        return std::ranges::any_of(_sides, [&](const Side& side) { return line.Measure(side.from) > GetHair(); });
    }
    bool IsAround(const Side& side) const
    {
        const Line line(side);
        bool isLeft = false, isRight = false;
        for (const Side& other : _sides) {
            const double place = line.Measure(other.from);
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
            if ((a > 0) == (b > 0))
                continue;
            const double from = line.Measure(other.from),
                         place = from + (line.Measure(other.to) - from) * (a / (a - b));
            isInside ^= isLeft ? place > GetHair() : place < -GetHair();
        }
        return isInside ? QRTSectionTree::Kept : QRTSectionTree::Removed;
    }

    struct Halves
    {
        std::vector<Side> left, right;

        std::size_t GetSize() const { return left.size() + right.size(); }
    };
    Halves Cut(const std::vector<Side>& sides, const Line& line) const
    {
        Halves halves;
        for (const Side& side : sides) {
            const double a = line.Measure(side.from), b = line.Measure(side.to), hair = GetHair();
            if (std::abs(a) <= hair && std::abs(b) <= hair)
                continue;
            if (a >= -hair && b >= -hair) {
                halves.left.push_back(side);
            } else if (a <= hair && b <= hair) {
                halves.right.push_back(side);
            } else {
                const QRTMathPoint place = side.from + side.GetDirection() * (a / (a - b));
                (a > 0 ? halves.left : halves.right).push_back({side.from, place});
                (a > 0 ? halves.right : halves.left).push_back({place, side.to});
            }
        }
        return halves;
    }

    /// All in one cell. Of some of them the one whose line cuts the fewest others.
    std::int32_t Add(std::vector<Side> sides)
    {
        constexpr std::size_t Most = 16;
        const std::size_t step = sides.size() / Most + 1;
        Side chosen = sides[0];
        Halves halves = Cut(sides, Line(chosen));
        for (std::size_t i = step; i < sides.size(); i += step)
            if (Halves others = Cut(sides, Line(sides[i])); others.GetSize() < halves.GetSize()) {
                chosen = sides[i];
                halves = std::move(others);
            }
        const std::size_t place = _tree.nodes.size();
        _tree.nodes.push_back(Line(chosen).GetNode());
        const std::int32_t left = halves.left.empty() ? GetState(chosen, true) : Add(std::move(halves.left));
        const std::int32_t right = halves.right.empty() ? GetState(chosen, false) : Add(std::move(halves.right));
        _tree.nodes[place].above = left;
        _tree.nodes[place].below = right;
        return static_cast<std::int32_t>(place);
    }

    std::vector<Side> _sides;
    double _size = 0;
    QRTSectionTree _tree;
};

} // namespace

QRTSectionTree MakePolygonTree(const Polygon& polygon)
{
    return TreeMaker(polygon).Make();
}

} // namespace QRTInternal
