#pragma once

#include "mathematics/QRTMathPoint.h"
#include "system/QRTBaseUnknown.h"

/// Where a pick met an element, as a counted object for the application to hand on.
class QRTGraphicElementIntersection : public QRTBaseUnknown
{
    QRTDeclareClass(QRTGraphicElementIntersection, QRTBaseUnknown)
public:
    explicit QRTGraphicElementIntersection(QRTMathPoint point) : _point(point) {}

protected:
    QRTMathPoint _point;
};
