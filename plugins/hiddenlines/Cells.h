#pragma once

#include "Box.h"

#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <optional>

namespace HiddenLines {

/// How the camera sees points of its space: it looks down -z, in perspective from the origin.
struct Projection
{
    bool isPerspective;
    double nearDepth; // in front of the eye; what lies nearer isn't drawn

    double GetWeight(const QRTMathVector& point) const { return isPerspective ? -1 / point.z : 1; }
    QRTMathVector2D Project(const QRTMathVector& point) const
    {
        const double weight = GetWeight(point);
        return {point.x * weight, point.y * weight};
    }
    /// Points that are seen at the same place differ in its length alone.
    QRTMathVector GetRay(const QRTMathVector& point) const
    {
        return isPerspective ? point : QRTMathVector(point.x, point.y, 1);
    }
    /// The lower and the upper end of what a box covers. What lies nearer than one draws counts as just there.
    std::array<QRTMathVector2D, 2> Project(const Box& box) const
    {
        const double nearest = isPerspective ? std::max<double>(-box.high.z, nearDepth) : 1;
        const double farthest = isPerspective ? std::max<double>(-box.low.z, nearDepth) : 1;
        const auto getLow = [&](double value) { return value / (value < 0 ? nearest : farthest); };
        const auto getHigh = [&](double value) { return value / (value > 0 ? nearest : farthest); };
        return {QRTMathVector2D(getLow(box.low.x), getLow(box.low.y)),
                QRTMathVector2D(getHigh(box.high.x), getHigh(box.high.y))};
    }
    /// From places between two points on the picture, from 0 to 1, to those in space.
    double GetPlaceInSpace(const QRTMathVector& from, const QRTMathVector& to, double onPicture) const
    {
        const double end = onPicture * GetWeight(to);
        return end / ((1 - onPicture) * GetWeight(from) + end);
    }
    /// Above 0 where a face with this normal shows its front.
    double GetFacing(const QRTMathVector& normal, const QRTMathVector& point) const
    {
        return isPerspective ? -(normal * point) : normal.z;
    }
};

using Corners = std::array<QRTMathVector, 3>;   // of a triangle in camera space
using Outline = std::array<QRTMathVector2D, 3>; // … and on the picture, in cells

/// What something takes up of the picture, in cells, and of the depth.
struct Extent
{
    int left, bottom, right, top;
    float nearest, farthest;
};

/// What something takes up of one cell, in 256 steps along its sides.
struct Footprint
{
    bool Meets(const Footprint& other) const // without branches: most don't
    {
        return ((left <= other.right) & (other.left <= right) & (bottom <= other.top) & (other.bottom <= top)) != 0;
    }

    std::uint8_t left = 0, bottom = 0, right = 255, top = 255;
};

/// A grid on the picture. Its outermost cells go on outwards.
class Cells
{
public:
    Cells() = default;
    Cells(const Projection& projection, const QRTMathVector2D& low, const QRTMathVector2D& high, int size)
        : _projection(projection), _corner(low), _diagonal((high - low).Length()), _size(size)
    {
        for (int axis = 0; axis < 2; ++axis)
            if (high[axis] > low[axis]) {
                _cellSize[axis] = (high[axis] - low[axis]) / size;
                _perLength[axis] = 1 / _cellSize[axis];
            }
    }

    Cells Divide(int count) const ///< each into so many, along both sides
    {
        Cells cells = *this;
        cells._size *= count;
        for (int axis = 0; axis < 2; ++axis) {
            cells._cellSize[axis] /= count;
            cells._perLength[axis] *= count;
        }
        return cells;
    }

    const Projection& GetProjection() const { return _projection; }
    double GetDiagonal() const { return _diagonal; }
    double GetSmallest() const { return std::min(_cellSize[0], _cellSize[1]); } ///< side of a cell
    QRTMathVector2D GetSize(double onPicture) const ///< of a length, in cells along both sides
    {
        return {onPicture * _perLength[0], onPicture * _perLength[1]};
    }
    std::size_t GetCount() const { return static_cast<std::size_t>(_size) * _size; }
    std::size_t GetNumber(int x, int y) const { return static_cast<std::size_t>(y) * _size + x; }
    int Find(double position, int axis) const { return Clamp((position - _corner[axis]) * _perLength[axis]); }

    /// Where a point lies on the picture, in cells.
    QRTMathVector2D Place(const QRTMathVector& point) const
    {
        const QRTMathVector2D place = _projection.Project(point);
        return {(place.x - _corner.x) * _perLength[0], (place.y - _corner.y) * _perLength[1]};
    }
    /// Nothing: some of it lies behind the eye.
    std::optional<Extent> Measure(const Box& box) const
    {
        if (_projection.isPerspective && -box.high.z <= _projection.nearDepth)
            return std::nullopt;
        const auto [low, high] = _projection.Project(box);
        return Extent{Find(low.x, 0), Find(low.y, 1), Find(high.x, 0), Find(high.y, 1), -box.high.z, -box.low.z};
    }

