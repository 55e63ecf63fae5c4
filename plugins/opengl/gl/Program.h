#pragma once

#include "opengl/gl/GL.h"

#include <initializer_list>
#include <string>
#include <utility>

namespace QRTInternal {

/// A vertex shader for one triangle that covers the view.
inline constexpr const char* OverViewText = R"(#version 330 core
void main()
{
    gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4 - 1, 0, 1);
}
)";

/// A fragment shader that fills with white.
inline constexpr const char* WhiteText = R"(#version 330 core
out vec4 result;
void main()
{
    result = vec4(1);
}
)";

/// What texts about several samples begin with, after their version. KeepSamples(bits) leaves the others of a pixel as they are;
/// cards that can't do that change them all.
inline constexpr const char* SampleText = R"(#extension GL_ARB_sample_shading : enable
#ifdef GL_ARB_sample_shading
#define KeepSamples(bits) gl_SampleMask[0] = bits
#else
#define KeepSamples(bits)
#endif
)";

/// Shaders that were linked. An error in their texts ends up on the error stream and leaves a program without a name.
class Program
{
public:
    Program() = default;
    Program(const std::string& vertex, const std::string& geometry,
            const std::string& fragment); ///< geometry may be empty
    Program(Program&& other) noexcept : _name(other._name) { other._name = 0; }
    Program& operator=(Program&& other) noexcept
    {
        std::swap(_name, other._name);
        return *this;
    }
    ~Program();

    GLuint GetName() const { return _name; }
    GLint GetPlace(const char* uniform) const { return glGetUniformLocation(_name, uniform); }
    /// From which units it reads its textures. Names that it doesn't have are passed over.
    void SetUnits(std::initializer_list<std::pair<const char*, GLint>> units) const;

private:
    GLuint _name = 0;
};

} // namespace QRTInternal
