#pragma once

#include "foundation/QRTDynamicGP.h"

#include <vector>

class QRT2DBoundingBox;

/// A black and white image in a drawing, whose pixels have a size there. White pixels aren't drawn.
class QRT2DBitmapGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DBitmapGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    /// Each row of pixels begins with a new byte, and its first pixel is the highest bit. The last row is the lowest one. With a
    /// polarity of 0 set bits are black, with any other the others are.
    QRT2DBitmapGP(float x, float y, const unsigned char* bits, int width, int height, int polarity, float pixelWidth,
                  float pixelHeight, float thirdScale);

    QRT2DBoundingBox GetBoundingBox() const;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

private:
    struct Run
    {
        std::int32_t row, first, end; ///< rows count from the lowest one
    };

    double _x, _y;
    float _pixelWidth, _pixelHeight;
    std::int32_t _width, _height;
    std::vector<Run> _runs;
};
