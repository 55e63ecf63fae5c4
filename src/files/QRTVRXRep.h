#pragma once

#include "reps3d/QRT3DBagRep.h"

/// Stands for a scene file, whose bodies may be there in a light form only until somebody needs them.
class QRTVRXRep : public QRT3DBagRep
{
    QRTDeclareClass(QRTVRXRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    virtual HRESULT SwitchToFull() = 0; ///< puts every body in place of its light form
};
