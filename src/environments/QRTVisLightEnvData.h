#pragma once

#include "looks/QRTVisColor.h"
#include "mathematics/QRTMathDirection.h"

#include <cstdint>

/// A light of an ambiance, and the shadow on the ground that it makes.
class QRTVisLightEnvData
{
public:
    virtual ~QRTVisLightEnvData() = default;

    QRTMathDirectionf _direction{0, 0, -1};
    QRTVisColor _color;
    float _intensity = 1, _kDiff = 0.6f, _kSpec = 0.8f;
    QRTVisColor _shadowColor{0, 0, 0, 90};
    std::uint32_t _shadowType = 0, _shadowBlurType = 0;
    std::uint32_t _shadowMapSize : 3 = 3;
    std::uint32_t _shadowBlurSize : 10 = 4;
    std::uint32_t _shadowActivation : 1 = 1;
    std::uint32_t _geometryActivation : 1 = 1; ///< 1: it falls on the scene
    std::uint32_t _influencedByPlane : 1 = 1;  ///< 1: it goes out where it stands below the ground
    float _angle = 10, _angleHalo = 20;        ///< the size of its disc in the sky, and of the halo round that
    QRTVisColor _colHalo;
};
