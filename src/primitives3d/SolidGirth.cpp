#include "primitives3d/SolidGirth.h"

#include "foundation/TightSphere.h"
#include "mathematics/QRTMathMatrix.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace QRTInternal {

float SolidGirth::Get(double width, double volume)
{
    return static_cast<float>(std::min(volume, width * width * width));
}

float SolidGirth::Get(const BoxOfSpheres& box)
{
    if (box.IsEmpty())
        return 0;
    const QRTMathVectorf size = box.GetSize();
    const float width = std::max(std::min(size.x, size.y), std::min(std::max(size.x, size.y), size.z));
    return Get(width, size.x * size.y * size.z);
}

float SolidGirth::GetOfRod(double radius, double volume)
{
    return Get(std::numbers::sqrt3 * radius, volume); // such a box spreads as much
}

void SolidGirth::Add(const QRTMathVector& a, const QRTMathVector& b, const QRTMathVector& c, const QRTMathVector& area)
{
    const QRTMathVector sum = a + b + c;
    const double volume = area * a; // 6 times that of the tetrahedron between the triangle and that place
    _volume += volume;
    _surface += area.Length();
    _inside += sum * volume;
    for (int axis = 0; axis < 3; ++axis)
        _spread[axis] += (a * a[axis] + b * b[axis] + c * c[axis] + sum * sum[axis]) * volume;
}

float SolidGirth::Get() const
{
    return _volume == 0 ? 0 : Get(GetWidth(), std::abs(_volume) / 6);
}

/// The second longest side of the box that spreads as much round its middle as the solid does. What is bent fills only a part of
/// that box: there the surface tells the width, along the longest side.
double SolidGirth::GetWidth() const
{
    constexpr double OfMiddle = 4, OfSpread = 20, OfBox = 12;
    const QRTMathVector middle = _inside / (OfMiddle * _volume);
    QRTMathVector rows[3];
    for (int i = 0; i < 3; ++i)
        rows[i] = _spread[i] / (OfSpread * _volume) - middle * middle[i];
    double spreads[3]; // the smallest one first
    QRTMathDirection axes[3];
    if (QRTMath3x3Matrix(rows[0], rows[1], rows[2]).EigenVectors(spreads, axes) != 3 || !(spreads[1] > 0))
        return 0;
    constexpr int TwoSides = 4; // of twice the surface
    return std::min(std::sqrt(OfBox * spreads[1]), _surface / (TwoSides * std::sqrt(OfBox * spreads[2])));
}

} // namespace QRTInternal
