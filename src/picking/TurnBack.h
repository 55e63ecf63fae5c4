#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathVector.h"

namespace QRTInternal {

/// The normal of a surface whose points the matrix carries onto one with this normal, also where it stretches them.
inline QRTMathVectorf TurnBack(const QRTMathVectorf& normal, const QRT4x4Matrix& matrix)
{
    const float* const m = matrix.GetMatrix();
    return {QRTMathVectorf(m) * normal, QRTMathVectorf(m + 4) * normal, QRTMathVectorf(m + 8) * normal};
}

} // namespace QRTInternal
