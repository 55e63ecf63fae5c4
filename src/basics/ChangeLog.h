#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <vector>

namespace QRTInternal {

/// What happened, in its order, for those who ask now and then what is new. Any thread may add and ask.
template <class Change>
class ChangeLog
{
public:
    void Add(const Change& change)
    {
        constexpr std::size_t Many = 1 << 18;
        const std::lock_guard lock(_mutex);
        if (_changes.size() == Many) {
            _first += Many;
            _changes.clear();
        }
        _changes.push_back(change);
    }

    /// Adds what is new since, and answers the `since` of the next time; the first one is 0. Who didn't ask for long gets
    /// one empty change instead: anything may have happened.
    std::uint64_t Get(std::uint64_t since, std::vector<Change>& changes)
    {
        const std::lock_guard lock(_mutex);
        if (since < _first)
            changes.push_back({});
        else
            changes.insert(changes.end(), _changes.begin() + static_cast<std::ptrdiff_t>(since - _first),
                           _changes.end());
        return _first + _changes.size();
    }

private:
    std::mutex _mutex;
    std::uint64_t _first = 1; // the number of the first one that is known
    std::vector<Change> _changes;
};

} // namespace QRTInternal
