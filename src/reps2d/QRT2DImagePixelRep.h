#pragma once

#include "primitives2d/QRT2DImagePixelGP.h"
#include "reps2d/QRT2DLeafRep.h"

/// An image in a drawing. `zoomMode` is one of QRT2DImagePixelGP::ZoomMode: take 2 or 3 for images that are shown smaller than they
/// are. An image with a fixed size on the screen has bounds without end.
class QRT2DImagePixelRep : public QRT2DLeafRep<QRT2DImagePixelGP, QRTAreaRule>
{
    QRTDeclareClass(QRT2DImagePixelRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DImagePixelRep() = default;
    QRT2DImagePixelRep(const float position[2], const QRTPixelImage* image, int zoomMode, int xOffset, int yOffset,
                       int offsetsInImagePixels);

    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override; ///< highlights the border of the image
    void Modify(const float position[2]);
    void SetAlphaMode(int mode);

private:
    void Place(const float position[2], const QRTPixelImage* image);

    std::int32_t _zoomMode = 0, _xOffset = 0, _yOffset = 0, _offsetsInImagePixels = 0;
};
