#pragma once

#include "mathematics/QRTMathTypes.h"
#include "viewpoints/QRTViewport.h"

class QRT2DBoundingBox;
class QRT3x3Matrix;

/// The rectangle of a drawing that a 2D view shows.
class QRT2DViewport : public QRTViewport
{
    QRTDeclareClass(QRT2DViewport, QRTViewport)
public:
    QRT2DViewport() = default;
    QRT2DViewport(float x1, float x2, float y1, float y2); ///< x1 may also be the larger one, and so may y1

    QRTViewport* Clone(QRTViewport** storage) const override;
    QRTViewport* Clone() const override;
    int SizeOf() const override;

    void GetParameter(float* xMin, float* xMax, float* yMin, float* yMax) const;
    void operator*=(const QRT3x3Matrix& matrix); ///< becomes the rectangle round its moved corners
    int IsInside(const QRT2DBoundingBox& box,
                 float millimetre) const; ///< wholly; `millimetre`: its length in the model
    int IsOutside(const QRT2DBoundingBox& box, float millimetre) const;

    /// Tells beside which sides the point lies. 8: left, 4: right, 2: below, 1: above; two of them are added.
    int CSoutcode(const QRTMathPoint2Df& point) const;
    int CSoutcode(float x, float y) const;

private:
    float _xMin = 0, _xMax = 0, _yMin = 0, _yMax = 0;
};
