#pragma once

#include "mathematics/QRTMathTypes.h"

/// How two vectors lie to each other, within an angle in radians: 1 parallel, 2 square, 0 neither, or one of them null.
int Special_angle(const QRTMathVectorf& a, const QRTMathVectorf& b, const double& angle);

/// From a to b about the axis, 0 up to 2 pi.
double Value_angle(const QRTMathVectorf& a, const QRTMathVectorf& b, const QRTMathVectorf& axis);
