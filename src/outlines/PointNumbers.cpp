/*
 * Numbers points in the order in which they first come. PointNumbers joins those with equal
 * coordinates through a hash table, PlaceNumbers those within a tolerance; the latter numbers its
 * grid cells with a PointNumbers and chains the points of each cell. VerticesByPoint leads from a
 * point back to its first vertex.
 */
#include "outlines/PointNumbers.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

void PointNumbers::Restart(std::size_t count)
{
    _points.clear();
    // Room for count points without growing, and a power of two, as the mask in GetEntry needs: 3
    // points take 8 entries.
    _table.assign(std::bit_ceil(2 * count + 1), NoNumber);
}

std::uint32_t PointNumbers::Find(const QRTMathPointf& point)
{
    // Comes before GetEntry, since growing moves the entries.
    if (2 * _points.size() >= _table.size())
        Grow();
    std::uint32_t& entry = _table[GetEntry(point)];
    if (entry == NoNumber) {
        entry = static_cast<std::uint32_t>(_points.size());
        _points.push_back(point);
    }
    return entry;
}

std::size_t PointNumbers::GetEntry(const QRTMathPointf& point) const
{
    const std::array<std::uint32_t, 3> bits = GetBits(point);
    for (std::size_t place = HashPoint(point);; ++place) {
        const std::size_t entry = place & (_table.size() - 1);
        if (_table[entry] == NoNumber || GetBits(_points[_table[entry]]) == bits)
            return entry;
    }
}

void PointNumbers::Grow()
{
    constexpr std::size_t Least = 64;
    _table.assign(std::max(Least, 4 * _table.size()), NoNumber);
    for (std::uint32_t i = 0; i < _points.size(); ++i)
        _table[GetEntry(_points[i])] = i;
}

QRTMathPointf PlaceNumbers::GetCell(const QRTMathPointf& point, float shift) const
{
    const float size = 16 * _tolerance; // most points look into one cell alone
    const auto get = [&](float value) { return std::floor((value + shift) / size); };
    return {get(point.x), get(point.y), get(point.z)};
}

std::uint32_t PlaceNumbers::FindIn(std::uint32_t cell, const QRTMathPointf& point) const
{
    std::uint32_t i = _lastInCell[cell];
    // Equal bits count too: where a coordinate isn't a number, no difference is within the
    // tolerance.
    while (i != PointNumbers::NoNumber && !IsWithin(_points[i] - point, _tolerance) &&
           GetBits(_points[i]) != GetBits(point))
        i = _formerInCell[i];
    return i;
}

std::uint32_t PlaceNumbers::Find(const QRTMathPointf& point)
{
    const std::uint32_t own = _cells.Find(GetCell(point, 0));
    // Numbers run on without gaps, so this cell is new, and _lastInCell grows in step with _cells.
    if (own == _lastInCell.size())
        _lastInCell.push_back(PointNumbers::NoNumber);
    std::uint32_t found = FindIn(own, point);
    const QRTMathPointf low = GetCell(point, -_tolerance), high = GetCell(point, _tolerance);
    for (int corner = 0; found == PointNumbers::NoNumber && low != high && corner < 8; ++corner) {
        // FindKnown adds no cell, which would lack its entry in _lastInCell. With tolerance 0.25
        // cells are 4 wide, so for x = 4.1 both 0 and 1 are searched.
        const std::uint32_t cell =
            _cells.FindKnown({corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y, corner & 4 ? high.z : low.z});
        if (cell != PointNumbers::NoNumber && cell != own)
            found = FindIn(cell, point);
    }
    if (found != PointNumbers::NoNumber)
        return found;
    const auto number = static_cast<std::uint32_t>(_points.size());
    _points.push_back(point);
    _formerInCell.push_back(std::exchange(_lastInCell[own], number));
    return number;
}

VerticesByPoint::VerticesByPoint(const float* vertices, std::size_t count)
{
    // Vertices at P, Q, P get the numbers 0, 1, 0, so _vertices becomes 0, 1.
    for (std::uint32_t i = 0; i < count; ++i)
        if (_points.Find(QRTMathPointf(vertices + 3 * std::size_t{i})) == _vertices.size())
            _vertices.push_back(i);
}

} // namespace QRTInternal
