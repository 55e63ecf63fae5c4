/*
 * Finds a sphere round points in two passes. The first collects the extreme points along the axes
 * and spans a sphere between the two that are farthest apart; the second goes through all points
 * again and grows the sphere for each one still outside. The growing step can also be used alone
 * on a sphere that already exists. Both passes run from the last point to the first, which affects
 * the result.
 */
#include "geometry/CreateBoundingSphere.h"

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTTolerance.h"

using QRTInternal::HasPlace;

void CreateBoundingSphere(float* center, float* radius, const float* points, int n, float factor)
{
    std::fill_n(center, 3, 0.0f);
    *radius = 0;
    // Damaged points at the end are dropped, because the last point is the starting value of all
    // six extremes and has to be a usable one.
    while (n > 0 && !HasPlace(points + n - 3))
        n -= 3;
    if (n <= 0)
        return;

    // The points that reach farthest along each axis: lowest x, highest x, lowest y … Of equal ones the last counts.
    const float* const last = points + n - 3;
    const float* extremes[6] = {last, last, last, last, last, last};
    for (int i = n - 6; i >= 0; i -= 3) {
        const float* const point = points + i;
        if (!HasPlace(point))
            continue;
        for (int axis = 0; axis < 3; ++axis) {
            const float*& low = extremes[2 * axis];
            const float*& high = extremes[2 * axis + 1];
            if (point[axis] < low[axis])
                low = point;
            else if (point[axis] > high[axis])
                high = point;
        }
    }

    // The two of them that are farthest apart span the first sphere.
    QRTMathPointf a(extremes[0]), b = a;
    float squaredDistance = 0;
    for (int i = 5; i > 0; --i)
        for (int j = i - 1; j >= 0; --j) {
            const QRTMathPointf first(extremes[i]), second(extremes[j]);
            // Strictly greater, so of equal distances the first pair found counts. If all points
            // coincide, a and b stay the same point and the centre falls on it.
            if (first.SquaredDistanceTo(second) > squaredDistance) {
                squaredDistance = first.SquaredDistanceTo(second);
                a = first;
                b = second;
            }
        }
    for (int axis = 0; axis < 3; ++axis)
        center[axis] = (a[axis] + b[axis]) * 0.5f;

    const auto tolerance = static_cast<float>(QRTGetDefaultTolerance().ratio * 1000 * factor);
    // The centre is already set here, so points this close give a sphere of radius 0 in their
    // middle.
    if (tolerance * tolerance > squaredDistance)
        return;
    *radius = std::sqrt(squaredDistance) * 0.5f;
    UpdateBoundingSphere(center, radius, points, n);
}

void UpdateBoundingSphere(float* center, float* radius, const float* points, int n)
{
    for (int i = n - 3; i >= 0; i -= 3) {
        const float* const p = points + i;
        const float x = p[0] - center[0], y = p[1] - center[1], z = p[2] - center[2];
        const float squaredDistance = y * y + z * z + x * x;
        // A coordinate that is NaN fails the first comparison and is then caught by HasPlace. Past
        // this line the distance is greater than the radius, so dividing by it is possible.
        if (squaredDistance <= *radius * *radius || !HasPlace(p))
            continue;
        // The new sphere touches the point, and the old sphere on its far side.
        const float distance = std::sqrt(squaredDistance);
        *radius = (distance + *radius) * 0.5f;
        // With radius 1 and a point at distance 3, the radius becomes 2 and the share 2/3, so the
        // centre moves by 1 towards the point.
        const float share = *radius / distance;
        for (int axis = 0; axis < 3; ++axis)
            center[axis] = share * center[axis] + (1 - share) * p[axis];
    }
}
