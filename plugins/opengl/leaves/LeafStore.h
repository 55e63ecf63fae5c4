#pragma once

#include "opengl/gl/GL.h"
#include "opengl/meshes/Shape.h"

#include <cstdint>
#include <map>
#include <span>
#include <vector>

class QRTVisGPUStorageManager;

namespace QRTInternal {

/// Matrices, colours and what planes cut, as they stay on the card, in buffers that grow.
class LeafStore
{
public:
    static constexpr std::uint32_t None = ~0u;

    explicit LeafStore(QRTVisGPUStorageManager& manager); ///< of the card's memory
    ~LeafStore();
    LeafStore(const LeafStore&) = delete;
    LeafStore& operator=(const LeafStore&) = delete;

    std::uint32_t Add(std::uint32_t count);                ///< the number of the first; None: the card has no room
    void Remove(std::uint32_t first, std::uint32_t count); ///< the last one takes the buffers along
    void SetMatrices(std::uint32_t first, std::span<const Affine> matrices);
    void SetColours(std::uint32_t first, std::span<const LeafColours> colours);
    void SetCutLeaves(std::uint32_t first, std::span<const std::uint32_t> keys); ///< see CutOrder

    // The textures through which they are read
    GLuint GetMatrices() const { return _matrices.texture; }
    GLuint GetColours() const { return _colours.texture; }
    GLuint GetCutLeaves() const { return _areCut.texture; }

private:
    struct Table
    {
        std::size_t size; // of an element
        GLenum format;
        GLuint buffer = 0, texture = 0;
    };

    std::size_t GetSize() const { return _matrices.size + _colours.size + _areCut.size; } // of a leaf
    bool HasRoomFor(std::size_t size) const;
    bool Grow(std::size_t size);
    void Grow(Table& table, std::size_t capacity) const;
    static void Set(const Table& table, std::uint32_t first, const void* data, std::size_t size);

    QRTVisGPUStorageManager& _manager;
    std::map<std::size_t, std::vector<std::uint32_t>> _free; ///< places that were left, by their size
    std::size_t _size = 0, _live = 0, _capacity = 0, _most;  ///< of places: used so far, in use, in all
    Table _matrices{sizeof(Affine), GL_RGBA32F}, _colours{sizeof(LeafColours), GL_RGBA32UI},
        _areCut{sizeof(std::uint32_t), GL_R32UI};
};

} // namespace QRTInternal
