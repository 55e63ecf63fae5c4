/*
 * Turns images into textures and records how a material's picture lies on the shapes drawn after
 * it. SetTexture fills the current look with texture, sampler, mapping and the planes that make
 * coordinates; GetKind reads that state for a shape to tell which kind of program it needs.
 * GetPicture picks the image that is due at the time of the frame and fetches its texture from the
 * context's storages, under a number the image remembers. Pixels are sent only when the storage
 * found there isn't valid.
 */
#include "images/QRTTexturePixelImage.h"
#include "looks/ClearPictures.h"
#include "looks/QRTGraphicMaterial.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/shaders/ShaderTexts.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace QRTInternal {

namespace {

/// Clear pixels have a colour, too, mostly black, which would darken what lies beside them in enlarged and shrunken pictures.
/// Here they take that of the nearest pixel that is seen.
void ColourClearPixels(unsigned char* pixels, int width, int height)
{
    constexpr int Size = 4, Alpha = 3;
    const std::size_t row = static_cast<std::size_t>(width), count = row * static_cast<std::size_t>(height);
    // Marks the pixels that have a colour to give. It grows as colours spread, so no pixel is
    // coloured twice and the spreading ends.
    std::vector<bool> isColoured(count);
    for (std::size_t i = 0; i < count; ++i)
        isColoured[i] = pixels[Size * i + Alpha] != 0;
    const auto colourRound = [&](std::size_t i, std::vector<std::size_t>& coloured) {
        const auto colour = [&](bool isThere, std::size_t other) {
            if (!isThere || isColoured[other])
                return;
            // Three bytes are copied and the alpha stays 0: the pixel remains clear and merely
            // changes what it lends to its neighbours.
            std::copy_n(pixels + Size * i, Alpha, pixels + Size * other);
            isColoured[other] = true;
            coloured.push_back(other);
        };
        // The tests keep to the image's edges. For i = 0 the index i - 1 wraps round, but it isn't
        // used since the first argument is false.
        colour(i % row > 0, i - 1);
        colour(i % row + 1 < row, i + 1);
        colour(i >= row, i - row);
        colour(i + row < count, i + row);
    };
    std::vector<std::size_t> last, next;
    // The alpha is tested here, not isColoured: pixels coloured during this pass would otherwise
    // pass their colour on at once, and it would run along the row. In a row of red, three clear
    // ones and blue, the outer two of the three take red and blue first, and the middle one
    // follows in the next round.
    for (std::size_t i = 0; i < count; ++i)
        if (pixels[Size * i + Alpha] != 0)
            colourRound(i, last);
    // Each round reaches one step further along rows and columns. Where all pixels are clear the
    // list is empty from the start and nothing changes.
    for (; !last.empty(); last.swap(next)) {
        next.clear();
        for (const std::size_t i : last)
            colourRound(i, next);
    }
}

constexpr int MeanOfPixels = 2; // for images that shrink

/// With smaller levels for views from afar. Cards leave pixels out where a side is odd, and thin lines would come and go there:
/// such levels are made here.
void SendLevels(QRTRef<QRTPixelImage> image, int width, int height)
{
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    // Sides that are powers of two halve without a remainder down to 1, so the card can make these
    // levels itself.
    const bool staysEven =
        std::has_single_bit(static_cast<unsigned>(width)) && std::has_single_bit(static_cast<unsigned>(height));
    for (int level = 0; image; ++level) {
        glTexImage2D(GL_TEXTURE_2D, level, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                     image->GetPixelsToRead());
        if (staysEven)
            break;
        if (width == 1 && height == 1)
            return;
        // Each level is made from the one before: 300 x 200 gives 150 x 100, 75 x 50, 37 x 25 and
        // so on to 1 x 1, a side of 1 staying 1. If an image can't be made, the loop ends and the
        // card makes the levels instead.
        width = std::max(width / 2, 1);
        height = std::max(height / 2, 1);
        image = QRTRef<QRTPixelImage>::Take(image->CreateZoomedImage(width, height, MeanOfPixels));
    }
    glGenerateMipmap(GL_TEXTURE_2D);
}

/// The image as a texture of the context; sent again after the pixels changed. 0: it has none.
GLuint GetTexture(QRTTexturePixelImage& image, bool takesOpacity, QRTVisTexturesStorageManager& manager)
{
    // The pixels sent differ with the use, as clear ones get other colours where opacity counts.
    // An image can therefore have two storages, each with its own number.
    const bool hidesPixels = takesOpacity && image.IsTransparent();
    const std::uint32_t known = hidesPixels ? image.GetShownStorageID() : image.GetStorageID();
    QRTVisTexturesStorage* storage = manager.GetStorage(known);
    if (!storage) {
        const std::uint32_t number = manager.CreateStorage(known);
        hidesPixels ? image.SetShownStorageID(number) : image.SetStorageID(number);
        storage = manager.GetStorage(number);
        if (!storage)
            return 0;
    }
    if (storage->IsValid())
        return storage->GetID();

    auto colours = QRTRef<QRTPixelImage>::Take(image.Duplicate(QRTPixelsRGBA));
    int width, height, largest;
    image.GetSize(width, height);
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    // This works on the copy, so the image itself keeps its pixels. It has to come before the
    // shrinking below, which mixes neighbours and changes width and height.
    if (unsigned char* const changed = hidesPixels && colours ? colours->GetPixelsToModify() : nullptr)
        ColourClearPixels(changed, width, height);
    if (colours && std::max(width, height) > largest) {
        // Each side is limited on its own: with a largest size of 16384, 20000 x 1000 becomes
        // 16384 x 1000. Coordinates run from 0 to 1, so the picture still fits its shape.
        width = std::min(width, largest);
        height = std::min(height, largest);
        colours = QRTRef<QRTPixelImage>::Take(colours->CreateZoomedImage(width, height, MeanOfPixels));
    }
    if (!colours || !colours->GetPixelsToRead())
        return 0;
    // A storage that has a name already keeps it and gets new pixels. The returns above leave it
    // invalid, so the next call tries again.
    GLuint name = storage->GetID();
    if (name == 0)
        glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    SendLevels(colours, width, height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST); // for who asks for no other way
    storage->SetID(name);
    storage->SetValid(1);
    return name;
}

} // namespace

