#pragma once

#include <cstdint>

/// Some leaves of a block, ascending: a run of them, or those with these numbers. A run may hold absent ones, which aren't
/// drawn.
struct QRTChosenLeaves
{
    const std::uint32_t* numbers = nullptr; ///< null: a run
    std::uint32_t first = 0, count = 0;

    std::uint32_t operator[](std::uint32_t i) const { return numbers ? numbers[i] : first + i; }
};
