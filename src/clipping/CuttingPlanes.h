#pragma once

#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

namespace QRTInternal {

/// Up to six planes that cut what is shown, as hosts give them: arrays with a point and a normal each.
class CuttingPlanes
{
public:
    static constexpr int Most = 6;

    /// Takes the first six planes. Without arrays the planes stay as they are.
    void Set(int count, const float* points, const float* normals, int mode);
    /// Answers the number of planes. The arrays stay this object's.
    int Get(float** points, float** normals, int* mode);
    void Clear() { _count = 0; }
    bool operator==(const CuttingPlanes&) const = default;

private:
    int _count = 0, _mode = 0;
    float _points[3 * Most] = {}, _normals[3 * Most] = {};
};

/// A box of six planes, whose normals point outwards, or none. Parts that lie outside as a whole are left out, others are
/// not cut.
class CullingBox
{
public:
    void Set(int count, const float* points, const float* normals); ///< there is a box only if `count` is 6
    void Get(QRTMathPointf** points, QRTMathDirectionf** normals);  ///< the arrays stay this object's
    int GetCount() const { return _count; }

private:
    int _count = 0;
    QRTMathPointf _points[CuttingPlanes::Most];
    QRTMathDirectionf _normals[CuttingPlanes::Most];
};

} // namespace QRTInternal
