#pragma once

#include "foundation/QRTBoundedRep.h"
#include "geometry/QRT2DBoundingBox.h"

extern template class QRTBoundedRep<QRT2DBoundingBox>;

/// Base of the nodes of 2D scene graphs, which have a bounding box. They know no layer: a bag for each, hidden by
/// SetShowMode, serves in drawings. Nor do they keep a SetGeometricModelId: files keep the order of children.
class QRT2DRep : public QRTBoundedRep<QRT2DBoundingBox>
{
    QRTDeclareClass(QRT2DRep, QRTRep)
    friend class QRTDmuAccess;

public:
    using QRTBoundedRep::QRTBoundedRep;
    ~QRT2DRep() override { UnreferenceRepFromManager(1); }
};
