#pragma once

#include <bitset>
#include <mutex>

namespace QRTInternal {

/// Numbers for the walks that several renders share, from 1 to 50.
class DrawIdentifiers
{
public:
    int Acquire(); ///< the lowest free one; 0: none is free
    void Release(int identifier);
    int GetUseCount(int identifier) const;

private:
    static constexpr int Last = 50;

    mutable std::mutex _mutex;
    std::bitset<Last + 1> _taken;
    int _useCounts[Last + 1] = {};
};

} // namespace QRTInternal
