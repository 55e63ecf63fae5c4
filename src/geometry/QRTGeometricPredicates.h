#pragma once

#include "mathematics/QRTMathTypes.h"

/// How two vectors lie to each other, within an angle in radians: 1 parallel, 2 square, 0 neither, or one of them null.
int Special_angle(const QRTMathVectorf& a, const QRTMathVectorf& b, const double& angle);

/// The angle from a to b about the axis, from 0 up to 2 pi.
double Value_angle(const QRTMathVectorf& a, const QRTMathVectorf& b, const QRTMathVectorf& axis);

// Compare numbers, within the tolerance of the session
int IsZerof(float x);
int IsGreaterf(float a, float b);
int IsLesserf(float a, float b);

// Compare directions. The tolerance is a sine or a cosine. Where there is one more argument, it becomes the product that was
// tested.
/// Here the tolerance is 1 - cosine: 0.05 allows 18 degrees.
int AreDirectionsColinears(const QRTMathDirectionf& a, const QRTMathDirectionf& b, float tolerance);
int AreDirectionsHortogonals(const QRTMathDirectionf& a, const QRTMathDirectionf& b, float tolerance);
int IsColinearDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance);
int IsColinearDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance,
                        QRTMathVectorf& cross);
int IsOrthogonalDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance);
int IsOrthogonalDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance, float& dot);
int IsSameDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance);
int IsSameDirection(const QRTMathDirectionf& a, const QRTMathDirectionf& b, const float& tolerance,
                    QRTMathVectorf& cross);

// Compare vectors in the same way. -1: one of them is null, or far too short beside the other one; then there is no product
int IsColinearVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance);
int IsColinearVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance, QRTMathVectorf& cross);
int IsOrthogonalVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance);
int IsOrthogonalVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance, float& dot);
int IsSameDirectionVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance);
int IsSameDirectionVector(const QRTMathVectorf& a, const QRTMathVectorf& b, const float& tolerance,
                          QRTMathVectorf& cross);

// Points and planes. A plane is a point and a normal, or a normal and a value d: normal · x = d. Distances are multiplied by the
// length of the normal: for millimetres divide normal and d by that length
int IsIdenticalPoint(const QRTMathPointf& a, const QRTMathPointf& b, const float& tolerance);
/// 1: the point lies to the left of the line, -1: to the right, 0: on it.
int IsLeft(const QRTMathPoint2Df& from, const QRTMathPoint2Df& to, const QRTMathPoint2Df& point);
int IsPointOnPlane(const QRTMathPointf& point, const QRTMathPointf& ofPlane, const QRTMathVectorf& normal,
                   float tolerance);
/// 1: the point lies on the side to which the normal leads, -1: on the other side, 0: on the plane.
int WhichSideOfPlane(const QRTMathPointf& point, const QRTMathVectorf& normal, float d);
void CalculateParametricPlane(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c,
                              QRTMathVectorf& normal, float& d); ///< the normal is as long as twice the triangle's area

/// The distance of two lines, and the points where they come nearest.
float QRTDistLnLn(const QRTMathPointf& a, const QRTMathDirectionf& alongA, const QRTMathPointf& b,
                  const QRTMathDirectionf& alongB, QRTMathPointf& onA, QRTMathPointf& onB);
float QRTDistPtLn(const QRTMathPointf& point, const QRTMathPointf& ofLine, const QRTMathDirectionf& along,
                  QRTMathPointf& foot);

/// 1: the line lies in the plane, 2: it runs beside it, 0: `crossing` is where they meet.
int QRTInterPlnLn(const QRTMathPointf& ofLine, const QRTMathDirectionf& along, const QRTMathPointf& ofPlane,
                  const QRTMathDirectionf& normal, QRTMathPointf& crossing);
void IntersectLineAndPlane(const QRTMathPointf& ofLine, const QRTMathVectorf& along, const QRTMathVectorf& normal,
                           float d, QRTMathPointf& crossing, float& t, int& isParallel, int& isInPlane);
void IntersectLines(const QRTMathPointf& a, const QRTMathVectorf& alongA, const QRTMathPointf& b,
                    const QRTMathVectorf& alongB, QRTMathPointf& crossing, float& t, int& areParallel, int& areSame);
/// The line that two flat convex polygons have in common. 0: there is none.
int IntersectPolygones(const QRTMathPointf* first, const QRTMathPointf* second, int firstCount, int secondCount,
                       QRTMathPointf& begin, QRTMathPointf& end);
