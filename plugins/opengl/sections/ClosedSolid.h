#pragma once

#include "primitives3d/SolidWalls.h"

#include <cstdint>
#include <optional>
#include <utility>

namespace QRTInternal {

/// What the faces of a solid tell of those that close it where it is cut. The first face answers for all.
struct ClosedSolid
{
    std::optional<std::uint32_t> colour, colourOfEdges;
    std::optional<std::uint32_t> picture; ///< whether it has one, see ProgramKind
    const SolidWalls* walls = nullptr;    ///< of faces that differ, until the first one comes
    bool skipsFaces = false;              ///< the others are known, or belong to another stream

    static std::uint32_t Choose(std::optional<std::uint32_t>& known, std::uint32_t ofFace)
    {
        return known ? *known : known.emplace(ofFace);
    }
    const SolidWalls* TakeWalls() { return std::exchange(walls, nullptr); }
};

} // namespace QRTInternal
