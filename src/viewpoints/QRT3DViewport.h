#pragma once

#include "mathematics/QRTMathTypes.h"
#include "viewpoints/QRTViewport.h"

class QRT3DBoundingSphere;
class QRT4x4Matrix;

/// The part of space that a 3D view shows. Up to twelve planes bound it: first those of the view, then those of sections. A point
/// lies outside of a plane where x * p.x + y * p.y + z * p.z + d > 0.
///
/// Plane 0 of a view is the near one, 1 the far one. 2 and 3 are left and right, 4 and 5 are below and above.
class QRT3DViewport : public QRTViewport
{
    QRTDeclareClass(QRT3DViewport, QRTViewport)
public:
    static constexpr int MostPlanes = 12, FrustumPlanes = 6;

    QRT3DViewport() = default; ///< all of space
    QRT3DViewport(int count, const float* x, const float* y, const float* z, const float* d);
    QRT3DViewport(int count, const QRTMathPointf* points, const QRTMathDirectionf* normals);

    QRTViewport* Clone(QRTViewport** storage) const override;
    QRTViewport* Clone() const override;
    int SizeOf() const override;

    void operator*=(const QRT4x4Matrix& matrix);
    /// Adds the planes of the other one. Those beyond the twelfth are only counted.
    void operator+=(const QRT3DViewport& other);
    void operator-=(const QRT3DViewport& other); ///< takes away the planes that `other` has added

    int GetNbPlanes() const { return _count; }
    void GetPlanes(float** x, float** y, float** z, float** d);

    int IsInside(const float point[3]) const;
    int IsInside(const float* point, float margin) const;
    /// Whether it lies wholly inside. `millimetre` is the length of a millimetre in the model.
    int IsInside(const QRT3DBoundingSphere& sphere, float millimetre) const;
    int IsOutside(const QRT3DBoundingSphere& sphere, float millimetre) const; ///< asks the planes of the view alone
    int IsOutside(const float point[3], float margin) const;

private:
    std::int32_t _count = 0, _leftOut = 0;
    float _x[MostPlanes] = {}, _y[MostPlanes] = {}, _z[MostPlanes] = {}, _d[MostPlanes] = {};
};
