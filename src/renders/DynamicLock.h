#pragma once

#include "threads/QRTMutex.h"

namespace QRTInternal {

/// Dynamic primitives may stand in several windows: they draw themselves for one render at a time.
inline QRTMutex& GetDynamicLock()
{
    static constinit QRTMutex lock;
    return lock;
}

} // namespace QRTInternal
