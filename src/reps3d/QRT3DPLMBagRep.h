#pragma once

#include "foundation/QRTVisPLMRenderingStyleManager.h"
#include "reps3d/QRT3DBagRep.h"

/// A bag that names a rendering style in each of the four lists of the process. To hosts that ask it is a plain bag.
class QRT3DPLMBagRep : public QRT3DBagRep
{
    friend class QRTDmuAccess;

public:
    QRT3DPLMBagRep() { QRTVisPLMRenderingStyleManager::GetManager(); }
    QRT3DPLMBagRep(const QRT3DPLMBagRep& other);
    QRT3DPLMBagRep& operator=(const QRT3DPLMBagRep& other) = default;
    ~QRT3DPLMBagRep() override { QRTVisPLMRenderingStyleManager::Destroy(); }
    static QRT3DPLMBagRep* CreateRep() { return new QRT3DPLMBagRep; }

    void SetPLMRenderingStyle(unsigned list, unsigned style); ///< other lists are ignored, and answer 0
    unsigned GetPLMRenderingStyle(unsigned list) const override;

private:
    unsigned _styles[QRTVisPLMRenderingStyleManager::ListCount] = {};
};
