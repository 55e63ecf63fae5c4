#pragma once

#include <utility>

namespace QRTInternal {

/// Where a ring of `count` points turns away from the eye, and where it comes back into sight. Equal: nowhere.
template <class IsSeen>
std::pair<int, int> FindSilhouette(int count, IsSeen isSeen)
{
    std::pair<int, int> found(0, 0);
    bool wasSeen = isSeen(count - 1);
    for (int i = 0; i < count; ++i) {
        const bool isSeenNow = isSeen(i);
        if (wasSeen != isSeenNow)
            (wasSeen ? found.first : found.second) = i;
        wasSeen = isSeenNow;
    }
    return found;
}

} // namespace QRTInternal
