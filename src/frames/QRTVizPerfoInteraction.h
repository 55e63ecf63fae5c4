#pragma once

#include "frames/QRTVizTimerInteraction.h"

/// A timer whose start and stop the performance monitor notes too.
class QRTVizPerfoInteraction : public QRTVizTimerInteraction
{
public:
    ~QRTVizPerfoInteraction() override;
    HRESULT StartInteraction(const char* name) override;
    HRESULT StopInteraction(unsigned* cpu, unsigned* elapsed) override;
    HRESULT GetMemoryUsed(unsigned* used); ///< by the process, in bytes
};
