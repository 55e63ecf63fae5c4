#pragma once

#include "card/FrameTraces.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace QRTInternal {

/// The numbers of storages, which all managers share. Those that came back are given out again first.
struct StorageNumbers
{
    std::uint32_t highest = 0;
    std::vector<std::uint32_t> free;

    std::uint32_t Take()
    {
        if (free.empty())
            return ++highest;
        const std::uint32_t number = free.back();
        free.pop_back();
        return number;
    }
};

/// Room for the records of the numbers 1 to `count`; a table begins with `first` places.
template <class Record>
void GrowStorageTable(std::vector<Record>& table, std::size_t count, std::size_t first)
{
    const std::size_t former = table.capacity();
    if (count > former) {
        std::size_t capacity = former > 0 ? 2 * former : first;
        while (capacity <= count)
            capacity *= 2;
        GetStorageTrace().Print("\n\tMemory space to handle storages is increased from %d to %d",
                                static_cast<int>(former), static_cast<int>(capacity));
        table.reserve(capacity);
        GetStorageTrace().Print("\n\tStorage array has been successfully %s.", former > 0 ? "resized" : "created");
    }
    if (count > table.size())
        table.resize(count);
}

} // namespace QRTInternal
