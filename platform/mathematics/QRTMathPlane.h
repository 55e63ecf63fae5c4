#pragma once

#include "mathematics/QRTMathDirection.h"
#include "system/QRTResult.h"

/// A plane in space, with an origin and two directions that are square to each other.
class QRTMathPlane
{
public:
    constexpr QRTMathPlane() = default; ///< the plane of x and y, whose normal is z
    /// The plane through a point with this normal. It chooses its two directions itself.
    QRTMathPlane(const QRTMathPoint& origin, const QRTMathVector& normal);
    /// The second direction is turned so that it is square to the first one. Throws a QRTMathInputError where both vectors are
    /// parallel.
    QRTMathPlane(const QRTMathPoint& origin, const QRTMathVector& first, const QRTMathVector& second);
    /// The plane through three points. The first direction leads from a to b, and the second one to the side of c. Throws a
    /// QRTMathInputError where all three lie on a line.
    QRTMathPlane(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c);

    void Set(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c);
    void SetOrigin(const QRTMathPoint& origin) { _origin = origin; }
    /// E_FAIL: a vector is null, or both are parallel, and the plane stays as it is.
    HRESULT SetVectors(const QRTMathVector& first, const QRTMathVector& second);

    const QRTMathPoint& GetOrigin() const { return _origin; }
    const QRTMathDirection& GetFirstDirection() const { return _first; }
    const QRTMathDirection& GetSecondDirection() const { return _second; }
    /// The cross product of the first and the second direction.
    const QRTMathDirection& GetNormal() const { return _normal; }

    QRTMathPoint Project(const QRTMathPoint& point) const;
    /// Tells how far the point lies from the origin along both directions.
    void Project(const QRTMathPoint& point, double& u, double& v) const;
    double DistanceTo(const QRTMathPoint& point) const { return std::abs(SignedDistanceTo(point)); }
    double SignedDistanceTo(const QRTMathPoint& point) const { return (point - _origin) * _normal; }

    /// 1: the line meets the plane at parameter `t`, which may lie outside of 0 … 1. 2: the line lies in the plane. 0: it runs
    /// beside the plane. It counts as parallel where its distance from the plane changes by no more than the tolerance from
    /// parameter 0 to 1.
    int Intersect(const QRTMathLine& line, double tolerance, double& t) const;
    /// 1: the planes meet in this line. 0: they are parallel.
    int Intersect(const QRTMathPlane& other, QRTMathLine& line) const;

private:
    QRTMathPoint _origin;
    QRTMathDirection _first;
    QRTMathDirection _second = QRTMathDirection::Stored(0, 1, 0);
    QRTMathDirection _normal = QRTMathDirection::Stored(0, 0, 1);
};
