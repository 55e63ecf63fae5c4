#include "reps2d/SheetBars.h"

#include "mathematics/QRTMathPoint.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace QRTInternal {

namespace {

constexpr std::uint32_t None = ~0u;
constexpr float Even = 1.5f; // of bars: how much their width changes, and how far their ends slant

/// Corners count on through all triangles, and a side has the number of the corner where it begins.
constexpr std::uint32_t GetNext(std::uint32_t corner)
{
    return corner % 3 == 2 ? corner - 2 : corner + 1;
}

/// A triangle that reaches from one side of a bar to the other.
struct Part
{
    std::uint32_t border = None; ///< its longest side there. None: it is something else
    std::uint32_t inner = None;  ///< its longest side inside of the bar
    float length = 0, width = 0;

    bool Reaches(float place) const { return std::max(-place, place - length) <= Even * width; }
};

class Triangles
{
public:
    void Set(const float* points, std::span<const std::uint32_t> corners)
    {
        _points = points;
        _corners = corners;
        FindOtherSides();
        _parts.clear();
        for (std::uint32_t first = 0; first + 2 < corners.size(); first += 3)
            _parts.push_back(FindPart(first));
    }
    const std::vector<Part>& GetParts() const { return _parts; }

    /// The triangle beyond its longest side inside shows the same line, or a longer one.
    bool IsSpare(const Part& part) const
    {
        if (part.inner == None)
            return false;
        constexpr float Same = 0.01f;
        const Part& next = _parts[_others[part.inner] / 3];
        if (next.border == None || next.inner != _others[part.inner] || part.length > next.length ||
            std::abs(part.width - next.width) > Same * part.width)
            return false;
        const QRTMathPoint2Df start = GetPoint(next.border);
        const QRTMathVector2Df along = GetWay(next.border) / next.length;
        for (const std::uint32_t end : {part.border, GetNext(part.border)})
            if (!next.Reaches(along * (GetPoint(end) - start)))
                return false;
        return part.length < next.length || part.border > next.border;
    }

private:
    struct Side
    {
        std::uint64_t ends;
        std::uint32_t number;
    };

    QRTMathPoint2Df GetPoint(std::uint32_t corner) const
    {
        return QRTMathPoint2Df(_points + 2 * std::size_t(_corners[corner]));
    }
    QRTMathVector2Df GetWay(std::uint32_t side) const { return GetPoint(GetNext(side)) - GetPoint(side); }

    void FindOtherSides()
    {
        _sides.clear();
        for (std::uint32_t i = 0; i < _corners.size(); ++i) {
            const auto [low, high] = std::minmax(_corners[i], _corners[GetNext(i)]);
            _sides.push_back({std::uint64_t{low} << 32 | high, i});
        }
        std::ranges::sort(_sides, {}, &Side::ends);
        _others.assign(_corners.size(), None);
        for (std::size_t i = 1; i < _sides.size(); ++i)
            if (_sides[i - 1].ends == _sides[i].ends) {
                _others[_sides[i - 1].number] = _sides[i].number;
                _others[_sides[i].number] = _sides[i - 1].number;
            }
    }

    Part FindPart(std::uint32_t first) const
    {
        std::uint32_t border = None, inner = None; // longest sides
        for (std::uint32_t side = first; side < first + 3; ++side) {
            std::uint32_t& longest = _others[side] == None ? border : inner;
            if (longest == None || GetWay(longest).SquaredLength() < GetWay(side).SquaredLength())
                longest = side;
        }
        const float length = border == None ? 0 : GetWay(border).Length();
        if (length == 0)
            return {};
        const QRTMathPoint2Df start = GetPoint(border);
        const QRTMathVector2Df along = GetWay(border) / length;
        const std::uint32_t tip = GetNext(GetNext(border));
        const auto getHeight = [&](std::uint32_t corner) { return std::abs(along ^ (GetPoint(corner) - start)); };
        const Part part{border, inner, length, getHeight(tip)};
        if (!part.Reaches(along * (GetPoint(tip) - start)))
            return {};
        if (inner == None)
            return part;

        // The rim of a wide area is as narrow, but has no border on its other side.
        const auto endsBeyond = [&](std::uint32_t side) {
            return _others[side] == None || getHeight(GetNext(GetNext(_others[side]))) <= Even * part.width;
        };
        const std::uint32_t end = GetNext(_others[inner]), beyond = GetNext(end);
        const bool isOpposite = getHeight(beyond) > part.width / 2;
        if (!endsBeyond(inner) || !endsBeyond((_corners[end] == _corners[tip]) == isOpposite ? end : beyond))
            return {};
        return part;
    }

    const float* _points = nullptr;
    std::span<const std::uint32_t> _corners;
    std::vector<Side> _sides;
    std::vector<std::uint32_t> _others; // of each side: its number in the triangle beyond. None: it lies on the border
    std::vector<Part> _parts;
};

} // namespace

void MarkBars(QRTSheetRecord* record, const float* points, std::span<const std::uint32_t> corners)
{
    thread_local Triangles triangles; // its room serves all polygons
    triangles.Set(points, corners);
    for (const Part& part : triangles.GetParts()) {
        std::uint32_t& look = record++->look;
        if (part.border == None)
            continue;
        look |= QRTSheetRecord::BarSide * (1 + part.border % 3) << QRTSheetRecord::KindShift;
        if (triangles.IsSpare(part))
            look |= QRTSheetRecord::IsSpare << QRTSheetRecord::KindShift;
    }
}

} // namespace QRTInternal
