/*
 * Draws shapes with the shader text that a material carries. Find turns a text into one program
 * for each pass of its first technique and keeps them by text, cuts and place, as each of these
 * changes the source. Both public ways to draw end in the private Draw, which goes through the
 * passes: it fills the uniforms from the material and the caller, binds the textures, sets the
 * state that the pass asks for and lets a callback send the vertices. The callback therefore runs
 * once for each pass.
 */
#include "opengl/surroundings/EffectPainter.h"
#include "opengl/shaders/Glsl.h"

#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "opengl/gl/CardContext.h"
#include "opengl/gl/DrawState.h"
#include "opengl/shaders/ShaderTexts.h"

#include <algorithm>
#include <cstdio>

namespace QRTInternal {

namespace {

// A name that isn't in the table counts as One.
GLenum GetFactor(const std::string& name)
{
    static const std::map<std::string, GLenum> factors = {
        {"Zero", GL_ZERO},           {"One", GL_ONE},
        {"SrcAlpha", GL_SRC_ALPHA},  {"OneMinusSrcAlpha", GL_ONE_MINUS_SRC_ALPHA},
        {"SrcColor", GL_SRC_COLOR},  {"OneMinusSrcColor", GL_ONE_MINUS_SRC_COLOR},
        {"DestColor", GL_DST_COLOR}, {"DestAlpha", GL_DST_ALPHA}};
    const auto found = factors.find(name);
    return found == factors.end() ? GL_ONE : found->second;
}

GLenum GetDepthTest(const std::string& name)
{
    // Names other than Greater get the usual test.
    return name == "Greater" ? GL_GREATER : GL_LEQUAL;
}

/// What a pass doesn't ask for is as it was.
DrawState GetState(const EffectText::Pass& pass)
{
    DrawState state = CardState::Get();
    state.depth.isTested = pass.testsDepth.value_or(state.depth.isTested);
    state.depth.isWritten = pass.writesDepth.value_or(state.depth.isWritten);
    if (!pass.depthTest.empty())
        state.depth.test = GetDepthTest(pass.depthTest);
    // Whether there is blending is settled before the factors are set and written back after them,
    // so a pass that names factors alone doesn't turn it on.
    const std::uint8_t blended = pass.blends.value_or(state.blending.targets != 0);
    if (!pass.sourceFactor.empty())
        state.Blend(GetFactor(pass.sourceFactor), GetFactor(pass.destinationFactor));
    state.blending.targets = blended;
    return state;
}

// GLSL wants its version before all else. Texts that are wrapped must start with exactly this
// line, since its length is cut off them and it is put in front again.
constexpr std::string_view Version = "#version 330 core\n";

/// The text of an effect with another main around its own one.
std::string Wrap(const std::string& text, const std::string& before, const std::string& after)
{
    // The macro renames the effect's own main to DrawEffect. It ends before the added text, whose
    // main is the real one and calls the other.
    return std::string(Version) + before + "#define main DrawEffect\n" + text.substr(Version.size()) + "#undef main\n" +
           after;
}

/// What the view cuts off of surfaces holds for those with effects too. The view's names don't meet the effect's.
std::string AddCuts(std::uint32_t kind, const std::string& text)
{
    // The macros rename the view's variables while its declarations and the cutting functions are
    // read, and end before the effect's text, which may use the same names for its own. Thus cuts
    // is called viewOf_cuts for the program. The block View keeps its name, as macros heed upper
    // and lower case.
    const std::string start = GetShaderStart(kind);
    std::string defines, ends;
    for (const std::string name : {"view", "cuts", "nearestBorder", "nearestNormal", "leeway"}) {
        defines += "#define " + name + " viewOf_" + name + '\n';
        ends += "#undef " + name + '\n';
    }
    return Wrap(text, defines + start.substr(Version.size()) + Glsl::Cut + ends, R"(
in vec3 placeInEye;
void main()
{
    if (IsCutOff(StepBehindMirror(placeInEye, placeInEye)))
        discard;
    DrawEffect();
}
)");
}

} // namespace

/// While there is one, the pictures that effects name are kept.
EffectPainter::EffectPainter()
{
    // The destructor takes this user away again. A copy would take away one that was never added,
    // so there are no copies.
    QRTVisEffectResourceCache::AddUser();
}

EffectPainter::~EffectPainter()
{
    QRTVisEffectResourceCache::RemoveUser();
}

// Failures are kept like successes, with a null effect, so that a bad text isn't compiled again at
// each drawing. One pass that fails gives up the whole effect.
const EffectPainter::Known& EffectPainter::Find(const std::string& text, std::uint32_t cuts, EffectPlace place)
{
    const std::tuple key{text, cuts, place};
    if (const auto found = _effects.find(key); found != _effects.end())
        return found->second;
    Known known{EffectText::Read(text), {}};
    for (std::size_t i = 0; known.effect && i < known.effect->techniques[0].passes.size(); ++i) {
        EffectSource source = EffectSource::Make(*known.effect, known.effect->techniques[0].passes[i], place);
        Program program;
        // Cuts are decided for each pixel in the eye's frame, so the vertex stage has to hand on
        // the place there. Both stages are wrapped together, or the fragment stage would lack its
        // input.
        if (!source.vertex.empty() && cuts) {
            source.vertex = Wrap(source.vertex, "", R"(
uniform mat4 wayToEye;
out vec3 placeInEye;
void main()
{
    DrawEffect();
    placeInEye = (wayToEye * vec4(place, 1)).xyz;
}
)");
            source.fragment = AddCuts(cuts, source.fragment);
        }
        if (!source.vertex.empty()) {
            const CardContext::Lenient ofHost;
            program = Program(source.vertex, {}, source.fragment);
        }
        if (!program.GetName()) {
            std::fprintf(stderr, "QRTViz: an effect can't be drawn: technique %s\n",
                         known.effect->techniques[0].name.c_str());
            known.effect = nullptr;
            break;
        }
        // A program remembers its block binding and its texture units, so once is enough.
        if (cuts) {
            glUseProgram(program.GetName());
            glUniformBlockBinding(program.GetName(), glGetUniformBlockIndex(program.GetName(), "View"), 0);
            glUniform1i(program.GetPlace("viewOf_cuts"), CutTextureUnit);
        }
        known.passes.push_back(std::move(program));
    }
    // References into a map stay valid when others are added, so the caller may hold this one
    // while it draws.
    return _effects[key] = std::move(known);
}

bool EffectPainter::Draw(const QRTGraphicMaterial& material, const Mesh& mesh, const Matrices& matrices,
                         const FindTexture& findTexture)
{
    return Draw(material, matrices, {}, mesh.surroundings, findTexture, [&] {
        _vertices.Begin();
        _vertices.Send(0, 3, mesh.places);
        _vertices.Send(1, 3, mesh.normals);
        _vertices.Send(2, 2, mesh.coordinates);
        _vertices.Send(3, 4, mesh.colours);
        // These constants count only for attributes whose arrays Send has switched off because
        // they were empty.
        glVertexAttrib3f(1, 0, 0, 1);
        glVertexAttrib2f(2, 0, 0);
        glVertexAttrib4f(3, 1, 1, 1, 1);
        _vertices.Draw(mesh.shape, mesh.places.size() / 3, mesh.indices);
    });
}

bool EffectPainter::Draw(const QRTGraphicMaterial& material, const Matrices& matrices, const Surface& surface,
                         const Surroundings& surroundings, const FindTexture& findTexture,
                         const std::function<void()>& draw)
{
    QRTIShader* const shader = material.IsShader();
    const char* const text = shader ? shader->getBuffer() : nullptr;
    if (!text)
        return false;
    const Known& known = Find(text, surface.cuts, surroundings.place);
    if (!known.effect)
        return false;
    for (std::size_t i = 0; i < known.passes.size(); ++i) {
        const Program& program = known.passes[i];
        glUseProgram(program.GetName());
        std::vector<GLuint> textures; // bound once all are there: one that is made now would take the place of another
        const auto addTexture = [&textures](GLint place, GLuint texture) {
            // A texture's unit is its index in the list: the first gets 0, the next 1. The order
            // of these calls must therefore be the order of binding.
            glUniform1i(place, static_cast<GLint>(textures.size()));
            textures.push_back(texture);
        };
        for (const EffectText::Parameter& parameter : known.effect->parameters) {
            const GLint place = program.GetPlace(EffectSource::GetName(parameter.name).c_str());
            // Parameters that the program doesn't use aren't asked for, and numbers below 1 count
            // as not found. The uniform then keeps the value it has.
            const int number = place < 0 ? -1 : shader->getParameter(parameter.name.c_str());
            if (number < 1)
                continue;
            // The parameter's own value goes to the card where the material's getter leaves it
            // untouched.
            std::array<float, 16> value = parameter.value;
            switch (parameter.kind) {
            case QRTIShader::Float:
                shader->getParameterFloat(number, value[0]);
                // The material tells whole numbers and truths as floats too, but OpenGL refuses a
                // float for an int uniform. 2.7 becomes 2.
                parameter.type == "int" || parameter.type == "bool" ? glUniform1i(place, static_cast<GLint>(value[0]))
                                                                    : glUniform1f(place, value[0]);
                break;
            case QRTIShader::Color:
                shader->getParameterColor(number, value[0], value[1], value[2], value[3]);
                (parameter.type == "float2"   ? glUniform2fv
                 : parameter.type == "float3" ? glUniform3fv
                                              : glUniform4fv)(place, 1, value.data());
                break;
            case QRTIShader::Matrix:
                // A float3x3 takes the first nine of the sixteen values.
                shader->getParameterMatrix(number, value.data());
                (parameter.type == "float3x3" ? glUniformMatrix3fv : glUniformMatrix4fv)(place, 1, GL_FALSE,
                                                                                         value.data());
                break;
            case QRTIShader::Text: {
                char* name = nullptr;
                shader->getParameterString(number, name);
                QRTTexturePixelImage* const picture = shader->GetPicture(number);
                addTexture(place, picture || (name && *name) ? findTexture(name ? name : "", picture) : 0);
                break;
            }
            default:
                break;
            }
        }
        if (surroundings.place == EffectPlace::Ground) {
            // This is told even when there is no mirror, for the program would remember the one of
            // an earlier drawing.
            glUniform1i(program.GetPlace("hasMirror_"), surroundings.mirror.texture != 0);
            glUniform2fv(program.GetPlace("mirrorScale_"), 1, surroundings.mirror.scale.data());
            addTexture(program.GetPlace("mirror_"), surroundings.mirror.texture);
        } else if (surroundings.place == EffectPlace::Background) {
            glUniform1f(program.GetPlace("opacity_"), surroundings.opacity);
        }
        for (const auto& [name, filled] : known.effect->filled) {
            const std::array<float, 16>& matrix = filled == EffectText::Filled::World        ? matrices.world
                                                  : filled == EffectText::Filled::View       ? matrices.view
                                                  : filled == EffectText::Filled::Projection ? matrices.projection
                                                                                             : matrices.whole;
            // The matrices take points as rows and lie in memory row by row. That is the order in
            // which OpenGL reads columns for points as columns, so nothing is transposed.
            glUniformMatrix4fv(program.GetPlace(EffectSource::GetName(name).c_str()), 1, GL_FALSE, matrix.data());
        }
        if (surface.cuts)
            glUniformMatrix4fv(program.GetPlace("wayToEye"), 1, GL_FALSE, surface.toEye.data());
        // Also sent when it is all zero, or the highlight of the shape before would stay.
        glUniform4fv(program.GetPlace("highlight_"), 1, surface.highlight.data());
        const auto bind = [&textures](bool on) {
            // Counting down leaves unit 0 active; the call after the loop does so when there are
            // no textures.
            for (std::size_t unit = textures.size(); unit-- > 0;) {
                glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
                glBindTexture(GL_TEXTURE_2D, on ? textures[unit] : 0);
            }
            glActiveTexture(GL_TEXTURE0);
        };
        bind(true);
        {
            // The state is worked out for each pass from the current one, and its guard ends with
            // this block, before the textures are let go.
            const DrawnIn drawnIn(GetState(known.effect->techniques[0].passes[i]));
            draw();
        }
        bind(false);
    }
    return true;
}

} // namespace QRTInternal
