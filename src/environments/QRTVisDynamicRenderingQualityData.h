#pragma once

#include <cstdint>

struct QRTVisDynamicRenderingQualityData;

// How far each effect on the picture is reduced while something moves.

struct QRTVisMirrorQualityData
{
    std::uint32_t keepsCulling : 1 = 0; ///< mirrors go on showing what they showed before
    std::uint32_t isSharp : 1 = 0;
    std::uint32_t mostPasses : 5 = 31; ///< the most passes that blur a mirror
    std::uint32_t isCoarse : 1 = 0;    ///< mirrors are drawn with half as many pixels in width and height
};

struct QRTVisPlaneQualityData // what waits until nothing moves any more
{
    std::uint32_t shadowsWait : 1 = 1;
    std::uint32_t positionWaits : 1 = 1;
};

struct QRTVisGlowQualityData
{
    std::uint32_t isOff : 1 = 0;
    std::uint32_t mostPasses : 5 = 31;
};

struct QRTVisSSAOQualityData
{
    std::uint32_t isOff : 1 = 0;
    std::uint32_t mostSamples : 2 = 2;
    std::uint32_t isSharp : 1 = 0;
    std::uint32_t mostBlur : 4 = 10;

    bool operator==(const QRTVisSSAOQualityData&) const = default;
};

/// The values with which new records begin. A driver may set them when it is loaded, before others make records.
struct QRTVisDefaultDynamicRenderingQualityData
{
    static void SetDefault(const QRTVisDynamicRenderingQualityData& data);

    static QRTVisMirrorQualityData _mirror;
    static QRTVisPlaneQualityData _plane;
    static QRTVisGlowQualityData _glowOnScene, _glowOnBackground;
    static QRTVisSSAOQualityData _ssao;
};

struct QRTVisDynamicRenderingQualityData
{
    QRTVisMirrorQualityData mirror = QRTVisDefaultDynamicRenderingQualityData::_mirror;
    QRTVisPlaneQualityData plane = QRTVisDefaultDynamicRenderingQualityData::_plane;
    QRTVisGlowQualityData glowOnScene = QRTVisDefaultDynamicRenderingQualityData::_glowOnScene,
                          glowOnBackground = QRTVisDefaultDynamicRenderingQualityData::_glowOnBackground;
    QRTVisSSAOQualityData ambientOcclusion = QRTVisDefaultDynamicRenderingQualityData::_ssao;
};
