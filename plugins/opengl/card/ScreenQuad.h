#pragma once

#include "opengl/card/Program.h"
#include "opengl/card/View.h"

namespace QRTInternal {

/// Draws textures over the whole of what is drawn into, or over a part of it, and leaves the state of the graphics
/// interface as it was.
class ScreenQuad
{
public:
    enum Blending { Replace, Add };

    ScreenQuad() = default;
    ~ScreenQuad();
    ScreenQuad(const ScreenQuad&) = delete;
    ScreenQuad& operator=(const ScreenQuad&) = delete;

    /// Its colours times `factor`, over these pixels.
    void Draw(GLuint texture, Blending blending, const PixelRectangle& where, float factor = 1);

private:
    Program _program; ///< made when something is drawn
    GLint _factor = 0;
    GLuint _arrays = 0;
};

} // namespace QRTInternal
