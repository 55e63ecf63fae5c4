#pragma once

#include "reps3d/BagWithToleranceScale.h"
#include "reps3d/QRT3DFilterBagRep.h"

/// A bag with filters that also sets how exactly what hangs below it is drawn.
class QRT3DFilterBagRepWithToleranceScale : public QRTInternal::BagWithToleranceScale<QRT3DFilterBagRep>
{
    QRTDeclareClass(QRT3DFilterBagRepWithToleranceScale, QRT3DFilterBagRep)
    friend class QRTDmuAccess;

public:
    static QRT3DFilterBagRepWithToleranceScale* CreateRep() { return new QRT3DFilterBagRepWithToleranceScale; }
};
