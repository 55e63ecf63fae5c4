#pragma once

#include "foundation/TightSphere.h"
#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <optional>
#include <vector>

/// Boxes round what leaves draw, each in the frame of its content: long parts have spheres far larger than they are. A frame that
/// asks for them reads no vertices, unless some changed.
class QRTLeafBoxes
{
public:
    /// The box of a leaf. Empty: there is only its sphere. `block` must always come from the same packer.
    const QRTInternal::BoxOfSpheres& Get(const QRTLeafBlock& block, std::uint32_t leaf);

private:
    std::uint64_t _number = 0; // the number of the kinds for which they were made
    std::uint32_t _vertexChanges = 0;
    std::vector<std::optional<QRTInternal::BoxOfSpheres>> _boxes; // one for each content, made when somebody asks first
};
