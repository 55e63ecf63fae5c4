#pragma once

#include "foundation/QRTVizBaseIUnknown.h"

#include <vector>

class QRT3DMirrorData;

/// The mirrors of a frame, and which of them is being drawn.
class l_QRT3DMirroring : public QRTVizBaseIUnknown
{
public:
    const QRT3DMirrorData* GetCurrentMirror() const ///< null: none
    {
        return 0 < _current && _current <= static_cast<int>(_mirrors.size()) ? _mirrors[_current - 1] : nullptr;
    }
    virtual void CleanAfterDraw() {}

protected:
    std::vector<QRT3DMirrorData*> _mirrors;
    int _current = 0; // from 1 on
};
