#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathVector.h"

/// Does an element touch an oriented box? 1: yes, within a tolerance. Elements may be moved by a matrix first.
class QRTBoxClash
{
public:
    /// The width of the indices of strips, fans and polylines.
    enum IndexType { Index8, Index16, Index32 };

    /// `center`, `axes` and `half` tell the box: its centre, the unit vectors of its axes, and half the length of its sides.
    static int CheckSingleTriangle(const float* center, const float* axes, const float* half, const float* triangle,
                                   const QRT4x4Matrix* matrix, float tolerance);

    /// An index is the place of a vertex's first coordinate. Without indices the vertices are taken in their order.
    static int CheckTriangleStrip(const float* center, const float* axes, const float* half, const float* coordinates,
                                  int count, const void* indices, int indexType, const QRT4x4Matrix* matrix,
                                  float tolerance);
    static int CheckTriangleFan(const float* center, const float* axes, const float* half, const float* coordinates,
                                int count, const void* indices, int indexType, const QRT4x4Matrix* matrix,
                                float tolerance);

    /// Here an index is the number of a vertex, which is multiplied by `stride`. If `open` is 0, the last point is joined to the
    /// first.
    static int CheckPolyline(const float* center, const float* axes, const float* half, const float* coordinates,
                             int count, int open, const void* indices, int indexType, int stride,
                             const QRT4x4Matrix* matrix, float tolerance);

    /// Which boxes CheckParallelepiped accepts.
    enum BoxMode { RectangularAndEven, Rectangular, MadeRectangular };

    /// Computes the box between six planes, whose normals become its axes. 0: there is none. If the axes aren't square to each
    /// other, `frame` becomes a new matrix, which the caller deletes: the inverse of the matrix of the axes and minus the centre.
    /// Without `frame` the answer is 0 then.
    static int CheckParallelepiped(const float* points, const float* normals, int unitNormals, float* center,
                                   float* axes, float* half, QRT4x4Matrix** frame, int mode,
                                   float orthogonalityTolerance, float spreadTolerance);
};
