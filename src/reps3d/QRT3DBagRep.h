#pragma once

#include "foundation/QRT4x4Matrix.h"
#include "foundation/QRTBagOfReps.h"
#include "reps3d/QRT3DRep.h"

extern template class QRTBagOfReps<QRT3DRep, QRT4x4Matrix>;

/// Groups 3D reps, in the order in which they are drawn, and may place them by a matrix.
class QRT3DBagRep : public QRTBagOfReps<QRT3DRep, QRT4x4Matrix>
{
    QRTDeclareClass(QRT3DBagRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    using QRTBagOfReps::QRTBagOfReps;
    static QRT3DBagRep* CreateRep();

    void SetShowMode(int hidden, int flag) override;
    int IsUVMeshToCompute() override;

private:
    void MarkBagsOfHidden();
};
