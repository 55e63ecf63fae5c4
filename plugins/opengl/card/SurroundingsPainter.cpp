/*
 * Draws small meshes of triangles or lines, sent to the card afresh at each call, with a shader
 * built for what the mesh brings: a texture, a reflection, both or neither. Draw picks the
 * variant, and GetProgram builds it at its first use and keeps it in `_programs`. One vertex array
 * and one set of buffers serve all meshes, so Draw sets or turns off each attribute every time. A
 * context must be current for all of this, also in the destructor.
 */
#include "opengl/card/SurroundingsPainter.h"

#include <string>
#include <utility>

namespace QRTInternal {

namespace {

// The locations must equal the Buffer values that Draw passes to `send`, as these serve as
// attribute numbers and as indices of `_buffers`. The version line is missing here because
// GetProgram puts it in front.
const char* const VertexText = R"(
layout(location = 0) in vec3 point;
layout(location = 1) in vec4 colour;
layout(location = 2) in vec2 coordinates;
layout(location = 3) in float reflecting;
out vec4 tint;
out vec2 at;
out float share;
uniform mat4 toClip;
void main()
{
    tint = colour;
    at = coordinates;
    share = reflecting;
    gl_Position = toClip * vec4(point, 1);
}
)";

// Colours that change smoothly get half a step of noise, or dark skies show bands.
const char* const FragmentText = R"(
in vec4 tint;
in vec2 at;
in float share;
out vec4 result;
uniform sampler2D picture, reflection;
uniform vec2 reflectionScale;
void main()
{
    result = tint;
#ifdef Textured
    result *= texture(picture, at);
#else
    float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
    result.rgb += (noise - 0.5) / 255;
#endif
#ifdef Reflecting
    vec3 mirrored = texture(reflection, gl_FragCoord.xy * reflectionScale).rgb;
    float own = result.a * (1 - share), all = own + share;
    result = vec4((own * result.rgb + share * mirrored) / max(all, 1e-4), all);
#endif
}
)";

} // namespace

SurroundingsPainter::~SurroundingsPainter()
{
    // OpenGL ignores names of 0, so a painter that never drew has nothing to delete.
    glDeleteVertexArrays(1, &_arrays);
    glDeleteBuffers(BufferCount, _buffers);
}

const SurroundingsPainter::KnownProgram& SurroundingsPainter::GetProgram(unsigned kind)
{
    KnownProgram& known = _programs[kind];
    // Marked as made before it is built, so each variant is tried only once, whatever comes of it.
    if (std::exchange(known.isMade, true))
        return known;
    // The version has to come first in a shader, then the defines, which must precede the text
    // that tests them.
    std::string start = "#version 330 core\n";
    if (kind & Textured)
        start += "#define Textured\n";
    if (kind & Reflecting)
        start += "#define Reflecting\n";
    known.program = Program(start + VertexText, "", start + FragmentText);
    known.toClip = known.program.GetPlace("toClip");
    known.reflectionScale = known.program.GetPlace("reflectionScale");
    // glUniform1i writes to the program in use. The units are stored in the program, so setting
    // them once is enough: 0 for the picture, 1 for the reflection.
    glUseProgram(known.program.GetName());
    glUniform1i(known.program.GetPlace("picture"), 0);
    glUniform1i(known.program.GetPlace("reflection"), 1);
    return known;
}

void SurroundingsPainter::Draw(const Mesh& mesh, const float toClip[16])
{
    if (!mesh.vertices || mesh.vertexCount == 0)
        return;
    if (!_arrays) {
        glGenVertexArrays(1, &_arrays);
        glGenBuffers(BufferCount, _buffers);
    }
    // A texture without coordinates, or a reflection without shares, counts as absent, and the
    // plainer variant draws the mesh.
    const bool isTextured = mesh.texture && mesh.coordinates, isReflecting = mesh.reflection.texture && mesh.reflecting;
    const KnownProgram& program = GetProgram((isTextured ? Textured : 0u) | (isReflecting ? Reflecting : 0u));
    glUseProgram(program.program.GetName());
    // No transposing: a matrix for points as rows, stored row by row, has the same layout as one
    // for columns stored column by column.
    glUniformMatrix4fv(program.toClip, 1, GL_FALSE, toClip);
    const auto bind = [&mesh](GLuint unit, GLuint texture) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(GL_TEXTURE_2D, texture);
        glBindSampler(unit, unit == 0 ? mesh.sampler : 0);
    };
    // The shader mixes by share: with opacity 1 and share 0.25 it takes 0.75 of the mesh's colour
    // and 0.25 of the mirrored one, and the opacity stays 1.
    if (isReflecting) {
        glUniform2fv(program.reflectionScale, 1, mesh.reflection.scale.data());
        bind(1, mesh.reflection.texture);
    }
    bind(0, mesh.texture);
    glBindVertexArray(_arrays);
    const auto send = [&](Buffer place, const float* values, GLint size) {
        // The vertex array remembers what the mesh before turned on. Without this, a missing array
        // would be read from old data.
        if (!values) {
            glDisableVertexAttribArray(place);
            return;
        }
        glBindBuffer(GL_ARRAY_BUFFER, _buffers[place]);
        glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(sizeof(float) * size * mesh.vertexCount), values,
                     GL_STREAM_DRAW);
        glVertexAttribPointer(place, size, GL_FLOAT, GL_FALSE, 0, nullptr);
        glEnableVertexAttribArray(place);
    };
    send(Vertices, mesh.vertices, 3);
    send(Colours, mesh.colours, 4);
    send(Coordinates, mesh.coordinates, 2);
    send(Shares, mesh.reflecting, 1);
    // With its array off, the attribute takes this constant. It belongs to the context, not to the
    // vertex array, so it is set for each such mesh.
    if (!mesh.colours)
        glVertexAttrib4fv(Colours, mesh.colour.data());
    const bool blends = glIsEnabled(GL_BLEND);
    if (mesh.isOpaque)
        glDisable(GL_BLEND);
    if (mesh.indices) {
        // This binding is stored in the vertex array, which therefore has to be bound already.
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, _buffers[Indices]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(sizeof(unsigned) * mesh.indexCount), mesh.indices,
                     GL_STREAM_DRAW);
        glDrawElements(mesh.shape, static_cast<GLsizei>(mesh.indexCount), GL_UNSIGNED_INT, nullptr);
    } else {
        glDrawArrays(mesh.shape, 0, static_cast<GLsizei>(mesh.vertexCount));
    }
    if (mesh.isOpaque && blends)
        glEnable(GL_BLEND);
    glBindVertexArray(0);
    if (isReflecting)
        bind(1, 0);
    // Unit 0 comes last, so that it is the active one afterwards. `bind` sets the mesh's sampler
    // on it again, which is why the next line takes that away.
    bind(0, 0);
    glBindSampler(0, 0);
}

} // namespace QRTInternal
