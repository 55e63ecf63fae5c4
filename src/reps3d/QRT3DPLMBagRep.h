#pragma once

#include "foundation/QRTVisPLMRenderingStyleManager.h"
#include "reps3d/QRT3DBagRep.h"

/// A group with up to four rendering styles, one from each list of QRTVisPLMRenderingStyleManager.
class QRT3DPLMBagRep : public QRT3DBagRep
{
    friend class QRTDmuAccess;

public:
    QRT3DPLMBagRep() { QRTVisPLMRenderingStyleManager::GetManager(); }
    QRT3DPLMBagRep(const QRT3DPLMBagRep& other);
    QRT3DPLMBagRep& operator=(const QRT3DPLMBagRep& other) = default;
    ~QRT3DPLMBagRep() override { QRTVisPLMRenderingStyleManager::Destroy(); }
    static QRT3DPLMBagRep* CreateRep() { return new QRT3DPLMBagRep; }

    void SetPLMRenderingStyle(unsigned list, unsigned style); ///< lists from 4 on are ignored
    unsigned GetPLMRenderingStyle(unsigned list) const override;

private:
    unsigned _styles[QRTVisPLMRenderingStyleManager::ListCount] = {};
};
