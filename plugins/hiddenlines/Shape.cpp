#include "Shape.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace HiddenLines {

float Shape::GetSag(const Side& side) const
{
    float sag = 0;
    for (const std::uint32_t triangle : side.triangles)
        if (triangle != None)
            sag = std::max(sag, sags[triangle]);
    return sag;
}

QRTMathVector Shape::GetNormal(std::uint32_t triangle) const
{
    const auto [a, b, c] = triangles[triangle];
    const QRTMathVector origin(points[a]);
    return (QRTMathVector(points[b]) - origin) ^ (QRTMathVector(points[c]) - origin);
}

// --- Points and pieces -----------------------------------------------------------------------------------------------

ShapeBuilder::ShapeBuilder(const QRTGraphicAttributeSet& look)
{
    _shape.curves = {{look, QRTTessCurve}, {look, QRTTessOrdinary}};
}

std::uint32_t* ShapeBuilder::FindPlace(const QRTMathVectorf& point)
{
    std::uint64_t hash = 0;
    for (const float value : {point.x, point.y, point.z})
        hash = (hash ^ std::bit_cast<std::uint32_t>(value)) * 0x9E3779B97F4A7C15;
    for (std::size_t place = hash >> 32;; ++place) {
        std::uint32_t& number = _table[place & (_table.size() - 1)];
        if (number == None || _shape.points[number] == point)
            return &number;
    }
}

void ShapeBuilder::Grow()
{
    _table.assign(std::max<std::size_t>(64, 4 * _table.size()), None);
    for (std::uint32_t i = 0; i < _shape.points.size(); ++i)
        *FindPlace(_shape.points[i]) = i;
}

std::uint32_t ShapeBuilder::AddPoint(const QRTMathVectorf& point)
{
    const QRTMathVectorf position(point.x + 0.0f, point.y + 0.0f, point.z + 0.0f); // there is one zero
    if (!(position * position < HUGE_VALF))
        return None;
    if (2 * _shape.points.size() >= _table.size())
        Grow();
    std::uint32_t& number = *FindPlace(position);
    if (number == None) {
        number = static_cast<std::uint32_t>(_shape.points.size());
        _shape.points.push_back(position);
    }
    return number;
}

void ShapeBuilder::AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c)
{
    if (a != b && b != c && c != a && a != None && b != None && c != None)
        _shape.triangles.push_back({a, b, c});
}

std::uint32_t ShapeBuilder::AddCurve(const QRTGraphicAttributeSet& look)
{
    _shape.curves.push_back({look});
    return static_cast<std::uint32_t>(_shape.curves.size() - 1);
}

void ShapeBuilder::AddSegment(std::uint32_t from, std::uint32_t to, std::uint32_t curve)
{
    if (from != to && from != None && to != None)
        _segments.push_back({std::min(from, to), std::max(from, to), curve, from > to});
}

// --- Neighbours ------------------------------------------------------------------------------------------------------

Shape ShapeBuilder::Finish()
{
    const std::size_t pointCount = _shape.points.size();
    _shape.sags.assign(_shape.triangles.size(), 0);
    _shape.isClosed = !_shape.triangles.empty();

    // Sides by the lower one of their points
    std::vector<std::uint32_t> ends(pointCount + 1, 0);
    const auto forEachUse = [&](auto use) {
        for (std::uint32_t t = 0; t < _shape.triangles.size(); ++t)
            for (int k = 0; k < 3; ++k) {
                const std::uint32_t from = _shape.triangles[t][k], to = _shape.triangles[t][(k + 1) % 3];
                use(std::min(from, to), Use{std::max(from, to), t, from > to});
            }
    };
    forEachUse([&](std::uint32_t low, const Use&) { ++ends[low + 1]; });
    for (std::size_t i = 0; i < pointCount; ++i)
        ends[i + 1] += ends[i];
    std::vector<Use> uses(ends.back());
    std::vector<std::uint32_t> next(ends.begin(), ends.end() - 1);
    forEachUse([&](std::uint32_t low, const Use& use) { uses[next[low]++] = use; });

    std::ranges::stable_sort(_segments, {}, [](const Segment& s) { return std::pair(s.low, s.high); });
    const auto last = std::ranges::unique(
        _segments, [](const Segment& a, const Segment& b) { return a.low == b.low && a.high == b.high; });
    _segments.erase(last.begin(), last.end());

    auto segment = _segments.begin();
    for (std::uint32_t low = 0; low < pointCount; ++low) {
        const std::span<Use> here(uses.data() + ends[low], uses.data() + ends[low + 1]);
        std::ranges::sort(here, {}, [](const Use& use) { return std::pair(use.high, std::uint32_t{use.triangle}); });
        const auto first = segment;
        while (segment != _segments.end() && segment->low == low)
            ++segment;
        AddSides(low, here, {first, segment});
    }
    Measure();
    return std::move(_shape);
}

