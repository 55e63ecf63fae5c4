/*
 * Puts data within reach of shaders as a buffer texture: SendTable fills the buffer, then
 * ShowBuffer attaches it to the texture.
 */
#include "opengl/gl/BufferTexture.h"

namespace QRTInternal {

void ShowBuffer(GLuint texture, GLenum format, GLuint buffer)
{
    glBindTexture(GL_TEXTURE_BUFFER, texture);
    glTexBuffer(GL_TEXTURE_BUFFER, format, buffer);
}

void SendTable(GLuint& texture, GLuint& buffer, const void* rows, std::size_t size)
{
    if (!buffer) {
        glGenBuffers(1, &buffer);
        glGenTextures(1, &texture);
    }
    glBindBuffer(GL_TEXTURE_BUFFER, buffer);
    // A new store each time, so draws still under way keep the former rows.
    glBufferData(GL_TEXTURE_BUFFER, static_cast<GLsizeiptr>(size), rows, GL_DYNAMIC_DRAW);
    ShowBuffer(texture, GL_RGBA32F, buffer);
}

} // namespace QRTInternal
