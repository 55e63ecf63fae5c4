#pragma once

#include "opengl/gl/GL.h"

#include <cstddef>
#include <vector>

namespace QRTInternal {

/// Lets shaders read the buffer by the texture.
void ShowBuffer(GLuint texture, GLenum format, GLuint buffer);

/// A table of rows of four floats each texel, sent anew. Texture and buffer are made for the first one.
void SendTable(GLuint& texture, GLuint& buffer, const void* rows, std::size_t size);
template <class Row>
void SendTable(GLuint& texture, GLuint& buffer, const std::vector<Row>& rows)
{
    SendTable(texture, buffer, rows.data(), rows.size() * sizeof(Row));
}

} // namespace QRTInternal
