#pragma once

#include "geometry/QRTBoundingElement.h"
#include "mathematics/QRTMathPoint.h"

#include <cmath>

class QRT2DBoundingBox;
class QRT4x4Matrix;

/// The volume of a 3D rep. Elements that keep their size on the screen add a radius in millimetres there.
class QRT3DBoundingSphere : public QRTBoundingElement
{
    QRTDeclareClass(QRT3DBoundingSphere, QRTBoundingElement)

public:
    QRT3DBoundingSphere() = default; ///< empty
    QRT3DBoundingSphere(const QRTMathPointf& center, float radius, float radiusMM)
        : QRTBoundingElement(Finite), _center(center), _radius(radius), _radiusMM(radiusMM)
    {}
    explicit QRT3DBoundingSphere(const QRT2DBoundingBox& box); ///< in the plane z = 0; the longer side is its radius

    const QRTMathPointf& GetCenter() const { return _center; }
    float GetRadius() const { return _radius; }
    float GetRadiusMM() const { return _radiusMM; }

    QRT3DBoundingSphere& operator+=(const QRT3DBoundingSphere& other); ///< the smallest sphere around both
    QRT3DBoundingSphere& operator*=(const QRT4x4Matrix& matrix);

    /// The sphere around a box that holds what remains of this one inside the planes: three floats each for a point and for
    /// the normal, which points inwards. It may be larger than this one, and is finite also where nothing remains. Planes
    /// that are neither parallel nor square to each other clip nothing.
    void GetClippedBoundingSphere(QRT3DBoundingSphere& clipped, const float* points, const float* normals,
                                  int count) const;

    void Stream(QRTStreamer& stream, int = 0) const override;
    void UnStream(QRTStreamer& stream) override;

private:
    /// A sphere that was made from damaged numbers holds nothing.
    bool HasVolume() const
    {
        return HasFinitePart() && std::isfinite(_center.x + _center.y + _center.z + _radius + _radiusMM);
    }

    QRTMathPointf _center;
    float _radius = 1;
    float _radiusMM = 0;
};
