#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathVector.h"

/// Does an element touch an oriented box? 1: yes, within a tolerance. Elements may be moved by a matrix first.
class QRTBoxClash
{
public:
    /// The width of the indices of strips, fans and polylines.
    enum IndexType { Index8, Index16, Index32 };

    /// Centre, unit axes and half sides, as renders keep them: 3, 9 and 3 floats.
    static int CheckSingleTriangle(const float* center, const float* axes, const float* half, const float* triangle,
                                   const QRT4x4Matrix* matrix, float tolerance);

    /// An index is the place of a vertex's first coordinate; null: the vertices follow each other.
    static int CheckTriangleStrip(const float* center, const float* axes, const float* half, const float* coordinates,
                                  int count, const void* indices, int indexType, const QRT4x4Matrix* matrix,
                                  float tolerance);
    static int CheckTriangleFan(const float* center, const float* axes, const float* half, const float* coordinates,
                                int count, const void* indices, int indexType, const QRT4x4Matrix* matrix,
                                float tolerance);

    /// Here an index is multiplied by the stride. Not open: the last point leads back to the first.
    static int CheckPolyline(const float* center, const float* axes, const float* half, const float* coordinates,
                             int count, int open, const void* indices, int indexType, int stride,
                             const QRT4x4Matrix* matrix, float tolerance);

    /// What CheckParallelepiped accepts.
    enum BoxMode { RectangularAndEven, Rectangular, MadeRectangular };

    /// The box between six planes; its axes are their normals. A skewed one comes with a frame, which the caller deletes: the
    /// inverse of the matrix of the axes and minus the centre. 0 when nobody asks for it.
    static int CheckParallelepiped(const float* points, const float* normals, int unitNormals, float* center,
                                   float* axes, float* half, QRT4x4Matrix** frame, int mode,
                                   float orthogonalityTolerance, float spreadTolerance);
};
