#pragma once

#include "mathematics/QRTMathDirection.h"
#include "system/QRTBaseUnknown.h"

/// The normal of an element where a pick met it.
class QRTGraphicElementNormale : public QRTBaseUnknown
{
    QRTDeclareClass(QRTGraphicElementNormale, QRTBaseUnknown)
public:
    explicit QRTGraphicElementNormale(QRTMathDirection normal) : _normal(normal) {}

protected:
    QRTMathDirection _normal;
};
