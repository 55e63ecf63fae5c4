#pragma once

#include "frames/QRTVisualizationScheduler.h"

namespace QRTInternal {

/// While one lives, nothing ends that a frame may still read.
struct DestructionsLocked
{
    DestructionsLocked() { QRTVisualizationScheduler::LockCachedDestructions(); }
    DestructionsLocked(const DestructionsLocked&) = delete;
    DestructionsLocked& operator=(const DestructionsLocked&) = delete;
    ~DestructionsLocked() { QRTVisualizationScheduler::UnlockCachedDestructions(); }
};

} // namespace QRTInternal
