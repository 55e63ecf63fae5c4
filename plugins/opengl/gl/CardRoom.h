#pragma once

#include "opengl/gl/GL.h"

#include <cstddef>
#include <utility>

class QRTVisGPUStorageManager;

namespace QRTInternal {

/// A buffer on the card that grows with what is copied to it, and the texture by which shaders may read it.
class CardRoom
{
public:
    CardRoom() = default;
    CardRoom(CardRoom&& other) noexcept { *this = std::move(other); }
    CardRoom& operator=(CardRoom&& other) noexcept
    {
        std::swap(_buffer, other._buffer);
        std::swap(_texture, other._texture);
        std::swap(_capacity, other._capacity);
        std::swap(_manager, other._manager);
        return *this;
    }
    ~CardRoom();

    GLuint GetBuffer() const { return _buffer; }
    GLuint GetTexture() const { return _texture; } ///< 0: it was never shown
    /// Null: none is needed, or there is none. Nobody waits: while the card may still read what was there (`isRead` false),
    /// it gets other memory.
    void* Map(std::size_t size, bool isRead, QRTVisGPUStorageManager& manager);
    static void Unmap() { glUnmapBuffer(GL_COPY_WRITE_BUFFER); }
    void Show(GLenum format);

private:
    GLuint _buffer = 0, _texture = 0;
    std::size_t _capacity = 0;                   // in bytes
    QRTVisGPUStorageManager* _manager = nullptr; // of whose budget they are a part
};

} // namespace QRTInternal
