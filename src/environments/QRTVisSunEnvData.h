#pragma once

#include "environments/QRTVisLightEnvAdditionalData.h"
#include "looks/QRTVisColor.h"

#include <cstdint>

/// A light that is seen in the sky, with a halo. Angles are in degrees.
class QRTVisSunEnvData : public QRTVisLightEnvAdditionalData
{
public:
    float _angle = 10, _angleHalo = 20;
    QRTVisColor _colHalo;
    std::uint32_t _visuActivation : 1 = 1;
};
