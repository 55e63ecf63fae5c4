/*
 * Keeps clipping planes, given as flat float arrays, in fixed members and hands out pointers to
 * these, so what a caller holds changes with the next Set.
 */
#include "clipping/CuttingPlanes.h"

#include <algorithm>

using namespace QRTInternal;

void CuttingPlanes::Set(int count, const float* points, const float* normals, int mode)
{
    _count = std::clamp(count, 0, Most);
    _mode = mode;
    // Count and mode are already taken here, even if the coordinates stay.
    if (!points || !normals)
        return;
    std::copy_n(points, 3 * _count, _points);
    std::copy_n(normals, 3 * _count, _normals);
}

int CuttingPlanes::Get(float** points, float** normals, int* mode)
{
    if (!points || !normals || !mode)
        return 0;
    *points = _points;
    *normals = _normals;
    *mode = _mode;
    return _count;
}

void CullingBox::Set(int count, const float* points, const float* normals)
{
    // Any other count or a missing array empties the box; the old entries stay behind, beyond
    // _count.
    _count = count == CuttingPlanes::Most && points && normals ? count : 0;
    for (int i = 0; i < _count; ++i) {
        _points[i] = QRTMathPointf(points + 3 * i);
        _normals[i] = QRTMathDirectionf::Stored(normals[3 * i], normals[3 * i + 1], normals[3 * i + 2]);
    }
}

void CullingBox::Get(QRTMathPointf** points, QRTMathDirectionf** normals)
{
    *points = _points;
    *normals = _normals;
}
