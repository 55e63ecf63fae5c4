#pragma once

#include "foundation/QRTBoundedRep.h"
#include "geometry/QRT2DBoundingBox.h"

extern template class QRTBoundedRep<QRT2DBoundingBox>;

/// Base of all that a drawing consists of, both parts and groups. It has a bounding box.
///
/// Drawings have no layer numbers. Make a group for each layer, and hide it by SetShowMode. They don't keep a SetGeometricModelId
/// either. Files keep the order of children, by which one finds parts again.
class QRT2DRep : public QRTBoundedRep<QRT2DBoundingBox>
{
    QRTDeclareClass(QRT2DRep, QRTRep)
    friend class QRTDmuAccess;

public:
    using QRTBoundedRep::QRTBoundedRep;
    ~QRT2DRep() override { UnreferenceRepFromManager(1); }
};
