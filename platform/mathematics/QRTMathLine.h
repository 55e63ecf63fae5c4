#pragma once

#include "mathematics/QRTMathDirection.h"

/// What lines in space and in the plane have in common: an origin and the way from parameter 0 to 1.
template <class Point, class Vector, class Direction>
class QRTLineBase
{
public:
    constexpr QRTLineBase() : _way(Direction()) {}
    /// Parameter 0 at from, 1 at to. Equal points make a line of scale 0, which meets nothing.
    constexpr QRTLineBase(const Point& from, const Point& to) : _origin(from), _way(to - from) {}
    /// The parameter is a length.
    QRTLineBase(const Point& origin, const Direction& direction)
        : _origin(origin), _way(Direction(static_cast<const Vector&>(direction)))
    {}
    /// Parameter 1 at origin + way.
    constexpr QRTLineBase(const Point& origin, const Vector& way) : _origin(origin), _way(way) {}

    constexpr const Point& GetOrigin() const { return _origin; }
    Direction GetDirection() const { return Direction(_way); } ///< always unit; the first axis for scale 0
    double GetScale() const { return _way.Length(); }          ///< length from parameter 0 to 1
    constexpr Point EvalPoint(double parameter) const { return _origin + _way * parameter; }

    /// The parameter of the point's foot.
    double Project(const Point& point) const { return IsPoint() ? 0 : (point - _origin) * GetDirection() / GetScale(); }
    /// To the endless line.
    double DistanceTo(const Point& point) const { return point.DistanceTo(EvalPoint(Project(point))); }

protected:
    /// Equal points, or so near that parameters between them would not be finite.
    bool IsPoint() const { return GetScale() < 1e-150; }

    Point _origin;
    Vector _way;
};

class QRTMathLine : public QRTLineBase<QRTMathPoint, QRTMathVector, QRTMathDirection>
{
public:
    using QRTLineBase::DistanceTo;
    using QRTLineBase::QRTLineBase;

    /// Gives the parameters of the closest points. Parallel lines: 0 on the other line and its foot on this one.
    double DistanceTo(const QRTMathLine& other, double& t, double& u) const;

    /// 1: the closest points are within the tolerance, t and u within the bounds (inclusive, not widened).
    /// Parallel lines never meet. t and u are written only for 1.
    int Intersect(const QRTMathLine& other, double tLow, double tHigh, double uLow, double uHigh, double tolerance,
                  double& t, double& u) const;

private:
    bool FindClosest(const QRTMathLine& other, double& t, double& u) const; // false: parallel
};

class QRTMathLine2D : public QRTLineBase<QRTMathPoint2D, QRTMathVector2D, QRTMathDirection2D>
{
public:
    using QRTLineBase::QRTLineBase;

    /// 1: the endless lines meet; t and u are written only then.
    int Intersect(const QRTMathLine2D& other, double& t, double& u) const;
};
