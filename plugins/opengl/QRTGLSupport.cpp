/*
 * Draws into a picture on a context borrowed from RestingContexts and copies the pixels to the
 * target image. Draw splits a large image into parts and tells the letter where each lies in the
 * whole; DrawPart then sizes the picture, draws and grabs. The context is held from construction
 * to destruction.
 */
#include "opengl/QRTGLSupport.h"

#include "images/QRTPixelImage.h"
#include "opengl/QRTGLContext.h"
#include "opengl/RestingContexts.h"
#include "support/l_QRTSupport.h"

#include <algorithm>

namespace QRTInternal {

QRTGLSupport::QRTGLSupport(const QRTSupport& like, QRTPixelImage& target) : DrawingTarget(like), _target(&target)
{
    int width, height;
    target.GetSize(width, height);
    SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
    QRTVisuContext* const context = RestingContexts::Get().Take();
    SetVisuContext(context);
    GetPicture().SetContext(context);
    GetPicture().SetSize(width, height);
}

QRTGLSupport::~QRTGLSupport()
{
    // The picture lets go of the context before it is given back, since from then on another taker
    // may have it.
    QRTVisuContext* const context = GetPicture().GetContext();
    GetPicture().SetContext(nullptr);
    RestingContexts::Get().GiveBack(context);
}

/// A picture larger than the card's is drawn in parts, and one that takes much memory there too.
void QRTGLSupport::Draw()
{
    constexpr int MostSide = 4096;
    int width, height;
    _target->GetSize(width, height);
    l_QRTSupport& letter = *GetLetter();
    // A letter that is a tile already keeps its own position, so it is drawn in one go whatever
    // its size.
    if (letter.IsSubSupport() || std::max(width, height) <= MostSide) {
        DrawPart({0, 0, width, height});
        return;
    }
    letter.SetAsSubSupport(1);
    for (int y = 0; y < height; y += MostSide)
        for (int x = 0; x < width; x += MostSide) {
            // A width of 5000 gives parts at 0 and 4096, which are 4096 and 904 wide.
            const PixelRectangle part{x, y, std::min(width - x, MostSide), std::min(height - y, MostSide)};
            letter.SetSubSupportPositionAndSize(static_cast<float>(x), static_cast<float>(y),
                                                static_cast<float>(part.width), static_cast<float>(part.height));
            DrawPart(part);
        }
    letter.SetAsSubSupport(0);
}

void QRTGLSupport::DrawPart(const PixelRectangle& part)
{
    GetPicture().SetSize(part.width, part.height);
    DrawingTarget::Draw();
    const int withAlpha = _target->GetFormat() == QRTPixelsRGBA;
    // The grab may fill the target itself; another image that comes back is owned here and
    // released after its pixels are inserted.
    QRTPixelImage* const picture = GrabPixelImage(0, 0, part.width, part.height, _target.Get(), withAlpha);
    if (picture != _target.Get()) // it has no colours, or is larger
        _target->InsertPixelImage(part.x, part.y, QRTRef<QRTPixelImage>::Take(picture).Get(), 0);
}

} // namespace QRTInternal
