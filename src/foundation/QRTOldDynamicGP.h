#pragma once

#include "foundation/QRTOldGraphicPrimitive.h"

/// A primitive that draws itself, for application code that still speaks of the scene graph of an earlier generation.
class QRTOldDynamicGP : public QRTOldGraphicPrimitive
{
    QRTDeclareClass(QRTOldDynamicGP, QRTOldGraphicPrimitive)
};
