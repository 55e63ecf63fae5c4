/*
 * Draws images at a fixed size in pixels beside a place in space, and reads the finished picture
 * back. The two immediate methods work out the offset from the place, DrawImage loads the image
 * into a texture for one use, StagePatches lays out the corners, and DrawPatches draws them with
 * the program for pixels.
 */
#include "images/QRTPixelImage.h"
#include "opengl/QRTGLContext.h"
#include "opengl/QRTGLRender.h"
#include "opengl/SupportPicture.h"
#include "opengl/card/GlyphAtlas.h"
#include "opengl/card/ShaderTexts.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cmath>

// Texts and pictures that keep their size in pixels, wherever their place is.

namespace {

/// A rectangle beside a place, and the part of a texture that covers it.
struct Patch
{
    int x, y, width, height; ///< pixels from the place
    GlyphAtlas::Place picture;
};

Shape StagePatches(Painter& painter, const std::array<float, 3>& place, const std::vector<Patch>& patches)
{
    Shape shape;
    const std::size_t corners = 6 * patches.size();
    shape.count = static_cast<std::uint32_t>(corners);
    float* to = painter.Stage<float>(3 * corners, shape.places).data();
    // Each corner gets the same place; the offset in pixels goes into the tints, followed by the
    // texture coordinates.
    for (std::size_t i = 0; i < corners; ++i)
        to = std::copy(place.begin(), place.end(), to);
    to = painter.Stage<float>(4 * corners, shape.tints).data();
    // Bit 0 of a corner means right and bit 1 means top, so 0, 1, 2 and 2, 1, 3 are two triangles
    // sharing a diagonal. With x 10 and width 4, corner 3 lies at 14.
    for (const Patch& patch : patches)
        for (const int corner : {0, 1, 2, 2, 1, 3}) {
            const bool isRight = corner & 1, isTop = corner & 2;
            *to++ = static_cast<float>(patch.x + (isRight ? patch.width : 0));
            *to++ = static_cast<float>(patch.y + (isTop ? patch.height : 0));
            *to++ = isRight ? patch.picture.right : patch.picture.left;
            *to++ = isTop ? patch.picture.top : patch.picture.bottom;
        }
    return shape;
}

} // namespace

void QRTGLRender::DrawPatches(Painter& painter, const Shape& shape, GLuint texture)
{
    _look.picture = texture;
    _look.rule = TextureRule::ModulateAll;
    DrawShape(painter, shape, Drawn::Line, ProgramKind::Pixels | ProgramKind::Textured);
    _look.picture = 0;
}

void QRTGLRender::DrawImage(const std::array<float, 3>& place, const QRTPixelImage* image, int x, int y)
{
    if (!image || _drawing->IsSilent())
        return;
    // Holds the converted copy while its pixels are read.
    QRTRef<QRTPixelImage> colours;
    if (image->GetFormat() != QRTPixelsRGBA) {
        colours = QRTRef<QRTPixelImage>::Take(image->Duplicate(QRTPixelsRGBA));
        image = colours.Get();
    }
    int width = 0, height = 0;
    // The conversion may have given nothing, so the image is tested again.
    if (image)
        image->GetSize(width, height);
    const unsigned char* const pixels = image ? image->GetPixelsToRead() : nullptr;
    if (!pixels || width <= 0 || height <= 0)
        return;

    Painter& painter = _drawing->GetPainter();
    GLuint texture;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
    // There are no smaller levels, which the default filter would need for a complete texture.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    // Left to the painter, since the draw below still needs the texture.
    painter.DeleteAfterwards(texture);

    // The colour multiplies the texture, and _leaf has to forget at both changes of it.
    const std::uint32_t colour = std::exchange(_colour, ~0u); // white: the picture as it is
    _leaf.Forget();
    DrawPatches(painter, StagePatches(painter, place, {{x, y, width, height, {0, 0, 1, 1}}}), texture);
    _colour = colour;
    _leaf.Forget();
}

// The image is centred on its offset: dx 10 and width 32 give x -6.
void QRTGLRender::ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy, int)
{
    int width = 0, height = 0;
    if (image)
        image->GetSize(width, height);
    DrawImage({point[0], point[1], point[2]}, image, dx - width / 2, dy - height / 2);
}

void QRTGLRender::ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int, int dx, int dy)
{
    DrawImage({point[0], point[1], 0}, image, dx, dy);
}

void QRTGLRender::ReadFrontBuffer(const int* rectangle, QRTPixelImage* image)
{
    // What still waits must be in the picture before it is read.
    _drawing->Flush();
    _picture->GrabColours(rectangle[0], rectangle[1], rectangle[2], rectangle[3], image, 0);
}
