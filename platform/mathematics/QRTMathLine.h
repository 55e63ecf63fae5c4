#pragma once

#include "mathematics/QRTMathDirection.h"

/// What lines in space and in a plane have in common: an origin, which has the parameter 0, and the vector from there to parameter
/// 1. Lines have no end.
template <class Point, class Vector, class Direction>
class QRTLineBase
{
public:
    constexpr QRTLineBase() : _way(Direction()) {}
    /// The parameter is 0 at `from` and 1 at `to`. Where both are equal, the line is a point, and meets no other line.
    constexpr QRTLineBase(const Point& from, const Point& to) : _origin(from), _way(to - from) {}
    /// The parameter of a point is its distance from the origin.
    QRTLineBase(const Point& origin, const Direction& direction)
        : _origin(origin), _way(Direction(static_cast<const Vector&>(direction)))
    {}
    /// The parameter is 1 at origin + way.
    constexpr QRTLineBase(const Point& origin, const Vector& way) : _origin(origin), _way(way) {}

    constexpr const Point& GetOrigin() const { return _origin; }
    /// Its length is 1. A line that is a point answers the first axis.
    Direction GetDirection() const { return Direction(_way); }
    double GetScale() const { return _way.Length(); } ///< the length from parameter 0 to 1
    constexpr Point EvalPoint(double parameter) const { return _origin + _way * parameter; }

    /// The parameter of the place on the line that is nearest to the point.
    double Project(const Point& point) const { return IsPoint() ? 0 : (point - _origin) * GetDirection() / GetScale(); }
    /// The distance from the point to the line.
    double DistanceTo(const Point& point) const { return point.DistanceTo(EvalPoint(Project(point))); }

protected:
    /// True: the line is a point.
    bool IsPoint() const { return GetScale() < 1e-150; }

    Point _origin;
    Vector _way;
};

class QRTMathLine : public QRTLineBase<QRTMathPoint, QRTMathVector, QRTMathDirection>
{
public:
    using QRTLineBase::DistanceTo;
    using QRTLineBase::QRTLineBase;

    /// The distance of both lines. `t` and `u` become the parameters of the points where they are nearest. For parallel lines that
    /// is the origin of the other one.
    double DistanceTo(const QRTMathLine& other, double& t, double& u) const;

    /// 1: the lines meet within the tolerance, and the parameters of that place lie within the bounds. Otherwise `t` and `u` stay
    /// as they are. Parallel lines never meet.
    int Intersect(const QRTMathLine& other, double tLow, double tHigh, double uLow, double uHigh, double tolerance,
                  double& t, double& u) const;

private:
    bool FindClosest(const QRTMathLine& other, double& t, double& u) const; // false: parallel
};

class QRTMathLine2D : public QRTLineBase<QRTMathPoint2D, QRTMathVector2D, QRTMathDirection2D>
{
public:
    using QRTLineBase::QRTLineBase;

    /// 1: the lines meet. Otherwise `t` and `u` stay as they are.
    int Intersect(const QRTMathLine2D& other, double& t, double& u) const;
};
