#pragma once

#include "foundation/QRTDynamicGP.h"

/// An arc of a circle in a drawing.
class QRT2DArcCircleGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DArcCircleGP, QRTDynamicGP)
    friend class QRTDmuAccess;
};
