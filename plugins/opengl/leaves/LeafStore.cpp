/*
 * Holds what is kept of leaves in three buffers that shaders read as textures, all indexed by the
 * same place numbers. Add hands out a place that was left before or one from the unused end,
 * growing the buffers if it must; the Set methods write into it, and Remove gives it back. Memory
 * is booked with the storage manager as the buffers grow, and returned when the last place goes.
 */
#include "opengl/leaves/LeafStore.h"

#include "card/QRTVisGPUStorageManager.h"
#include "opengl/meshes/PlaceSizes.h"

#include <algorithm>
#include <bit>

namespace QRTInternal {

LeafStore::LeafStore(QRTVisGPUStorageManager& manager) : _manager(manager)
{
    for (Table* table : {&_matrices, &_colours, &_areCut})
        glGenTextures(1, &table->texture);
    GLint texels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &texels);
    // A matrix takes three texels: with 65536 of them, 21845 leaves fit.
    _most = static_cast<std::size_t>(texels) / 3; // of a matrix
}

LeafStore::~LeafStore()
{
    for (const Table* table : {&_matrices, &_colours, &_areCut}) {
        glDeleteTextures(1, &table->texture);
        glDeleteBuffers(1, &table->buffer);
    }
}

static std::size_t GetCapacityFor(std::size_t size)
{
    constexpr std::size_t Smallest = 1 << 12;
    return std::bit_ceil(std::max(size, Smallest));
}

bool LeafStore::HasRoomFor(std::size_t size) const
{
    // Grow is reached only when the size exceeds the capacity, so the difference can't wrap below
    // zero.
    const auto growth = static_cast<float>((GetCapacityFor(size) - _capacity) * GetSize());
    return size <= _most && _manager.CheckMemFree(growth) >= growth;
}

bool LeafStore::Grow(std::size_t size)
{
    if (!HasRoomFor(size))
        return false;
    // 20000 leaves ask for 32768 places, but get 21845 if that is the most.
    const std::size_t capacity = std::min(GetCapacityFor(size), _most);
    Grow(_matrices, capacity);
    Grow(_colours, capacity);
    Grow(_areCut, capacity);
    _manager.DecreaseMemFree(static_cast<float>((capacity - _capacity) * GetSize()));
    _capacity = capacity;
    return true;
}

void LeafStore::Grow(Table& table, std::size_t capacity) const
{
    GLuint buffer;
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_COPY_WRITE_BUFFER, buffer);
    glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(capacity * table.size), nullptr, GL_DYNAMIC_DRAW);
    // Add raises _size only after this, so the copy takes just the places handed out before.
    if (table.buffer) {
        glBindBuffer(GL_COPY_READ_BUFFER, table.buffer);
        glCopyBufferSubData(GL_COPY_READ_BUFFER, GL_COPY_WRITE_BUFFER, 0, 0,
                            static_cast<GLsizeiptr>(_size * table.size));
        glDeleteBuffers(1, &table.buffer);
    }
    table.buffer = buffer;
    // A texture stays with the buffer it was given, so the new one has to be attached.
    glBindTexture(GL_TEXTURE_BUFFER, table.texture);
    glTexBuffer(GL_TEXTURE_BUFFER, table.format, buffer);
}

std::uint32_t LeafStore::Add(std::uint32_t count)
{
    const std::size_t size = GetPlaceSize(count);
    std::size_t first = _size;
    if (const auto free = _free.find(size); free != _free.end() && !free->second.empty()) {
        first = free->second.back();
        free->second.pop_back();
    } else if (_size + size <= _capacity || Grow(_size + size)) {
        _size += size;
    } else {
        return None;
    }
    _live += size;
    return static_cast<std::uint32_t>(first);
}

void LeafStore::Remove(std::uint32_t first, std::uint32_t count)
{
    // The count must be the one given to Add, or the place may land among those of another size.
    const std::size_t size = GetPlaceSize(count);
    _free[size].push_back(first);
    _live -= size;
    if (_live > 0)
        return;
    _manager.IncreaseMemFree(static_cast<float>(_capacity * GetSize()));
    _free.clear();
    _size = _capacity = 0;
    // The textures keep their names; a buffer of 0 tells the next Grow that there is nothing to
    // copy.
    for (Table* table : {&_matrices, &_colours, &_areCut}) {
        glDeleteBuffers(1, &table->buffer);
        table->buffer = 0;
    }
}

void LeafStore::Set(const Table& table, std::uint32_t first, const void* data, std::size_t size)
{
    glBindBuffer(GL_COPY_WRITE_BUFFER, table.buffer);
    glBufferSubData(GL_COPY_WRITE_BUFFER, static_cast<GLintptr>(first * table.size), static_cast<GLsizeiptr>(size),
                    data);
}

void LeafStore::SetMatrices(std::uint32_t first, std::span<const Affine> matrices)
{
    Set(_matrices, first, matrices.data(), matrices.size_bytes());
}

void LeafStore::SetColours(std::uint32_t first, std::span<const LeafColours> colours)
{
    Set(_colours, first, colours.data(), colours.size_bytes());
}

void LeafStore::SetCutLeaves(std::uint32_t first, std::span<const std::uint32_t> keys)
{
    Set(_areCut, first, keys.data(), keys.size_bytes());
}

} // namespace QRTInternal
