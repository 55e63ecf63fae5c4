#pragma once

#include "foundation/QRTOld3DBoundingSphere.h"
#include "foundation/QRTOldRep.h"

class QRTOld3DRep : public QRTOldRep
{
    QRTDeclareClass(QRTOld3DRep, QRTOldRep)
protected:
    QRTOld3DBoundingSphere _boundingSphere;
};
