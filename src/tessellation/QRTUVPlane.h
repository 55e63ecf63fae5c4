#pragma once

#include "tessellation/QRTUVGeometry.h"

#include <algorithm>

/// The exact shape behind a flat face: a x + b y + c z + d = 0. Its normals are (a, b, c) as they were given.
class QRTUVPlane : public QRTUVGeometry
{
public:
    using QRTUVGeometry::GetAxisSystem;

    QRTUVPlane() = default;
    explicit QRTUVPlane(const float* equation) { SetEquation(equation); }
    const float* GetEquation() const { return _equation; }
    void GetEquation(float& a, float& b, float& c, float& d) const;
    void GetEquation(float* equation) const { std::copy_n(_equation, 4, equation); }
    void SetEquation(const float* equation) { std::copy_n(equation, 4, _equation); }

    unsigned GetDimension() const override { return 2; }
    HRESULT ComputeNormal(const float* point, float* normal) const override;
    HRESULT ComputeNormals(const float* points, unsigned count, float* normals) const override;
    HRESULT GetAxisSystem(QRTMathPoint& origin, QRTMathDirection& x, QRTMathDirection& y,
                          QRTMathDirection& z) const override; ///< at the plane's point next to the origin
    QRTUVPlane* GetPlane() override;

    static HRESULT ComputeNormal(const float* equation, const float* point, float* normal);

private:
    float _equation[4] = {0, 0, 1, 0};
};
