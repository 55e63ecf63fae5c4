#pragma once

#include <cstdint>

struct QRTVisDynamicRenderingQualityData;

// How far each effect on the picture is reduced while something moves.

struct QRTVisMirrorQualityData
{
    std::uint32_t keepsCulling : 1 = 0; ///< mirrors show what they showed
    std::uint32_t isSharp : 1 = 0;
    std::uint32_t mostPasses : 5 = 31; ///< that smooth them
    std::uint32_t isCoarse : 1 = 0;    ///< drawn with half the pixels a side
};

struct QRTVisPlaneQualityData // what waits until all rests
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

/// What new records begin with. A driver may set it when it is loaded, before others make records.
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
