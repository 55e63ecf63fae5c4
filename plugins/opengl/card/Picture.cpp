/*
 * Keeps an off-screen picture of colours, depths and stencil that can be saved, restored, read
 * back and shown in the default framebuffer. Drawing goes to one set of buffers; with samples, a
 * second set of single samples takes the resolved picture before it is shown or read. A third set
 * is made by the first save. Resize has to come first, as it makes the buffers, and it drops what
 * was saved. Copying, showing and reading end with the drawn framebuffer bound again.
 */
#include "opengl/card/Picture.h"

#include <vector>

// Leaves the new framebuffer bound. The names stay set even when the answer is false, so a set
// that failed still has to be deleted.
bool Picture::Buffers::Make(int width, int height, int samples)
{
    glGenFramebuffers(1, &frame);
    glGenRenderbuffers(1, &colours);
    glGenRenderbuffers(1, &depths);
    glBindFramebuffer(GL_FRAMEBUFFER, frame);
    glBindRenderbuffer(GL_RENDERBUFFER, colours);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_RGBA8, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, colours);
    glBindRenderbuffer(GL_RENDERBUFFER, depths);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_DEPTH24_STENCIL8, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, depths);
    return glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
}

void Picture::Buffers::Delete()
{
    // Make creates the three names together, so this one stands for all. They are zeroed below,
    // which makes a second call harmless.
    if (!frame)
        return;
    glDeleteFramebuffers(1, &frame);
    glDeleteRenderbuffers(1, &colours);
    glDeleteRenderbuffers(1, &depths);
    *this = {};
}

bool Picture::Resize(int width, int height, int samples)
{
    _drawn.Delete();
    _saved.Delete();
    _plain.Delete();
    _width = width;
    _height = height;
    _samples = samples;
    if (width <= 0 || height <= 0)
        return false;
    // The plain set is needed with samples only. Making it binds its framebuffer, hence the Bind
    // that follows.
    if (_drawn.Make(width, height, samples) && (!samples || _plain.Make(width, height, 0))) {
        Bind();
        return true;
    }
    // Frees a half-made set and zeroes the size, so that Save then does nothing. The inner call
    // returns at the size check and goes no deeper.
    Resize(0, 0, 0);
    return false;
}

void Picture::Bind() const
{
    glBindFramebuffer(GL_FRAMEBUFFER, _drawn.frame);
}

/// Whatever the scissor cuts and the masks hold back of drawing, a copy is whole.
void Picture::Copy(const Buffers& from, const Buffers& to, GLbitfield what) const
{
    const GLboolean cut = glIsEnabled(GL_SCISSOR_TEST);
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from.frame);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to.frame);
    // Both rectangles have the same size, which a blit with multisampled buffers demands; depth
    // and stencil allow no filter but GL_NEAREST.
    glBlitFramebuffer(0, 0, _width, _height, 0, 0, _width, _height, what, GL_NEAREST);
    if (cut)
        glEnable(GL_SCISSOR_TEST);
    Bind();
}

void Picture::Save()
{
    if (!_width || (!_saved.frame && !_saved.Make(_width, _height, _samples)))
        return;
    Copy(_drawn, _saved, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

void Picture::Restore()
{
    if (_saved.frame)
        Copy(_saved, _drawn, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

// Resolves anew at each call, so the result is up to date only until something more is drawn.
// Without samples it is the drawn framebuffer itself, and nothing is copied.
GLuint Picture::GetPlainBuffer() const
{
    if (!_samples)
        return _drawn.frame;
    Copy(_drawn, _plain, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    return _plain.frame;
}

void Picture::Show(int width, int height) const
{
    const GLuint source = GetPlainBuffer();
    const GLboolean cut = glIsEnabled(GL_SCISSOR_TEST);
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, source);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glBlitFramebuffer(0, 0, _width, _height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    if (cut)
        glEnable(GL_SCISSOR_TEST);
    Bind();
}

// The caller provides 4 * width * height bytes; rows come bottom first, without padding.
void Picture::ReadColours(int x, int y, int width, int height, std::uint8_t* rgba) const
{
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GetPlainBuffer());
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
    Bind();
}

void Picture::ReadDepths(int x, int y, int width, int height, float* depths) const
{
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GetPlainBuffer());
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(x, y, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, depths);
    Bind();
}

void Picture::WriteDepths(const float* depths)
{
    std::vector<std::uint32_t> packed(std::size_t(_width) * _height);
    for (std::size_t i = 0; i < packed.size(); ++i) {
        constexpr double Farthest = 0xffffff;
        // Depth takes the upper 24 bits and stencil the lower 8: 1 becomes 0xffffff00, 0.5 becomes
        // 0x80000000. Depths must lie within 0 to 1, since nothing is clamped here.
        packed[i] = static_cast<std::uint32_t>(depths[i] * Farthest + 0.5) << 8;
    }
    GLuint texture, frame;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH24_STENCIL8, _width, _height, 0, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8,
                 packed.data());
    glGenFramebuffers(1, &frame);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
    glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_TEXTURE_2D, texture, 0);
    // A blit of depth alone leaves colours and stencil as they are, and the zero stencil bits
    // packed above are not carried over.
    Copy({frame}, _drawn, GL_DEPTH_BUFFER_BIT);
    glDeleteFramebuffers(1, &frame);
    glDeleteTextures(1, &texture);
}
