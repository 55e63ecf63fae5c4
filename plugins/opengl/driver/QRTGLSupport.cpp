/*
 * Draws a support's scenes into an image, in one go or in tiles. Draw takes the whole at once if
 * it is small enough or is itself a tile of something larger; otherwise it divides both sides,
 * tells the support which tile it stands for, and DrawPart draws each tile and puts the pixels it
 * keeps into the target. The context is borrowed from the resting ones for the lifetime of the
 * object and given back at its end.
 */
#include "opengl/driver/QRTGLSupport.h"

#include "environments/QRTVisInfiniteEnvPrintOverload.h"
#include "images/QRTPixelImage.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/RestingContexts.h"
#include "support/CoverPage.h"
#include "support/l_QRTSupport.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

QRTGLSupport::QRTGLSupport(const QRTSupport& like, QRTPixelImage& target) : DrawingTarget(like), _target(&target)
{
    int width, height;
    target.GetSize(width, height);
    // The size is read before the next line replaces it with that of the image; Draw needs the old
    // one.
    GetWidthAndHeight(_covered.x, _covered.y);
    SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
    QRTVisuContext* const context = RestingContexts::Get().Take();
    SetVisuContext(context);
    GetPicture().SetContext(context);
    GetPicture().SetSize(width, height);
}

QRTGLSupport::~QRTGLSupport()
{
    QRTVisuContext* const context = GetPicture().GetContext();
    // The picture lets go of the context before it is given back, as someone else may take it from
    // then on.
    GetPicture().SetContext(nullptr);
    RestingContexts::Get().GiveBack(context);
}

static constexpr int MostSide = 4096; // of what is drawn at once

/// All are drawn in the same size, so that effects reach equally far.
std::vector<QRTGLSupport::Part> QRTGLSupport::Divide(int length, int overlap)
{
    // With a length of 10000 and an overlap of 819, the parts drawn start at 0, 2458, 4916 and
    // 5904, and keep 0 to 3277, 5735, 8193 and 10000. The last one moves back to end with the
    // picture. The overlap must stay below half of MostSide, or the loop wouldn't advance.
    const int size = std::min(length, MostSide);
    std::vector<Part> parts;
    for (int from = 0; from < length; from = parts.back().to) {
        const int drawn = std::clamp(from - overlap, 0, length - size), end = drawn + size;
        parts.push_back({drawn, size, from, end == length ? end : end - overlap});
    }
    return parts;
}

/// A picture larger than the card's is drawn in parts, and one that takes much memory there too.
void QRTGLSupport::Draw()
{
    int width, height;
    _target->GetSize(width, height);
    l_QRTSupport& letter = *GetLetter();
    if (!letter.IsSubSupport()) {
        const QRTMathPoint2Df page(static_cast<float>(width), static_cast<float>(height));
        // The exchange hands over the size covered so far and remembers the new one, so a second
        // call starts from the present page.
        CoverPage(*this, std::exchange(_covered, page), page);
    }
    if (letter.IsSubSupport() || std::max(width, height) <= MostSide) {
        DrawPart({0, width, 0, width}, {0, height, 0, height});
        return;
    }
    const bool hasEffects = IsMirroringActivated() || IsGlowingActivated() || IsSSAOActivated();
    // 4096 / 5 = 819 pixels for effects that reach across the edge of a tile; without such effects
    // the tiles just meet.
    const int overlap = hasEffects ? MostSide / 5 : 0;
    const auto tiling = QRTRef<QRTVisInfiniteEnvPrintOverload>::Take(QRTVisInfiniteEnvPrintOverload::Create());
    tiling->SetTileMode(MostSide, static_cast<unsigned>(width), static_cast<unsigned>(height));
    if (hasEffects)
        PushOverloadInfiniteEnvironment(tiling.Get());
    letter.SetAsSubSupport(1);
    for (const Part& row : Divide(height, overlap))
        for (const Part& column : Divide(width, overlap)) {
            letter.SetSubSupportPositionAndSize(static_cast<float>(column.drawn), static_cast<float>(row.drawn),
                                                static_cast<float>(column.size), static_cast<float>(row.size));
            DrawPart(column, row);
        }
    // Left set, this would make the next call take the branch for a single part and draw the large
    // image at once. The overload is taken off under the same condition as it was put on.
    letter.SetAsSubSupport(0);
    if (hasEffects)
        PopOverloadInfiniteEnvironment(tiling.Get());
}

/// What one sees through was mixed with the background; whoever lays the picture over another one mixes it with that.
void QRTGLSupport::TakeBackgroundOut(QRTPixelImage& picture) const
{
    float background[3];
    GetBackgroundColor(&background[0], &background[1], &background[2]);
    int width, height;
    picture.GetSize(width, height);
    std::uint8_t* pixel = picture.GetPixelsToModify();
    if (!pixel || picture.GetFormat() != QRTPixelsRGBA)
        return;
    constexpr float Whole = 255;
    // Turns mixed = opacity * own + (1 - opacity) * background round. With an alpha of 128 on
    // white, 177 gives (177 - 127) / 0.502, about 100. An opacity of 0 would divide by zero, and
    // at 1 there is no background in the colour.
    for (const std::uint8_t* const end = pixel + 4 * std::size_t(width) * height; pixel != end; pixel += 4)
        if (const float opacity = pixel[3] / Whole; opacity > 0 && opacity < 1)
            for (int i = 0; i < 3; ++i) {
                const float own = (pixel[i] - (1 - opacity) * Whole * background[i]) / opacity;
                pixel[i] = static_cast<std::uint8_t>(std::clamp(own, 0.f, Whole) + 0.5f);
            }
}

void QRTGLSupport::DrawPart(const Part& column, const Part& row)
{
    GetPicture().SetSize(column.size, row.size);
    DrawingTarget::Draw();
    const int withAlpha = _target->GetFormat() == QRTPixelsRGBA;
    // Places are counted from the start of what was drawn: a part drawn from 2458 and kept from
    // 3277 is read from 819 on.
    QRTPixelImage* const picture = GrabPixelImage(column.from - column.drawn, row.from - row.drawn,
                                                  column.to - column.from, row.to - row.from, _target.Get(), withAlpha);
    if (GetLetter()->IsLayer() && picture)
        TakeBackgroundOut(*picture);
    // An image other than the target comes with a reference of its own, which Take releases once
    // the pixels are copied in.
    if (picture != _target.Get()) // it has no colours, or is larger
        _target->InsertPixelImage(column.from, row.from, QRTRef<QRTPixelImage>::Take(picture).Get(), 0);
}

} // namespace QRTInternal
