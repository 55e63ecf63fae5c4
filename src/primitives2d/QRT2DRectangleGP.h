#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "mathematics/QRTMathPoint.h"

/// A rectangle in a drawing, filled or as an outline. Its sides are parallel to x and y.
class QRT2DRectangleGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT2DRectangleGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT2DRectangleGP() = default; ///< filled
    QRT2DRectangleGP(const float* corner1, const float* corner2, int fill);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override; ///< 0 where the render is null

    void Get(float** minimum, float** maximum, int* fill);
    int IsFilled() const { return _fill; }

private:
    std::int32_t _fill = 1;
    QRTMathPoint2Df _maximum, _minimum;
};
