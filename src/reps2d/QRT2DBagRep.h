#pragma once

#include "foundation/QRT2DRep.h"
#include "foundation/QRTBagOfReps.h"
#include "geometry/QRT3x3Matrix.h"

class QRTSheetPacker;

extern template class QRTBagOfReps<QRT2DRep, QRT3x3Matrix>;

/// A group of 2D reps. Its matrix places them on the sheet, or in the group above. They are drawn in their order.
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
    QRTSheetPacker& GetPacker() const; ///< keeps the children in pages, for fast walks of what is shown

    QRT2DBoundingBox GetNoshowBoundingElement(int& hidden) override; ///< `hidden` is always 1

protected:
    void ChildAdded(QRTRep& child) override;

private:
    friend class QRTSheetPacker;

    mutable QRTSheetPacker* _packer = nullptr; // made when somebody asks for the pages
};
