#pragma once

#include "reps3d/QRTLeafRun.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace QRTInternal {

/// What changed among the leaves on the card, so that lists see whether they still hold.
class LeafChanges
{
public:
    void NoteUpdate(std::uint64_t block, std::uint32_t version)
    {
        constexpr std::size_t Most = 4096;
        if (_latest.size() == Most)
            _latest.clear();
        _latest.push_back({block, version});
        ++_updates;
    }
    std::uint64_t CountUpdates() const { return _updates; } ///< of all times
    std::uint64_t CountUpdates(std::uint64_t since) const { return _updates - since; }
    bool AreUpdatesSince(std::uint64_t since, std::span<const QRTLeafRun> blocks) const ///< and no others
    {
        return CountUpdates(since) == blocks.size() && _latest.size() >= blocks.size() &&
               std::equal(blocks.begin(), blocks.end(), _latest.end() - static_cast<std::ptrdiff_t>(blocks.size()),
                          [](const QRTLeafRun& run, const Version& update) {
                              return run.number == update.number && run.version == update.version;
                          });
    }

    std::uint64_t regroupings = 0; ///< how often leaves went into other groups
    double drift = 0;              ///< changes with that of any block

private:
    struct Version
    {
        std::uint64_t number;
        std::uint32_t version;
    };

    std::vector<Version> _latest;
    std::uint64_t _updates = 0;
};

} // namespace QRTInternal
