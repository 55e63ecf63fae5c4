#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace QRTInternal {

/// What the graphics interface says of itself.
struct CardFacts
{
    std::string vendor, renderer;
    std::vector<std::string> extensions;
    std::int32_t largestTexture = 0, largestView[2] = {0, 0};
    std::int32_t memory = 0, freeMemory = 0; ///< KiB; 0: it doesn't tell
    bool isSoftware = false;

    static CardFacts Ask(); ///< the current context
    bool HasExtension(const char* name) const;
};

} // namespace QRTInternal
