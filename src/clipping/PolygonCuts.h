#pragma once

#include "mathematics/QRTMathPoint.h"

#include <array>
#include <vector>

class QRT4x4Matrix;

namespace QRTInternal {

using Polygon = std::vector<QRTMathPoint>;
using Triangle = std::array<QRTMathPoint, 3>;

/// What a cut keeps: the points of which `Measure` is not above 0.
struct HalfSpace
{
    QRTMathVector outwards;
    double offset = 0;

    static HalfSpace Behind(const QRTMathPoint& point, const QRTMathVector& outwards)
    {
        return {outwards, -(outwards * QRTMathVector(point))};
    }
    double Measure(const QRTMathPoint& point) const { return outwards * QRTMathVector(point) + offset; }
    HalfSpace GetOther() const { return {-outwards, -offset}; }
    /// Answers all points that the matrix carries into this half-space.
    HalfSpace CarryBack(const QRT4x4Matrix& matrix) const;
};

bool Clip(Polygon& polygon, const HalfSpace& kept); ///< true: an edge was cut

void RemoveDuplicates(Polygon& polygon); ///< of neighbours in the same place one remains
void RemoveCollinear(Polygon& polygon);
bool IsEar(const Polygon& polygon, int before); ///< true: the corner after the point `before` can be cut off
bool HasCorner(const Polygon& polygon, int before);

std::vector<Triangle> FillByEars(Polygon polygon);
std::vector<Triangle> FillAsFan(Polygon polygon); ///< for convex polygons alone

} // namespace QRTInternal
