/*
 * Makes textures and samplers on the card from the settings of a texture, and fills textures from
 * the frame being read. TextureSampling holds wrapping and filters and can put them on the bound
 * texture or into a sampler, through the same code. QRTGLTexture creates, binds and deletes its
 * texture, grabs colours or depths into it, and can declare itself to effects under a name.
 * Samplers keeps one sampler for each different sampling and deletes them at its end. All of this
 * needs a current context.
 */
#include "opengl/driver/QRTGLTexture.h"

#include "opengl/driver/QRTGLContext.h"
#include "opengl/gl/Fences.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

namespace QRTInternal {

namespace {

// What glTexImage2D has to know: how the card keeps the pixels, and how those handed over are laid
// out.
struct CardFormat
{
    GLint kept;
    GLenum layout, type;
};

CardFormat GetCardFormat(QRTTextureFormat format)
{
    switch (format) {
    case QRTTextureDepth: // as pictures have them
        // A blit between depth buffers needs the same format on both sides, as Copy does where
        // there are several samples.
        return {GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8};
    case QRTTextureGrey:
    case QRTTextureDepthAsColour:
        return {GL_R8, GL_RED, GL_UNSIGNED_BYTE};
    default:
        return {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE};
    }
}

GLint GetWrapping(QRTTextureWrapping wrapping)
{
    switch (wrapping) {
    case QRTTextureRepeat:
        return GL_REPEAT;
    case QRTTextureClampToBorder:
        return GL_CLAMP_TO_BORDER;
    default:
        return GL_CLAMP_TO_EDGE;
    }
}

GLint GetMinifying(QRTTextureFilter filter)
{
    static constexpr GLint Filters[] = {GL_NEAREST,
                                        GL_LINEAR,
                                        GL_NEAREST_MIPMAP_NEAREST,
                                        GL_LINEAR_MIPMAP_NEAREST,
                                        GL_NEAREST_MIPMAP_LINEAR,
                                        GL_LINEAR_MIPMAP_LINEAR};
    // The table is indexed by the filter's value, so its order must be that of the enumeration.
    // Values beyond it are limited to the ends: 9 becomes the last entry.
    return Filters[std::clamp<int>(filter, 0, static_cast<int>(std::size(Filters)) - 1)];
}

constexpr GLfloat Border[] = {1, 1, 1, 1};

/// Into the texture that is bound, from what is drawn into. Several samples a pixel become one.
void Copy(GLbitfield what, int x, int y, int width, int height)
{
    GLint isSampled = 0, drawnInto = 0, texture = 0;
    glGetIntegerv(GL_SAMPLE_BUFFERS, &isSampled);
    if (!isSampled) {
        // Here the texture's own format decides whether colours or depths are copied; what matters
        // only for the blit below.
        glCopyTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, x, y, width, height);
        return;
    }
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &drawnInto);
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &texture);
    // A blit is cut off by the scissor, so the state has to be plain before it.
    const DrawnIn drawnIn(CardState::GetPlain());
    GLuint frame;
    glGenFramebuffers(1, &frame);
    BindFrame(GL_DRAW_FRAMEBUFFER, frame);
    const GLenum part = what == GL_COLOR_BUFFER_BIT ? GL_COLOR_ATTACHMENT0 : GL_DEPTH_STENCIL_ATTACHMENT;
    glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, part, GL_TEXTURE_2D, static_cast<GLuint>(texture), 0);
    // Both rectangles have the same size and the filter is GL_NEAREST: resolving samples demands
    // the first, depths the second.
    glBlitFramebuffer(x, y, x + width, y + height, 0, 0, width, height, what, GL_NEAREST);
    BindFrame(GL_DRAW_FRAMEBUFFER, static_cast<GLuint>(drawnInto));
    glDeleteFramebuffers(1, &frame);
}

// Shared by textures and samplers, which take the same names and values through different calls.
// Smaller levels play no part in magnifying, so all filters but the nearest become linear there.
template <class Set>
void Apply(const TextureSampling& sampling, Set set)
{
    set(GL_TEXTURE_WRAP_S, GetWrapping(sampling.wrapS));
    set(GL_TEXTURE_WRAP_T, GetWrapping(sampling.wrapT));
    set(GL_TEXTURE_MAG_FILTER, sampling.magnifying == QRTTextureNearest ? GL_NEAREST : GL_LINEAR);
    set(GL_TEXTURE_MIN_FILTER, GetMinifying(sampling.minifying));
}

} // namespace

void TextureSampling::SetOnTexture() const
{
    Apply(*this, [](GLenum what, GLint value) { glTexParameteri(GL_TEXTURE_2D, what, value); });
    glTexParameterfv(GL_TEXTURE_2D, GL_TEXTURE_BORDER_COLOR, Border);
    // Smaller levels are made from the pixels in level 0, which must have been specified before
    // this is called.
    if (minifying > QRTTextureLinear)
        glGenerateMipmap(GL_TEXTURE_2D);
}

