/*
 * Draws rectangles measured in pixels around a place in the model: letters, bars that stand for
 * small text, and images. Text first gets a font, then its letters are found in or added to the
 * glyph atlas and gathered as patches; an image gets its texture from the image atlas. Both ways
 * end in DrawPatches, which changes the current look for one draw and puts it back. Patches point
 * into an atlas, so they must be drawn and flushed before it is cleared.
 */
#include "images/QRTPixelImage.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/meshes/GlyphAtlas.h"
#include "opengl/shaders/ShaderTexts.h"
#include "support/QRTCharacterFont.h"
#include "system/QRTCodePage.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "window/QRTScreenFont.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

// Texts and pictures that keep their size in pixels, wherever their place is.

namespace {

// The corners of a patch share one place. The offset in pixels and the picture coordinates travel
// beside it, in the four numbers of a tint, so the patch keeps its size wherever the place is.
Shape StagePatches(Stage& stage, const std::array<float, 3>& place, std::span<const ScreenPatch> patches)
{
    Shape shape;
    const std::size_t corners = 6 * patches.size();
    shape.count = static_cast<std::uint32_t>(corners);
    for (ShapePoint& point : stage.AddPoints(corners, shape))
        std::ranges::copy(place, point.place);
    // AddTints gets room for six corners a patch, and the loop below writes just as many.
    View::Four* to = stage.AddTints(corners, shape).data();
    for (const ScreenPatch& patch : patches)
        for (const int corner : {0, 1, 2, 2, 1, 3}) {
            // Bit 0 of the corner chooses right, bit 1 top. 0, 1, 2 is the lower left triangle and
            // 2, 1, 3 the upper right one, and both turn the same way. A patch at x 10 with width
            // 8 has corner 1 at 18.
            const bool isRight = corner & 1, isTop = corner & 2;
            *to++ = {static_cast<float>(patch.x + (isRight ? patch.width : 0)),
                     static_cast<float>(patch.y + (isTop ? patch.height : 0)),
                     isRight ? patch.picture.right : patch.picture.left,
                     isTop ? patch.picture.top : patch.picture.bottom};
        }
    return shape;
}

} // namespace

void QRTGLRender::DrawPatches(const std::array<float, 3>& place, std::span<const ScreenPatch> patches, GLuint texture,
                              TextureRule rule, bool areSmoothLetters)
{
    Painter& painter = _drawing->GetPainter();
    // A copy, as the fields are overwritten next. They must be set before GetLook is called, and
    // go back after the draw, or later lines would inherit the texture.
    const Look look = _now->look;
    _now->look.picture = texture;
    _now->look.sampler = 0;
    _now->look.rule = rule;
    _now->look.isSmoothLetter = areSmoothLetters;
    // Patches are drawn as Drawn::Line, so the width and pattern of the current lines are put
    // aside as well.
    _now->look.width = 1; // of lines
    _now->look.pattern = Look::Solid;
    painter.DrawNext(StagePatches(painter.GetStage(), place, patches),
                     GetLook(painter, Drawn::Line, ProgramKind::Pixels | ProgramKind::Textured), GetInstance(painter));
    _now->look = look;
}

/// For letters of this height in the picture. On paper some can be read that no screen could show.
QRTGLRender::ScaledFont QRTGLRender::FindFont(float height) const
{
    // Number 0 means that no font fits. A height of 30 at a pixel scale of 4 asks for 7.5 first
    // and enlarges that font by 4; failing that, it asks for 30 at scale 1. The callers make sure
    // that there is a character font.
    const int asOnScreen = _characterFont->GetFontIndex(height / GetPixelScale());
    return asOnScreen != 0 ? ScaledFont{asOnScreen, GetPixelScale()}
                           : ScaledFont{_characterFont->GetFontIndex(height), 1};
}

