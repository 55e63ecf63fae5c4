#pragma once

#include "mathematics/QRTMathTypes.h"

/// How two vectors lie to each other, within an angle in radians: 1 parallel, 2 square, 0 neither, or one of them null.
int Special_angle(const QRTMathVectorf& a, const QRTMathVectorf& b, const double& angle);

/// From a to b about the axis, 0 up to 2 pi.
double Value_angle(const QRTMathVectorf& a, const QRTMathVectorf& b, const QRTMathVectorf& axis);

// Numbers, within the session's tolerances
int IsZerof(float x);
int IsGreaterf(float a, float b);
int IsLesserf(float a, float b);

// Directions; the tolerance is a sine or a cosine. Who asks also gets the product that was tested.
int AreDirectionsColinears(const QRTMathDirectionf& a, const QRTMathDirectionf& b,
                           float tolerance); ///< here it is 1 - cosine: 0.05 are 18 degrees
int AreDirectionsHortogonals(const QRTMathDirectionf& a, const QRTMathDirectionf& b, float tolerance);
int IsColinearDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance);
int IsColinearDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance,
                        QRTMathVectorf& cross);
int IsOrthogonalDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance);
int IsOrthogonalDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance, float& dot);
int IsSameDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance);
int IsSameDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance,
                    QRTMathVectorf& cross);

// The same of vectors. -1: one of them is null, or nothing beside the other; then there is no product
int IsColinearVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance);
int IsColinearVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance, QRTMathVectorf& cross);
int IsOrthogonalVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance);
int IsOrthogonalVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance, float& dot);
int IsSameDirectionVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance);
int IsSameDirectionVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance,
                          QRTMathVectorf& cross);

// Points and planes. A plane is a point and a normal, or a normal and a value d: normal · x = d. Distances count as often as
// the normal is long: who wants them in millimetres divides normal and d by its length
int IsIdenticalPoint(const QRTMathPointf& a, const QRTMathPointf& b, const float& tolerance);
int IsLeft(const QRTMathPoint2Df& from, const QRTMathPoint2Df& to, const QRTMathPoint2Df& point); ///< -1 right, 0 on it
int IsPointOnPlane(const QRTMathPointf& point, const QRTMathPointf& ofPlane, const QRTMathVectorf& normal,
                   float tolerance);
int WhichSideOfPlane(const QRTMathPointf& point, const QRTMathVectorf& normal, float d); ///< 1, -1, or 0: on it
void CalculateParametricPlane(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c,
                              QRTMathVectorf& normal, float& d); ///< the normal is as long as twice the triangle's area

/// The distance of two lines, and the points where they come nearest.
float QRTDistLnLn(const QRTMathPointf& a, const QRTMathDirectionf& alongA, const QRTMathPointf& b,
                  const QRTMathDirectionf& alongB, QRTMathPointf& onA, QRTMathPointf& onB);
float QRTDistPtLn(const QRTMathPointf& point, const QRTMathPointf& ofLine, const QRTMathDirectionf& along,
                  QRTMathPointf& foot);

int QRTInterPlnLn(const QRTMathPointf& ofLine, const QRTMathDirectionf& along, const QRTMathPointf& ofPlane,
                  const QRTMathDirectionf& normal, QRTMathPointf& crossing); ///< 1 the line lies in it, 2 beside it
void IntersectLineAndPlane(const QRTMathPointf& ofLine, const QRTMathVectorf& along, const QRTMathVectorf& normal,
                           float d, QRTMathPointf& crossing, float& t, int& isParallel, int& isInPlane);
void IntersectLines(const QRTMathPointf& a, const QRTMathVectorf& alongA, const QRTMathPointf& b,
                    const QRTMathVectorf& alongB, QRTMathPointf& crossing, float& t, int& areParallel, int& areSame);
/// The line that two flat convex polygons have in common. 0: there is none.
int IntersectPolygones(const QRTMathPointf* first, const QRTMathPointf* second, int firstCount, int secondCount,
                       QRTMathPointf& begin, QRTMathPointf& end);
