/*
 * Makes the textures for planes and normals beside the colours of the bound frame, clears them and
 * gives them back. HasRoom comes first, and either attaches all that the form asks for or leaves
 * none.
 */
#include "opengl/targets/FacePlanes.h"

#include <initializer_list>

namespace QRTInternal {

namespace {

constexpr GLenum NormalsThere = GL_COLOR_ATTACHMENT1, PlanesThere = GL_COLOR_ATTACHMENT2;

GLuint MakePlanes(const PictureForm& form)
{
    // Integer textures need an _INTEGER format, even without data.
    return MakeTexture(form, GL_R32UI, GL_RED_INTEGER, GL_UNSIGNED_INT);
}

} // namespace

void FacePlanes::Delete()
{
    const GLuint all[] = {_planes, _normals, _plain};
    glDeleteTextures(3, all);
    *this = {};
}

bool FacePlanes::HasRoom(const PictureForm& form)
{
    // The form isn't compared: Delete has to come before one of another size.
    if (_planes)
        return true;
    const GLenum layout = form.GetLayout();
    if (form.hasGlare) {
        _normals = MakeTexture(form, GL_RGBA32F, GL_RED, GL_FLOAT);
        glFramebufferTexture2D(GL_FRAMEBUFFER, NormalsThere, layout, _normals, 0);
    }
    _planes = MakePlanes(form);
    glFramebufferTexture2D(GL_FRAMEBUFFER, PlanesThere, layout, _planes, 0);
    _areSampled = form.samples > 0;
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE)
        return true;
    // Taken off the frame first, so that it is left without them and can be used with its colours
    // alone.
    for (const GLenum told : {NormalsThere, PlanesThere})
        glFramebufferTexture2D(GL_FRAMEBUFFER, told, GL_TEXTURE_2D, 0, 0);
    const GLuint both[] = {_planes, _normals};
    glDeleteTextures(2, both);
    _planes = _normals = 0;
    _areSampled = false;
    return false;
}

void FacePlanes::Clear() const
{
    constexpr GLuint NoRise[4] = {};
    // Integer buffers need this call rather than glClear. The 2 counts draw buffers.
    glClearBufferuiv(GL_COLOR, 2, NoRise);
}

void FacePlanes::ClearNormals() const
{
    constexpr GLfloat None[4] = {};
    if (_normals)
        glClearBufferfv(GL_COLOR, 1, None);
}

void FacePlanes::AttachPlain(const PictureForm& form)
{
    if (!_plain)
        _plain = MakePlanes(form.GetPlain());
    glFramebufferTexture2D(GL_FRAMEBUFFER, PlanesThere, GL_TEXTURE_2D, _plain, 0);
}

} // namespace QRTInternal
