#pragma once

#include "basics/QRTVizIntList.h"
#include "mathematics/QRTMathTypes.h"

class QRT4x4Matrix;

// Flat polygons as lists of floats, three for each point, closed from the last point to the first one. A plane is four
// doubles: a x + b y + c z + d is not above 0 for what it keeps. Triangles are appended to lists of nine floats each.

bool QRTClipPolygonByPlane(QRTVizIntList& polygon, const double plane[4]); ///< true: an edge was cut
bool QRTIntersectSegmentWithPlane(const double plane[4], const QRTMathPointf& from, const QRTMathPointf& to,
                                  double tolerance, QRTMathPointf& point);
void QRTInsertClipPoint(QRTVizIntList& polygon, int place,
                        const QRTMathPointf& point); ///< past the last one: behind it

// Both parts of a triangle that the plane crosses; false, and nothing appended, when it doesn't. The plane is turned round
bool QRTSplitAndFanPolygon(QRTVizIntList& work, const float triangle[9], double plane[4], QRTVizIntList& triangles);
bool QRTSplitAndTriangulatePolygon(QRTVizIntList& work, const float triangle[9], double plane[4],
                                   QRTVizIntList& triangles);

void QRTTriangulatePolygonAsFan(const QRTVizIntList& polygon, QRTVizIntList& triangles);
void QRTTriangulatePolygonByEars(QRTVizIntList& polygon, QRTVizIntList& triangles); ///< uses the polygon up
bool QRTIsEarOfPolygon(const QRTVizIntList& polygon, int i);                        ///< the corner behind point i
void QRTRemoveDuplicateClipPoints(QRTVizIntList& polygon);
void QRTRemoveCollinearClipPoints(QRTVizIntList& polygon);
void QRTCopyClipBuffer(QRTVizIntList& target, const QRTVizIntList& source);
void QRTTransformClipPoints(QRTVizIntList& polygon, const QRT4x4Matrix& matrix, int first);
