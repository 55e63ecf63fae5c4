#pragma once

#include <cstdint>

struct QRTLeafBlock;

/// Some leaves of a block, ascending: a run of them, or those with these numbers. A run may hold absent ones, which aren't
/// drawn.
struct QRTChosenLeaves
{
    const std::uint32_t* numbers = nullptr; ///< null: a run
    std::uint32_t first = 0, count = 0;

    std::uint32_t operator[](std::uint32_t i) const { return numbers ? numbers[i] : first + i; }
};

/// Leaves of one block as a display list records them, each with its matrix.
struct QRTLeafRun
{
    const QRTLeafBlock* block;
    std::uint64_t number;    ///< of the block: who knows it, and the version, need not look at the block
    std::uint32_t version;   //
    std::uint16_t inherited; ///< kinds that reps above force on them already
    bool isWhole;            ///< all leaves of the block
    QRTChosenLeaves chosen;
};
