#pragma once

#include <algorithm>
#include <cstddef>

namespace QRTInternal {

/// Vertex buffers keep texture coordinates in threes, whatever they were given in.
inline constexpr int TextureDimension = 3;

/// `to` holds zeros.
inline void CopyTextureTriples(const float* from, int dimension, std::size_t vertexCount, float* to)
{
    for (std::size_t i = 0; i < vertexCount; ++i)
        std::copy_n(from + i * dimension, dimension, to + i * TextureDimension);
}

} // namespace QRTInternal
