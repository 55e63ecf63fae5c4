#pragma once

#include <algorithm>
#include <cstddef>

namespace QRTInternal {

/// Vertex buffers keep texture coordinates in threes, whatever they were given in.
inline constexpr int TextureDimension = 3;

/// Faces without texture coordinates may share a buffer with others that have some. Their vertices hold this in place of each
/// one: so far off floats have no fractions left, which tell the place on a picture. Means of such vertices lie as far off.
inline constexpr float NoCoordinate = 1e20f, FarthestCoordinate = 1e9f;

inline bool LacksCoordinates(const float* triple)
{
    return triple[0] > FarthestCoordinate;
}

/// `to` holds zeros.
inline void CopyTextureTriples(const float* from, int dimension, std::size_t vertexCount, float* to)
{
    for (std::size_t i = 0; i < vertexCount; ++i)
        std::copy_n(from + i * dimension, dimension, to + i * TextureDimension);
}

} // namespace QRTInternal
