/*
 * Makes arcs of ellipses from float or double values and derives their bounds. The public
 * constructors build the primitive and delegate to the one that takes an arc, which reads the
 * geometry back from it, so there is one place where bounds are computed.
 */
#include "reps2d/QRT2DArcEllipseRep.h"

#include <algorithm>

QRT2DArcEllipseRep::QRT2DArcEllipseRep(QRT2DArcEllipseGP* arc)
{
    double *centre, first, second, start, end, axis;
    arc->Get(&centre, &first, &second, &start, &end, &axis);
    // The larger radius in both directions holds the ellipse at any axis angle. Centre (10, 5)
    // with radii 3 and 2 gives x from 7 to 13 and y from 2 to 8.
    const double radius = std::max(first, second);
    const auto from = [&](int i, double distance) { return static_cast<float>(centre[i] + distance); };
    SetPrimitive(arc, {from(0, -radius), from(0, radius), from(1, -radius), from(1, radius)});
}

QRT2DArcEllipseRep::QRT2DArcEllipseRep(const float centre[2], float firstRadius, float secondRadius, float startAngle,
                                       float endAngle, float axisAngle, int filled, int fine)
    : QRT2DArcEllipseRep(new QRT2DArcEllipseGP(QRTMathPoint2Df(centre), firstRadius, secondRadius, startAngle, endAngle,
                                               axisAngle, filled, fine))
{}

QRT2DArcEllipseRep::QRT2DArcEllipseRep(const double centre[2], double firstRadius, double secondRadius,
                                       double startAngle, double endAngle, double axisAngle, int filled, int fine)
    : QRT2DArcEllipseRep(new QRT2DArcEllipseGP(QRTMathPoint2D(centre), firstRadius, secondRadius, startAngle, endAngle,
                                               axisAngle, filled, fine))
{}
