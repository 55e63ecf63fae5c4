#pragma once

#include "foundation/QRT2DRep.h"
#include "foundation/QRTBagOfReps.h"
#include "geometry/QRT3x3Matrix.h"

class QRTSheetPacker;

extern template class QRTBagOfReps<QRT2DRep, QRT3x3Matrix>;

/// Groups 2D reps, in the order in which they are drawn, and may place them by a matrix.
class QRT2DBagRep : public QRTBagOfReps<QRT2DRep, QRT3x3Matrix>
{
    QRTDeclareClass(QRT2DBagRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    using QRTBagOfReps::QRTBagOfReps;
    QRT2DBagRep(const QRT2DBagRep& other) : QRTBagOfReps(other) {}
    QRT2DBagRep& operator=(const QRT2DBagRep& other);
    ~QRT2DBagRep() override;

    void ChildChanged(QRTRep& child) override;
    void ChildLookChanged(QRTRep& child) override;
    QRTSheetPacker& GetPacker() const; ///< of the children, for walks of what is shown

    QRT2DBoundingBox GetNoshowBoundingElement(int& hidden) override; ///< always tells "hidden"

protected:
    void ChildAdded(QRTRep& child) override;

private:
    friend class QRTSheetPacker;

    mutable QRTSheetPacker* _packer = nullptr; // made when somebody asks for the pages
};
