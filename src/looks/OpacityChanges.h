#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <atomic>

namespace QRTInternal {

/// Goes up when a part or a material of any scene becomes see-through, or no longer: shadows go or come.
inline std::atomic<std::uint32_t> opacityChanges = 0;

inline void NoteOpacity(const QRTGraphicAttributeSet& former, const QRTGraphicAttributeSet& look)
{
    if (former.IsTransparent() != look.IsTransparent())
        ++opacityChanges;
}

} // namespace QRTInternal
