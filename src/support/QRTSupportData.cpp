#include "support/QRTSupportData.h"

#include <algorithm>

int QRTSupportData::GetClippingPlanes(float** points, float** normals, int* mode)
{
    *points = _points;
    *normals = _normals;
    *mode = _mode;
    return _count;
}

void QRTSupportData::SetClippingPlanes(int count, const float* points, const float* normals, int mode)
{
    _count = std::clamp(count, 0, MostPlanes);
    _mode = mode;
    std::copy_n(points, 3 * _count, _points);
    std::copy_n(normals, 3 * _count, _normals);
}
