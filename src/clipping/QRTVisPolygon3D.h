#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/QRTResult.h"

#include <vector>

class QRTMathPlane;

/// A flat polygon in space, closed from the last point to the first one. Planes cut it, and what remains can be filled with
/// triangles: three points each, in an array that grows by one triangle and ends with delete[].
class QRTVisPolygon3D
{
public:
    QRTVisPolygon3D(const QRTMathPoint* points, int count) { SetPoints(points, count); }

    void SetPoints(const QRTMathPoint* points, int count); ///< fewer than three are none
    int GetCount() const { return static_cast<int>(_points.size()); }
    const QRTMathPoint& operator[](int i) const { return _points[i]; }
    void InsertPoint(const QRTMathPoint& point, int place); ///< nothing outside of 0 to the count

    /// Keeps what lies behind the plane: a x + b y + c z + d is not above 0 there, the same plane once more. E_FAIL: there
    /// are fewer than two points.
    HRESULT ClipByPlane(const QRTMathPlane& plane, float a, float b, float c, float d, int& isCut);

    // E_FAIL: there are fewer than three points
    HRESULT TriangulateByEars(QRTMathPoint*& triangles, int& count) const;
    HRESULT TriangulateAsFan(QRTMathPoint*& triangles, int& count) const; ///< of convex ones

    static void AppendTriangle(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c,
                               QRTMathPoint*& triangles, int& count);
    static void IsEar(const QRTMathPoint* points, int count, int i, int& isEar); ///< the corner behind point i
    static bool IsCornerNonDegenerate(const QRTMathPoint* points, int count, int i);
    static void RemoveDuplicatePoints(QRTMathPoint* points, int& count);
    static void RemoveCollinearPoints(QRTMathPoint* points, int& count);

private:
    std::vector<QRTMathPoint> _points;
};
