#pragma once

#include "looks/QRTVisColor.h"
#include "mathematics/QRTMathDirection.h"

#include <cstdint>

/// What backgrounds of all kinds have.
class QRTVisBackgroundEnvData
{
public:
    virtual ~QRTVisBackgroundEnvData() = default;

    /// For skies: the direction that leads down. Images stand upright along the `_normal` of the ground.
    QRTMathDirectionf _direction{0, 0, -1};
    /// Its colour, where alpha tells how opaque it is. Skies have colours of their own.
    QRTVisColor _color{0, 0, 255, 255};
    std::uint32_t _layerMode = 0; ///< 1: it is drawn on the second layer
    QRTVisColor _secondColor;     ///< for hosts
};
