/*
 * Shows text as grey pictures of glyphs drawn by a system face instead of as outlines.
 * FindPictures looks for a pair of pictures turned by nearly the wanted angle and has
 * QRTRenderBitmapGlyphs draw them when there is none. ShowLetterImages then picks the large or the
 * small picture of a letter, and either draws it into one image of the whole text with DrawInto or
 * appends it to a list with AddScaledImage. Shrinking averages blocks of source pixels. A null
 * result from ShowLetterImages means that the text has to be shown otherwise.
 */
#include "fonts/postscript/QRTBitmapGlyph.h"

#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/QRTFontTextOutput.h"
#include "fonts/TextLayout.h"
#include "fonts/postscript/QRTPostScriptFont.h"
#include "viewpoints/QRTViewpoint.h"
#include "window/QRTSystemFaces.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

using namespace QRTInternal;

namespace {

// CreateScaledImage and DrawInto raise smaller factors to this before FindEnd divides by them.
constexpr float LeastFactor = 0.01f;
constexpr int LargeHeight = 60, SmallHeight = 20;

struct Bounds
{
    // Inside out at first, so the first point added sets all four sides.
    float minX = 99999, maxX = -99999, minY = 99999, maxY = -99999;

    void Add(QRTMathPoint2Df point)
    {
        minX = std::min(minX, point.x);
        maxX = std::max(maxX, point.x);
        minY = std::min(minY, point.y);
        maxY = std::max(maxY, point.y);
    }
};

/// The first source pixel behind a target pixel that lies this far from the origin.
int FindEnd(float targetEnd, float factor, float origin, int size)
{
    // Rounded to the nearest source pixel. With factor 0.25 and origin 0, target end 1 gives 1 /
    // 0.25 + 0.5 = 4.5, so 4; the next gives 8, and the blocks meet without gaps.
    return std::min(static_cast<int>(targetEnd / factor + origin + 0.5f), size);
}

} // namespace

std::uint8_t QRTBitmapGlyph::GetMean(int x0, int x1, int y0, int y1) const
{
    const std::uint8_t* const pixels = _image->GetPixelsToRead();
    int sum = 0, count = 0;
    // An empty block is widened to one pixel, so count is never 0. Pixels past the far edges add
    // nothing to the sum but are counted. Only these edges are tested, so x0 and y0 must not be
    // negative.
    for (int y = y0; y < std::max(y1, y0 + 1); ++y)
        for (int x = x0; x < std::max(x1, x0 + 1); ++x, ++count)
            if (x < _width && y < _height)
                sum += pixels[y * _width + x];
    return static_cast<std::uint8_t>(sum / count);
}

QRTRef<QRTPixelImage> QRTBitmapGlyph::CreateScaledImage(float factor, const std::uint8_t color[3]) const
{
    factor = std::max(factor, LeastFactor);
    // Rounded up, so a partly covered last column or row is kept: 26 pixels at 0.25 make 7, and
    // the last one averages source columns 24 and 25.
    const int width = static_cast<int>(std::ceil(_width * factor) + 0.5f),
              height = static_cast<int>(std::ceil(_height * factor) + 0.5f);
    if (!_image || width < 1 || height < 1)
        return {};
    if (factor >= 1)
        return QRTRef<QRTPixelImage>::Take(_image->CreateZoomedImage(width, height, 1));
    auto image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGBA);
    std::uint8_t* pixel = image->GetPixelsToModify();
    if (!pixel)
        return {};
    image->SetXPixelSize(_image->GetXPixelSize());
    image->SetYPixelSize(_image->GetYPixelSize());
    for (int y = 0, y0 = 0; y < height; ++y) {
        const int y1 = FindEnd(static_cast<float>(y + 1), factor, 0, _height);
        for (int x = 0, x0 = 0; x < width; ++x) {
            const int x1 = FindEnd(static_cast<float>(x + 1), factor, 0, _width);
            pixel = std::copy_n(color, 3, pixel);
            *pixel++ = GetMean(x0, x1, y0, y1);
            x0 = x1;
        }
        y0 = y1;
    }
    return image;
}

void QRTBitmapGlyph::AddScaledImage(float factor, const std::uint8_t color[3], QRT2DGeomTextPixmapList& list) const
{
    // The steps dx and dy stay 0 here; ShowLetterImages sets them once the next letter is known.
    // An entry is added even when its image is null, so the steps of later letters still fit.
    list.Entries.push_back({factor * _originX, factor * _originY, 0, 0, CreateScaledImage(factor, color)});
}

