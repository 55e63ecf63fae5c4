#include "mathematics/QRTMathLine.h"

#include "mathematics/QRTTolerance.h"

bool QRTMathLine::FindClosest(const QRTMathLine& other, double& t, double& u) const
{
    const double scale = GetScale(), otherScale = other.GetScale();
    const QRTMathVector along = GetDirection(), otherAlong = other.GetDirection();
    const QRTMathVector common = along ^ otherAlong; // perpendicular to both, as long as the sine between them
    const double sine = common.Length();
    if (sine <= QRTGetDefaultTolerance().intersection || scale == 0 || otherScale == 0)
        return false;

    const QRTMathVector normal = common / sine;
    const QRTMathVector between = other._origin - _origin;
    t = (between ^ otherAlong) * normal / sine / scale;
    u = (between ^ along) * normal / sine / otherScale;
    return true;
}

double QRTMathLine::DistanceTo(const QRTMathLine& other, double& t, double& u) const
{
    if (!FindClosest(other, t, u)) {
        t = Project(other._origin);
        u = GetScale() == 0 ? other.Project(_origin) : 0; // a point has its foot on the other line
    }
    return EvalPoint(t).DistanceTo(other.EvalPoint(u));
}

int QRTMathLine::Intersect(const QRTMathLine& other, double tLow, double tHigh, double uLow, double uHigh,
                           double tolerance, double& t, double& u) const
{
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
    const double scale = GetScale(), otherScale = other.GetScale();
    const QRTMathVector2D along = GetDirection(), otherAlong = other.GetDirection();
    const double sine = along ^ otherAlong;
    if (std::abs(sine) <= QRTGetDefaultTolerance().intersection || scale == 0 || otherScale == 0)
        return 0;

    const QRTMathVector2D between = other._origin - _origin;
    t = (between ^ otherAlong) / sine / scale;
    u = (between ^ along) / sine / otherScale;
    return 1;
}
