#pragma once

#include <cmath>

/// The code of a unit vector that is kept as two components in units of 1/32767. The third, the largest one, follows
/// from the length 1: 0 x, 2 y, 4 z, and one more when it is negative. With 6 added, the other two are 0 and not kept.
class QRTNormalAxis
{
public:
    static constexpr unsigned CodeCount = 12;

    explicit constexpr QRTNormalAxis(unsigned code) : _code(code) {}
    QRTNormalAxis(float x, float y, float z)
    {
        const float vector[] = {x, y, z};
        const float sizes[] = {std::abs(x), std::abs(y), std::abs(z)};
        const int largest = sizes[0] > sizes[1] && sizes[0] > sizes[2] ? 0 : sizes[1] > sizes[2] ? 1 : 2;
        _code = 2 * largest + (vector[largest] < 0);
        if (sizes[largest] == 1 && sizes[First()] == 0 && sizes[Second()] == 0)
            _code += firstExact;
    }

    unsigned Code() const { return _code; }
    bool IsExact() const { return _code >= firstExact; }
    bool IsNegative() const { return _code % 2; }
    int Largest() const { return static_cast<int>(_code % firstExact / 2); }
    int First() const { return Largest() == 0 ? 1 : 0; } ///< the components that are kept
    int Second() const { return Largest() == 2 ? 1 : 2; }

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
    static constexpr unsigned firstExact = 6;
    unsigned _code;
};
