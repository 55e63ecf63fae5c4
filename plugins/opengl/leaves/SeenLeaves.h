#pragma once

#include "opengl/leaves/KeptBag.h"

#include <cstdint>
#include <vector>

namespace QRTInternal {

/// Leaves of blocks in the order in which they are seen, the frames that they stand in, and the bags that they came in.
struct SeenLeaves
{
    struct Step // leaves of one block in one frame
    {
        std::uint64_t number; // of the block
        std::uint32_t block;  // on the card
        std::uint32_t frame;
        std::uint32_t first, count; // of the leaves, or of their numbers
        bool isRun;

        bool operator==(const Step& other) const
        {
            return number == other.number && frame == other.frame && first == other.first && count == other.count &&
                   isRun == other.isRun;
        }
    };

    std::vector<Step> steps;
    std::vector<std::uint32_t> chosen; ///< numbers of the leaves of steps that are no runs
    std::vector<Frame> frames;
    std::vector<KeptBag> bags; ///< by their first step, the outer ones first

    void Clear()
    {
        steps.clear();
        chosen.clear();
        frames.clear();
        bags.clear();
    }
};

} // namespace QRTInternal
