#pragma once

#include "mathematics/QRTMathTypes.h"
#include "viewpoints/QRTViewport.h"

class QRT3DBoundingSphere;
class QRT4x4Matrix;

/// A convex volume of up to twelve planes: first those of a frustum, then clipping planes. A point lies outside a plane
/// when x * p.x + y * p.y + z * p.z + d > 0.
///
/// Of a frustum, plane 0 faces the eye's way, 1 the other, and the sides are 2 to 5 in the pairs (2, 3) and (4, 5).
class QRT3DViewport : public QRTViewport
{
    QRTDeclareClass(QRT3DViewport, QRTViewport)
public:
    static constexpr int MostPlanes = 12, FrustumPlanes = 6;

    QRT3DViewport() = default; ///< everywhere
    QRT3DViewport(int count, const float* x, const float* y, const float* z, const float* d);
    QRT3DViewport(int count, const QRTMathPointf* points, const QRTMathDirectionf* normals);

    QRTViewport* Clone(QRTViewport** storage) const override;
    QRTViewport* Clone() const override;
    int SizeOf() const override;

    void operator*=(const QRT4x4Matrix& matrix);
    void operator+=(const QRT3DViewport& other); ///< the intersection; planes beyond the twelfth are left out …
    void operator-=(const QRT3DViewport& other); ///< … and counted, so that this takes away what came with `other`

    int GetNbPlanes() const { return _count; }
    void GetPlanes(float** x, float** y, float** z, float** d);

    int IsInside(const float point[3]) const;
    int IsInside(const float* point, float margin) const;
    int IsInside(const QRT3DBoundingSphere& sphere,
                 float millimetre) const; ///< wholly; `millimetre`: its length in the model
    int IsOutside(const QRT3DBoundingSphere& sphere, float millimetre) const; ///< of the frustum planes alone
    int IsOutside(const float point[3], float margin) const;

private:
    std::int32_t _count = 0, _leftOut = 0;
    float _x[MostPlanes] = {}, _y[MostPlanes] = {}, _z[MostPlanes] = {}, _d[MostPlanes] = {};
};
