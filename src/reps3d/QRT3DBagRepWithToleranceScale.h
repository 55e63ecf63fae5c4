#pragma once

#include "reps3d/BagWithToleranceScale.h"
#include "reps3d/QRT3DBagRep.h"

/// A bag that sets how exactly what hangs below it is drawn. Scene files take its scale for that of all their lengths: a
/// session reads them when `QRTGeometrySessionScale` has the same one, and scenes with several can't be saved. Where only the
/// drawing is meant, take a QRT3DFilterBagRepWithToleranceScale without filters.
class QRT3DBagRepWithToleranceScale : public QRTInternal::BagWithToleranceScale<QRT3DBagRep>
{
    QRTDeclareClass(QRT3DBagRepWithToleranceScale, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    static QRT3DBagRepWithToleranceScale* CreateRep() { return new QRT3DBagRepWithToleranceScale; }
};
