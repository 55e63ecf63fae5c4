#pragma once

#include "geometry/QRTBoundingElement.h"
#include "mathematics/QRTMathPoint.h"

class QRT2DBoundingSphere;
class QRT3x3Matrix;

/// A box round a 2D rep. For parts with a fixed size on the screen, such as texts, it has a further size in millimetres of the
/// screen.
class QRT2DBoundingBox : public QRTBoundingElement
{
    QRTDeclareClass(QRT2DBoundingBox, QRTBoundingElement)

public:
    QRT2DBoundingBox() = default; ///< a box round nothing
    QRT2DBoundingBox(float x, float y, float sizeMM)
        : QRTBoundingElement(Finite), _xmin(x), _xmax(x), _ymin(y), _ymax(y), _sizeMM(sizeMM)
    {}
    QRT2DBoundingBox(float x1, float x2, float y1, float y2) ///< x1 may also be the larger one, and so may y1
        : QRTBoundingElement(Finite),
          _xmin(std::min(x1, x2)),
          _xmax(std::max(x1, x2)),
          _ymin(std::min(y1, y2)),
          _ymax(std::max(y1, y2))
    {}
    explicit QRT2DBoundingBox(const QRT2DBoundingSphere& circle); ///< the square round the circle

    QRTMathPoint2Df GetCenter() const { return {(_xmin + _xmax) / 2, (_ymin + _ymax) / 2}; }
    void GetParameter(float* xmin, float* xmax, float* ymin, float* ymax) const
    {
        *xmin = _xmin;
        *xmax = _xmax;
        *ymin = _ymin;
        *ymax = _ymax;
    }
    float GetSizeMM() const { return _sizeMM; }

    QRT2DBoundingBox& operator+=(const QRT2DBoundingBox& other);
    QRT2DBoundingBox& operator*=(const QRT3x3Matrix& matrix);

    void Stream(QRTStreamer& stream, int = 0) const override;
    void UnStream(QRTStreamer& stream) override;

private:
    float _xmin = -0.5f, _xmax = 0.5f;
    float _ymin = -0.5f, _ymax = 0.5f;
    float _sizeMM = 0;
};
