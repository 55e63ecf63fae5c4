#pragma once

#include "environments/QRTVisBackgroundEnvAdditionalData.h"
#include "looks/QRTVisColor.h"

#include <cstdint>

/// A sky whose colour changes upwards from the horizon.
class QRTVisSkyEnvData : public QRTVisBackgroundEnvAdditionalData
{
public:
    float _skyLineRatio = 100;      ///< up to which height it changes, in percent
    std::uint32_t _skyLineType = 1; ///< how the colour changes. 1: smoothly, 2: evenly, 3: quickly
    QRTVisColor _color{0, 0, 255, 255}, _skyLineCol{200, 200, 255, 255};
    float _skyIntensity = 1;
};
