#pragma once

#include "system/QRTResult.h"

class QRT3DBoundingGP;
class QRT3DFaceGP;
class QRT4x4Matrix;
class QRTRep;

/// Gives every body below a rep coarser versions of its faces, for when it is small on the screen. `ratios`: the shares of
/// its triangles that go, rising; usually half of them, then half of the rest, seven times. Bodies that have levels already
/// are left alone. 0: a body got none because nothing makes them, or no ratios were given.
int QRTComputeLODs(QRTRep* rep);
int QRTComputeLODs(QRTRep* rep, int count, double* ratios);

/// How many differences there are: one for other numbers of triangles, strips or fans, and one for each corner that lies
/// elsewhere. -1: one face is missing.
int Compare2Faces(QRT3DBoundingGP* first, QRT3DBoundingGP* second);

/// The middle of some points, and the directions in which they are spread. `values` is the caller's, by new[]. E_FAIL: they
/// lie at one place.
HRESULT ComputeEigen3DCoordinateSystem(const float* points, int count, QRT4x4Matrix& frame, double*& values,
                                       int& valueCount);

/// A face with its triangles in strips and fans. Sizes are in floats, triangles places among them. Null: nothing to make.
QRT3DFaceGP* QRTVizCreate3DFaceGPWithStripsAndFansGeneration(float* vertices, int verticesSize, float* normals,
                                                             int normalsSize, int* triangles, int triangleCount,
                                                             int planar);

/// Takes faces apart.
class QRTVisMeshServices
{
public:
    /// All of a face as single triangles: three places each among the floats of its vertices. The array must be null before;
    /// it is the caller's, by new[].
    static HRESULT TransformFaceIntoSimpleTriangles(QRT3DFaceGP* face, unsigned& count, unsigned*& places);
};
