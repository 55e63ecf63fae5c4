#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <cstddef>

// Points and vectors in arrays of floats, three for each.

namespace QRTInternal {

inline constexpr std::size_t Dimension = 3;

inline QRTMathPoint PointAt(const float* floats)
{
    return QRTMathPoint(QRTMathPointf(floats));
}

inline QRTMathVector VectorAt(const float* floats)
{
    return QRTMathVector(QRTMathVectorf(floats));
}

inline void Store(const QRTMathVector& vector, float* floats)
{
    for (int i = 0; i < 3; ++i)
        floats[i] = static_cast<float>(vector[i]);
}

} // namespace QRTInternal