GLuint QRTGLRender::GetPicture(QRTTexturePixelImage& image, TextureRule rule)
{
    std::uint64_t until;
    // An image may change with time. A value other than 0 in until is when the next change is due,
    // and another drawing is asked for then.
    QRTTexturePixelImage* const now = image.GetPictureAt(_picture->GetContext()->GetTimeOfFrame(), until);
    if (until != 0)
        GetSupport()->GetLetter()->DrawAgainAt(until);
    return now ? GetTexture(*now, TakesOpacity(rule), *_picture->GetContext()->GetTexturesStorageManager()) : 0;
}

void QRTGLRender::SetTexture(int on, QRTGraphicMaterial& material)
{
    QRTTexturePixelImage* const image = on ? material.GetTextureImage() : nullptr;
    _now->looks.surface.Forget();
    // Cleared before anything can return: with no picture GetKind gives no textured program,
    // whatever the other fields still hold from before.
    _now->look.picture = 0;
    _now->hasClearPixels = image && HasClearPixels(material);
    _now->look.isPrint = _now->hasClearPixels && ViewMode(QRTViewMode::HidingFaces);
    if (!image || !_drawing)
        return;
    QRTGLContext& context = *_picture->GetContext();
    _now->look.rule = static_cast<TextureRule>(material.GetTextureFunction());
    _now->look.picture = GetPicture(*image, _now->look.rule);
    QRTTextureFilter magnifying, minifying;
    material.GetTextureFilter(magnifying, minifying);
    _now->look.sampler = context.GetSamplers().Get({material.GetTextureWrapping(QRTComponentS),
                                                    material.GetTextureWrapping(QRTComponentT), magnifying, minifying});
    _now->look.mostPlaces = minifying > QRTTextureLinear ? 4 : 1; // more look the same, and take time

    for (const QRTComposanteName component : {QRTComponentS, QRTComponentT})
        _now->look.repeats[component] = material.GetTextureWrapping(component) == QRTTextureRepeat;

    _now->mapping = material.GetMappingFunction();
    _now->look.reflects = _now->mapping == QRTMappingReflection;
    Affine planes;
    material.GetPlanar(QRTComponentS, planes.columns[0][0], planes.columns[0][1], planes.columns[0][2],
                       planes.columns[0][3]);
    material.GetPlanar(QRTComponentT, planes.columns[1][0], planes.columns[1][1], planes.columns[1][2],
                       planes.columns[1][3]);
    // These planes are given in the scene, while the frame is applied to points of the eye's
    // space: points go back to the scene first, then onto the planes.
    if (_now->mapping == QRTMappingInScene)
        planes = _drawing->GetSceneToEye().GetMatrix().Inverse() * planes;
    if (_now->look.reflects)
        planes = GetReflectionOfSurroundings();
    // Three columns come from the planes, and the last is 0, 0, 0, 1, which completes the 4 x 4
    // matrix.
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            _now->look.pictureFrame[4 * row + column] = column < 3 ? planes.columns[column][row] : row == 3;
}

/// Coordinates are the primitive's, or follow from planes or the reflection. Without any there is no picture on it.
/// What its program has to know beside the look.
std::uint32_t QRTGLRender::GetKind(const Shape& shape) const
{
    // The first case that applies wins. An outline or a shape with its own colours gets no
    // picture, nor do lit triangles, even if the look has one.
    if (shape.isOutline)
        return ProgramKind::Outline;
    if (shape.hasColours)
        return ProgramKind::PointColours;
    if (shape.isLit && shape.mode == GL_TRIANGLES)
        return ProgramKind::Band;
    if (_now->look.picture == 0 || shape.mode != GL_TRIANGLES)
        return 0;
    // Made coordinates don't depend on the shape's own, so this comes before asking whether it has
    // some.
    if (_now->mapping != QRTMappingOfPrimitive)
        return ProgramKind::Textured | ProgramKind::MadeCoordinates;
    const std::uint32_t kind = shape.hasCoordinates ? std::uint32_t{ProgramKind::Textured} : 0;
    return _drawing->IsClosing() ? ClosedSolid::Choose(_drawing->GetSolid().picture, kind) : kind;
}

} // namespace QRTInternal
