/*
 * Keeps the values that new records copy; records made before SetDefault keep what they have.
 */
#include "environments/QRTVisDynamicRenderingQualityData.h"

// These have constant initial values, so even records made while other static objects are
// initialised find them ready.
QRTVisMirrorQualityData QRTVisDefaultDynamicRenderingQualityData::_mirror;
QRTVisPlaneQualityData QRTVisDefaultDynamicRenderingQualityData::_plane;
QRTVisGlowQualityData QRTVisDefaultDynamicRenderingQualityData::_glowOnScene;
QRTVisGlowQualityData QRTVisDefaultDynamicRenderingQualityData::_glowOnBackground;
QRTVisSSAOQualityData QRTVisDefaultDynamicRenderingQualityData::_ssao;

void QRTVisDefaultDynamicRenderingQualityData::SetDefault(const QRTVisDynamicRenderingQualityData& data)
{
    _mirror = data.mirror;
    _plane = data.plane;
    _glowOnScene = data.glowOnScene;
    _glowOnBackground = data.glowOnBackground;
    _ssao = data.ambientOcclusion;
}
