/*
 * Computes four corners from a size in pixels, an anchor and the length of a pixel in the model.
 * The 3D functions lay the box along the right and up directions of the view, each with a pixel
 * length of its own. The 2D ones build it along the axes and let StandUpright turn it about the
 * anchor. A null point, font or image gives an empty box before it is read.
 */
#include "renders/ScreenBoxes.h"

#include "foundation/QRTRender.h"
#include "images/QRTPixelImage.h"
#include "support/QRTCharacterFont.h"
#include "system/QRTUnicodeString.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace QRTInternal {

namespace {

ScreenBox MakeBox(const QRTMathPointf& corner, const QRTMathVectorf& rightwards, const QRTMathVectorf& upwards)
{
    return {{corner, corner + rightwards, corner + upwards + rightwards, corner + upwards}};
}

/// The sides of a pixel of the screen, in the model.
struct Pixel
{
    QRTMathVectorf right, up;
};

/// Groups above may have scaled each direction by its own factor.
Pixel GetPixel(const QRTRender& render, const QRT3DViewpoint& view, const QRTMathPointf& at)
{
    const float inScene = render.GetPixelFromModelRatio(at) / view.GetMatrix().GetScaling();
    const auto getSide = [&](const QRTMathVectorf& direction) {
        // The length after the inverse matrix is the one that has to equal a pixel: if it is 2 and
        // a pixel is 0.01, the factor is 0.005.
        return direction * (inScene / (view.GetInverseMatrix() * direction).Length());
    };
    return {getSide(view.GetRightDirection()), getSide(view.GetUpDirection())};
}

/// Where a text lies from its anchor: the low corner, in parts of its width and in its height and descent.
struct TextSize
{
    float width, height, descent;

    // The remainder is the column: 0 left, 1 middle, 2 right. Anchor 4 with a width of 40 and a
    // descent of 3 puts the low corner at (-20, -3).
    float GetLeft(QRTAnchorPoint anchor) const { return -static_cast<float>(anchor % 3) / 2 * width; }
    float GetBottom(QRTAnchorPoint anchor) const ///< anchors at the bottom, on the base line, at the top
    {
        return anchor < 3 ? 0 : anchor < 6 ? -descent : -height;
    }
};

/// They stand upright on the screen, also where a group turns what it holds.
ScreenBox StandUpright(ScreenBox box, const QRT2DViewpoint* view, const float* point)
{
    // An empty box returns first, so callers may come with a null point.
    if (!box || !view || view->GetMatrix().IsIdentity())
        return box;
    QRTMathVector2Df right, up;
    QRTMathPoint2Df unused;
    view->GetMatrix().GetComponents(right, up, unused);
    right /= view->GetMatrix().GetScaling();
    up /= view->GetMatrix().GetScaling();
    const QRTMathPoint2Df at(point);
    for (QRTMathPointf& corner : *box) {
        // Offsets from the anchor are laid along the turned directions: with right (0, 1) and up
        // (-1, 0), an offset (5, 2) becomes (-2, 5).
        const QRTMathPoint2Df there = at + right * (corner.x - at.x) + up * (corner.y - at.y);
        corner = {there.x, there.y, 0};
    }
    return box;
}

} // namespace

ScreenBox FindText3D(const QRTRender& render, const QRT3DViewpoint* view, const QRTCharacterFont* font,
                     const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor, float size)
{
    if (!point || !view || !font)
        return {};
    int index = 0;
    // A size of 0 skips the choice and measures with index 0. For any other size index 0 means too
    // small.
    if (size != 0) {
        const float pixel = render.GetPixelFromModelRatio(QRTMathPointf());
        index = font->GetFontIndex(view->GetMatrix().GetScaling() * size / pixel);
        if (index == 0)
            return {};
    }
    int width = 0, height = 0, descent = 0;
    font->GetStringSize(text, &width, &height, &descent, index);
    if (width == 0)
        return {};
    const QRTMathPointf at(point);
    const auto [right, up] = GetPixel(render, *view, at);
    const float ratio = view->GetRatioWH();
    const TextSize box{static_cast<float>(width), height / ratio, descent / ratio};
    return MakeBox(at + right * box.GetLeft(anchor) + up * box.GetBottom(anchor), right * box.width, up * box.height);
}

ScreenBox FindImage3D(const QRTRender& render, const QRT3DViewpoint* view, const float* point,
                      const QRTPixelImage* image, int dx, int dy)
{
    if (!image || !point || !view)
        return {};
    int width = 0, height = 0;
    image->GetSize(width, height);
    const QRTMathPointf at(point);
    const auto [right, up] = GetPixel(render, *view, at);
    // The image is centered on the point before dx and dy move it: 32 pixels wide with dx 4, it
    // starts at -12 pixels.
    return MakeBox(at + right * (dx - width * 0.5f) + up * (dy - height * 0.5f), right * width, up * height);
}

ScreenBox FindText2D(const QRTRender& render, const QRT2DViewpoint* view, const QRTCharacterFont* font,
                     const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor, float size)
{
    // Without a view the unit is 0, so the size in pixels is 0 and the text is measured with index
    // 0.
    return StandUpright(FindText2D(render.GetPixelFromModelRatio(), view ? view->GetInverseMatrix().GetScaling() : 0,
                                   font, point, text, anchor, size),
                        view, point);
}

ScreenBox FindText2D(float pixel, float unit, const QRTCharacterFont* font, const float* point,
                     const QRTUnicodeString& text, QRTAnchorPoint anchor, float size)
{
    if (!point || !font)
        return {};
    int width = 0, height = 0, descent = 0, index = 0;
    const float pixels = unit * size / pixel;
    if (pixels != 0)
        index = font->GetFontIndex(pixels);
    // Only a size other than 0 that finds no font is replaced. Eight characters at 2 pixels then
    // become a bar of 8 by 3 pixels, at half a pixel a dot. The descent stays 0, so anchors on the
    // base line act like those at the bottom.
    if (pixels == 0 || index != 0) {
        font->GetStringSize(text, &width, &height, &descent, index);
    } else { // too small to read: a bar, or a dot
        width = pixels >= 1 ? text.GetLengthInChar() : 1;
        height = pixels >= 1 ? 3 : 1;
    }
    if (width == 0)
        return {};
    const TextSize box{pixel * width, pixel * height, pixel * descent};
    return MakeBox({point[0] + box.GetLeft(anchor), point[1] + box.GetBottom(anchor), 0}, {box.width, 0, 0},
                   {0, box.height, 0});
}

ScreenBox FindImage2D(const QRTRender& render, const QRT2DViewpoint* view, const float* point,
                      const QRTPixelImage* image, int dx, int dy)
{
    if (!image || !point)
        return {};
    int width = 0, height = 0;
    image->GetSize(width, height);
    const float pixel = render.GetPixelFromModelRatio();
    // Here the point moved by dx and dy is the lower left corner, not the center as in
    // FindImage3D.
    return StandUpright(
        MakeBox({point[0] + dx * pixel, point[1] + dy * pixel, 0}, {width * pixel, 0, 0}, {0, height * pixel, 0}), view,
        point);
}

} // namespace QRTInternal
