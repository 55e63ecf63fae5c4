#pragma once

#include "foundation/QRTOldRep.h"
#include "geometry/QRTOld3DBoundingSphere.h"

/// A rep with a place in space, for application code that still speaks of the scene graph of an earlier generation.
class QRTOld3DRep : public QRTOldRep
{
    QRTDeclareClass(QRTOld3DRep, QRTOldRep)
protected:
    QRTOld3DBoundingSphere _boundingSphere;
};
