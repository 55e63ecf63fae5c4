#pragma once

#include "looks/QRTGraphicMaterial.h"
#include "mathematics/QRTMathDirection.h"

/// A material that reflects neon tubes, as things in a studio do. Without the picture of the tubes in the resource folders it is a
/// plain one.
class QRTNeonMap : public QRTGraphicMaterial
{
    QRTDeclareClass(QRTNeonMap, QRTGraphicMaterial)
public:
    QRTNeonMap();

    const QRTMathDirectionf& GetDirection() const { return _direction; } ///< where the light comes from

private:
    QRTMathDirectionf _direction{0, 0.9f, 0.43f};
};
