/*
 * Holds one vertex array and its buffers, made at the first Begin, and fills them anew for each
 * drawing. Begin comes first, then Send for the attributes, then Draw, which lets go of the array.
 */
#include "opengl/surroundings/SentVertices.h"

namespace QRTInternal {

SentVertices::~SentVertices()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteBuffers(BufferCount, _buffers);
}

void SentVertices::Begin()
{
    if (!_arrays) {
        glGenVertexArrays(1, &_arrays);
        glGenBuffers(BufferCount, _buffers);
    }
    glBindVertexArray(_arrays);
}

void SentVertices::Send(GLuint attribute, GLint size, std::span<const float> values)
{
    if (values.empty()) {
        // The array remembers what an earlier drawing enabled, so an attribute without values has
        // to be switched off.
        glDisableVertexAttribArray(attribute);
        return;
    }
    glBindBuffer(GL_ARRAY_BUFFER, _buffers[attribute]);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(values.size_bytes()), values.data(), GL_STREAM_DRAW);
    glVertexAttribPointer(attribute, size, GL_FLOAT, GL_FALSE, 0, nullptr);
    glEnableVertexAttribArray(attribute);
}

void SentVertices::Draw(GLenum shape, std::size_t count, std::span<const unsigned> indices)
{
    if (indices.empty()) {
        glDrawArrays(shape, 0, static_cast<GLsizei>(count));
    } else {
        // The index buffer belongs to the bound vertex array, so this must come before that is let
        // go.
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, _buffers[Indices]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indices.size_bytes()), indices.data(),
                     GL_STREAM_DRAW);
        glDrawElements(shape, static_cast<GLsizei>(indices.size()), GL_UNSIGNED_INT, nullptr);
    }
    glBindVertexArray(0);
}

} // namespace QRTInternal
