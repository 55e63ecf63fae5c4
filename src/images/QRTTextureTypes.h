#pragma once

#include <cstdint>

/// How a picture changes the colour of the surface on which it lies. Highlighted surfaces show half of the picture's colour and
/// half of that for highlights.
enum QRTTextureFunction : std::int32_t {
    QRTTextureReplace, ///< the colour of the picture replaces that of the surface, which keeps its opacity
    /// Both colours are multiplied, so that light and shadow stay. The surface keeps its opacity.
    QRTTextureModulate,
    QRTTextureModulateAll, ///< both colours are multiplied, and both opacities too
    QRTTextureReplaceAll
};

enum QRTTextureFilter : std::int32_t {
    QRTTextureNearest,
    QRTTextureLinear,
    QRTTextureNearestOfNearestLevel, ///< this one and the next ones are only for pictures that are shown smaller
    QRTTextureLinearOfNearestLevel,
    QRTTextureNearestOfTwoLevels,
    QRTTextureTrilinear
};

enum QRTTextureWrapping : std::int32_t { QRTTextureClamp, QRTTextureRepeat, QRTTextureClampToBorder = 3 };

/// What tells which point of a picture lies on which point of a surface.
enum QRTMappingFunction : std::int32_t {
    QRTMappingOfPrimitive,
    QRTMappingInEye,     ///< planes of the material, which move with the camera
    QRTMappingInScene,   ///< planes of the material, which stay in the scene
    QRTMappingReflection ///< the reflection of the surroundings, as for chrome
};

enum QRTTextureFormat : std::int32_t {
    QRTTextureRGBA = 5,
    QRTTextureGrey = 6,
    QRTTextureDepthAsColour = 7, ///< one byte as well
    QRTTextureDepth = 9
};

enum QRTTexturePixelType : std::int32_t { QRTTextureBytes };
