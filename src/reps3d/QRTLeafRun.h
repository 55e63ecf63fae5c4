#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

struct QRTLeafBlock;

/// Some leaves of a block, ascending: a run of them, or those with these numbers. A run may hold absent ones, which aren't
/// drawn.
struct QRTChosenLeaves
{
    const std::uint32_t* numbers = nullptr; ///< null: a run
    std::uint32_t first = 0, count = 0;

    std::uint32_t operator[](std::uint32_t i) const { return numbers ? numbers[i] : first + i; }
    QRTChosenLeaves GetPart(std::uint32_t begin, std::uint32_t end) const
    {
        return {numbers ? numbers + begin : nullptr, first + begin, end - begin};
    }
    std::uint32_t CountBelow(std::uint32_t leaf) const
    {
        if (numbers)
            return static_cast<std::uint32_t>(std::lower_bound(numbers, numbers + count, leaf) - numbers);
        return std::min(count, leaf - std::min(leaf, first));
    }
};

/// Leaves of one block as a display list records them, each with its matrix.
struct QRTLeafRun
{
    const QRTLeafBlock* block;
    std::uint64_t number;  ///< the number of the block. Whoever knows it, and the version, need not look at the block
    std::uint32_t version; //
    bool isWhole;          ///< all leaves of the block
    QRTChosenLeaves chosen;
};

/// Runs that follow each other, as the value of one entry of a display list.
struct QRTLeafRuns
{
    std::uint32_t first, count;

    static QRTLeafRuns Of(std::uint64_t value) { return std::bit_cast<QRTLeafRuns>(value); }
    std::uint64_t AsValue() const { return std::bit_cast<std::uint64_t>(*this); }

    static bool Extend(std::uint64_t& value, std::uint32_t number) ///< false: these leaves don't follow the last ones
    {
        const QRTLeafRuns runs = Of(value);
        if (runs.first + runs.count != number)
            return false;
        value = QRTLeafRuns{runs.first, runs.count + 1}.AsValue();
        return true;
    }
};
