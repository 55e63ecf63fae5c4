#pragma once

#include "opengl/gl/GL.h"

namespace QRTInternal {

/// What all textures of a picture have in common.
struct PictureForm
{
    int width = 0, height = 0;
    int samples = 0;       ///< of each pixel. 0: it has one colour
    bool hasGlare = false; ///< colours may be brighter than white

    PictureForm GetPlain() const { return {width, height, 0, hasGlare}; } ///< one colour for each pixel
    GLenum GetLayout() const { return samples ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D; }
    bool operator==(const PictureForm&) const = default;
};

GLuint MakeTexture(const PictureForm& form, GLenum format, GLenum channels, GLenum type, const void* pixels = nullptr);
GLuint MakeDepths(const PictureForm& form, const void* pixels = nullptr); ///< … with a stencil

/// What is drawn from now on has colours, and tells others beside them: how surfaces lie, and in which planes.
void DrawInto(bool areNormalsTold, bool arePlanesTold);

/// Colours and depths that are drawn into.
struct PictureBuffers
{
    GLuint frame = 0, colours = 0, depths = 0; ///< the last two are textures

    bool Make(const PictureForm& form); ///< and binds the frame. False: the card has no room
    void Delete();
};

/// Between frames, in the part that is drawn into. Both are bound then.
void CopyPixels(GLuint from, GLuint to, const PictureForm& form, GLbitfield what);

} // namespace QRTInternal
