#include "primitives3d/SolidGirth.h"

#include "foundation/TightSphere.h"
#include "mathematics/QRTMathMatrix.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace QRTInternal {

namespace {

/// Between what its section tells, as of a full rod, and the width of the box round it. The one alone would put flat nuts over thick
/// shanks, the other one liquids over the walls of their vessels.
double GetWidthOfBar(double length, double width, double volume)
{
    constexpr double OfBox = 0.35;
    return std::sqrt(std::lerp(3 / std::numbers::pi * volume / length, width * width, OfBox));
}

} // namespace

float SolidGirth::Get(double width, double volume)
{
    const double side = width * 2 / 3;
    return static_cast<float>(std::min(volume, side * side * side));
}

float SolidGirth::Get(const BoxOfSpheres& box)
{
    if (box.IsEmpty())
        return 0;
    const QRTMathVectorf size = box.GetSize();
    double sides[] = {size.x, size.y, size.z};
    std::ranges::sort(sides);
    return GetOfBar(sides[2], sides[1], sides[0] * sides[1] * sides[2]);
}

float SolidGirth::GetOfBar(double length, double width, double volume)
{
    return length > 0 ? Get(GetWidthOfBar(length, width, volume), volume) : 0;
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

/// By the box that spreads as much round its middle as the solid does. What is bent fills only a part of that box, and has little
/// surface for its length: there that tells the width, as of a rod that is bent by half a circle. Not in a ring, which lies under the
/// pane or the pot that it holds.
float SolidGirth::Get() const
{
    constexpr double OfMiddle = 4, OfSpread = 20, OfBox = 12;
    if (_volume == 0)
        return 0;
    const QRTMathVector middle = _inside / (OfMiddle * _volume);
    QRTMathVector rows[3];
    for (int i = 0; i < 3; ++i)
        rows[i] = _spread[i] / (OfSpread * _volume) - middle * middle[i];
    double spreads[3]; // the smallest one first
    QRTMathDirection axes[3];
    if (QRTMath3x3Matrix(rows[0], rows[1], rows[2]).EigenVectors(spreads, axes) != 3 || !(spreads[1] > 0))
        return 0;
    constexpr double Bent = 0.45, Turn = 1.28; // of the width; of a half circle, in lengths of its box
    constexpr double Closed = 0.7;             // as wide for its length as three quarters of a ring
    const double volume = std::abs(_volume) / 6, surface = _surface / 2;
    const double length = std::sqrt(OfBox * spreads[2]), across = std::sqrt(OfBox * spreads[1]);
    const double width = GetWidthOfBar(length, across, volume);
    if (across >= Closed * length || surface / (4 * length) >= Bent * width)
        return Get(width, volume);
    return GetOfRod(surface / (4 * std::numbers::pi * Turn * length) + volume / surface, volume);
}

} // namespace QRTInternal
