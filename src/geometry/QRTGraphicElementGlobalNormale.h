#pragma once

#include "geometry/QRTGraphicElementNormale.h"

/// The normal of an element where a pick met it, also in the frame of the whole model. At first both are the same.
class QRTGraphicElementGlobalNormale : public QRTGraphicElementNormale
{
    QRTDeclareClass(QRTGraphicElementGlobalNormale, QRTGraphicElementNormale)
public:
    explicit QRTGraphicElementGlobalNormale(QRTMathDirection normal)
        : QRTGraphicElementNormale(normal), _globalNormal(normal)
    {}

protected:
    QRTMathDirection _globalNormal;
};
