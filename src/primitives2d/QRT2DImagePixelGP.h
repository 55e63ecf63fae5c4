#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTRef.h"

#include <memory>

class QRTDrawRender;
class QRTPixelImage;

/// An image in a drawing. Its size is fixed on the screen, or it belongs to the drawing: then SetXPixelSize and SetYPixelSize of
/// the image tell how large a pixel is there.
///
/// Groups turn, mirror and stretch images that belong to the drawing. Those with a fixed size stay upright. White pixels of black
/// and white images aren't drawn.
class QRT2DImagePixelGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DImagePixelGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    /// A fixed size on the screen, or how the image is made larger and smaller. Take `Averaged` or `Sharpened` for pictures that
    /// are shown smaller than they are: `NearestPixel` leaves out pixels, so that thin lines have gaps.
    enum ZoomMode : std::int32_t {
        FixedSize = 0,
        NearestPixel = 1, ///< each pixel of the screen takes the nearest one of the image
        Averaged = 2,     ///< smaller images show the mean of their pixels, larger ones the nearest pixel
        /// Smaller images show the mean, which is sharpened while the view rests. Larger ones are smooth.
        Sharpened = 3,
    };

    QRT2DImagePixelGP();
    QRT2DImagePixelGP(const float position[2], const QRTPixelImage* image, int zoomMode, int xOffset, int yOffset,
                      int offsetsInImagePixels);       ///< copies the image
    QRT2DImagePixelGP(const QRT2DImagePixelGP& other); ///< both share the image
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
