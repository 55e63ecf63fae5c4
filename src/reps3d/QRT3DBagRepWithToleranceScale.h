#pragma once

#include "reps3d/BagWithToleranceScale.h"
#include "reps3d/QRT3DBagRep.h"

/// A group for models with another unit than the millimetre: its scale tells how fine curves below it are drawn.
///
/// A scene file notes this scale as that of all its lengths. Only a session with the same scale in `QRTGeometrySessionScale` reads
/// the file, and scenes with several scales can't be saved. To change only how curves are drawn, take a
/// QRT3DFilterBagRepWithToleranceScale.
class QRT3DBagRepWithToleranceScale : public QRTInternal::BagWithToleranceScale<QRT3DBagRep>
{
    QRTDeclareClass(QRT3DBagRepWithToleranceScale, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    static QRT3DBagRepWithToleranceScale* CreateRep() { return new QRT3DBagRepWithToleranceScale; }
};
