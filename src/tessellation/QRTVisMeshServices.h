#pragma once

#include "system/QRTResult.h"

class QRT3DBoundingGP;
class QRT3DFaceGP;
class QRT4x4Matrix;
class QRTRep;

int QRTComputeLODs(QRTRep*);
int QRTComputeLODs(QRTRep*, int count, double* ratios);
int Compare2Faces(QRT3DBoundingGP*, QRT3DBoundingGP*);
HRESULT ComputeEigen3DCoordinateSystem(const float* points, int count, QRT4x4Matrix& frame, double*& values,
                                       int& valueCount);
QRT3DFaceGP* QRTVizCreate3DFaceGPWithStripsAndFansGeneration(float* vertices, int verticesSize, float* normals,
                                                             int normalsSize, int* triangles, int triangleCount,
                                                             int planar);
class QRTVisMeshServices
{
public:
    static HRESULT TransformFaceIntoSimpleTriangles(QRT3DFaceGP*, unsigned& count, unsigned*& places);
};
