#pragma once

#include "reps3d/BagWithToleranceScale.h"
#include "reps3d/QRT3DBagRep.h"

/// A bag that sets how exactly what hangs below it is drawn.
class QRT3DBagRepWithToleranceScale : public QRTInternal::BagWithToleranceScale<QRT3DBagRep>
{
    QRTDeclareClass(QRT3DBagRepWithToleranceScale, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    static QRT3DBagRepWithToleranceScale* CreateRep() { return new QRT3DBagRepWithToleranceScale; }
};
