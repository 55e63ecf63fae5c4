#include "geometry/QRTGeometricPredicates.h"

#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathVector.h"
#include "mathematics/QRTTolerance.h"

#include <cmath>

int Special_angle(const QRTMathVectorf& first, const QRTMathVectorf& second, const double& angle)
{
    const double tolerance = QRTGetDefaultTolerance().angle;
    const QRTMathVector a(first), b(second);
    const double lengths = a.SquaredLength() * b.SquaredLength();
    if (a.SquaredLength() <= tolerance || b.SquaredLength() <= tolerance)
        return 0;
    const double sine = angle <= tolerance ? angle : std::sin(angle);
    const double limit = lengths * sine * sine;
    if ((a * b) * (a * b) <= limit)
        return 2;
    return (a ^ b).SquaredLength() <= limit ? 1 : 0;
}

double Value_angle(const QRTMathVectorf& first, const QRTMathVectorf& second, const QRTMathVectorf& axis)
{
    const double tolerance = QRTGetDefaultTolerance().angle;
    const QRTMathVector a(first), b(second);
    const QRTMathVector normal = a ^ b;
    const double sine = normal.Length(), cosine = a * b;
    if (sine <= tolerance)
        return cosine < -tolerance ? QRTPI : 0;
    double angle = std::atan2(sine, cosine);
    if (QRTMathVector(axis) * normal < 0)
        angle = -angle;
    return angle < 0 ? angle + 2 * QRTPI : angle;
}
