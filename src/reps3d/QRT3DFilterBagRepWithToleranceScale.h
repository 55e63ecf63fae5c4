#pragma once

#include "reps3d/BagWithToleranceScale.h"
#include "reps3d/QRT3DFilterBagRep.h"

/// A group with filters for models with another unit than the millimetre. Its scale tells how fine curves below it are drawn.
class QRT3DFilterBagRepWithToleranceScale : public QRTInternal::BagWithToleranceScale<QRT3DFilterBagRep>
{
    QRTDeclareClass(QRT3DFilterBagRepWithToleranceScale, QRT3DFilterBagRep)
    friend class QRTDmuAccess;

public:
    static QRT3DFilterBagRepWithToleranceScale* CreateRep() { return new QRT3DFilterBagRepWithToleranceScale; }
};
