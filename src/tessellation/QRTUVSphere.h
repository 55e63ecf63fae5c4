/*
 * Gives normals as the offset from the centre, kept in the base class, divided by the radius kept
 * here. The axis given on construction is stored too, but the axis system doesn't use it.
 */
#pragma once

#include "tessellation/QRTUVAxisShape.h"

/// The exact shape behind a spherical face.
class QRTUVSphere : public QRTUVAxisShape
{
public:
    using QRTUVGeometry::GetAxisSystem;

    // With the default radius of 0 no normal is written until SetRadius gives a positive one.
    explicit QRTUVSphere(const QRTMathPointf& center = {}, const QRTMathDirectionf& axis = {}, float radius = 0)
        : QRTUVAxisShape(center, axis), _radius(radius)
    {}
    float GetRadius() const { return _radius; }
    void SetRadius(float radius) { _radius = radius; }

    unsigned GetDimension() const override { return 3; }
    HRESULT ComputeNormal(const float* point, float* normal) const override;
    HRESULT ComputeNormals(const float* points, unsigned count,
                           float* normals) const override; ///< left as they are without a radius
    HRESULT GetAxisSystem(QRTMathPoint& origin, QRTMathDirection& x, QRTMathDirection& y,
                          QRTMathDirection& z) const override; ///< the axes of the world
    QRTUVSphere* GetSphere() override;

    static HRESULT ComputeNormal(const QRTMathPointf& center, float radius, const float* point, float* normal);

private:
    float _radius;
};