/// Upright, one size for all distances.
void QRTGLRender::DrawText(const std::array<float, 3>& place, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                           const ScaledFont& scaled)
{
    if (!_characterFont || _drawing->IsSilent())
        return;
    constexpr float Finest = 12.5f; // 1200 dots an inch; few larger letters would fill the atlas
    // A scale of 25 gives a stretch of 2: the font is made at 12.5 and its letters are doubled
    // when placed. Up to 12.5 the stretch is 1 and changes nothing.
    const float stretch = std::max(scaled.scale / Finest, 1.f);
    const QRTRef<QRTScreenFont> font = _characterFont->GetScaledFont(scaled.number, scaled.scale / stretch);
    // This pointer is part of the atlas key. Another address for the same font would miss the
    // letters already stored.
    const QRTScreenFont* const letters = font.Get(); // the same each time
    if (!letters)
        return;
    _drawing->GetFaces().TestOverlay(_picture->GetPicture());
    auto [x, base] = QRTCharacterFont::GetStart(text, anchor, letters);

    // Positions are summed in the font's own pixels and rounded only here, so rounding errors do
    // not pile up along the text. With a stretch of 1.5, x 3 and left 1 give 6.
    const auto scale = [stretch](int pixels) {
        return static_cast<int>(std::lround(static_cast<float>(pixels) * stretch));
    };
    GlyphAtlas& atlas = _picture->GetContext()->GetGlyphs();
    const bool isSmooth = _drawing->GetPainter().GetView().sampleCount > 0;
    std::vector<ScreenPatch> patches;
    // Called at the end, and earlier when the atlas is full. Without patches it does nothing.
    const auto draw = [&] {
        if (!patches.empty())
            DrawPatches(place, patches, atlas.GetTexture(), isSmooth ? TextureRule::Modulate : TextureRule::ModulateAll,
                        isSmooth);
    };
    for (int i = 0; i < text.GetLengthInChar(); ++i) {
        const char32_t letter = QRTSysTSCodePage::ReadCharacter(text.ConvertToUCChar(), text.GetLengthInChar(), i);
        // A letter the font cannot give is left out and takes no room, since x is not moved on.
        QRTGlyphPicture glyph;
        if (!letters->GetGlyph(letter, glyph, isSmooth))
            continue;
        // Smooth and hard pictures of a letter have different keys, so both can be in the atlas at
        // once.
        const GlyphAtlas::Key key{letters, letter, isSmooth};
        const auto add = [&] { return atlas.Add(key, glyph.width, glyph.height, glyph.coverage); };
        const GlyphAtlas::Place* picture = atlas.Find(key);
        if (!picture)
            picture = add();
        // The order matters: the patches still point at the old contents, and Flush must carry
        // them out before Clear. They are emptied so that the last draw does not repeat them. If
        // the second try fails too, the letter is not drawn but still advances.
        if (!picture) { // full: what uses it is drawn, then it begins anew
            draw();
            patches.clear();
            _drawing->Flush();
            atlas.Clear();
            picture = add();
        }
        // A letter without width, as a blank may be, gets no patch but moves x on.
        if (picture && glyph.width > 0)
            patches.push_back(
                {scale(x + glyph.left), scale(base + glyph.bottom), scale(glyph.width), scale(glyph.height), *picture});
        x += glyph.advance;
    }
    draw();
}

void QRTGLRender::ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                                float size, int)
{
    // Number 0 is also the font for texts of size 0. So 0 means "too small" only after FindFont
    // was asked.
    ScaledFont font = {0, GetPixelScale()};
    if (size != 0 && _characterFont && _viewpoint3D) {
        // The size of a pixel is taken at the origin, whatever the place of the text. Size 5 with
        // a scaling of 2 and a pixel of 0.5 makes letters 20 pixels high.
        const float pixel = GetPixelFromModelRatio(QRTMathPointf(0, 0, 0));
        font = FindFont(size * _viewpoint3D->GetMatrix().GetScaling() / pixel);
        if (font.number == 0)
            return; // too small to read
    }
    DrawText({point[0], point[1], point[2]}, text, anchor, font);
}

/// The height of a text on a sheet.
float QRTGLRender::GetTextPixels(float height) const
{
    return _viewpoint2D ? height * _viewpoint2D->GetInverseMatrix().GetScaling() / GetPixelFromModelRatio() : 0;
}

void QRTGLRender::ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                                float size, int, const QRTGraphicAttributeSet* textAttributes,
                                                const QRTGraphicAttributeSet*)
{
    const QRTGraphicAttributeSet former = GetCurrentAttribute();
    if (textAttributes)
        SetCurrentAttribute(*textAttributes);
    ScaledFont font = {0, GetPixelScale()};
    if (size != 0 && _characterFont && _viewpoint2D)
        font = FindFont(GetTextPixels(size));
    // Size 0 asks for the plain font and is never a bar. Any other size that found no font, or had
    // no sheet to measure by, becomes one.
    if (font.number == 0 && size != 0)
        DrawTextBar(point, text, anchor);
    else
        DrawText({point[0], point[1], 0}, text, anchor, font);
    SetCurrentAttribute(former); // what comes next was recorded with it
}

