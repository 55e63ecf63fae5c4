#include "reps3d/QRT3DBagRep.h"

#include "foundation/BagOfReps.h"

template class QRTBagOfReps<QRT3DRep, QRT4x4Matrix>;

QRT3DBagRep* QRT3DBagRep::CreateRep()
{
    return new QRT3DBagRep;
}

/// A bag that comes into sight was measured with hidden children; without them it is measured anew.
void QRT3DBagRep::SetShowMode(int hidden, int flag)
{
    if (IsHidden() && !hidden)
        MarkBagsOfHidden();
    QRTBagOfReps::SetShowMode(hidden, flag);
}

void QRT3DBagRep::MarkBagsOfHidden()
{
    for (QRTRep* child : *GetChildren()) {
        if (child->IsHidden())
            SetInvalid();
        if (child->IsAKindOf(MetaObject()))
            static_cast<QRT3DBagRep*>(child)->MarkBagsOfHidden();
    }
}

int QRT3DBagRep::IsUVMeshToCompute()
{
    for (QRTRep* child : *GetChildren())
        if (const int answer = static_cast<QRT3DRep*>(child)->IsUVMeshToCompute())
            return answer;
    return 0;
}
