#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTRef.h"

class QRTPixelImage;

/// An image at a point of the model that always faces the camera. Each of its pixels is one of the screen. On paper it is as large
/// as on the screen. It looks the same when it is highlighted: draw a frame round it for that.
class QRT3DImagePixelGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DImagePixelGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DImagePixelGP();
    /// Copies the image, which must be grey or coloured. dx and dy move it beside the point, in pixels.
    QRT3DImagePixelGP(const QRTMathPointf& point, const QRTPixelImage* image, int dx, int dy);
    QRT3DImagePixelGP(const QRT3DImagePixelGP& other); ///< both share the image
    QRT3DImagePixelGP& operator=(const QRT3DImagePixelGP& other);
    ~QRT3DImagePixelGP() override;

    void Get(float** point, QRTPixelImage** image, int* dx, int* dy); ///< point and image stay its own

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

private:
    bool ImmediateDrawPrint(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) const;

    std::int32_t _alphaMode = 0, _dx = 0, _dy = 0;
    QRTMathPointf _point;
    QRTRef<QRTPixelImage> _image;
};
