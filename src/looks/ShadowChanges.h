#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <atomic>

namespace QRTInternal {

/// Goes up when a part or a material of any scene may throw other shadows than before: when it became see-through, went to another
/// layer, or shows no more than its edges, and when its shape or the holes of its texture changed.
inline std::atomic<std::uint32_t> shadowChanges = 0;

/// Goes up when vertices of any face may lie elsewhere, also where none of it was drawn yet.
inline std::atomic<std::uint32_t> vertexChanges = 0;

/// Goes up when pictures of parts may have other clear pixels. In views of lines they decide what is hidden.
inline std::atomic<std::uint32_t> holeChanges = 0;

inline void NoteHoles()
{
    ++shadowChanges;
    ++holeChanges;
}

inline void NoteOpacity(const QRTGraphicAttributeSet& former, const QRTGraphicAttributeSet& look)
{
    if (former.IsTransparent() != look.IsTransparent())
        ++shadowChanges;
}

} // namespace QRTInternal
