#pragma once

#include "opengl/gl/GL.h"

#include <span>

namespace QRTInternal {

/// Vertices that go to the card each time they are drawn.
class SentVertices
{
public:
    SentVertices() = default;
    SentVertices(const SentVertices&) = delete;
    SentVertices& operator=(const SentVertices&) = delete;
    ~SentVertices();

    void Begin();
    void Send(GLuint attribute, GLint size,
              std::span<const float> values); ///< none: all have the attribute's own value
    void Draw(GLenum shape, std::size_t count, std::span<const unsigned> indices); ///< no index: one after the other

private:
    enum : GLuint { Indices = 4, BufferCount }; ///< behind the attributes
    GLuint _arrays = 0, _buffers[BufferCount] = {};
};

} // namespace QRTInternal
