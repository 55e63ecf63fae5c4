#include "opengl/card/CapPainter.h"

#include "opengl/card/KeptState.h"
#include "opengl/card/ShaderTexts.h"

namespace QRTInternal {

namespace {

enum Target { Counts, Colours };

const char* const VertexText = R"(
void main()                              // one triangle that covers the view
{
    gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4 - 1, 0, 1);
}
)";

const char* const FragmentText = R"(
out vec4 result;
uniform sampler2D sums, colours;

void main()
{
    vec2 at = (gl_FragCoord.xy - corner.xy) / target.xy * 2 - 1;
    mat4 toEye = inverse(projection);
    vec4 near = toEye * vec4(at, -1, 1), far = toEye * vec4(at, 1, 1);
    vec3 from = near.xyz / near.w, way = far.xyz / far.w - from;
    float before = dot(cap, vec4(from, 1)), part = -before / dot(cap.xyz, way);
    if (!(part >= 0 && part <= 1))
        discard;
    vec3 eye = from + way * part;
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    if (texelFetch(sums, pixel, 0).r < 0.5)
        discard;
    float hair = 2e-5 * (length(eye) + length(from));
    if (!IsCutOff(eye + cap.xyz * hair) || IsCutOff(eye - cap.xyz * hair))
        discard;
    vec4 place = projection * vec4(eye, 1);
    gl_FragDepth = clamp(place.z / place.w * 0.5 + 0.5, 0, 1);
    result = texelFetch(colours, pixel, 0); // as the plane is lit there
}
)";

} // namespace

const std::uint32_t CapPainter::CountKind = ProgramKind::CapCount, CapPainter::ColourKind = ProgramKind::CapColour;

CapPainter::~CapPainter()
{
    Delete();
    glDeleteVertexArrays(1, &_arrays);
}

void CapPainter::Delete()
{
    glDeleteFramebuffers(2, _frames);
    glDeleteTextures(2, _textures);
    glDeleteRenderbuffers(1, &_depths);
}

/// What was bound and how it was tested, beside the rest.
struct CapPainter::Drawing::State
{
    KeptState kept;
    GLint frame, depthTest, viewport[4];
};

CapPainter::Drawing::Drawing(const CapPainter&) : _state(new State)
{
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &_state->frame);
    glGetIntegerv(GL_DEPTH_FUNC, &_state->depthTest);
    glEnable(GL_DEPTH_CLAMP); // what lies behind all that is seen counts too
}

CapPainter::Drawing::~Drawing()
{
    glDisable(GL_DEPTH_CLAMP);
    glDepthFunc(static_cast<GLenum>(_state->depthTest));
    glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(_state->frame));
    delete _state;
}

void CapPainter::Begin(int width, int height)
{
    const Drawing drawing(*this);
    if (width != _width || height != _height) {
        Delete();
        _width = width;
        _height = height;
        glGenFramebuffers(2, _frames);
        glGenTextures(2, _textures);
        glGenRenderbuffers(1, &_depths);
        glBindRenderbuffer(GL_RENDERBUFFER, _depths);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, width, height);
        glActiveTexture(GL_TEXTURE0);
        for (const Target target : {Counts, Colours}) {
            glBindTexture(GL_TEXTURE_2D, _textures[target]);
            glTexImage2D(GL_TEXTURE_2D, 0, target == Counts ? GL_R16F : GL_RGBA8, width, height, 0,
                         target == Counts ? GL_RED : GL_RGBA, GL_FLOAT, nullptr);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
            glBindFramebuffer(GL_FRAMEBUFFER, _frames[target]);
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _textures[target], 0);
        }
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, _depths);
    }
    constexpr GLfloat Nothing[4] = {}, Far = 1;
    for (const Target target : {Counts, Colours}) {
        glBindFramebuffer(GL_FRAMEBUFFER, _frames[target]);
        glClearBufferfv(GL_COLOR, 0, Nothing);
    }
    glClearBufferfv(GL_DEPTH, 0, &Far);
}

void CapPainter::Count() const
{
    glBindFramebuffer(GL_FRAMEBUFFER, _frames[Counts]);
    glDisable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE);
}

void CapPainter::Colour() const
{
    glBindFramebuffer(GL_FRAMEBUFFER, _frames[Colours]);
    glDisable(GL_BLEND);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
}

void CapPainter::Close(std::uint32_t viewKind)
{
    const auto [found, isNew] = _programs.try_emplace(viewKind);
    Program& program = found->second;
    if (isNew) {
        const std::string start = GetShaderStart(viewKind);
        program = Program(start + VertexText, {}, start + GetCutText() + FragmentText);
        glUseProgram(program.GetName());
        glUniformBlockBinding(program.GetName(), glGetUniformBlockIndex(program.GetName(), "View"), 0);
        glUniform1i(program.GetPlace("cuts"), CutTextureUnit);
        glUniform1i(program.GetPlace("sums"), Counts);
        glUniform1i(program.GetPlace("colours"), Colours);
    }
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    glUseProgram(program.GetName());
    for (const Target target : {Colours, Counts}) {
        glActiveTexture(GL_TEXTURE0 + target);
        glBindTexture(GL_TEXTURE_2D, _textures[target]);
    }
    glBindVertexArray(_arrays);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
}

} // namespace QRTInternal
