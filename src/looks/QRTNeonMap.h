#pragma once

#include "looks/QRTGraphicMaterial.h"
#include "mathematics/QRTMathDirection.h"

/// A material that reflects neon tubes, as in a studio. Without the picture of them among the resources it is plain.
class QRTNeonMap : public QRTGraphicMaterial
{
    QRTDeclareClass(QRTNeonMap, QRTGraphicMaterial)
public:
    QRTNeonMap();

    const QRTMathDirectionf& GetDirection() const { return _direction; } ///< of the light

private:
    QRTMathDirectionf _direction{0, 0.9f, 0.43f};
};
