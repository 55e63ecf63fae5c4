#pragma once

#include "foundation/QRTVizBaseIUnknown.h"

/// The highlight of a frame that is drawn as an effect on the picture.
class l_QRTVisAdvancedHighlight : public QRTVizBaseIUnknown
{
public:
    void Activate(unsigned on) { _isActive = on; }
    int IsActive() const { return _isActive; }
    virtual void CleanAfterDraw() {}

private:
    unsigned _isActive = 0;
};
