#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <cmath>

namespace QRTInternal {

/// A triangle as seen along a ray. Its border counts as hit.
struct TriangleOnRay
{
    QRTMathPointf a, b, c;
    QRTMathVectorf ab, ac, normal; ///< the normal is ac x ab

    TriangleOnRay(const float* a, const float* b, const float* c)
        : a(a), b(b), c(c), ab(this->b - this->a), ac(this->c - this->a), normal(ac ^ ab)
    {}

    /// `determinant`: of the normal and the direction. Most triangles lie beside the ray, and that is seen at once.
    bool IsMet(const QRTMathPointf& origin, const QRTMathVectorf& direction, float determinant) const
    {
        constexpr float Rounding = 1e-5f;
        const QRTMathVectorf turned = (origin - a) ^ direction;
        const float sign = determinant > 0 ? 1.f : -1.f, size = determinant * sign;
        const float u = turned * ac * sign, v = -(turned * ab) * sign;
        const float margin = Rounding * (GetSize(turned) * (GetSize(ab) + GetSize(ac)) + size);
        return u >= -margin && v >= -margin && u + v <= size + margin && IsAround(origin, direction);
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

private:
    static float GetSize(const QRTMathVectorf& v) { return std::abs(v.x) + std::abs(v.y) + std::abs(v.z); }

    /// Neighbours compute the same number for their common side, so that no ray falls through between them.
    bool IsAround(const QRTMathPointf& origin, const QRTMathVectorf& direction) const
    {
        const QRTMathVector ray(direction), toA(a - origin), toB(b - origin), toC(c - origin);
        const double ofAB = ray * (toA ^ toB), ofBC = ray * (toB ^ toC), ofCA = ray * (toC ^ toA);
        return (ofAB >= 0 && ofBC >= 0 && ofCA >= 0) || (ofAB <= 0 && ofBC <= 0 && ofCA <= 0);
    }
};

} // namespace QRTInternal
