#pragma once

#include "opengl/card/Program.h"

#include <array>

namespace QRTInternal {

/// Draws what surrounds a scene: a few triangles or lines whose colours change smoothly, or pictures. Each is sent anew; the
/// state of the graphics interface is the caller's.
class SurroundingsPainter
{
public:
    struct Mesh
    {
        GLenum shape = GL_TRIANGLE_STRIP;
        const float* vertices = nullptr; ///< three floats each
        unsigned vertexCount = 0;
        const float* colours = nullptr;     ///< four floats each; null: all have `colour`
        const float* coordinates = nullptr; ///< of the texture, two floats each
        const unsigned* indices = nullptr;  ///< null: one vertex after the other
        unsigned indexCount = 0;
        std::array<float, 4> colour = {1, 1, 1, 1};
        GLuint texture = 0;           ///< times the colours
        bool isOverPicture = false;   ///< the texture is one of the whole picture: each pixel takes its own
        bool endsWithTexture = false; ///< nothing is drawn beyond its border
    };

    SurroundingsPainter() = default;
    ~SurroundingsPainter();
    SurroundingsPainter(const SurroundingsPainter&) = delete;
    SurroundingsPainter& operator=(const SurroundingsPainter&) = delete;

    void Draw(const Mesh& mesh, const float toClip[16]); ///< takes points as rows

private:
    void Prepare();

    // Made when something is drawn
    enum Buffer { Vertices, Colours, Coordinates, Indices, BufferCount };
    Program _program;
    GLuint _arrays = 0, _buffers[BufferCount] = {};
    GLint _toClip = 0, _hasTexture = 0, _endsWithTexture = 0, _isOverPicture = 0;
};

} // namespace QRTInternal
