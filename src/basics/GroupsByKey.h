#pragma once

#include "basics/NumberTable.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace QRTInternal {

/// What has the same key together, in the order in which the keys came first. A few groups need no table. A group begins with
/// its `key`.
template <class Group>
class GroupsByKey
{
public:
    /// If there is none yet, it begins with the key and these.
    template <class... First>
    Group& Get(std::uint64_t key, const First&... first)
    {
        if (!_numbers) {
            const auto known = std::ranges::find(_groups, key, &Group::key);
            if (known != _groups.end())
                return *known;
            if (_groups.size() == Few) {
                _numbers.emplace();
                for (std::uint32_t i = 0; i < Few; ++i)
                    (*_numbers)[_groups[i].key] = i;
            }
        }
        if (_numbers) {
            std::uint32_t& number = (*_numbers)[key];
            if (number != NumberTable::Absent)
                return _groups[number];
            number = static_cast<std::uint32_t>(_groups.size());
        }
        return _groups.emplace_back(Group{key, first...});
    }
    const std::vector<Group>& GetAll() const { return _groups; }

private:
    static constexpr std::size_t Few = 16;

    std::vector<Group> _groups;
    std::optional<NumberTable> _numbers;
};

} // namespace QRTInternal
