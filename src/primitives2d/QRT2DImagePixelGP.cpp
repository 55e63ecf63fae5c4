#include "primitives2d/QRT2DImagePixelGP.h"

#include "images/QRTPixelImage.h"

QRT2DImagePixelGP::QRT2DImagePixelGP(const float position[2], const QRTPixelImage*, int zoomMode, int xOffset,
                                     int yOffset, int offsetsInImagePixels)
    : _position(position),
      _xOffset(xOffset),
      _yOffset(yOffset),
      _offsetsInImagePixels(offsetsInImagePixels),
      _zoomMode(zoomMode)
{}

QRT2DImagePixelGP::QRT2DImagePixelGP(const QRT2DImagePixelGP&) = default;
QRT2DImagePixelGP::~QRT2DImagePixelGP() = default;

void QRT2DImagePixelGP::Stream(QRTStreamer&, int) {}
void QRT2DImagePixelGP::UnStream(QRTStreamer&) {}
void QRT2DImagePixelGP::ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) {}

void QRT2DImagePixelGP::Get(float** position, QRTPixelImage** image, int* alphaMode, int* xOffset, int* yOffset)
{
    *position = _position.Data();
    *image = _image.Get();
    *alphaMode = _alphaMode;
    *xOffset = _xOffset;
    *yOffset = _yOffset;
}
