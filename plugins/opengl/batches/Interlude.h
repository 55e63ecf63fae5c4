#pragma once

#include <cstdint>

namespace QRTInternal {

/// Draws in its own way what comes between the painter's shapes.
class Interlude
{
public:
    virtual ~Interlude() = default;

    /// Called while the painter draws, in the order in which the parts were given. The view's block of uniforms is bound;
    /// of ProgramKind the bits that follow from the view are given.
    virtual void DrawPart(std::uint32_t part, std::uint32_t viewKind) = 0;
};

} // namespace QRTInternal
