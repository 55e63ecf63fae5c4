/*
 * Builds the primitive and the bounds of an image, and draws a frame around an image of a fixed
 * size when a path is drawn. Construction and Modify both go through Place, which replaces the
 * primitive as a whole; Modify therefore reads the former state back from the old primitive first.
 * DrawPath makes a short-lived ImageFrame, which looks up its corners only while it is drawn,
 * since they depend on the viewpoint.
 */
#include "reps2d/QRT2DImagePixelRep.h"

#include "foundation/PathVisit.h"
#include "images/QRTPixelImage.h"
#include "renders/ScreenBoxes.h"
#include "system/As.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr float LargestPixel = 0.4f; // of screens, in millimetres

/// Around an image of a fixed size, which stands upright in all groups.
class ImageFrame : public QRTDynamicGP
{
public:
    ImageFrame(const float position[2], QRTPixelImage* image, int xOffset, int yOffset)
        : _position(position), _image(image), _xOffset(xOffset), _yOffset(yOffset)
    {}

    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport*) override
    {
        const QRTInternal::ScreenBox box = QRTInternal::FindImage2D(render, QRTInternal::As<QRT2DViewpoint>(viewpoint),
                                                                    _position.Data(), _image.Get(), _xOffset, _yOffset);
        if (!box)
            return;
        const auto& [a, b, c, d] = *box;
        const float corners[] = {a.x, a.y, b.x, b.y, c.x, c.y, d.x, d.y};
        render.ImmediateDraw2DPolygon(corners, 4, 0, 0, nullptr, nullptr, nullptr, QRTTessOrdinary);
    }

private:
    QRTMathPoint2Df _position;
    QRTRef<QRTPixelImage> _image;
    int _xOffset, _yOffset;
};

} // namespace

QRT2DImagePixelRep::QRT2DImagePixelRep(const float position[2], const QRTPixelImage* image, int zoomMode, int xOffset,
                                       int yOffset, int offsetsInImagePixels)
    : _zoomMode(zoomMode), _xOffset(xOffset), _yOffset(yOffset), _offsetsInImagePixels(offsetsInImagePixels)
{
    Place(position, image);
}

// For a 100 x 50 image with pixels of 0.5 at (10, 20), the first box is x 10 to 60, y 20 to 45.
// Offsets of 4 and -2 image pixels add x 12 to 62, y 19 to 44, so the bounds end as x 10 to 62, y
// 19 to 45.
void QRT2DImagePixelRep::Place(const float position[2], const QRTPixelImage* image)
{
    QRT2DBoundingBox box;
    if (_zoomMode == QRT2DImagePixelGP::FixedSize) {
        box.SetInfinite();
    } else {
        int width = 0, height = 0;
        // Without an image the size and the pixel size are 0, so the rectangles shrink to the
        // position.
        if (image)
            image->GetSize(width, height);
        const QRTMathVector2Df pixel(image ? image->GetXPixelSize() : 0, image ? image->GetYPixelSize() : 0);
        const QRTMathPoint2Df low(position);
        const auto add = [&](int x, int y) {
            const QRTMathPoint2Df at(low.x + static_cast<float>(x) * pixel.x, low.y + static_cast<float>(y) * pixel.y);
            box += QRT2DBoundingBox(at.x, at.x + static_cast<float>(width) * pixel.x, at.y,
                                    at.y + static_cast<float>(height) * pixel.y);
        };
        add(0, 0);
        // Offsets in image pixels scale with the drawing and shift the rectangle. Others are
        // screen pixels, so they become a reach in millimetres: 10 and -25 give 0.4 * 25 = 10.
        if (_offsetsInImagePixels)
            add(_xOffset, _yOffset);
        else
            box += QRT2DBoundingBox(
                low.x, low.y, LargestPixel * static_cast<float>(std::max(std::abs(_xOffset), std::abs(_yOffset))));
    }
    SetPrimitive(new QRT2DImagePixelGP(position, image, _zoomMode, _xOffset, _yOffset, _offsetsInImagePixels), box);
}

void QRT2DImagePixelRep::Modify(const float position[2])
{
    if (!_primitive)
        return;
    float* former;
    QRTPixelImage* image;
    int alphaMode;
    // The offsets go straight into the members, from which Place builds the new primitive.
    _primitive->Get(&former, &image, &alphaMode, &_xOffset, &_yOffset);
    // Place ends the primitive that handed out the image, so a reference of our own spans the
    // change.
    const QRTRef<QRTPixelImage> held(image);
    Place(position, image);
    // The constructor of the primitive takes no alpha mode, so it has to be carried over.
    SetAlphaMode(alphaMode);
}

void QRT2DImagePixelRep::SetAlphaMode(int mode)
{
    if (_primitive)
        _primitive->SetAlphaMode(mode);
}

void QRT2DImagePixelRep::DrawPath(QRTRender& render, int, QRTRepPath&)
{
    if (!_primitive || _zoomMode != QRT2DImagePixelGP::FixedSize || QRTInternal::IsLeafSkipped(render, *this))
        return;
    float* position;
    QRTPixelImage* image;
    int alphaMode, xOffset, yOffset;
    _primitive->Get(&position, &image, &alphaMode, &xOffset, &yOffset);
    QRTInternal::OwnPrimitive<ImageFrame> frame(new ImageFrame(position, image, xOffset, yOffset));
    frame->Draw(render);
}
