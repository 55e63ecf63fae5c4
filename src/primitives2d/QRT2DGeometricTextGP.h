#pragma once

#include "foundation/QRTDynamicGP.h"

/// A text in a drawing, whose letters are outlines of a font.
class QRT2DGeometricTextGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DGeometricTextGP, QRTDynamicGP)
    friend class QRTDmuAccess;
};
