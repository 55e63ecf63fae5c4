/*
 * Creates, binds, fills and deletes two-dimensional textures in the current OpenGL context.
 * GenerateGPU leaves its new texture bound and sets the sampling last, when the first pixels are
 * there. The grabbing methods and SetTextureSampling work on whichever texture is bound, so
 * BindGPU has to come before them.
 */
#include "opengl/QRTGLTexture.h"

#include "opengl/card/GL.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

namespace {

// How the card stores the texels (kept), and how the pixels lie in memory when they are sent
// (layout and type).
struct CardFormat
{
    GLint kept;
    GLenum layout, type;
};

CardFormat GetCardFormat(QRTTextureFormat format)
{
    switch (format) {
    case QRTTextureDepth:
        return {GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_FLOAT};
    case QRTTextureGrey:
    // Both have a single channel of one byte, which is what GrabZ sends for depths as colours.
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

} // namespace

void SetTextureSampling(QRTTextureWrapping wrapS, QRTTextureWrapping wrapT, QRTTextureFilter magnifying,
                        QRTTextureFilter minifying)
{
    static constexpr GLint Filters[] = {GL_NEAREST,
                                        GL_LINEAR,
                                        GL_NEAREST_MIPMAP_NEAREST,
                                        GL_LINEAR_MIPMAP_NEAREST,
                                        GL_NEAREST_MIPMAP_LINEAR,
                                        GL_LINEAR_MIPMAP_LINEAR};
    constexpr GLfloat white[] = {1, 1, 1, 1};
    const auto last = static_cast<int>(std::size(Filters)) - 1;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GetWrapping(wrapS));
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GetWrapping(wrapT));
    glTexParameterfv(GL_TEXTURE_2D, GL_TEXTURE_BORDER_COLOR, white);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, magnifying == QRTTextureNearest ? GL_NEAREST : GL_LINEAR);
    // The value of the filter is its index here, so the order of the list has to match the
    // enumeration. Values outside are clamped to 0 to 5.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, Filters[std::clamp<int>(minifying, 0, last)]);
    // Filters beyond linear read coarser levels, without which the texture would be incomplete.
    // They are made from level 0 as it is now.
    if (minifying > QRTTextureLinear)
        glGenerateMipmap(GL_TEXTURE_2D);
}

void QRTGLTexture::GenerateGPU(std::uint32_t& name)
{
    int width, height;
    GetDimension(width, height);
    const CardFormat format = GetCardFormat(GetFormat());
    // Depth textures, and those without pixels in memory, only get their room: a null pointer
    // leaves the contents undefined.
    const bool hasPixels = GetStoreInRamFlag() && GetFormat() != QRTTextureDepth;
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    // Rows follow each other without gaps. With the default alignment of 4 a grey row of 5 pixels
    // would be read as 8 bytes.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, format.kept, width, height, 0, format.layout, format.type,
                 hasPixels ? GetPixelsArray() : nullptr);
    if (GetFormat() == QRTTextureGrey) {
        // The only channel is read as red, green and blue, with full opacity.
        const GLint grey[] = {GL_RED, GL_RED, GL_RED, GL_ONE};
        glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, grey);
    }
    const QRTVisuTextureParameters parameters = GetTextureParameters();
    QRTTextureFilter magnifying, minifying;
    parameters.GetTextureFilter(magnifying, minifying);
    SetTextureSampling(parameters.GetTextureWrapping(0), parameters.GetTextureWrapping(1), magnifying, minifying);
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
    glCopyTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, x, y, width, height);
}

/// Depths go into a texture of their own kind as they are, into another one as colours.
void QRTGLTexture::GrabZ(int x, int y, int width, int height)
{
    if (GetFormat() == QRTTextureDepth) {
        glCopyTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, x, y, width, height);
        return;
    }
    std::vector<float> depths(std::size_t(width) * height);
    std::vector<std::uint8_t> colours(depths.size());
    // A row of floats is a multiple of 4 bytes anyway, so this alignment adds no gaps to the
    // vector.
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(x, y, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    // Depths run from 0 to 1, so the result fits a byte: 0.5 gives 127.5, which is rounded to 128.
    std::ranges::transform(depths, colours.begin(),
                           [](float depth) { return static_cast<std::uint8_t>(std::lround(depth * 255)); });
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width, height, GL_RED, GL_UNSIGNED_BYTE, colours.data());
}
