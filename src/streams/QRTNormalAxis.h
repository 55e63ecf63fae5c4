#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

/// The code of a unit vector that is kept as two components in units of 1/32767. The third, the largest one, follows
/// from the length 1: 0 x, 2 y, 4 z, and one more when it is negative. With 6 added, the other two are 0 and not kept.
class QRTNormalAxis
{
public:
    explicit QRTNormalAxis(unsigned code) : _code(std::min(code, LastCode)) {}
    QRTNormalAxis(float x, float y, float z)
    {
        const float vector[] = {x, y, z};
        const float sizes[] = {std::abs(x), std::abs(y), std::abs(z)};
        const int largest = sizes[0] > sizes[1] && sizes[0] > sizes[2] ? 0 : sizes[1] > sizes[2] ? 1 : 2;
        _code = 2 * largest + (vector[largest] < 0);
        if (sizes[largest] == 1 && sizes[First()] == 0 && sizes[Second()] == 0)
            _code += FirstExact;
    }

    unsigned Code() const { return _code; }
    bool IsCode() const { return _code < CodeCount; }
    bool IsExact() const { return _code >= FirstExact; }
    float Sign() const { return Signs[_code & 1]; } ///< of the largest component
    int Largest() const { return Components[_code / 2].largest; }
    int First() const { return Components[_code / 2].first; } ///< the components that are kept
    int Second() const { return Components[_code / 2].second; }

    /// Towards zero. Streams multiply in floats, the codes in doubles.
    template <class Real>
    static short Component(Real value)
    {
        const Real scaled = value * Real{Unit};
        return scaled > -Unit ? static_cast<short>(scaled < Unit ? scaled : Unit) : -Unit;
    }
    static constexpr int Unit = 32767;
    static constexpr float Step = 3.051851e-5f; ///< 1 / 32767

private:
    static constexpr unsigned FirstExact = 6, CodeCount = 12, LastCode = 15;
    static constexpr float Signs[] = {1, -1};
    static constexpr struct
    {
        std::uint8_t largest, first, second;
    } Components[] = {{0, 1, 2}, {1, 0, 2}, {2, 0, 1}, {0, 1, 2}, {1, 0, 2}, {2, 0, 1}, {}, {}};

    unsigned _code;
};
