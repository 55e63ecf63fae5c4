#pragma once

#include "opengl/gl/ProgramCache.h"
#include "opengl/surroundings/SentVertices.h"

#include <array>

namespace QRTInternal {

/// A picture of the whole view: each pixel of what reflects shows what lies there.
struct Reflection
{
    GLuint texture = 0;              ///< 0: none
    std::array<float, 2> scale = {}; ///< from pixels of the view to coordinates of the texture
};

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
        const float* reflecting = nullptr;  ///< how much of the reflection lies over the colours, one float each
        const unsigned* indices = nullptr;  ///< null: one vertex after the other
        unsigned indexCount = 0;
        std::array<float, 4> colour = {1, 1, 1, 1};
        GLuint texture = 0, sampler = 0; ///< times the colours; 0: its own way
        Reflection reflection;
        struct
        {
            float width = 1; ///< in pixels
            std::uint16_t pattern = 0xffff;
            float patternRatio = 1;
            bool IsNeeded() const { return width > 1 || pattern != 0xffff; }
        } pen;                 ///< of lines in the plane z = 0
        bool isOpaque = false; ///< it needs no blending, which takes long without a card
    };

    void Draw(const Mesh& mesh, const float toClip[16]); ///< takes points as rows

private:
    /// Without a card each pixel pays for whatever its program could ask.
    enum Kind : unsigned { Textured = 1, Reflecting = 2, Pen = 4 };
    struct KnownProgram
    {
        Program program;
        GLint toClip = -1, reflectionScale = -1, pen = -1, window = -1;
    };
    static KnownProgram MakeProgram(unsigned kind);

    enum Attribute : GLuint { Places, Colours, Coordinates, Shares };
    ProgramCache<unsigned, KnownProgram> _programs;
    SentVertices _vertices;
};

} // namespace QRTInternal
