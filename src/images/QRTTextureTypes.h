#pragma once

#include <cstdint>

/// How the texels of a picture change the surface that it lies on. Highlighted ones show half the picture's colour, and half that
/// of highlights.
enum QRTTextureFunction : std::int32_t {
    QRTTextureReplace,     ///< its colour in place of the surface's, whose opacity stays
    QRTTextureModulate,    ///< its colour times the surface's, whose opacity stays: so ramps of values are shaded
    QRTTextureModulateAll, ///< colour and opacity
    QRTTextureReplaceAll
};

enum QRTTextureFilter : std::int32_t {
    QRTTextureNearest,
    QRTTextureLinear,
    QRTTextureNearestOfNearestLevel, ///< these and the next ones are for shrunken pictures alone
    QRTTextureLinearOfNearestLevel,
    QRTTextureNearestOfTwoLevels,
    QRTTextureTrilinear
};

enum QRTTextureWrapping : std::int32_t { QRTTextureClamp, QRTTextureRepeat, QRTTextureClampToBorder = 3 };

/// Where the coordinates of a picture come from.
enum QRTMappingFunction : std::int32_t {
    QRTMappingOfPrimitive,
    QRTMappingInEye,     ///< planes of the material, that stand with the eye …
    QRTMappingInScene,   ///< … or with the scene
    QRTMappingReflection ///< the surroundings as a polished ball shows them: chrome
};

enum QRTTextureFormat : std::int32_t {
    QRTTextureRGBA = 5,
    QRTTextureGrey = 6,
    QRTTextureDepthAsColour = 7, ///< one byte as well
    QRTTextureDepth = 9
};

enum QRTTexturePixelType : std::int32_t { QRTTextureBytes };
