#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTRef.h"

class QRTPixelImage;

/// An image at a point of the model, pixel for pixel on the screen and facing it. On paper it takes the size that it has
/// there. Highlighted it looks the same: hosts draw a frame round it.
class QRT3DImagePixelGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DImagePixelGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DImagePixelGP();
    QRT3DImagePixelGP(const QRTMathPointf& point, const QRTPixelImage* image, int dx,
                      int dy); ///< a copy, in grey or colour; the two place it beside the point, in pixels
    QRT3DImagePixelGP(const QRT3DImagePixelGP& other); ///< shares the image
    QRT3DImagePixelGP& operator=(const QRT3DImagePixelGP& other);
    ~QRT3DImagePixelGP() override;

    void Get(float** point, QRTPixelImage** image, int* dx, int* dy); ///< both are its own

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

private:
    bool ImmediateDrawPrint(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) const;

    std::int32_t _alphaMode = 0, _dx = 0, _dy = 0;
    QRTMathPointf _point;
    QRTRef<QRTPixelImage> _image;
};
