#include "outlines/PointNumbers.h"

#include <algorithm>

namespace QRTInternal {

std::uint32_t PointNumbers::Find(const QRTMathPointf& point)
{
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

VerticesByPoint::VerticesByPoint(const float* vertices, std::size_t count)
{
    for (std::uint32_t i = 0; i < count; ++i)
        if (_points.Find(QRTMathPointf(vertices + 3 * std::size_t{i})) == _vertices.size())
            _vertices.push_back(i);
}

} // namespace QRTInternal
