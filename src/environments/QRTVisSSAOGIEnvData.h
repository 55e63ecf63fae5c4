#pragma once

#include "environments/QRTVisGIEnvAdditionalData.h"
#include "looks/QRTVisColor.h"

#include <cstdint>

/// Light that comes from everywhere but not into corners: how wide parts shade what lies near them, and how that is
/// sampled and smoothed.
class QRTVisSSAOGIEnvData : public QRTVisGIEnvAdditionalData
{
public:
    enum RadiusType : std::uint32_t { FixedRadius, DynamicRadiusFromBE };

    std::uint32_t _radiusType = DynamicRadiusFromBE;
    float _radius = 6; ///< in the scene's units, or in percent of its radius
    /// 1: as it is seen, too, it has bounds: shares of half the picture's width.
    std::uint32_t _adaptativeRadius = 1;
    float _adaptativeMaxRadius = 0.2f, _adaptativeMinRadius = 0.01f;
    QRTVisColor _shadowsColor{0, 0, 0, 255};
    float _attenuation = 0.1f, _contrast = 1.4f, _slotAngle = 5;
    std::uint32_t _samplingQuality : 2 = 1, _randomQuality : 2 = 0;
    std::uint32_t _usePlane : 1 = 1, _blur : 1 = 1;
    std::uint32_t _blurLevel : 4 = 10;
    float _blurEdgeDetectionFromZ = 1, _blurEdgeDetectionFromNormal = 0.5f, _blurEdgeDetectionFromZStrength = 5;
    std::uint32_t _reserved = 0; ///< for hosts
};
