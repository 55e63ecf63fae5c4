#pragma once

// Spheres around sets of points: three floats a point, `n` is the number of floats. The order of the points is part of
// the result. Points with coordinates that are no numbers are left out.

/// A sphere around the points, close to the smallest one. Points closer to each other than the merging tolerance times
/// `factor` have radius 0.
void CreateBoundingSphere(float* center, float* radius, const float* points, int n, float factor = 1);
/// Grows the sphere until it holds every point.
void UpdateBoundingSphere(float* center, float* radius, const float* points, int n);

namespace QRTInternal {

/// False for damaged points, which no sphere or box can hold: a coordinate that is no number, or so far away that squared
/// distances to it overflow.
inline bool HasPlace(const float* point)
{
    constexpr float FarthestSquared = 1e37f;
    return point[0] * point[0] + point[1] * point[1] + point[2] * point[2] < FarthestSquared;
}

} // namespace QRTInternal
