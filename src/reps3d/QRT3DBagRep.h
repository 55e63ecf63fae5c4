#pragma once

#include "foundation/QRTBagOfReps.h"
#include "geometry/QRT4x4Matrix.h"
#include "reps3d/QRT3DRep.h"

class QRTLeafPacker;

extern template class QRTBagOfReps<QRT3DRep, QRT4x4Matrix>;

/// A group of 3D reps. Its matrix places them in the scene, or in the group above. They are drawn in their order.
class QRT3DBagRep : public QRTBagOfReps<QRT3DRep, QRT4x4Matrix>
{
    QRTDeclareClass(QRT3DBagRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    using QRTBagOfReps::QRTBagOfReps;
    QRT3DBagRep(const QRT3DBagRep& other) : QRTBagOfReps(other) {}
    QRT3DBagRep& operator=(const QRT3DBagRep& other);
    ~QRT3DBagRep() override;
    static QRT3DBagRep* CreateRep();

    void ChildChanged(QRTRep& child) override;
    void ChildLookChanged(QRTRep& child) override;

    int IsUVMeshToCompute() override;

    QRTLeafPacker& GetPacker() const; ///< keeps the children in blocks, for fast walks of what is shown

protected:
    void ChildAdded(QRTRep& child) override;

private:
    friend class QRTLeafPacker;

    bool IsInBlock(const QRTRep& child) const;

    mutable QRTLeafPacker* _packer = nullptr; // made when somebody asks for the block
};
