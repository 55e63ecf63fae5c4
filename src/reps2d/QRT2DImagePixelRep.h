#pragma once

#include "primitives2d/QRT2DImagePixelGP.h"
#include "reps2d/QRT2DLeafRep.h"

/// An image in a drawing. With a fixed size on the screen it is everywhere, for whoever asks its box. `zoomMode` is one of
/// QRT2DImagePixelGP::ZoomMode: 2 or 3 for pictures that are shown reduced.
class QRT2DImagePixelRep : public QRT2DLeafRep<QRT2DImagePixelGP, QRTAreaRule>
{
    QRTDeclareClass(QRT2DImagePixelRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    QRT2DImagePixelRep() = default;
    QRT2DImagePixelRep(const float position[2], const QRTPixelImage* image, int zoomMode, int xOffset, int yOffset,
                       int offsetsInImagePixels);

    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override; ///< an outline
    void Modify(const float position[2]);
    void SetAlphaMode(int mode);

private:
    void Place(const float position[2], const QRTPixelImage* image);

    std::int32_t _zoomMode = 0, _xOffset = 0, _yOffset = 0, _offsetsInImagePixels = 0;
};
