#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <atomic>

namespace QRTInternal {

/// Goes up when a part of any scene becomes see-through, or no longer: the shadow that it throws goes or comes. Materials
/// count by themselves when they become so.
inline std::atomic<std::uint32_t> opacityChanges = 0;

inline void NoteOpacity(const QRTGraphicAttributeSet& former, const QRTGraphicAttributeSet& look)
{
    if (former.IsTransparent() != look.IsTransparent())
        ++opacityChanges;
}

} // namespace QRTInternal
