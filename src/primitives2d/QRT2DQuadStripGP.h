#pragma once

#include "foundation/QRTGraphicPrimitive.h"

#include <vector>

/// A strip of quadrilaterals in a plane, whose points have colours that run into each other. Streams don't keep it.
class QRT2DQuadStripGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT2DQuadStripGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT2DQuadStripGP(const float* points, int count, const float* colors); ///< red, green and blue for each point

    void Draw(QRTRender& render) override;
    void Get(float** points, int* count, float** colors);

private:
    std::vector<float> _points, _colors;
};
