#pragma once

#include "opengl/shaders/Variant.h"

#include <cstdint>
#include <string>

namespace QRTInternal {

std::string GetVertexShader(std::uint32_t kind, const LightKind& light = {});
std::string GetGeometryShader(std::uint32_t kind); ///< empty: none
std::string GetFragmentShader(std::uint32_t kind, const LightKind& light = {});

/// Where the table of cuts is bound, for all.
constexpr int CutTextureUnit = 15;
constexpr int SeenTextureUnit = 13;  ///< what was drawn before, see Picture
constexpr int DepthTextureUnit = 12; ///< of all faces, for their outlines
constexpr int GlassDepthUnit = 11;   ///< … and of glass, for marks
constexpr int RodTextureUnit = 10;   ///< colours of Picture::OpenRods …
constexpr int RodDepthUnit = 16;     ///< … and their depths
constexpr int PlaneTextureUnit = 40;
constexpr int FirstMapUnit = 17;    ///< what lights see, see ShadowOverlay
constexpr int ShadowBlockPlace = 1; ///< … and where that lies, beside the view's block

// What texts of others begin with: names for the kind and the view's block of uniforms. The second one defines
// IsCutOff(vec3), for a place in the eye's frame; its sampler is called `cuts`. The third one IsUnderFace() of UnderFaces:
// its sampler is `faceDepths`.
std::string GetShaderStart(std::uint32_t kind);
std::string GetShadowText(std::size_t count); ///< GetShade, for pixels that have GetStrength and know the projection

} // namespace QRTInternal
