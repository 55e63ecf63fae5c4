#pragma once

#include <algorithm>
#include <vector>

namespace QRTInternal {

inline constexpr int TextureDimension = 3;

/// Texture coordinates with one to three components, as shapes keep them: the missing ones are 0.
inline std::vector<float> WidenTextureCoordinates(const float* coordinates, int dimension, std::size_t vertexCount)
{
    std::vector<float> all(TextureDimension * vertexCount);
    for (std::size_t i = 0; i < all.size(); i += TextureDimension, coordinates += dimension)
        std::copy_n(coordinates, dimension, &all[i]);
    return all;
}

} // namespace QRTInternal
