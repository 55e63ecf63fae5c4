/*
 * Forwards both clipping plane calls unchanged to the one member that holds the planes.
 */
#include "support/QRTSupportData.h"

int QRTSupportData::GetClippingPlanes(float** points, float** normals, int* mode)
{
    return _planes.Get(points, normals, mode);
}

void QRTSupportData::SetClippingPlanes(int count, const float* points, const float* normals, int mode)
{
    _planes.Set(count, points, normals, mode);
}
