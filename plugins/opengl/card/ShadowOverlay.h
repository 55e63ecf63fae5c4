#pragma once

#include "opengl/card/Program.h"
#include "opengl/card/View.h"

#include <array>
#include <map>
#include <span>

namespace QRTInternal {

class Picture;

/// Lays the shadows of lights over a picture: what its pixels show is looked up in maps of what the lights see.
class ShadowOverlay
{
public:
    struct Shadow
    {
        GLuint map = 0;                   ///< depths
        std::array<float, 16> toMap = {}; ///< from the eye's frame; takes points as rows
        /// Where six maps look to all sides, see QRTDataShadowMapping::Map, the scale and the depths of their projection. `toMap`
        /// leads to the one ahead. Else 0.
        std::array<float, 3> around = {};
        int light = 0;                    ///< its number in the view
        std::array<float, 4> colour = {}; ///< and how much of all light it takes at most
        float strength = 1;
        float cell = 0; ///< of the map, at the distance 1 if it is in perspective
    };

    ShadowOverlay() = default;
    ~ShadowOverlay();
    ShadowOverlay(const ShadowOverlay&) = delete;
    ShadowOverlay& operator=(const ShadowOverlay&) = delete;

    /// Within the viewport. The projection is that of the picture, and takes points as rows.
    void Draw(const Picture& picture, const float projection[16], const View& lights, std::span<const Shadow> shadows);
    /// Finds what they leave of the light on opaque pixels of pictures, for the half clear ones around, which come later: see
    /// ProgramKind::InShade.
    void ShadeBorders(const Picture& picture, const float projection[16], const View& lights,
                      std::span<const Shadow> shadows);

private:
    void Fill(const Picture& picture, GLuint depths, const GLint view[4], const float projection[16],
              const View& lights, std::span<const Shadow> shadows);
    void MakeShades(int width, int height);

    // Made when a shadow is drawn
    std::map<std::array<std::size_t, 3>, Program>
        _programs; ///< by their number, whether pixels have several samples, and whether only borders are shaded
    GLuint _arrays = 0, _sampler = 0;
    GLuint _shades = 0, _shadeFrame = 0; ///< a texture: how much of the light, times how well that is known, and this
    std::array<int, 2> _shadeSize = {};
};

} // namespace QRTInternal
