#pragma once

#include "geometry/QRTBoundingElement.h"
#include "mathematics/QRTMathPoint.h"

#include <cmath>

class QRT2DBoundingBox;
class QRT4x4Matrix;

/// A sphere round a 3D rep. For parts with a fixed size on the screen, such as texts, it has a second radius in millimetres of the
/// screen.
class QRT3DBoundingSphere : public QRTBoundingElement
{
    QRTDeclareClass(QRT3DBoundingSphere, QRTBoundingElement)

public:
    QRT3DBoundingSphere() = default; ///< a sphere round nothing
    QRT3DBoundingSphere(const QRTMathPointf& center, float radius, float radiusMM)
        : QRTBoundingElement(Finite), _center(center), _radius(radius), _radiusMM(radiusMM)
    {}
    /// Lies in the plane z = 0, with the longer side of the box as its radius.
    explicit QRT3DBoundingSphere(const QRT2DBoundingBox& box);

    const QRTMathPointf& GetCenter() const { return _center; }
    float GetRadius() const { return _radius; }
    float GetRadiusMM() const { return _radiusMM; }

    QRT3DBoundingSphere& operator+=(const QRT3DBoundingSphere& other); ///< becomes the smallest sphere round both
    QRT3DBoundingSphere& operator*=(const QRT4x4Matrix& matrix);

    /// Finds a sphere round what planes leave of this one. Each plane has a point and a normal, which points to the side that
    /// stays; both have three floats. The new sphere may be larger than this one, and there is one even where nothing stays. Only
    /// planes that are parallel or square to each other count.
    void GetClippedBoundingSphere(QRT3DBoundingSphere& clipped, const float* points, const float* normals,
                                  int count) const;

    void Stream(QRTStreamer& stream, int = 0) const override;
    void UnStream(QRTStreamer& stream) override;

private:
    /// False: the sphere is empty, or its numbers aren't finite.
    bool HasVolume() const
    {
        return HasFinitePart() && std::isfinite(_center.x + _center.y + _center.z + _radius + _radiusMM);
    }

    QRTMathPointf _center;
    float _radius = 1;
    float _radiusMM = 0;
};
