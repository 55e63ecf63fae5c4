#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>
#include <limits>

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
        constexpr float Rounding = 1e-6f;
        const QRTMathVectorf way = origin - a, turned = way ^ direction;
        const float sign = determinant > 0 ? 1.f : -1.f, size = determinant * sign;
        const float u = turned * ac * sign, v = -(turned * ab) * sign;
        const float sizeOfAB = GetSize(ab);
        const float margin = Rounding * GetSize(direction) * (GetSize(way) + sizeOfAB) * (sizeOfAB + GetSize(ac));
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
    /// Triangles that lie in one plane of their axes, as all of a drawing do, have exactly the same depth.
    float GetDepth(const QRTMathPointf& origin, const QRTMathVectorf& direction) const
    {
        const QRTMathVectorf outwards = normal / std::max({std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)});
        return (a - origin) * outwards / (direction * outwards);
    }

    /// Neighbours answer the same for a place on their common side, but for the rounding of the corners.
    double GetExactDepth(const QRTMathPointf& origin, const QRTMathVectorf& direction, double& rounding) const
    {
        constexpr double Edgeways = 0.01; // there the depth says little, and must not stand for places further away
        const QRTMathPoint corner(a);
        const QRTMathVector ray(direction), exactNormal = (QRTMathPoint(b) - corner) ^ (QRTMathPoint(c) - corner);
        const double length = ray.Length(), slope = exactNormal * ray,
                     steepness = std::abs(slope) / (exactNormal.Length() * length);
        rounding = 2 * GetLastBit() / (std::max(steepness, Edgeways) * length);
        return exactNormal * (corner - QRTMathPoint(origin)) / slope;
    }

private:
    static float GetSize(const QRTMathVectorf& v) { return std::abs(v.x) + std::abs(v.y) + std::abs(v.z); }

    /// Neighbours compute the same number for their common side, so that no ray falls through between them. Where each has
    /// vertices of its own, as round the pole of a ball and along the seam of a tube, these may differ in their last bits: what
    /// lies so near counts too.
    bool IsAround(const QRTMathPointf& origin, const QRTMathVectorf& direction) const
    {
        const QRTMathPoint start(origin);
        const QRTMathVector ray(direction), toA = QRTMathPoint(a) - start, toB = QRTMathPoint(b) - start,
                                            toC = QRTMathPoint(c) - start;
        const double ofAB = ray * (toA ^ toB), ofBC = ray * (toB ^ toC), ofCA = ray * (toC ^ toA);
        const bool isInside = (ofAB >= 0 && ofBC >= 0 && ofCA >= 0) || (ofAB <= 0 && ofBC <= 0 && ofCA <= 0);

        const double lastBit = GetLastBit(), longest = GetLongestSide(), thin = 2 * lastBit * longest;
        if (isInside) { // a sliver between vertices that should be one has any normal, and its neighbours reach over it
            constexpr double Sliver = 1e-4;
            return ((toB - toA) ^ (toC - toA)).Length() > std::min(thin, Sliver * longest * longest);
        }
        return std::abs(ofAB + ofBC + ofCA) > thin * ray.Length() &&
               (IsBeside(ray, toA, toB, lastBit) || IsBeside(ray, toB, toC, lastBit) ||
                IsBeside(ray, toC, toA, lastBit));
    }

    double GetLastBit() const ///< of the largest coordinate
    {
        float largest = 0;
        for (const QRTMathPointf& p : {a, b, c})
            largest = std::max({largest, std::abs(p.x), std::abs(p.y), std::abs(p.z)});
        return double{largest} * std::numeric_limits<float>::epsilon();
    }
    double GetLongestSide() const { return std::max({ab.Length(), ac.Length(), (ac - ab).Length()}); }

    /// Whether the ray passes a side so near.
    static bool IsBeside(const QRTMathVector& ray, const QRTMathVector& from, const QRTMathVector& to, double distance)
    {
        const QRTMathVector start = from ^ ray, side = (to - from) ^ ray; // as seen along the ray, and as much longer
        const double squared = side.SquaredLength();
        const double along = squared > 0 ? std::clamp(-(start * side) / squared, 0., 1.) : 0;
        return (start + side * along).SquaredLength() <= distance * distance * ray.SquaredLength();
    }
};

} // namespace QRTInternal
