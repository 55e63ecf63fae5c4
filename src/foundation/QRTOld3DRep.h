#pragma once

#include "foundation/QRTOldRep.h"
#include "geometry/QRTOld3DBoundingSphere.h"

/// A rep of the earlier generation with a place in space; see QRTOldRep.
class QRTOld3DRep : public QRTOldRep
{
    QRTDeclareClass(QRTOld3DRep, QRTOldRep)
protected:
    QRTOld3DBoundingSphere _boundingSphere;
};
