#pragma once

#include "foundation/QRTDynamicGP.h"

/// An arc of an ellipse in a drawing.
class QRT2DArcEllipseGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DArcEllipseGP, QRTDynamicGP)
    friend class QRTDmuAccess;
};