/// All sides and segments that begin at this point. Segments and uses are sorted by their other end.
void ShapeBuilder::AddSides(std::uint32_t low, std::span<const Use> uses, std::span<const Segment> segments)
{
    auto segment = segments.begin();
    const auto addSegment = [&](const std::array<std::uint32_t, 2>& triangles) {
        Shape::Side side{low, segment->high, segment->curve, triangles};
        if (segment->isTurned)
            std::swap(side.from, side.to);
        _shape.sides.push_back(side);
        ++segment;
    };
    for (std::size_t i = 0; i < uses.size();) {
        const std::size_t first = i;
        const std::uint32_t high = uses[i].high;
        int balance = 0;
        for (; i < uses.size() && uses[i].high == high; ++i)
            balance += uses[i].isTurned ? 1 : -1;
        _shape.isClosed = _shape.isClosed && balance == 0;
        const bool isShared = i - first > 1;
        const std::array triangles{std::uint32_t{uses[first].triangle},
                                   isShared ? std::uint32_t{uses[first + 1].triangle} : None};

        while (segment != segments.end() && segment->high < high)
            addSegment({None, None});
        if (segment != segments.end() && segment->high == high) {
            addSegment(triangles);
        } else if (!isShared) {
            _shape.sides.push_back({low, high, Curve::FreeSides, triangles});
        } else {
            const Shape::Side side{low, high, Curve::Silhouette, triangles,
                                   uses[first].isTurned == uses[first + 1].isTurned};
            MeasureSag(side);
        }
    }
    while (segment != segments.end())
        addSegment({None, None});
}

/// Across a smooth side the surface is round. Flat neighbours never show a silhouette.
void ShapeBuilder::MeasureSag(const Shape::Side& side)
{
    constexpr double Flat = 1e-4, Sharp = 0.9, Narrow = 1e-6; // angles, and heights over lengths
    const QRTMathVector along(_shape.points[side.to] - _shape.points[side.from]);
    const QRTMathVector first = _shape.GetNormal(side.triangles[0]), second = _shape.GetNormal(side.triangles[1]);
    const double length = along.Length(), firstSize = first.Length(), secondSize = second.Length();
    if (std::min(firstSize, secondSize) <= Narrow * length * length)
        return; // without a direction
    const double turned = side.isTwisted ? -1 : 1;
    const double angle = std::atan2((first ^ second).Length(), turned * (first * second));
    if (angle < Flat)
        return;
    _shape.sides.push_back(side);
    if (angle > Sharp) {
        _shape.sides.back().curve = _ofSharpSides;
        return;
    }
    const auto widen = [&](std::uint32_t triangle, double size) {
        _shape.sags[triangle] = std::max(_shape.sags[triangle], static_cast<float>(size / length * angle / 8));
    };
    widen(side.triangles[0], firstSize);
    widen(side.triangles[1], secondSize);
}

void ShapeBuilder::Measure()
{
    for (const float sag : _shape.sags)
        _shape.largestSag = std::max(_shape.largestSag, sag);
    if (!_shape.points.empty())
        _shape.low = _shape.high = _shape.points.front();
    for (const QRTMathVectorf& point : _shape.points)
        for (int i = 0; i < 3; ++i) {
            _shape.low[i] = std::min(_shape.low[i], point[i]);
            _shape.high[i] = std::max(_shape.high[i], point[i]);
        }
    for (const Shape::Side& side : _shape.sides)
        if (side.curve > Curve::FreeSides && _shape.GetSag(side) > 0)
            _shape.curves[side.curve].status = QRTTessCurve;
    if (!_shape.isClosed)
        return;
    double volume = 0;
    const QRTMathVector origin(_shape.points.front());
    for (std::uint32_t t = 0; t < _shape.triangles.size(); ++t)
        volume += (QRTMathVector(_shape.points[_shape.triangles[t][0]]) - origin) * _shape.GetNormal(t);
    _shape.isInsideOut = volume < 0;
    _shape.isClosed = volume != 0;
}

} // namespace HiddenLines
