#pragma once

#include "looks/QRTVisColor.h"
#include "mathematics/QRTMathDirection.h"

#include <cstdint>

/// What all backgrounds of an ambiance have.
class QRTVisBackgroundEnvData
{
public:
    virtual ~QRTVisBackgroundEnvData() = default;

    QRTMathDirectionf _direction{0, 0, -1}; ///< down, for skies. Images stand upright along the ground's `_normal`
    QRTVisColor _color{0, 0, 255, 255};     ///< alpha is how opaque it is; skies have colours of their own
    std::uint32_t _layerMode = 0;           ///< 1: on the second layer, unless it has one of its own
    QRTVisColor _secondColor;               ///< for hosts
};
