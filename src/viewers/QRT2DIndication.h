#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/QRTBaseUnknown.h"

/// A point that the user shows in a drawing.
class QRT2DIndication : public QRTBaseUnknown
{
    QRTDeclareClass(QRT2DIndication, QRTBaseUnknown)
public:
    QRT2DIndication() = default;
    explicit QRT2DIndication(const QRTMathPoint2D& point) : _point(point) {}
    explicit QRT2DIndication(const QRTMathPoint2Df& point) : _point(point) {}

private:
    QRTMathPoint2D _point;
};