    /// Of what lies between two points on the picture, in cells.
    static Footprint GetFootprint(int x, int y, const QRTMathVector2D& low, const QRTMathVector2D& high)
    {
        const auto getStep = [](double place) {
            return static_cast<std::uint8_t>(std::min(std::max(0.0, place * 256), 255.0));
        };
        return {getStep(low.x - x), getStep(low.y - y), getStep(high.x - x), getStep(high.y - y)};
    }

    /// use(x, y): all that the triangle may touch.
    template <class Use>
    void ForEachBelow(const Outline& p, Use use) const
    {
        const QRTMathVector2D low = GetLow(p), high = GetHigh(p);
        const int firstX = Clamp(low.x), lastX = Clamp(high.x), firstY = Clamp(low.y), lastY = Clamp(high.y);
        const bool isLarge = lastX > firstX && lastY > firstY;
        const double turn = GetTurn(p);
        const auto mayTouch = [&](int x, int y) {
            if (x == 0 || y == 0 || x == _size - 1 || y == _size - 1)
                return true;
            const QRTMathVector2D middle(x + 0.5, y + 0.5);
            for (int i = 0; i < 3; ++i) {
                const QRTMathVector2D side = p[(i + 1) % 3] - p[i];
                if (turn * (side ^ (middle - p[i])) < -0.501 * (std::abs(side.x) + std::abs(side.y)))
                    return false;
            }
            return true;
        };
        for (int y = firstY; y <= lastY; ++y)
            for (int x = firstX; x <= lastX; ++x)
                if (!isLarge || mayTouch(x, y))
                    use(x, y);
    }

    /// use(x, y): those whose middle lies in the triangle. None of the outermost ones.
    template <class Use>
    void ForEachMiddle(const Outline& p, Use use) const
    {
        const QRTMathVector2D low = GetLow(p), high = GetHigh(p);
        const int firstX = std::max(1, Clamp(low.x + 0.5)), lastX = std::min(_size - 2, Clamp(high.x + 0.5) - 1);
        const int firstY = std::max(1, Clamp(low.y + 0.5)), lastY = std::min(_size - 2, Clamp(high.y + 0.5) - 1);
        if (firstX > lastX || firstY > lastY)
            return;
        const double turn = GetTurn(p);
        for (int y = firstY; y <= lastY; ++y)
            for (int x = firstX; x <= lastX; ++x) {
                const QRTMathVector2D middle(x + 0.5, y + 0.5);
                if (turn * ((p[1] - p[0]) ^ (middle - p[0])) >= 0 && turn * ((p[2] - p[1]) ^ (middle - p[1])) >= 0 &&
                    turn * ((p[0] - p[2]) ^ (middle - p[2])) >= 0)
                    use(x, y);
            }
    }

    /// use(x, y, from, to): where a straight way passes, from 0 to 1 on the picture.
    template <class Use>
    void ForEachAlong(const QRTMathVector2D& start, const QRTMathVector2D& end, Use use) const
    {
        constexpr double Infinity = std::numeric_limits<double>::infinity();
        const QRTMathVector2D way = end - start;
        int cell[2], last[2], step[2];
        double next[2]; // where the way enters the next cell
        const auto findNext = [&](int axis) {
            const int border = cell[axis] + (step[axis] > 0 ? 1 : 0);
            next[axis] = cell[axis] == last[axis]
                             ? Infinity
                             : (_corner[axis] + border * _cellSize[axis] - start[axis]) / way[axis];
        };
        for (int axis = 0; axis < 2; ++axis) {
            cell[axis] = Find(start[axis], axis);
            last[axis] = Find(end[axis], axis);
            step[axis] = last[axis] < cell[axis] ? -1 : 1;
            findNext(axis);
        }
        for (double from = 0;;) {
            const int axis = next[0] <= next[1] ? 0 : 1;
            const double to = std::clamp(next[axis], from, 1.0);
            use(cell[0], cell[1], from, to);
            if (next[axis] == Infinity)
                return;
            cell[axis] += step[axis];
            findNext(axis);
            from = to;
        }
    }

    static QRTMathVector2D GetLow(const Outline& p)
    {
        return {std::min(p[0].x, std::min(p[1].x, p[2].x)), std::min(p[0].y, std::min(p[1].y, p[2].y))};
    }
    static QRTMathVector2D GetHigh(const Outline& p)
    {
        return {std::max(p[0].x, std::max(p[1].x, p[2].x)), std::max(p[0].y, std::max(p[1].y, p[2].y))};
    }

private:
    static double GetTurn(const Outline& p) { return ((p[1] - p[0]) ^ (p[2] - p[0])) < 0 ? -1 : 1; }
    /// What is no number lies in the first one.
    int Clamp(double place) const { return static_cast<int>(std::min(std::max(0.0, place), _size - 1.0)); }

    Projection _projection{};
    QRTMathVector2D _corner;
    double _cellSize[2] = {1, 1}, _perLength[2] = {1, 1}, _diagonal = 0;
    int _size = 1; // along each side
};

} // namespace HiddenLines
