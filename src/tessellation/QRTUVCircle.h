#pragma once

#include "tessellation/QRTUVAxisShape.h"

/// The exact shape behind a round edge.
class QRTUVCircle : public QRTUVAxisShape
{
public:
    using QRTUVGeometry::ComputeTangents;

    explicit QRTUVCircle(const QRTMathPointf& center = {}, const QRTMathDirectionf& axis = {0, 0, 1}, float radius = 1)
        : QRTUVAxisShape(center, axis), _radius(radius)
    {}
    float GetRadius() const { return _radius; }
    void SetRadius(float radius) { _radius = radius; }

    unsigned GetDimension() const override { return 1; }
    HRESULT ComputeTangent(const float* point, float* tangent) const override;
    HRESULT ComputeTangents(const float* points, unsigned count, float* tangents) const override;
    HRESULT ComputeTangents(unsigned indexType, unsigned char areNumbers, const void* indices, const float* points,
                            unsigned count, float* tangents) const override;
    QRTUVCircle* GetCircle() override;

    /// For callers that hold the frame of the circle. The tangent runs the way of the angle about the axis.
    static HRESULT ComputeTangent(const QRTMathPoint& center, const QRTMathDirection& axis, double radius,
                                  const QRTMathDirection& x, const QRTMathDirection& y, const float* point,
                                  float* tangent);

private:
    float _radius;
};
