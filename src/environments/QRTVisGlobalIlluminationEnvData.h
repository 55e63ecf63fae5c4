#pragma once

#include "looks/QRTVisColor.h"

#include <cstdint>

/// The light of an ambiance that comes from everywhere.
class QRTVisGlobalIlluminationEnvData
{
public:
    virtual ~QRTVisGlobalIlluminationEnvData() = default;

    std::uint32_t _activation = 1;
    float _coef = 1;
    std::uint32_t _automaticColor = 1; ///< 1: its colour follows from backgrounds and lights
    QRTVisColor _color{100, 100, 100, 255};
};
