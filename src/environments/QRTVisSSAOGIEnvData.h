#pragma once

#include "environments/QRTVisGIEnvAdditionalData.h"
#include "looks/QRTVisColor.h"

#include <cstdint>

/// Light that comes from everywhere, but less into corners.
class QRTVisSSAOGIEnvData : public QRTVisGIEnvAdditionalData
{
public:
    enum RadiusType : std::uint32_t { FixedRadius, DynamicRadiusFromBE };

    std::uint32_t _radiusType = DynamicRadiusFromBE;
    float _radius = 6; ///< how far from a corner it is darker, in units of the scene or in percent of its radius
    /// 1: the radius is also limited in the picture, in parts of half of its width.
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
