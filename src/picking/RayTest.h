#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

namespace QRTInternal {

/// A triangle as seen along a ray. Its border counts as hit.
struct TriangleOnRay
{
    QRTMathPointf a;
    QRTMathVectorf ab, ac, normal; ///< the normal is ac x ab

    TriangleOnRay(const float* a, const float* b, const float* c)
        : a(a), ab(QRTMathPointf(b) - this->a), ac(QRTMathPointf(c) - this->a), normal(ac ^ ab)
    {}

    /// `determinant`: of the normal and the direction.
    bool IsMet(const QRTMathPointf& origin, const QRTMathVectorf& direction, float determinant) const
    {
        const QRTMathVectorf turned = (origin - a) ^ direction;
        const float u = turned * ac, v = -(turned * ab);
        return determinant > 0 ? u >= 0 && v >= 0 && u <= determinant && v <= determinant && u + v <= determinant
                               : u <= 0 && v <= 0 && u >= determinant && v >= determinant && u + v >= determinant;
    }
    /// Where it is met, in parts of the two sides.
    void GetPlace(const QRTMathPointf& origin, const QRTMathVectorf& direction, float determinant, float& alongAB,
                  float& alongAC) const
    {
        const QRTMathVectorf turned = (origin - a) ^ direction;
        alongAB = turned * ac / determinant;
        alongAC = -(turned * ab) / determinant;
    }
    float GetDepth(const QRTMathPointf& origin, float determinant) const
    {
        return -((origin - a) * normal) / determinant;
    }
};

} // namespace QRTInternal
