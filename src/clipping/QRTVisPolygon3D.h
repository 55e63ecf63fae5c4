#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/QRTResult.h"

#include <vector>

class QRTMathPlane;

/// A flat polygon in space. Its last point is joined with the first one. Planes can cut it, and it can be filled with triangles.
/// These have three points each, in an array that the caller ends by delete[].
class QRTVisPolygon3D
{
public:
    QRTVisPolygon3D(const QRTMathPoint* points, int count) { SetPoints(points, count); }

    void SetPoints(const QRTMathPoint* points, int count); ///< with fewer than three points it is empty
    int GetCount() const { return static_cast<int>(_points.size()); }
    const QRTMathPoint& operator[](int i) const { return _points[i]; }
    void InsertPoint(const QRTMathPoint& point, int place); ///< `place` counts from 0 to the number of points

    /// Keeps what lies behind the plane, where a x + b y + c z + d isn't above 0. These four numbers must stand for the same plane.
    /// E_FAIL: there are fewer than two points.
    HRESULT ClipByPlane(const QRTMathPlane& plane, float a, float b, float c, float d, int& isCut);

    // E_FAIL: there are fewer than three points
    HRESULT TriangulateByEars(QRTMathPoint*& triangles, int& count) const;
    HRESULT TriangulateAsFan(QRTMathPoint*& triangles, int& count) const; ///< for convex polygons alone

    static void AppendTriangle(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c,
                               QRTMathPoint*& triangles, int& count);
    /// 1: the corner behind point i can be cut off.
    static void IsEar(const QRTMathPoint* points, int count, int i, int& isEar);
    static bool IsCornerNonDegenerate(const QRTMathPoint* points, int count, int i);
    static void RemoveDuplicatePoints(QRTMathPoint* points, int& count);
    static void RemoveCollinearPoints(QRTMathPoint* points, int& count);

private:
    std::vector<QRTMathPoint> _points;
};
