#pragma once

#include "geometry/QRTBoundingElement.h"
#include "mathematics/QRTMathPoint.h"

/// A bounding circle, from which boxes are built. For type queries, and in streams, it is a plain bounding element.
class QRT2DBoundingSphere : public QRTBoundingElement
{
public:
    QRT2DBoundingSphere() = default; ///< empty
    QRT2DBoundingSphere(const QRTMathPoint2Df& center, float radius, float radiusMM)
        : QRTBoundingElement(Finite), _center(center), _radius(radius), _radiusMM(radiusMM)
    {}

    const QRTMathPoint2Df& GetCenter() const { return _center; }
    float GetRadius() const { return _radius; }
    float GetRadiusMM() const { return _radiusMM; }

private:
    QRTMathPoint2Df _center;
    float _radius = 1;
    float _radiusMM = 0;
};
