#pragma once

#include "picking/QRTPickPath.h"

#include <array>

namespace QRTInternal {

/// The hit with the smallest key comes first: that of the uppermost view, then what lies over the picture. Wireframes ask what it is
/// before they ask how far away.
using HitKey = std::array<float, 5>;

inline HitKey GetKey(const QRTPickPath& hit, bool byDimension)
{
    const auto above = static_cast<float>(-hit.GetLayer()), priority = static_cast<float>(hit.GetPriority());
    return !hit.GetZBuffer() ? HitKey{above, 0, priority, hit.GetDimension()}
           : byDimension     ? HitKey{above, 1, hit.GetDimension(), priority, hit.GetDeep()}
                             : HitKey{above, 1, hit.GetDeep(), priority, hit.GetDimension()};
}

} // namespace QRTInternal
