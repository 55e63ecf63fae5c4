#include "opengl/card/CapPainter.h"

#include "opengl/card/KeptState.h"
#include "opengl/card/ShaderTexts.h"

namespace QRTInternal {

namespace {

enum Target { Counts, Colours, Borders };

const char* const VertexText = R"(
void main()                              // one triangle that covers the view
{
    gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4 - 1, 0, 1);
}
)";

const char* const FragmentText = R"(
uniform sampler2D sums, colours;

const int None = 0, SeenCap = 1, FarCap = 2; // which turns away: one sees the solid before it

/// What a solid has there; the place in the plane.
int GetCap(ivec2 pixel, out vec4 place)
{
    vec2 at = (vec2(pixel) + 0.5 - corner.xy) / target.xy * 2 - 1;
    mat4 toEye = inverse(projection);
    vec4 near = toEye * vec4(at, -1, 1), far = toEye * vec4(at, 1, 1);
    vec3 from = near.xyz / near.w, way = far.xyz / far.w - from;
    float before = dot(cap, vec4(from, 1)), part = -before / dot(cap.xyz, way);
    vec3 eye = from + way * part;
    place = projection * vec4(eye, 1);
    if (!(part >= 0 && part <= 1) || texelFetch(sums, pixel, 0).r < 0.5)
        return None;
    vec3 hair = cap.xyz * 2e-5 * (length(eye) + length(from));
    bool isOpen = IsCutOff(eye + hair);
    return isOpen == IsCutOff(eye - hair) ? None : isOpen ? SeenCap : FarCap;
}

#ifdef Borders
uint GetPart(ivec2 pixel)
{
    uvec4 bytes = uvec4(texelFetch(colours, pixel, 0) * 255 + 0.5);
    return bytes.x << 24 | bytes.y << 16 | bytes.z << 8 | bytes.w;
}

/// To nothing, or on one side to another part. Single pixels between parts that end together say nothing. The border of a
/// far cap lies beside the solid, which would cover it. The window has none.
bool IsBorder(ivec2 pixel, int own)
{
    const ivec2 ways[4] = ivec2[](ivec2(1, 0), ivec2(0, 1), ivec2(-1, 0), ivec2(0, -1));
    for (int i = 0; i < 4; ++i) {
        ivec2 beside = pixel + ways[i];
        vec4 place;
        vec2 inView = vec2(beside) - corner.xy;
        if (any(lessThan(inView, vec2(0))) || any(greaterThanEqual(inView, target.xy)))
            continue;
        int other = GetCap(beside, place);
        if (own == SeenCap ? other != SeenCap : other == FarCap)
            return true;
        uint part = GetPart(pixel), next = GetPart(beside);
        if (own == SeenCap && i < 2 && part != next && part == GetPart(pixel - ways[i]) && next == GetPart(beside + ways[i]))
            return true;
    }
    return false;
}
#else
out vec4 result;
#endif

void main()
{
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec4 place;
    int own = GetCap(pixel, place);
#ifdef Borders
    if (own == FarCap || !IsBorder(pixel, own))
        discard;
#else
    if (own != SeenCap)
        discard;
    result = texelFetch(colours, pixel, 0); // as the plane is lit there
#endif
    gl_FragDepth = clamp(place.z / place.w * 0.5 + 0.5, 0, 1);
}
)";

const char* const BorderText = R"(
out vec4 result;
uniform sampler2D borders;
uniform int areHidden;

void main()
{
    const float Nearer = 1e-6;           // than the cap itself
    const int Dash = 4;                  // in pixels
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    float depth = texelFetch(borders, pixel, 0).r;
    if (depth == 1 || (areHidden != 0 && ((pixel.x + pixel.y) / Dash & 1) == 0))
        discard;
    gl_FragDepth = max(depth - Nearer, 0);
    result = vec4(0, 0, 0, 1);
}
)";

} // namespace

const std::uint32_t CapPainter::CountKind = ProgramKind::CapCount, CapPainter::ColourKind = ProgramKind::CapColour,
                    CapPainter::PartKind = ProgramKind::CapColour | ProgramKind::CapPart;

