#pragma once

#include "foundation/QRTOldGraphicPrimitive.h"

/// A primitive of the earlier generation that drew itself; see QRTOldRep.
class QRTOldDynamicGP : public QRTOldGraphicPrimitive
{
    QRTDeclareClass(QRTOldDynamicGP, QRTOldGraphicPrimitive)
};
