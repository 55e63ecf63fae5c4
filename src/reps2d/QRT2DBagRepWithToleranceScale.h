#pragma once

#include "reps2d/QRT2DBagRep.h"
#include "reps3d/BagWithToleranceScale.h"

/// A group for drawings with another unit than the millimetre. Its scale tells how fine curves below it are drawn.
class QRT2DBagRepWithToleranceScale : public QRTInternal::BagWithToleranceScale<QRT2DBagRep>
{
    QRTDeclareClass(QRT2DBagRepWithToleranceScale, QRT2DBagRep)
    friend class QRTDmuAccess;
};
