#pragma once

#include "reps2d/QRT2DBagRep.h"
#include "reps3d/BagWithToleranceScale.h"

/// A bag that sets how exactly what hangs below it is drawn.
class QRT2DBagRepWithToleranceScale : public QRTInternal::BagWithToleranceScale<QRT2DBagRep>
{
    QRTDeclareClass(QRT2DBagRepWithToleranceScale, QRT2DBagRep)
    friend class QRTDmuAccess;
};
