#pragma once

#include "basics/QRTVizIntList.h"
#include "mathematics/QRTMathTypes.h"

class QRT4x4Matrix;

// Flat polygons as lists of floats, three for each point, closed from the last point to the first one. A plane is four
// doubles: a x + b y + c z + d is not above 0 for what it keeps. Triangles are appended to lists of nine floats each.

bool QRTClipPolygonByPlane(QRTVizIntList& polygon, const double plane[4]); ///< true: an edge was cut
bool QRTIntersectSegmentWithPlane(const double plane[4], const QRTMathPointf& from, const QRTMathPointf& to,
                                  double tolerance, QRTMathPointf& point);
/// A place past the last point adds the new one at the end.
void QRTInsertClipPoint(QRTVizIntList& polygon, int place, const QRTMathPointf& point);

// Divide a triangle by a plane and append the triangles of both parts. False: the plane doesn't cross the triangle, and nothing
// was appended. `plane` points the other way afterwards
bool QRTSplitAndFanPolygon(QRTVizIntList& work, const float triangle[9], double plane[4], QRTVizIntList& triangles);
bool QRTSplitAndTriangulatePolygon(QRTVizIntList& work, const float triangle[9], double plane[4],
                                   QRTVizIntList& triangles);

void QRTTriangulatePolygonAsFan(const QRTVizIntList& polygon, QRTVizIntList& triangles);
/// The polygon's own points are used up.
void QRTTriangulatePolygonByEars(QRTVizIntList& polygon, QRTVizIntList& triangles);
bool QRTIsEarOfPolygon(const QRTVizIntList& polygon, int i); ///< true: the corner after point i can be cut off
void QRTRemoveDuplicateClipPoints(QRTVizIntList& polygon);
void QRTRemoveCollinearClipPoints(QRTVizIntList& polygon);
void QRTCopyClipBuffer(QRTVizIntList& target, const QRTVizIntList& source);
void QRTTransformClipPoints(QRTVizIntList& polygon, const QRT4x4Matrix& matrix, int first);