/// What stands for a text too small to read: 3 pixels high, one for each letter.
void QRTGLRender::DrawTextBar(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor)
{
    const int letters = text.GetLengthInChar();
    if (letters == 0 || !_characterFont || _drawing->IsSilent())
        return;
    // No font is passed, as no letters are drawn.
    const auto [x, y] = QRTCharacterFont::GetStart(text, anchor, nullptr);
    const ScreenPatch bar = {x, y, letters, QRTCharacterFont::BarHeight, {0, 0, 1, 1}};
    DrawPatches({point[0], point[1], 0}, {&bar, 1}, _picture->GetContext()->GetWhite());
}

/// On the card. Null: there is nothing to see.
const ImageAtlas::Place* QRTGLRender::FindImage(const QRTPixelImage* image)
{
    if (!image || _drawing->IsSilent())
        return nullptr;
    ImageAtlas& atlas = _picture->GetContext()->GetImages();
    // The content number is the key: an image that the atlas knows is neither converted nor added
    // again.
    const std::uint64_t content = image->GetContentNumber();
    if (const ImageAtlas::Place* const known = atlas.Find(content))
        return known;
    // Declared out here so that the converted copy lives until the atlas has been given its
    // pixels.
    QRTRef<QRTPixelImage> colours;
    if (image->GetFormat() != QRTPixelsRGBA) {
        colours = QRTRef<QRTPixelImage>::Take(image->Duplicate(QRTPixelsRGBA));
        image = colours.Get();
    }
    // The sizes stay 0 if the conversion gave no image, and the result is then null.
    int width = 0, height = 0;
    if (image)
        image->GetSize(width, height);
    const unsigned char* const pixels = image ? image->GetPixelsToRead() : nullptr;
    return pixels && width > 0 && height > 0 ? &atlas.Add(content, width, height, pixels) : nullptr;
}

/// `scale`: pixels for one of the image.
void QRTGLRender::DrawImage(const std::array<float, 3>& place, const QRTPixelImage* image, int x, int y, float scale)
{
    const ImageAtlas::Place* const picture = FindImage(image);
    if (!picture)
        return;
    _drawing->GetFaces().TestOverlay(_picture->GetPicture());
    const bool isHighlighted = IsHighlighted();
    // A highlighted image keeps the current colour, which tinges it. Otherwise white replaces the
    // colour for this draw, and the old one is put back at the end.
    const std::uint32_t colour = _now->colour;
    if (!isHighlighted)
        _now->colour = ~0u; // white: the picture as it is
    // Halves go away from zero: at scale 1.5, x -5 becomes -8 and a width of 11 becomes 17.
    const auto round = [scale](int pixels) {
        return static_cast<int>(std::lround(static_cast<float>(pixels) * scale));
    };
    // From pixels of the atlas to shares of its texture: an image 32 wide at 64 in a texture of
    // 256 reaches from 0.25 to 0.375.
    const auto across = [&](int pixel) {
        return static_cast<float>(pixel) / static_cast<float>(picture->textureWidth);
    };
    const auto up = [&](int pixel) { return static_cast<float>(pixel) / static_cast<float>(picture->textureHeight); };
    const ScreenPatch patch = {
        round(x),
        round(y),
        round(picture->width),
        round(picture->height),
        {across(picture->x), up(picture->y), across(picture->x + picture->width), up(picture->y + picture->height)}};
    DrawPatches(place, {&patch, 1}, picture->texture, isHighlighted ? TextureRule::TingeAll : TextureRule::ModulateAll);
    _now->colour = colour;
}

void QRTGLRender::ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy, int)
{
    // Half the size is taken off to centre the image, in its own pixels before scaling: a width of
    // 33 starts at dx - 16. A null image keeps the sizes 0, and DrawImage draws nothing.
    int width = 0, height = 0;
    if (image)
        image->GetSize(width, height);
    DrawImage({point[0], point[1], point[2]}, image, dx - width / 2, dy - height / 2, GetPixelScale());
}

void QRTGLRender::ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int, int dx, int dy)
{
    // With a sheet the image goes the way of the sheet's records. Without one it is drawn at once,
    // at scale 1 and from its corner, not centred.
    if (_viewpoint2D)
        DrawOnSheet(QRTSheetRecord::Image, point, {static_cast<float>(dx), static_cast<float>(dy)}, image);
    else
        DrawImage({point[0], point[1], 0}, image, dx, dy, 1);
}

void QRTGLRender::ReadFrontBuffer(const int* rectangle, QRTPixelImage* image)
{
    // What is still waiting must be drawn first, or it would be absent from the pixels read.
    _drawing->Flush();
    _picture->GrabColours(rectangle[0], rectangle[1], rectangle[2], rectangle[3], image, 0);
}

} // namespace QRTInternal