CapPainter::~CapPainter()
{
    Delete();
    glDeleteVertexArrays(1, &_arrays);
}

void CapPainter::Delete()
{
    glDeleteFramebuffers(TargetCount, _frames);
    glDeleteTextures(TargetCount, _textures);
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
        glGenFramebuffers(TargetCount, _frames);
        glGenTextures(TargetCount, _textures);
        glGenRenderbuffers(1, &_depths);
        glBindRenderbuffer(GL_RENDERBUFFER, _depths);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, width, height);
        glActiveTexture(GL_TEXTURE0);
        constexpr struct
        {
            GLint storage;
            GLenum format, place;
        } kinds[TargetCount] = {{GL_R16F, GL_RED, GL_COLOR_ATTACHMENT0},
                                {GL_RGBA8, GL_RGBA, GL_COLOR_ATTACHMENT0},
                                {GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, GL_DEPTH_ATTACHMENT}};
        for (const Target target : {Counts, Colours, Borders}) {
            const auto [storage, format, place] = kinds[target];
            glBindTexture(GL_TEXTURE_2D, _textures[target]);
            glTexImage2D(GL_TEXTURE_2D, 0, storage, width, height, 0, format, GL_FLOAT, nullptr);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
            glBindFramebuffer(GL_FRAMEBUFFER, _frames[target]);
            glFramebufferTexture2D(GL_FRAMEBUFFER, place, GL_TEXTURE_2D, _textures[target], 0);
        }
        glDrawBuffer(GL_NONE); // borders are depths alone
        glReadBuffer(GL_NONE);
        _hasBorders = false;
        glBindFramebuffer(GL_FRAMEBUFFER, _frames[Colours]);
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

const Program& CapPainter::Use(std::uint32_t viewKind, const char* fragmentText, const char* name)
{
    const auto [found, isNew] = _programs.try_emplace({viewKind, name});
    Program& program = found->second;
    if (isNew) {
        const std::string start = GetShaderStart(viewKind) + "#define " + name + "\n";
        program = Program(start + VertexText, {}, start + GetCutText() + fragmentText);
        glUseProgram(program.GetName());
        glUniformBlockBinding(program.GetName(), glGetUniformBlockIndex(program.GetName(), "View"), 0);
        glUniform1i(program.GetPlace("cuts"), CutTextureUnit);
        glUniform1i(program.GetPlace("sums"), Counts);
        glUniform1i(program.GetPlace("colours"), Colours);
        glUniform1i(program.GetPlace("borders"), Borders);
    }
    glUseProgram(program.GetName());
    for (const Target target : {Borders, Colours, Counts}) {
        glActiveTexture(GL_TEXTURE0 + target);
        glBindTexture(GL_TEXTURE_2D, _textures[target]);
    }
    return program;
}

void CapPainter::Fill()
{
    if (!_arrays)
        glGenVertexArrays(1, &_arrays);
    glBindVertexArray(_arrays);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
}

void CapPainter::Close(std::uint32_t viewKind)
{
    Use(viewKind, FragmentText, "Cap");
    Fill();
}

void CapPainter::AddBorders(std::uint32_t viewKind)
{
    const Drawing drawing(*this);
    glBindFramebuffer(GL_FRAMEBUFFER, _frames[Borders]);
    constexpr GLfloat Far = 1;
    if (!_hasBorders)
        glClearBufferfv(GL_DEPTH, 0, &Far);
    _hasBorders = true;
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    Use(viewKind, FragmentText, "Borders");
    glActiveTexture(GL_TEXTURE0 + Borders); // which is drawn into
    glBindTexture(GL_TEXTURE_2D, 0);
    Fill();
}

void CapPainter::DrawBorders(bool areHidden)
{
    if (!_hasBorders)
        return;
    const Program& program = Use(0, BorderText, "Lines");
    glUniform1i(program.GetPlace("areHidden"), areHidden);
    Fill();
}

} // namespace QRTInternal
