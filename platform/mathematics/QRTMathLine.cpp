/*
 * Finds where two lines come nearest or meet. Both versions work with directions of length 1 and
 * divide by the scale at the end, which turns lengths into parameters. In space, distance and
 * intersection share one search, which gives up on parallel lines and on points.
 */
#include "mathematics/QRTMathLine.h"

#include "mathematics/QRTTolerance.h"

bool QRTMathLine::FindClosest(const QRTMathLine& other, double& t, double& u) const
{
    const QRTMathVector along = GetDirection(), otherAlong = other.GetDirection();
    const QRTMathVector common = along ^ otherAlong; // perpendicular to both, as long as the sine between them
    const double sine = common.Length();
    // A line that is a point still answers a direction, so the sine alone wouldn't tell.
    if (sine <= QRTGetDefaultTolerance().intersection || IsPoint() || other.IsPoint())
        return false;

    const QRTMathVector normal = common / sine;
    const QRTMathVector between = other._origin - _origin;
    // From (0, 0, 0) with way (2, 0, 0) to a line at (4, -1, 5) with way (0, 1, 0): the length
    // along this line is 4, so t is 4 / 2 = 2, and u is 1.
    t = (between ^ otherAlong) * normal / sine / GetScale();
    u = (between ^ along) * normal / sine / other.GetScale();
    return true;
}

double QRTMathLine::DistanceTo(const QRTMathLine& other, double& t, double& u) const
{
    if (!FindClosest(other, t, u)) {
        t = Project(other._origin);
        u = IsPoint() ? other.Project(_origin) : 0; // a point has its foot on the other line
    }
    return EvalPoint(t).DistanceTo(other.EvalPoint(u));
}

int QRTMathLine::Intersect(const QRTMathLine& other, double tLow, double tHigh, double uLow, double uHigh,
                           double tolerance, double& t, double& u) const
{
    // Locals, so that a miss leaves the caller's parameters untouched.
    double onThis, onOther;
    if (!FindClosest(other, onThis, onOther) || onThis < tLow || onThis > tHigh || onOther < uLow || onOther > uHigh ||
        EvalPoint(onThis).DistanceTo(other.EvalPoint(onOther)) > tolerance)
        return 0;
    t = onThis;
    u = onOther;
    return 1;
}

int QRTMathLine2D::Intersect(const QRTMathLine2D& other, double& t, double& u) const
{
    const QRTMathVector2D along = GetDirection(), otherAlong = other.GetDirection();
    const double sine = along ^ otherAlong;
    if (std::abs(sine) <= QRTGetDefaultTolerance().intersection || IsPoint() || other.IsPoint())
        return 0;

    const QRTMathVector2D between = other._origin - _origin;
    t = (between ^ otherAlong) / sine / GetScale();
    u = (between ^ along) / sine / other.GetScale();
    return 1;
}
