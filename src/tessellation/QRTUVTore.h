/*
 * Describes a ring by its centre, axis and two radii, and takes a normal from the way between a
 * point and the circle in the tube's middle.
 */
#pragma once

#include "tessellation/QRTUVAxisShape.h"

/// The exact shape behind a face on a ring: a tube round a circle.
class QRTUVTore : public QRTUVAxisShape
{
public:
    // The minor radius comes before the major one, here and in the static ComputeNormal, and
    // swapped values still compile.
    explicit QRTUVTore(const QRTMathPointf& center = {}, const QRTMathDirectionf& axis = {0, 0, 1},
                       float minorRadius = 1, float majorRadius = 2)
        : QRTUVAxisShape(center, axis), _minorRadius(minorRadius), _majorRadius(majorRadius)
    {}
    float GetMinorRadius() const { return _minorRadius; } ///< of the tube
    void SetMinorRadius(float radius) { _minorRadius = radius; }
    float GetMajorRadius() const { return _majorRadius; } ///< of the circle in its middle
    void SetMajorRadius(float radius) { _majorRadius = radius; }

    unsigned GetDimension() const override { return 2; }
    HRESULT ComputeNormal(const float* point, float* normal) const override;
    HRESULT ComputeNormals(const float* points, unsigned count, float* normals) const override;
    QRTUVTore* GetTore() override;

    // Works without an object; x and y must be unit directions that make a frame with the axis.
    static HRESULT ComputeNormal(const QRTMathPoint& center, const QRTMathDirection& axis, double minorRadius,
                                 double majorRadius, const QRTMathDirection& x, const QRTMathDirection& y,
                                 const float* point, float* normal);

private:
    float _minorRadius, _majorRadius;
};
