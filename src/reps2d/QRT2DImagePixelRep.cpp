#include "reps2d/QRT2DImagePixelRep.h"

#include "foundation/PathVisit.h"
#include "images/QRTPixelImage.h"
#include "primitives2d/QRT2DLineGP.h"

QRT2DImagePixelRep::QRT2DImagePixelRep(const float position[2], const QRTPixelImage* image, int zoomMode, int xOffset,
                                       int yOffset, int offsetsInImagePixels)
    : _zoomMode(zoomMode), _xOffset(xOffset), _yOffset(yOffset), _offsetsInImagePixels(offsetsInImagePixels)
{
    Place(position, image);
}

void QRT2DImagePixelRep::Place(const float position[2], const QRTPixelImage* image)
{
    QRT2DBoundingBox box;
    if (_zoomMode == QRT2DImagePixelGP::FixedSize) {
        box.SetInfinite();
    } else {
        int width = 0, height = 0;
        if (image)
            image->GetSize(width, height);
        const float across = image ? static_cast<float>(width) * image->GetXPixelSize() : 0,
                    up = image ? static_cast<float>(height) * image->GetYPixelSize() : 0;
        box = {position[0], position[0] + across, position[1], position[1] + up};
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
    _primitive->Get(&former, &image, &alphaMode, &_xOffset, &_yOffset);
    const QRTRef<QRTPixelImage> held(image);
    Place(position, image);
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
    int alphaMode, xOffset, yOffset, width = 0, height = 0;
    _primitive->Get(&position, &image, &alphaMode, &xOffset, &yOffset);
    if (image)
        image->GetSize(width, height);
    const float pixel = render.GetPixelFromModelRatio();
    const float x0 = position[0] + static_cast<float>(xOffset) * pixel, x1 = x0 + static_cast<float>(width) * pixel,
                y0 = position[1] + static_cast<float>(yOffset) * pixel, y1 = y0 + static_cast<float>(height) * pixel;
    const float corners[] = {x0, y0, x0, y1, x1, y1, x1, y0};
    QRTInternal::OwnPrimitive<QRT2DLineGP> outline(new QRT2DLineGP(corners, 4, 1, QRT2DLineGP::ClosedPolyline));
    outline->Draw(render);
}
