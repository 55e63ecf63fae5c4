#pragma once

#include "picking/QRTPickPath.h"

#include <array>

namespace QRTInternal {

/// The hit with the smallest key comes first: that of the uppermost view, then what lies over the picture, then points and lines that
/// the cursor is on, then all others.
using HitKey = std::array<float, 7>;
enum class HitRank { OverPicture, UnderCursor, InDepth };

template <class... Values>
HitKey MakeKey(const QRTPickPath& hit, HitRank rank, Values... values)
{
    return {static_cast<float>(-hit.GetLayer()), static_cast<float>(rank), static_cast<float>(values)...};
}

/// Wireframes ask what it is before they ask how far away.
inline HitKey GetKey(const QRTPickPath& hit, bool byDimension)
{
    const int priority = hit.GetPriority();
    return !hit.GetZBuffer() ? MakeKey(hit, HitRank::OverPicture, priority, hit.GetDimension())
           : byDimension     ? MakeKey(hit, HitRank::InDepth, hit.GetDimension(), priority, hit.GetDeep())
                             : MakeKey(hit, HitRank::InDepth, hit.GetDeep(), priority, hit.GetDimension());
}

/// Both are told in steps, within which lines lie in one place.
inline HitKey GetKeyUnderCursor(const QRTPickPath& hit, float distance, float depth)
{
    return MakeKey(hit, HitRank::UnderCursor, hit.GetDimension(), distance, depth, hit.GetPriority(),
                   -hit.GetPrecedence());
}

} // namespace QRTInternal
