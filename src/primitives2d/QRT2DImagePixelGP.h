#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTRef.h"

#include <memory>

class QRTDrawRender;
class QRTPixelImage;

/// An image in a drawing. It keeps its size on the screen, or its pixels have a size in the model, that of SetXPixelSize and
/// SetYPixelSize of the image; then what is seen of it is resampled for the screen, and kept as long as the view stays.
/// Bags turn, mirror and stretch images with a size in the model, and in space these lie on the plane of their drawing;
/// those of a fixed size stand upright. Of black and white images the black runs are drawn.
class QRT2DImagePixelGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DImagePixelGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    /// A fixed size on the screen, or how an image with a size in the model is resampled. `Averaged` and `Sharpened` suit
    /// pictures that are shown reduced: `NearestPixel` leaves pixels out, and thin lines become dashed.
    enum ZoomMode : std::int32_t {
        FixedSize = 0,
        NearestPixel = 1, ///< reduced or enlarged
        Averaged = 2,     ///< the mean of the pixels when it is reduced, the nearest one when it is enlarged
        Sharpened = 3,    ///< the mean, sharpened once the view rests, when it is reduced; smooth when it is enlarged
    };

    QRT2DImagePixelGP();
    QRT2DImagePixelGP(const float position[2], const QRTPixelImage* image, int zoomMode, int xOffset, int yOffset,
                      int offsetsInImagePixels);       ///< a copy of the image
    QRT2DImagePixelGP(const QRT2DImagePixelGP& other); ///< shares the image
    QRT2DImagePixelGP& operator=(const QRT2DImagePixelGP&) = delete;
    ~QRT2DImagePixelGP() override;

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    void Get(float** position, QRTPixelImage** image, int* alphaMode, int* xOffset, int* yOffset);
    void SetAlphaMode(int mode) { _alphaMode = mode; }

private:
    struct Screen;
    struct Window;
    struct Part;
    struct Resampled;

    void DrawAsOnScreen(QRTRender& render, float scale) const;
    void DrawZoomed(QRTRender& render, const Screen& screen) const;
    void DrawInSpace(QRTDrawRender& render, const Screen& screen, const QRTMathPoint2Df& low,
                     const QRTMathPoint2Df& high) const;
    void DrawForPrinter(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport& viewport) const;
    void DrawRuns(QRTRender& render, const Screen& screen) const;
    Window FindWindow(const Screen& screen) const;
    Part FindPart(const Screen& screen, const Window& window) const;
    QRTRef<QRTPixelImage> Resample(const Part& part) const;

    QRTMathPoint2Df _position;
    QRTRef<QRTPixelImage> _image;
    std::int32_t _alphaMode = 0, _xOffset = 0, _yOffset = 0, _offsetsInImagePixels = 0, _zoomMode = FixedSize;
    std::unique_ptr<Resampled> _resampled; ///< for the view that was drawn last
};
