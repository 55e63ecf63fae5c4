#pragma once

#include "system/QRTResult.h"

class QRT3DBoundingGP;
class QRT3DFaceGP;
class QRT4x4Matrix;
class QRTRep;

/// Gives every body below a rep coarser versions of its faces, which are seen from afar. `ratios` tells for each version how large
/// a part of the triangles goes, in rising order. Usually that is half of them, then half of the rest, seven times. Bodies with
/// such versions stay as they are. 0: a body got none, since no plug-in makes them, or there are no ratios.
int QRTComputeLODs(QRTRep* rep);
int QRTComputeLODs(QRTRep* rep, int count, double* ratios);

/// Counts the differences of two faces: one where the numbers of triangles, strips or fans differ, and one for each corner in
/// another place. -1: a face is null.
int Compare2Faces(QRT3DBoundingGP* first, QRT3DBoundingGP* second);

/// Finds the middle of some points, and the directions in which they are spread. The caller ends `values` by delete[]. E_FAIL: all
/// points lie in one place.
HRESULT ComputeEigen3DCoordinateSystem(const float* points, int count, QRT4x4Matrix& frame, double*& values,
                                       int& valueCount);

/// Makes a face whose triangles stand in strips and fans, which is faster to draw. Sizes are counted in floats, and an index is the
/// place of a vertex's x among them. Null: there are no triangles.
QRT3DFaceGP* QRTVizCreate3DFaceGPWithStripsAndFansGeneration(float* vertices, int verticesSize, float* normals,
                                                             int normalsSize, int* triangles, int triangleCount,
                                                             int planar);

/// Reads the triangles of faces.
class QRTVisMeshServices
{
public:
    /// Makes single triangles of all strips and fans. Each triangle has three places among the floats of the vertices. The array
    /// must be null before, and the caller ends it by delete[].
    static HRESULT TransformFaceIntoSimpleTriangles(QRT3DFaceGP* face, unsigned& count, unsigned*& places);
};
