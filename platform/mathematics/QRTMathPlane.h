#pragma once

#include "mathematics/QRTMathDirection.h"
#include "system/QRTResult.h"

/// A plane with an origin and unit, perpendicular directions: the first keeps its way, the second is squared to it.
class QRTMathPlane
{
public:
    constexpr QRTMathPlane() = default; ///< x and y, normal z
    /// The first direction is the coordinate axis least along the normal, laid into the plane. A null normal is the
    /// first axis.
    QRTMathPlane(const QRTMathPoint& origin, const QRTMathVector& normal);
    /// Throws QRTMathInputError for parallel vectors.
    QRTMathPlane(const QRTMathPoint& origin, const QRTMathVector& first, const QRTMathVector& second);
    /// The first direction runs from a to b, and c is on the side of the second. Throws QRTMathInputError for three
    /// points on one line.
    QRTMathPlane(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c);

    void Set(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c);
    void SetOrigin(const QRTMathPoint& origin) { _origin = origin; }
    /// E_FAIL and nothing changed when one is null or they are parallel.
    HRESULT SetVectors(const QRTMathVector& first, const QRTMathVector& second);

    const QRTMathPoint& GetOrigin() const { return _origin; }
    const QRTMathDirection& GetFirstDirection() const { return _first; }
    const QRTMathDirection& GetSecondDirection() const { return _second; }
    const QRTMathDirection& GetNormal() const { return _normal; } ///< first ^ second

    QRTMathPoint Project(const QRTMathPoint& point) const;
    /// Lengths along the two directions, from the origin.
    void Project(const QRTMathPoint& point, double& u, double& v) const;
    double DistanceTo(const QRTMathPoint& point) const { return std::abs(SignedDistanceTo(point)); }
    double SignedDistanceTo(const QRTMathPoint& point) const { return (point - _origin) * _normal; }

    /// 1: one point, its parameter may lie outside 0 … 1. 2: the line lies in the plane. 0: none.
    /// The line is level when its distance from the plane changes by no more than the tolerance from parameter 0 to 1.
    int Intersect(const QRTMathLine& line, double tolerance, double& t) const;
    /// 1: the common line.
    int Intersect(const QRTMathPlane& other, QRTMathLine& line) const;

private:
    QRTMathPoint _origin;
    QRTMathDirection _first;
    QRTMathDirection _second = QRTMathDirection::Stored(0, 1, 0);
    QRTMathDirection _normal = QRTMathDirection::Stored(0, 0, 1);
};
