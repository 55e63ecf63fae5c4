#pragma once

#include "opengl/card/GL.h"
#include "opengl/card/View.h"

#include <cstdint>
#include <map>
#include <span>
#include <vector>

namespace QRTInternal {

/// Matrices that stay on the card, in one buffer that grows.
class LeafStore
{
public:
    static constexpr std::uint32_t None = ~0u;

    LeafStore();
    ~LeafStore();
    LeafStore(const LeafStore&) = delete;
    LeafStore& operator=(const LeafStore&) = delete;

    std::size_t GetGrowth(std::size_t count) const;      ///< bytes that so many more would take
    std::uint32_t Add(std::span<const Affine> matrices); ///< the number of the first; None: the card has no room
    void Remove(std::uint32_t first, std::uint32_t count);
    GLuint GetTexture() const { return _texture; }

private:
    bool Grow(std::size_t size);

    std::map<std::size_t, std::vector<std::uint32_t>> _free; ///< places that were left, by their size
    std::size_t _size = 0, _capacity = 0, _most;
    GLuint _buffer = 0, _texture = 0;
};

} // namespace QRTInternal
