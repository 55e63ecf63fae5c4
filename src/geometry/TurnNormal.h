#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathVector.h"

namespace QRTInternal {

/// Of a surface that the matrix moves, also where it stretches it or mirrors it: outside stays outside. A unit vector, or 0 where
/// nothing is left of the surface.
inline QRTMathVectorf TurnNormal(const QRTMathVectorf& normal, const QRT4x4Matrix& matrix)
{
    const float* const m = matrix.GetMatrix();
    const QRTMathVector x(m[0], m[1], m[2]), y(m[4], m[5], m[6]), z(m[8], m[9], m[10]), areas[] = {y ^ z, z ^ x, x ^ y};
    const QRTMathVector turned = areas[0] * normal.x + areas[1] * normal.y + areas[2] * normal.z;
    const double length = turned.Length(), side = x * areas[0] < 0 ? -1 : 1;
    return length > 0 ? QRTMathVectorf(turned * (side / length)) : QRTMathVectorf(0, 0, 0);
}

/// The other way: the normal of a surface whose points the matrix carries onto one with this normal. As long as it comes.
inline QRTMathVectorf TurnBack(const QRTMathVectorf& normal, const QRT4x4Matrix& matrix)
{
    const float* const m = matrix.GetMatrix();
    return {QRTMathVectorf(m) * normal, QRTMathVectorf(m + 4) * normal, QRTMathVectorf(m + 8) * normal};
}

} // namespace QRTInternal
