/*
 * Keeps one growing buffer on the card with its texture, and books its bytes with the storage
 * manager. Map makes the buffer and leaves it bound for Unmap, so Show comes after the first Map.
 */
#include "opengl/gl/CardRoom.h"

#include "card/QRTVisGPUStorageManager.h"
#include "opengl/gl/BufferTexture.h"

#include <bit>

namespace QRTInternal {

CardRoom::~CardRoom()
{
    if (_manager)
        _manager->IncreaseMemFree(static_cast<float>(_capacity));
    glDeleteTextures(1, &_texture);
    glDeleteBuffers(1, &_buffer);
}

void* CardRoom::Map(std::size_t size, bool isRead, QRTVisGPUStorageManager& manager)
{
    if (!_buffer)
        glGenBuffers(1, &_buffer);
    glBindBuffer(GL_COPY_WRITE_BUFFER, _buffer);
    if (_capacity < size) {
        // Powers of two make growth rare: 5000 bytes after 4096 take 8192, and only the 4096 more
        // are booked. What the buffer held is lost.
        const std::size_t capacity = std::bit_ceil(size);
        manager.DecreaseMemFree(static_cast<float>(capacity - _capacity));
        _capacity = capacity;
        _manager = &manager;
        glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(capacity), nullptr, GL_DYNAMIC_DRAW);
    }
    const GLbitfield access = GL_MAP_WRITE_BIT | (isRead ? GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT
                                                         : GL_MAP_INVALIDATE_BUFFER_BIT);
    // OpenGL refuses to map a range of no bytes.
    return size == 0 ? nullptr : glMapBufferRange(GL_COPY_WRITE_BUFFER, 0, static_cast<GLsizeiptr>(size), access);
}

void CardRoom::Show(GLenum format)
{
    if (!_texture)
        glGenTextures(1, &_texture);
    ShowBuffer(_texture, format, _buffer);
}

} // namespace QRTInternal
