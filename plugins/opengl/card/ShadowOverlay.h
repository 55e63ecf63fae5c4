#pragma once

#include "opengl/card/Program.h"

#include <array>

namespace QRTInternal {

class Picture;

/// Lays the shadow of one light over a picture: what its pixels show is looked up in a map of what the light sees.
class ShadowOverlay
{
public:
    struct Shadow
    {
        GLuint map = 0;                   ///< depths
        std::array<float, 16> projection; ///< of the picture. Both take points as rows
        std::array<float, 16> toMap;      ///< from the eye's frame
        std::array<float, 4> light;       ///< in the eye's frame: its place, or with a 0 behind it the way to it
        std::array<float, 4> colour;      ///< with its strength
        float darkness;                   ///< how much of the light it takes, also where its colour is another one
        float cell;                       ///< of the map, at the distance 1 if it is in perspective
    };

    ShadowOverlay() = default;
    ~ShadowOverlay();
    ShadowOverlay(const ShadowOverlay&) = delete;
    ShadowOverlay& operator=(const ShadowOverlay&) = delete;

    void Draw(const Picture& picture, const Shadow& shadow); ///< within the viewport

private:
    // Made when a shadow is drawn
    Program _program;
    GLuint _arrays = 0, _sampler = 0;
};

} // namespace QRTInternal
