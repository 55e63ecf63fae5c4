#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <bit>
#include <cstdint>

namespace HiddenLines {

/// Makes a number of many: other ones give another number.
class Fingerprint
{
public:
    void Add(std::uint64_t value)
    {
        _state = (_state ^ value) * 0x9E3779B97F4A7C15;
        _state ^= _state >> 29;
    }
    void Add(std::uint32_t high, std::uint32_t low) { Add(std::uint64_t{high} << 32 | low); }
    void Add(const float* values, int count)
    {
        for (int i = 0; i < count; ++i)
            Add(std::bit_cast<std::uint32_t>(values[i]));
    }
    void Add(const double* values, int count)
    {
        for (int i = 0; i < count; ++i)
            Add(std::bit_cast<std::uint64_t>(values[i]));
    }
    std::uint64_t Get() const { return _state; }

private:
    std::uint64_t _state = 1;
};

/// Of something with lines.
struct Fingerprints
{
    std::uint64_t places = 0, colors = 0; // where the lines run, and what else one sees of them

    bool operator==(const Fingerprints&) const = default;
};

/// What decides which line stays where some lie upon each other.
inline std::uint32_t GetLookOfPlaces(const QRTGraphicAttributeSet& look)
{
    return look.GetThickness() << 8 | look.GetLineType();
}

} // namespace HiddenLines
