#pragma once

#include "Parallel.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <utility>
#include <vector>

namespace HiddenLines {

/// A sorted list for each cell of the picture, all in one piece of memory.
template <class Entry>
class CellLists
{
public:
    explicit CellLists(std::size_t cellCount = 0) : _ends(cellCount + 1) {}

    std::span<const Entry> operator[](std::size_t cell) const
    {
        return {_entries.get() + _ends[cell], _entries.get() + _ends[cell + 1]};
    }

    /// forEachEntry(use) calls use(cell, entry) for each, on any thread. It is called twice, and says the same again.
    template <class ForEachEntry>
    void Fill(ForEachEntry forEachEntry)
    {
        std::vector<std::uint32_t> counts(_ends.size() - 1);
        const auto count = [&](std::size_t cell) {
            return std::atomic_ref(counts[cell]).fetch_add(1, std::memory_order_relaxed);
        };
        forEachEntry([&](std::size_t cell, const Entry&) { count(cell); });
        for (std::size_t i = 0; i < counts.size(); ++i)
            _ends[i + 1] = _ends[i] + std::exchange(counts[i], 0);
        _entries = std::make_unique_for_overwrite<Entry[]>(_ends.back()); // the threads touch it first
        forEachEntry([&](std::size_t cell, const Entry& entry) { _entries[_ends[cell] + count(cell)] = entry; });
        ForAllStretches(counts.size(), [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i)
                std::sort(_entries.get() + _ends[i], _entries.get() + _ends[i + 1]);
        });
    }

private:
    std::vector<std::uint32_t> _ends;
    std::unique_ptr<Entry[]> _entries;
};

} // namespace HiddenLines
