/*
 * Makes and frees the textures and the framebuffer that a picture is drawn into, and copies pixels
 * between such frames. The PictureForm settles size, samples and layout, so the colours and depths
 * that Make attaches agree, as a complete framebuffer needs. Delete must come before another Make,
 * which overwrites the names it finds.
 */
#include "opengl/targets/PictureBuffers.h"

#include "opengl/gl/Fences.h"

namespace QRTInternal {

GLuint MakeTexture(const PictureForm& form, GLenum format, GLenum channels, GLenum type, const void* pixels)
{
    const GLenum layout = form.GetLayout();
    GLuint texture;
    glGenTextures(1, &texture);
    glBindTexture(layout, texture);
    // Multisampled textures take neither pixels nor filters and wrapping, so `pixels` is ignored
    // here and the parameters below are left out: setting them would be an error.
    if (form.samples) { // which lie in the same places in all textures
        glTexImage2DMultisample(layout, form.samples, format, form.width, form.height, GL_TRUE);
        glBindTexture(layout, 0);
        return texture;
    }
    glTexImage2D(layout, 0, static_cast<GLint>(format), form.width, form.height, 0, channels, type, pixels);
    // The default filter wants mipmaps, and with level 0 alone the texture would be incomplete.
    glTexParameteri(layout, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(layout, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glTexParameteri(layout, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(layout, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    return texture;
}

GLuint MakeDepths(const PictureForm& form, const void* pixels)
{
    return MakeTexture(form, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, pixels);
}

void DrawInto(bool areNormalsTold, bool arePlanesTold)
{
    constexpr GLenum None = GL_NONE, Normals = GL_COLOR_ATTACHMENT1, Planes = GL_COLOR_ATTACHMENT2;
    // The place in this list is the output location in the shader. Planes without normals need
    // three entries with none in the middle, so that planes stay at location 2.
    const GLenum targets[] = {GL_COLOR_ATTACHMENT0, areNormalsTold ? Normals : None, arePlanesTold ? Planes : None};
    HoldFence();
    glDrawBuffers(arePlanesTold ? 3 : areNormalsTold ? 2 : 1, targets);
}

bool PictureBuffers::Make(const PictureForm& form)
{
    glGenFramebuffers(1, &frame);
    BindFrame(GL_FRAMEBUFFER, frame);
    colours = MakeTexture(form, form.hasGlare ? GL_RGBA16F : GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE);
    depths = MakeDepths(form);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, form.GetLayout(), colours, 0);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, form.GetLayout(), depths, 0);
    return glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
}

void PictureBuffers::Delete()
{
    if (!frame)
        return;
    glDeleteFramebuffers(1, &frame);
    const GLuint both[] = {colours, depths};
    glDeleteTextures(2, both);
    *this = {};
}

void CopyPixels(GLuint from, GLuint to, const PictureForm& form, GLbitfield what)
{
    BindFrame(GL_READ_FRAMEBUFFER, from);
    BindFrame(GL_DRAW_FRAMEBUFFER, to);
    // Depths and stencils can only be copied with GL_NEAREST.
    glBlitFramebuffer(0, 0, form.width, form.height, 0, 0, form.width, form.height, what, GL_NEAREST);
}

} // namespace QRTInternal