// The caller owns the sampler. It has no pixels, so a filter that reads smaller levels relies on
// the texture having them.
GLuint TextureSampling::MakeSampler() const
{
    GLuint sampler;
    glGenSamplers(1, &sampler);
    Apply(*this, [sampler](GLenum what, GLint value) { glSamplerParameteri(sampler, what, value); });
    glSamplerParameterfv(sampler, GL_TEXTURE_BORDER_COLOR, Border);
    return sampler;
}

void QRTGLTexture::DeclareToFx(const char* name, QRTVisuContext* context)
{
    // The former name is withdrawn first, so a texture stands under one name at a time. Without a
    // name or context the call does no more than this.
    RemoveFromFx();
    if (!name || !context)
        return;
    _effectName = name;
    _effectContext = context;
    static_cast<QRTGLContext*>(context)->GetEffects().Declare(_effectName, GetTextureIndice(context));
}

void QRTGLTexture::RemoveFromFx()
{
    // Declaring 0 withdraws the texture from the name. The context is forgotten in the same step,
    // so a second call does nothing.
    if (_effectContext)
        static_cast<QRTGLContext*>(std::exchange(_effectContext, nullptr))->GetEffects().Declare(_effectName, 0);
}

void QRTGLTexture::GenerateGPU(std::uint32_t& name)
{
    int width, height;
    GetDimension(width, height);
    const CardFormat format = GetCardFormat(GetFormat());
    // Without pixels in memory the texture gets its size but undefined contents, to be filled by a
    // later grab. Depths are not sent from memory.
    const bool hasPixels = GetStoreInRamFlag() && GetFormat() != QRTTextureDepth;
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, format.kept, width, height, 0, format.layout, format.type,
                 hasPixels ? GetPixelsArray() : nullptr);
    if (GetFormat() == QRTTextureGrey || GetFormat() == QRTTextureDepth) {
        // One channel is kept, but readers get it as red, green and blue with full alpha: 0.5
        // reads as (0.5, 0.5, 0.5, 1).
        const GLint grey[] = {GL_RED, GL_RED, GL_RED, GL_ONE};
        glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, grey);
    }
    const QRTVisuTextureParameters parameters = GetTextureParameters();
    QRTTextureFilter magnifying, minifying;
    parameters.GetTextureFilter(magnifying, minifying);
    TextureSampling{parameters.GetTextureWrapping(0), parameters.GetTextureWrapping(1), magnifying, minifying}
        .SetOnTexture();
}

void QRTGLTexture::BindGPU(std::uint32_t name)
{
    glBindTexture(GL_TEXTURE_2D, name);
}

void QRTGLTexture::DeleteGPU(std::uint32_t name)
{
    glDeleteTextures(1, &name);
}

void QRTGLTexture::GrabRGBA(int x, int y, int width, int height)
{
    Copy(GL_COLOR_BUFFER_BIT, x, y, width, height);
}

/// Depths go into a texture of their own kind as they are, into another one as colours.
void QRTGLTexture::GrabZ(int x, int y, int width, int height)
{
    if (GetFormat() == QRTTextureDepth) {
        Copy(GL_DEPTH_BUFFER_BIT, x, y, width, height);
        return;
    }
    // The depths take a way through memory: 0 to 1 becomes 0 to 255, rounded, so 0.5 gives 128.
    std::vector<float> depths(std::size_t(width) * height);
    std::vector<std::uint8_t> colours(depths.size());
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(x, y, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    std::ranges::transform(depths, colours.begin(),
                           [](float depth) { return static_cast<std::uint8_t>(std::lround(depth * 255)); });
    // Rows of single bytes follow without gaps. With an alignment of 4, a row of 5 would be taken
    // for 8 bytes.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, GL_RED, GL_UNSIGNED_BYTE, colours.data());
}

Samplers::~Samplers()
{
    // Deleting 0 does nothing, so it doesn't matter whether the sampler of the mean was ever made.
    glDeleteSamplers(1, &_ofMean);
    for (const auto& [sampling, sampler] : _samplers)
        glDeleteSamplers(1, &sampler);
}

GLuint Samplers::Get(const TextureSampling& sampling)
{
    // One look-up both finds and inserts: a new entry holds 0 just until its sampler is made. The
    // samplers stay owned by this object, so callers must not delete them.
    const auto [known, isNew] = _samplers.try_emplace(sampling, 0);
    if (isNew)
        known->second = sampling.MakeSampler();
    return known->second;
}

GLuint Samplers::GetOfMean()
{
    constexpr float Coarsest = 99;
    if (!_ofMean) {
        glGenSamplers(1, &_ofMean);
        // The level asked for is limited to the last one there is: 1024 x 1024 has levels 0 to 10,
        // so 99 reads level 10, a single pixel with the mean of all. The texture must have its
        // smaller levels for this.
        glSamplerParameterf(_ofMean, GL_TEXTURE_MIN_LOD, Coarsest);
        glSamplerParameteri(_ofMean, GL_TEXTURE_MIN_FILTER, GL_NEAREST_MIPMAP_NEAREST);
    }
    return _ofMean;
}

} // namespace QRTInternal