void QRTBitmapGlyph::DrawInto(const float position[2], float factor, const std::uint8_t color[3],
                              const QRT2DGeomTextPixmap& target) const
{
    factor = std::max(factor, LeastFactor);
    if (factor >= 1 || !_image || !target.Image)
        return;
    int width = 0, height = 0;
    target.Image->GetSize(width, height);
    std::uint8_t* const pixels = target.Image->GetPixelsToModify();
    struct Range
    {
        int first, last;
    };
    const auto getRange = [&](float at, float origin, int size, int room) {
        // The target pixels that the picture covers, cut to the target image. At 10, with origin
        // 4, size 26 and factor 0.5, they run from 10 - 2 = 8 to 11 + 10 = 21.
        return Range{std::max(0, static_cast<int>(at - origin * factor)),
                     std::min(room - 1, static_cast<int>((static_cast<float>(size) - origin) * factor + at))};
    };
    const Range columns = getRange(position[0], _originX, _width, width),
                rows = getRange(position[1], _originY, _height, height);
    for (int y = rows.first, y0 = 0; y <= rows.last; ++y) {
        const int y1 = FindEnd(static_cast<float>(y + 1) - position[1], factor, _originY, _height);
        for (int x = columns.first, x0 = 0; x <= columns.last; ++x) {
            const int x1 = FindEnd(static_cast<float>(x + 1) - position[0], factor, _originX, _width);
            std::uint8_t* const pixel = pixels + 4 * (std::size_t{1} * y * width + x);
            std::copy_n(color, 3, pixel);
            pixel[3] = std::max(pixel[3], GetMean(x0, x1, y0, y1));
            // The maximum keeps a block from starting before the end of the last one, so x0 never
            // drops below 0, as GetMean needs.
            x0 = std::max(x0, x1);
        }
        y0 = std::max(y0, y1);
    }
}

void QRTRenderBitmapGlyphs(QRTPostScriptGlyph& glyph, float angle)
{
    QRTPostScriptFont& font = glyph.GetFont();
    const RelatedTrueTypeFont* const face = font.GetRelatedTrueTypeFont();
    if (!face)
        return;
    // A face without Unicode is asked for the encoding byte. Code 0 draws nothing, yet the
    // pictures are still added, so FindPictures finds them next time.
    const char16_t code = face->IsUnicode ? glyph.GetCode() : char16_t{glyph.GetEncodingByte()};
    QRTPostScriptGlyph::Pictures pictures;
    pictures.angle = angle;
    for (const auto& [height, picture] : {std::pair{LargeHeight, &pictures.large}, {SmallHeight, &pictures.small}}) {
        enum { Left = 0, Baseline = 3, Proportional = 1 };
        constexpr float Origin[] = {0, 0};
        QRT2DGeomTextAttributeSet attributes;
        QRT2DGeomTextBoundingBox frame;
        const QRTUnicodeString text(std::array{glyph.GetCode()}.data(), code ? 1 : 0);
        QRTFont::sComputeGeomAttributeSet(attributes, Origin, text, static_cast<float>(height), Left, Baseline,
                                          Proportional, &font, 0, angle, 0, 1, 0, 0, 0);
        font.Compute2DGeomTextBoundingBox(text, attributes, frame);
        Bounds bounds;
        const auto [low, high] = GetTextSides(attributes, frame);
        for (const QRTMathPoint2Df& side : {low, high})
            for (const float along : {0.0f, frame.Length})
                bounds.Add(side + GetTextDirections(attributes).path * along);

        // One pixel of margin on each side. For bounds from -3.2 to 20.5 the width is ceil(23.7) +
        // 2 = 26 and the origin lies at 4.2.
        picture->_width = static_cast<std::uint16_t>(std::ceil(bounds.maxX - bounds.minX) + 2);
        picture->_height = static_cast<std::uint16_t>(std::ceil(bounds.maxY - bounds.minY) + 2);
        picture->_originX = 1 - bounds.minX;
        picture->_originY = 1 - bounds.minY;
        picture->_image = QRTMake<QRTPixelImage>(picture->_width, picture->_height, QRTPixelsGrey);
        std::uint8_t* const coverage = picture->_image->GetPixelsToModify();
        // Leaving before AddPictures means that a glyph keeps both heights or none.
        if (!coverage)
            return;
        constexpr double Em = 1000; // of the outlines, whose capitals are as high as the text
        // With 700 units a height of 60 gives 1000 / 700 * 60 = 85.7, so size 86. Without units
        // the height itself is taken.
        const int units = font.GetUnits(),
                  size = units > 0 ? static_cast<int>(std::lround(Em / units * height)) : height;
        QRTFontDescription description{
            .height = -size, .weight = face->Weight, .italic = face->Italic, .charset = face->CharacterSet};
        std::copy_n(face->FaceName.begin(), std::min(face->FaceName.size(), std::size(description.face) - 1),
                    description.face);
        if (code && !QRTDrawGlyph(description, code, angle, static_cast<int>(picture->_originX),
                                  static_cast<int>(picture->_originY), picture->_width, picture->_height, coverage))
            return;
    }
    glyph.AddPictures(std::move(pictures));
}

// A text in such pictures ---------------------------------------------------------------------------------------------

