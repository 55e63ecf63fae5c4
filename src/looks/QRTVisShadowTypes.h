#pragma once

#include <cstdint>

/// How shadows are drawn. The driver tells which ways it knows.
enum QRTVisShadowVersion : std::int32_t {
    QRTShadowMapAlone, ///< nothing but the map of the light, to look at it
    QRTShadowSimple,
    QRTShadowSmooth,
    QRTShadowAutomatic,
    QRTShadowByEffect, ///< by the materials' own effects
    QRTShadowBlended   ///< a picture of the shadows is laid over the scene
};

/// What viewers offer: the first versions, or none.
enum QRTVisShadowMode : std::int32_t {
    QRTShadowOff,
    QRTShadowModeMapAlone,
    QRTShadowModeSimple,
    QRTShadowModeSmooth,
    QRTShadowModeAutomatic
};

/// So many lamps of a view throw shadows, one that stands in several places once for each. All cards can look up their maps.
constexpr int QRTMostShadows = 14;

/// What the view of a light encloses: less of it gives sharper shadows.
enum QRTVisLightViewFittingMode : std::int32_t {
    QRTFitSphereOfScene,
    QRTFitBoxOfScene,
    QRTFitWhatIsSeen ///< made anew for every frame
};
