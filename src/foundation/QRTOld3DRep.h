#pragma once

#include "foundation/QRTOldRep.h"
#include "geometry/QRTOld3DBoundingSphere.h"

class QRTOld3DRep : public QRTOldRep
{
    QRTDeclareClass(QRTOld3DRep, QRTOldRep)
protected:
    QRTOld3DBoundingSphere _boundingSphere;
};
