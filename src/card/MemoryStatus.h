#pragma once

#include <cstdint>

namespace QRTInternal {

/// The physical memory as CheckMem sees it: what goes beyond the window counts as used first.
struct MemoryStatus
{
    static constexpr std::uint64_t Window = std::uint64_t{1} << 31;

    std::uint64_t total = 0, available = 0; // in bytes

    static constexpr MemoryStatus Fold(std::uint64_t total, std::uint64_t available)
    {
        if (total <= Window)
            return {total, available};
        const std::uint64_t excess = total - Window;
        return {Window, available > excess ? available - excess : 1};
    }
    constexpr std::uint64_t GetInUse() const { return total - available; }
    constexpr int GetClass() const
    {
        return available > total >> 1 ? 0 : available > total >> 2 ? 1 : available > total >> 3 ? 2 : 3;
    }
};

} // namespace QRTInternal
