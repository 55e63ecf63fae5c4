#pragma once

#include "foundation/QRTOldGraphicPrimitive.h"

class QRTOldDynamicGP : public QRTOldGraphicPrimitive
{
    QRTDeclareClass(QRTOldDynamicGP, QRTOldGraphicPrimitive)
};
