/*
 * Hands out runs of places for matrices in one buffer that shaders read through a buffer texture.
 * Add takes a removed run of the same length if there is one, else it appends, growing the buffer
 * when it is full. The number it returns stays valid when the buffer grows, since the contents are
 * copied to the same places.
 */
#include "opengl/card/LeafStore.h"

#include <algorithm>
#include <bit>

namespace QRTInternal {

LeafStore::LeafStore()
{
    glGenTextures(1, &_texture);
    GLint texels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &texels);
    // A matrix takes three texels, so a limit of 65536 texels leaves 21845 matrices.
    _most = static_cast<std::size_t>(texels) / 3;
}

LeafStore::~LeafStore()
{
    glDeleteTextures(1, &_texture);
    glDeleteBuffers(1, &_buffer);
}

static std::size_t GetCapacityFor(std::size_t size)
{
    constexpr std::size_t Smallest = 1 << 12;
    // Powers of two from 4096 on: 5000 matrices get 8192 places.
    return std::bit_ceil(std::max(size, Smallest));
}

std::size_t LeafStore::GetGrowth(std::size_t count) const
{
    return _size + count <= _capacity ? 0 : (GetCapacityFor(_size + count) - _capacity) * sizeof(Affine);
}

bool LeafStore::Grow(std::size_t size)
{
    if (size > _most)
        return false;
    const std::size_t capacity = std::min(GetCapacityFor(size), _most);
    GLuint buffer;
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_COPY_WRITE_BUFFER, buffer);
    glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(capacity * sizeof(Affine)), nullptr, GL_DYNAMIC_DRAW);
    if (_buffer) {
        glBindBuffer(GL_COPY_READ_BUFFER, _buffer);
        glCopyBufferSubData(GL_COPY_READ_BUFFER, GL_COPY_WRITE_BUFFER, 0, 0,
                            static_cast<GLsizeiptr>(_size * sizeof(Affine)));
        glDeleteBuffers(1, &_buffer);
    }
    _buffer = buffer;
    _capacity = capacity;
    // The texture keeps its name but has to be attached to the new buffer.
    glBindTexture(GL_TEXTURE_BUFFER, _texture);
    glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32F, _buffer);
    return true;
}

std::uint32_t LeafStore::Add(std::span<const Affine> matrices)
{
    const std::size_t count = matrices.size();
    std::size_t first = _size;
    if (const auto free = _free.find(count); free != _free.end() && !free->second.empty()) {
        first = free->second.back();
        free->second.pop_back();
    } else if (_size + count <= _capacity || Grow(_size + count)) {
        _size += count;
    } else {
        return None;
    }
    glBindBuffer(GL_COPY_WRITE_BUFFER, _buffer);
    glBufferSubData(GL_COPY_WRITE_BUFFER, static_cast<GLintptr>(first * sizeof(Affine)),
                    static_cast<GLsizeiptr>(matrices.size_bytes()), matrices.data());
    return static_cast<std::uint32_t>(first);
}

void LeafStore::Remove(std::uint32_t first, std::uint32_t count)
{
    // The count must be that of the Add, as a run of three serves another three but never a two.
    _free[count].push_back(first);
}

} // namespace QRTInternal
