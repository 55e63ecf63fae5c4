#include "reps2d/QRT2DImagePixelRep.h"

QRT2DImagePixelRep::QRT2DImagePixelRep(const float position[2], const QRTPixelImage* image, int zoomMode, int xOffset,
                                       int yOffset, int offsetsInImagePixels)
    : _zoomMode(zoomMode), _xOffset(xOffset), _yOffset(yOffset), _offsetsInImagePixels(offsetsInImagePixels)
{
    Place(position, image);
}

void QRT2DImagePixelRep::Place(const float position[2], const QRTPixelImage* image)
{
    QRT2DBoundingBox box;
    box.SetInfinite();
    SetPrimitive(new QRT2DImagePixelGP(position, image, _zoomMode, _xOffset, _yOffset, _offsetsInImagePixels), box);
}

void QRT2DImagePixelRep::Modify(const float*) {}

void QRT2DImagePixelRep::SetAlphaMode(int mode)
{
    if (_primitive)
        _primitive->SetAlphaMode(mode);
}

void QRT2DImagePixelRep::DrawPath(QRTRender&, int, QRTRepPath&) {}
