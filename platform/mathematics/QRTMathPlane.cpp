/*
 * Builds planes from a normal, two vectors or three points, and projects onto them or intersects
 * them. Every way of building ends with two directions and a normal of length 1, square to each
 * other, and the projections and distances rely on that. Three points are reduced to two vectors,
 * and these go through the one function that checks for parallel input.
 */
#include "mathematics/QRTMathPlane.h"

#include "mathematics/QRTMathError.h"
#include "mathematics/QRTMathLine.h"
#include "mathematics/QRTTolerance.h"

namespace {

/// The part of the vector that is perpendicular to the unit vector.
QRTMathVector SquareTo(const QRTMathVector& unit, const QRTMathVector& vector)
{
    return vector - unit * (vector * unit);
}

// The axis least along the normal keeps the most length when it is squared to it. A tie prefers x,
// then y: the normal (0, 0, 1) gives x as the first direction and so y as the second.
QRTMathDirection GetLeastAxisAlong(const QRTMathVector& normal)
{
    const double x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
    if (x <= y && x <= z)
        return QRTMathDirection::Stored(1, 0, 0);
    return y <= z ? QRTMathDirection::Stored(0, 1, 0) : QRTMathDirection::Stored(0, 0, 1);
}

} // namespace

QRTMathPlane::QRTMathPlane(const QRTMathPoint& origin, const QRTMathVector& normal) : _origin(origin), _normal(normal)
{
    _first = QRTMathDirection(SquareTo(_normal, GetLeastAxisAlong(_normal)));
    _second = QRTMathDirection(_normal ^ _first);
}

QRTMathPlane::QRTMathPlane(const QRTMathPoint& origin, const QRTMathVector& first, const QRTMathVector& second)
    : _origin(origin)
{
    if (FAILED(SetVectors(first, second)))
        QRTThrow(QRTMathInputError());
}

QRTMathPlane::QRTMathPlane(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c)
    : QRTMathPlane(a, b - a, c - a)
{}

// The new plane is complete before it is assigned, so this one stays as it was if the points lie
// on a line and the constructor throws.
void QRTMathPlane::Set(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c)
{
    *this = QRTMathPlane(a, b, c);
}

HRESULT QRTMathPlane::SetVectors(const QRTMathVector& first, const QRTMathVector& second)
{
    // Tested before anything is written, so a failure changes nothing.
    if (first.IsParallel(second))
        return E_FAIL;
    _first = QRTMathDirection(first);
    // Squared twice: after the first time, little is left of a nearly parallel vector, and that little is less square.
    const QRTMathDirection nearlySquare(SquareTo(_first, QRTMathDirection(second)));
    _second = QRTMathDirection(SquareTo(_first, nearlySquare));
    _normal = QRTMathDirection(_first ^ _second);
    return S_OK;
}

QRTMathPoint QRTMathPlane::Project(const QRTMathPoint& point) const
{
    return point - _normal * SignedDistanceTo(point);
}

void QRTMathPlane::Project(const QRTMathPoint& point, double& u, double& v) const
{
    const QRTMathVector offset = point - _origin;
    u = offset * _first;
    v = offset * _second;
}

int QRTMathPlane::Intersect(const QRTMathLine& line, double tolerance, double& t) const
{
    const double distance = SignedDistanceTo(line.GetOrigin());
    // How much the distance changes from parameter 0 to 1. With a distance of 4 and a change of
    // -2, the line meets the plane at t = 2.
    const double change = line.GetDirection() * _normal * line.GetScale();
    // This also catches a line that is a point, whose scale is 0. `t` isn't set here.
    if (std::abs(change) <= tolerance)
        return std::abs(distance) <= tolerance ? 2 : 0;
    t = -distance / change;
    return 1;
}

int QRTMathPlane::Intersect(const QRTMathPlane& other, QRTMathLine& line) const
{
    const QRTMathVector common = _normal ^ other._normal;
    if (common.Length() <= QRTGetDefaultTolerance().intersection)
        return 0;
    // From this origin, straight to the other plane without leaving this one.
    const QRTMathDirection along(common);
    const QRTMathVector across = _normal ^ along;
    // The divisor is minus the sine between the normals, so the test above keeps it away from 0.
    // For the plane z = 0 at the origin and the plane x = 3 with normal x, across is -x and steps
    // is -3 / -1 = 3, which puts the line's origin at (3, 0, 0).
    const double steps = other.SignedDistanceTo(_origin) / (across * other._normal);
    line = QRTMathLine(_origin - across * steps, along);
    return 1;
}
