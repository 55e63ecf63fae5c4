#pragma once

#include "environments/l_QRT3DMirroring.h"
#include "reps3d/QRT3DBagRep.h"

#include <utility>

/// Stands over the scene of a view and keeps its mirrors, which are looked for again after a change. In fast mode only
/// where blurred ones need it.
class QRT3DMirroring : public QRT3DBagRep
{
public:
    static QRT3DMirroring* Create(QRT3DViewpoint* viewpoint); ///< null without a viewpoint

    void SetFastUpdateMode(int on) ///< a change takes other mirrors
    {
        const bool isFast = on != 0;
        _isChanged |= std::exchange(_isFast, isFast) != isFast;
    }
    void ForceInvalid() { _isChanged = true; }
    l_QRT3DMirroring* GenerateLetter(); ///< stays the node's

    void SetInvalid() override;
    void ChildChanged(QRTRep& child) override;
    void Destroy() override; ///< the scene lives on

private:
    explicit QRT3DMirroring(QRT3DBagRep& scene);

    QRTRef<l_QRT3DMirroring> _letter;
    bool _isChanged = false, _isFast = false;
};