const QRTPostScriptGlyph::Pictures* QRTPostScriptGlyph::FindPictures(float angle)
{
    constexpr float Near = 5, HalfTurn = 180, Turn = 360; // pictures turned by so little look alike
    const auto find = [&]() -> const Pictures* {
        const auto found = std::ranges::find_if(_pictures, [&](const Pictures& pictures) {
            // The shorter way round the circle. For 358 against 1: 357 + 540 = 897, modulo 360 is
            // 177, less 180 is -3, which is near enough.
            const float apart = std::fmod(angle - pictures.angle + Turn + HalfTurn, Turn) - HalfTurn;
            return std::abs(apart) <= Near;
        });
        return found == _pictures.end() ? nullptr : &*found;
    };
    if (const Pictures* const found = find())
        return found;
    // Failed drawing adds nothing, so the second search returns null and a later call tries again.
    QRTRenderBitmapGlyphs(*this, angle);
    return find();
}

const void* QRTPostScriptFont::ShowLetterImages(QRTTextOutput output, const PixmapRenderingInformationType& information,
                                                std::span<PlacedLetter> letters,
                                                const QRT2DGeomTextAttributeSet& attributes,
                                                const QRT2DGeomTextBoundingBox& frame)
{
    // The result points to one of these, chosen by the output asked for, and holds until this
    // thread's next call.
    thread_local QRT2DGeomTextPixmapList list;
    thread_local QRT2DGeomTextPixmap whole;
    if (!_Related || !information.Projection)
        return nullptr;
    const auto project = [&](QRTMathPoint2Df point) {
        const float* const values = information.ViewportValues;
        QRTMathPoint2Df pixel;
        information.Projection->ComputePixelFromModel({point.x, point.y, 0}, pixel, values[0], values[1], values[2],
                                                      values[3]);
        return pixel;
    };
    const bool isLarge = information.SizeIndex == 0;
    // A text 15 pixels high shrinks the large picture by 15 / 60 = 0.25, the small one by 15 / 20
    // = 0.75.
    const float factor =
        information.PixelScale * attributes.Height / static_cast<float>(isLarge ? LargeHeight : SmallHeight);

    list = {};
    whole = {frame.GlyphOrigin, 0.5f, 0.5f, {}};
    QRTMathPoint2Df corner;
    if (output == QRTTextAsImage) {
        if (letters.empty()) {
            whole.Image = QRTMake<QRTPixelImage>(1, 1, QRTPixelsRGBA);
            return &whole;
        }
        Bounds bounds;
        const auto [low, high] = GetTextSides(attributes, frame);
        for (const QRTMathPoint2Df& side : {low, high})
            for (const float along : {letters.front().begin, letters.back().end})
                bounds.Add(project(side + GetTextDirections(attributes).path * along));
        whole.Position = letters.front().origin;
        const QRTMathPoint2Df position = project(whole.Position);
        // Projected y falls as image rows rise, so this is the lower left corner, with the largest
        // y. For x from 10.3 to 50.8 and y from 20.2 to 35.6 it is (10, 36), and the image has 41
        // by 16 pixels.
        corner = {std::trunc(bounds.minX), std::trunc(bounds.maxY) + 1};
        const int width = static_cast<int>(bounds.maxX) + 1 - static_cast<int>(bounds.minX),
                  height = static_cast<int>(bounds.maxY) + 1 - static_cast<int>(bounds.minY);
        whole.AnchorX = position.x - corner.x;
        whole.AnchorY = corner.y - position.y;
        whole.Image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGBA);
        std::uint8_t* const pixels = whole.Image->GetPixelsToModify();
        if (!pixels)
            return nullptr;
        // DrawInto keeps the larger alpha, so the image must start at 0.
        std::fill_n(pixels, std::size_t{4} * width * height, std::uint8_t{0});
    }

    for (const PlacedLetter& letter : letters) {
        auto* const glyph = static_cast<QRTPostScriptGlyph*>(GetOutlineGlyph(letter.code));
        const QRTPostScriptGlyph::Pictures* const pictures =
            glyph ? glyph->FindPictures(information.ScreenAngle) : nullptr;
        // One letter without pictures gives up the whole text, so pictures and outlines are not
        // mixed.
        if (!pictures)
            return nullptr; // outlines show it
        const QRTBitmapGlyph& picture = isLarge ? pictures->large : pictures->small;
        if (output == QRTTextAsImage) {
            const QRTMathPoint2Df pixel = project(letter.origin);
            const float position[] = {pixel.x - corner.x, corner.y - pixel.y};
            picture.DrawInto(position, factor, information.Color, whole);
            continue;
        }
        if (list.Entries.empty())
            list.Position = letter.origin;
        else {
            // A step belongs to the letter before. One entry is added per letter, so a filled list
            // means that &letter - 1 exists; the last entry keeps a step of 0.
            const QRTMathVector2Df step = letter.origin - (&letter - 1)->origin;
            list.Entries.back().dx = step.x;
            list.Entries.back().dy = step.y;
        }
        picture.AddScaledImage(factor, information.Color, list);
    }
    return output == QRTTextAsImage ? static_cast<const void*>(&whole) : &list;
}
