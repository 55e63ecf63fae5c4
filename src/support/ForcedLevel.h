#pragma once

#include "support/QRTSupport.h"

namespace QRTInternal {

/// The level of detail that a support may force on everything.
struct ForcedLevel
{
    explicit ForcedLevel(_QRTOGLDrawMode mode) : isOn(mode.bits & 1), level(mode.bits >> 12 & 0x1FF) {}

    bool isOn;
    int level;
};

} // namespace QRTInternal
