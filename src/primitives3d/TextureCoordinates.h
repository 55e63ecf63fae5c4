#pragma once

#include "primitives3d/compact/TextureTriples.h"

#include <vector>

namespace QRTInternal {

/// Texture coordinates with one to three components, as shapes keep them: the missing ones are 0.
inline std::vector<float> WidenTextureCoordinates(const float* coordinates, int dimension, std::size_t vertexCount)
{
    std::vector<float> all(TextureDimension * vertexCount);
    CopyTextureTriples(coordinates, dimension, vertexCount, all.data());
    return all;
}

} // namespace QRTInternal
