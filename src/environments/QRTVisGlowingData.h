#pragma once

#include <cstdint>

/// The glow round bright things. In the scene these are the highlights of lamps, and parts that glow by themselves, as a bulb does:
/// their material has an ambient colour, and a black diffuse one.
class QRTVisGlowingData
{
public:
    virtual ~QRTVisGlowingData() = default;

    std::uint32_t _activationOnBackground = 0, _numPassOnBackground = 3;
    float _effectSizeOnBackground = 14, _effectCoefOnBackground = 1.4f;
    std::uint32_t _activationOnScene = 0, _numPassOnScene = 2;
    float _effectSizeOnScene = 10, _effectCoefOnScene = 1;
    float _basicSpecularCoef = 1, _glowObjectsCoef = 2;
};
