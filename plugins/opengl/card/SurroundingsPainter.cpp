#include "opengl/card/SurroundingsPainter.h"

namespace QRTInternal {

namespace {

const char* const VertexText = R"(#version 330 core
layout(location = 0) in vec3 point;
layout(location = 1) in vec4 colour;
layout(location = 2) in vec2 coordinates;
out vec4 tint;
out vec2 at;
uniform mat4 toClip;
void main()
{
    tint = colour;
    at = coordinates;
    gl_Position = toClip * vec4(point, 1);
}
)";

// Half a step of noise, or dark skies show bands.
const char* const FragmentText = R"(#version 330 core
in vec4 tint;
in vec2 at;
out vec4 result;
uniform sampler2D picture;
uniform bool hasTexture, endsWithTexture, isOverPicture;
void main()
{
    result = tint;
    if (isOverPicture)
        result.rgb *= texelFetch(picture, ivec2(gl_FragCoord.xy), 0).rgb;
    else if (hasTexture)
        result *= texture(picture, at);
    if (result.a <= 0 || (endsWithTexture && at != clamp(at, 0, 1)))
        discard;
    float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
    result.rgb += (noise - 0.5) / 255;
}
)";

} // namespace

SurroundingsPainter::~SurroundingsPainter()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteBuffers(BufferCount, _buffers);
}

void SurroundingsPainter::Prepare()
{
    _program = Program(VertexText, "", FragmentText);
    _toClip = _program.GetPlace("toClip");
    _hasTexture = _program.GetPlace("hasTexture");
    _endsWithTexture = _program.GetPlace("endsWithTexture");
    _isOverPicture = _program.GetPlace("isOverPicture");
    glGenVertexArrays(1, &_arrays);
    glGenBuffers(BufferCount, _buffers);
}

void SurroundingsPainter::Draw(const Mesh& mesh, const float toClip[16])
{
    if (!mesh.vertices || mesh.vertexCount == 0)
        return;
    if (!_arrays)
        Prepare();
    glUseProgram(_program.GetName());
    glUniformMatrix4fv(_toClip, 1, GL_FALSE, toClip);
    glUniform1i(_hasTexture, mesh.texture && mesh.coordinates);
    glUniform1i(_endsWithTexture, mesh.endsWithTexture);
    glUniform1i(_isOverPicture, mesh.isOverPicture);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, mesh.texture);
    glBindSampler(0, 0);
    glBindVertexArray(_arrays);
    const auto send = [&](Buffer place, const float* values, GLint size) {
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
    if (!mesh.colours)
        glVertexAttrib4fv(Colours, mesh.colour.data());
    if (mesh.indices) {
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, _buffers[Indices]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(sizeof(unsigned) * mesh.indexCount), mesh.indices,
                     GL_STREAM_DRAW);
        glDrawElements(mesh.shape, static_cast<GLsizei>(mesh.indexCount), GL_UNSIGNED_INT, nullptr);
    } else {
        glDrawArrays(mesh.shape, 0, static_cast<GLsizei>(mesh.vertexCount));
    }
    glBindVertexArray(0);
    glBindTexture(GL_TEXTURE_2D, 0);
}

} // namespace QRTInternal
