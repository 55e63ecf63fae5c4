#pragma once

#include "geometry/QRTGraphicElementNormale.h"

/// The same with the normal in the frame of the whole model, which is the given one at first.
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
