#pragma once

#include "tessellation/QRTUVAxisShape.h"

#include <numbers>

/// The exact shape behind a conical face. Its centre is the apex. Normals stand across the axis, as on the cylinder through the
/// point.
class QRTUVCone : public QRTUVAxisShape
{
public:
    explicit QRTUVCone(const QRTMathPointf& apex = {}, const QRTMathDirectionf& axis = {0, 0, 1},
                       float semiAngle = std::numbers::pi_v<float> / 4)
        : QRTUVAxisShape(apex, axis), _semiAngle(semiAngle)
    {}
    float GetSemiAngle() const { return _semiAngle; } ///< in radians
    void SetSemiAngle(float angle) { _semiAngle = angle; }

    unsigned GetDimension() const override { return 2; }
    HRESULT ComputeNormal(const float* point, float* normal) const override;
    HRESULT ComputeNormals(const float* points, unsigned count, float* normals) const override;
    QRTUVCone* GetCone() override;

    static HRESULT ComputeNormal(const QRTMathPoint& apex, const QRTMathDirection& axis, double semiAngle,
                                 const QRTMathDirection& x, const QRTMathDirection& y, const float* point,
                                 float* normal);

private:
    float _semiAngle;
};
