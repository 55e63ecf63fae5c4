#pragma once

#include "tessellation/QRTUVCircle.h"

/// The exact shape behind a cylindrical face: it stands around the axis of one of its circles, and has no ends.
class QRTUVCylinder : public QRTUVCircle
{
public:
    using QRTUVCircle::ComputeTangents;
    using QRTUVCircle::QRTUVCircle;

    unsigned GetDimension() const override { return 2; }
    HRESULT ComputeNormal(const float* point, float* normal) const override;
    HRESULT ComputeNormals(const float* points, unsigned count, float* normals) const override;
    HRESULT ComputeNormal(const QRTMathDirection& x, const QRTMathDirection& y, const float* point,
                          float* normal) const; ///< for callers that hold its frame
    // By index alone, of the circle through the point
    HRESULT ComputeTangent(const float* point, float* tangent) const override;
    HRESULT ComputeTangents(const float* points, unsigned count, float* tangents) const override;
    QRTUVCircle* GetCircle() override { return nullptr; }
    QRTUVCylinder* GetCylinder() override;
};
