#pragma once

#include "environments/l_QRT3DMirroring.h"
#include "reps3d/QRT3DBagRep.h"

#include <utility>

/// Hangs above the scene of a view and keeps a list of its mirrors. After a change it looks for them again; in fast mode only
/// where blurred mirrors need that.
class QRT3DMirroring : public QRT3DBagRep
{
public:
    static QRT3DMirroring* Create(QRT3DViewpoint* viewpoint); ///< null without a viewpoint

    void SetFastUpdateMode(int on) ///< a change of the mode makes it look for the mirrors again
    {
        const bool isFast = on != 0;
        _isChanged |= std::exchange(_isFast, isFast) != isFast;
    }
    void ForceInvalid() { _isChanged = true; }
    l_QRT3DMirroring* GenerateLetter(); ///< the letter stays this object's

    void SetInvalid() override;
    void ChildChanged(QRTRep& child) override;
    void Destroy() override; ///< doesn't destroy the scene

private:
    explicit QRT3DMirroring(QRT3DBagRep& scene);

    QRTRef<l_QRT3DMirroring> _letter;
    bool _isChanged = false, _isFast = false;
};
