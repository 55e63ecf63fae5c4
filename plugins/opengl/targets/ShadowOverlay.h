#pragma once

#include "opengl/gl/Program.h"
#include "opengl/shaders/View.h"

#include <array>
#include <map>
#include <span>
#include <utility>

namespace QRTInternal {

class Picture;

/// Lays the shadows of lights over a picture: what its pixels show is looked up in maps of what the lights see.
class ShadowOverlay
{
public:
    /// Of what a light reaches. What lies beyond comes right after what is near.
    enum Part { All, NearEye, Beyond };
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
        Part part = All;
    };

    ShadowOverlay() = default;
    ~ShadowOverlay();
    ShadowOverlay(const ShadowOverlay&) = delete;
    ShadowOverlay& operator=(const ShadowOverlay&) = delete;

    /// Within the viewport. The projection is that of the picture, and takes points as rows.
    void Draw(const Picture& picture, const float projection[16], const View& lights, std::span<const Shadow> shadows);
    /// Surfaces that come now look them up by themselves, see Painter::ShadeSurfaces. Empty: no more, and no map is in use.
    void Bind(std::span<const Shadow> shadows);

private:
    void Make();
    void SpreadOverSamples(GLuint shaded);

    // Made when a shadow is drawn
    std::map<std::pair<std::size_t, int>, Program> _programs; ///< by their number, and that of a pixel's samples
    Program _spread;
    GLuint _arrays = 0, _sampler = 0, _block = 0;
    std::size_t _boundCount = 0;
};

/// Tells a program that has GetShadowText, and is in use, where it finds them.
void TakeShadows(const Program& program, std::size_t count);

} // namespace QRTInternal
