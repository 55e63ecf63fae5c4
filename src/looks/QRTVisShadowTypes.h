#pragma once

#include <cstdint>

/// The ways to draw shadows. The driver tells which of them it knows.
enum QRTVisShadowVersion : std::int32_t {
    QRTShadowMapAlone, ///< shows the picture that the light sees, to find faults
    QRTShadowSimple,
    QRTShadowSmooth,
    QRTShadowAutomatic,
    QRTShadowByEffect, ///< the effects of the materials draw them
    QRTShadowBlended   ///< a picture of the shadows is laid over the scene
};

/// The ways to draw shadows among which the user of a viewer can choose.
enum QRTVisShadowMode : std::int32_t {
    QRTShadowOff,
    QRTShadowModeMapAlone,
    QRTShadowModeSimple,
    QRTShadowModeSmooth,
    QRTShadowModeAutomatic
};

/// The number of lamps that throw shadows in a view. A lamp that stands in several places counts once for each. Every graphics card
/// can use so many.
constexpr int QRTMostShadows = 14;

/// What the picture of a light encloses. The less that is, the sharper are the shadows.
enum QRTVisLightViewFittingMode : std::int32_t {
    QRTFitSphereOfScene,
    QRTFitBoxOfScene,
    QRTFitWhatIsSeen ///< changes with the camera
};
