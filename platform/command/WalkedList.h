#pragma once

#include <cstdint>
#include <map>
#include <utility>

namespace QRTInternal {

/// Entries in the order they were added. They may come and go while the list is walked: a removed one is not met any
/// more, an added one waits for the next walk.
template <class Entry>
class WalkedList
{
public:
    void Add(Entry entry) { _entries.emplace(++_last, std::move(entry)); }

    template <class Condition>
    void RemoveIf(Condition condition)
    {
        std::erase_if(_entries, [&](const auto& numbered) { return condition(numbered.second); });
    }
    void Clear() { _entries.clear(); }

    /// The entry may end while it is visited.
    template <class Visit>
    void ForEach(Visit visit)
    {
        const std::uint64_t last = _last;
        for (auto next = _entries.begin(); next != _entries.end() && next->first <= last;) {
            const std::uint64_t visited = next->first;
            visit(std::as_const(next->second));
            next = _entries.upper_bound(visited);
        }
    }

    template <class Condition>
    bool HasAny(Condition condition) const
    {
        for (const auto& [number, entry] : _entries)
            if (condition(entry))
                return true;
        return false;
    }

private:
    std::map<std::uint64_t, Entry> _entries;
    std::uint64_t _last = 0;
};

} // namespace QRTInternal
