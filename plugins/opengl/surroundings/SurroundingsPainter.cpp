/*
 * Draws coloured meshes that may have a picture, a reflection and wide or patterned lines. Draw
 * tells from the mesh which of these it needs, and their bits choose a program that MakeProgram
 * puts together from shared texts. It then sends uniforms, textures and vertices, draws in the
 * current state, without blending if the mesh is opaque, and lets go of the textures. The program
 * stays in use.
 */
#include "opengl/surroundings/SurroundingsPainter.h"

#include "opengl/gl/DrawState.h"

#include <string>

namespace QRTInternal {

namespace {

// The texts have no version line: MakeProgram puts it in front with the defines. The place in the
// plane is handed on only for pens, whose geometry stage needs it to find the direction across a
// line.
const char* const VertexText = R"(
layout(location = 0) in vec3 point;
layout(location = 1) in vec4 colour;
layout(location = 2) in vec2 coordinates;
layout(location = 3) in float reflecting;
out Point { vec4 tint; vec2 at; float share; } seen;
#ifdef Pen
out vec2 place;
#endif
uniform mat4 toClip;
void main()
{
#ifdef Pen
    place = point.xy;
#endif
    seen.tint = colour;
    seen.at = coordinates;
    seen.share = reflecting;
    gl_Position = toClip * vec4(point, 1);
}
)";

// Lines in the plane z = 0 become bands in it that are as wide everywhere on the screen.
const char* const PenText = R"(
layout(lines) in;
layout(triangle_strip, max_vertices = 4) out;
in Point { vec4 tint; vec2 at; float share; } ends[];
in vec2 place[];
out Point { vec4 tint; vec2 at; float share; } seen;
flat out vec4 stretch;                // its ends in pixels
uniform vec3 pen;                     // width, pattern and its ratio
uniform vec4 window;
uniform mat4 toClip;
void main()
{
    vec4 places[2] = vec4[2](gl_in[0].gl_Position, gl_in[1].gl_Position);
    vec4 tints[2] = vec4[2](ends[0].tint, ends[1].tint);
    float nearest = 0.001 * max(places[0].w, places[1].w);
    if (nearest <= 0)
        return;
    for (int i = 0; i < 2; ++i)       // behind the eye there are no pixels
        if (places[i].w < nearest) {
            float part = (nearest - places[i].w) / (places[1 - i].w - places[i].w);
            places[i] = mix(places[i], places[1 - i], part);
            tints[i] = mix(tints[i], tints[1 - i], part);
        }
    vec2 from = (places[0].xy / places[0].w * 0.5 + 0.5) * window.zw + window.xy;
    vec2 to = (places[1].xy / places[1].w * 0.5 + 0.5) * window.zw + window.xy;
    vec2 along = (to - from) / max(distance(from, to), 1e-6);
    vec2 inPlane = normalize(place[1] - place[0]);
    vec4 aside = toClip * vec4(-inPlane.y, inPlane.x, 0, 0);
    for (int corner = 0; corner < 4; ++corner) {
        int end = corner / 2;
        vec4 at = places[end];
        vec2 step = (aside.xy - at.xy / at.w * aside.w) / at.w * window.zw * 0.5; // in pixels, for one unit aside
        float across = abs(along.x * step.y - along.y * step.x), wanted = (pen.x * 0.5 + 1) / max(across, 1e-6);
        gl_Position = at + aside * ((corner & 1) == 0 ? wanted : -wanted);
        seen.tint = tints[end];
        seen.at = vec2(0);
        seen.share = 0;
        stretch = vec4(from, to);
        EmitVertex();
    }
}
)";

// Colours that change smoothly get half a step of noise, or dark skies and grounds show bands. It has to be left when they are
// laid over what is there. Black would only get brighter. It is a hair less, or some pixels of one plain colour are a step off.
const char* const FragmentText = R"(
in Point { vec4 tint; vec2 at; float share; } seen;
out vec4 result;
uniform sampler2D picture, reflection;
uniform vec2 reflectionScale;
#ifdef Pen
flat in vec4 stretch;
uniform vec3 pen;
#endif
void main()
{
    result = seen.tint;
#ifdef Textured
    result *= texture(picture, seen.at);
#endif
#ifdef Reflecting
    vec3 mirrored = texture(reflection, gl_FragCoord.xy * reflectionScale).rgb;
    float own = result.a * (1 - seen.share), all = own + seen.share;
    result = vec4((own * result.rgb + seen.share * mirrored) / max(all, 1e-4), all);
#endif
#ifdef Pen
    vec2 here = gl_FragCoord.xy - stretch.xy, along = normalize(stretch.zw - stretch.xy);
    result.a *= clamp(pen.x * 0.5 + 0.5 - abs(along.x * here.y - along.y * here.x), 0, 1);
    if ((int(pen.y) >> (int(floor(dot(here, along) / pen.z)) & 15) & 1) == 0)
        discard;
#endif
#if !defined(Textured) || defined(Reflecting)
    float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
    result.rgb += 0.99 * (noise - 0.5) / (255 * max(result.a, 1e-2)) * sign(result.rgb);
#endif
}
)";

} // namespace

SurroundingsPainter::KnownProgram SurroundingsPainter::MakeProgram(unsigned kind)
{
    KnownProgram known;
    std::string start = "#version 330 core\n";
    if (kind & Textured)
        start += "#define Textured\n";
    if (kind & Reflecting)
        start += "#define Reflecting\n";
    if (kind & Pen)
        start += "#define Pen\n";
    // Pens alone need a geometry stage, which makes a band of four corners from each line. An end
    // behind the eye is first moved along the line to just before it: with w = 10 and -5 the limit
    // is 0.01, and the second end goes (0.01 + 5) / 15, about a third of the way, to the first.
    known.program = Program(start + VertexText, kind & Pen ? start + PenText : "", start + FragmentText);
    if (!known.program.GetName())
        return known;
    known.pen = known.program.GetPlace("pen");
    known.window = known.program.GetPlace("window");
    known.toClip = known.program.GetPlace("toClip");
    known.reflectionScale = known.program.GetPlace("reflectionScale");
    glUseProgram(known.program.GetName());
    // Samplers keep their units, 0 for the picture and 1 for the reflection, as Draw binds them.
    glUniform1i(known.program.GetPlace("picture"), 0);
    glUniform1i(known.program.GetPlace("reflection"), 1);
    return known;
}

void SurroundingsPainter::Draw(const Mesh& mesh, const float toClip[16])
{
    if (!mesh.vertices || mesh.vertexCount == 0)
        return;
    // A texture without coordinates, or a reflection without shares, can't be looked up, so the
    // mesh is drawn as if it had none.
    const bool isTextured = mesh.texture && mesh.coordinates, isReflecting = mesh.reflection.texture && mesh.reflecting;
    const auto& pen = mesh.pen;
    // The geometry stage takes separate lines only; other shapes go without a pen.
    const bool needsPen = mesh.shape == GL_LINES && pen.IsNeeded();
    const unsigned kind = (isTextured ? Textured : 0u) | (isReflecting ? Reflecting : 0u) | (needsPen ? Pen : 0u);
    const KnownProgram& program = _programs.Get(kind, [=] { return MakeProgram(kind); });
    if (!program.program.GetName())
        return;
    glUseProgram(program.program.GetName());
    glUniformMatrix4fv(program.toClip, 1, GL_FALSE, toClip);
    if (needsPen) {
        // The shaders measure lines in pixels of the window, so they need the corner of the
        // viewport as well as its size.
        const PixelRectangle& view = CardState::Get().view;
        glUniform4f(program.window, static_cast<float>(view.x), static_cast<float>(view.y),
                    static_cast<float>(view.width), static_cast<float>(view.height));
        // With a width of 3 the band reaches 2.5 pixels to each side; a pixel is full up to 1 from
        // the middle, half at 1.5 and gone at 2. The pattern has 16 bits, each as many pixels long
        // as the ratio says: with a ratio of 2, pixel 35 along the line falls on step 17, which is
        // bit 1 again. Where a bit is 0, nothing is drawn.
        glUniform3f(program.pen, pen.width, pen.pattern, pen.patternRatio);
    }
    const auto bind = [&mesh](GLuint unit, GLuint texture) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(GL_TEXTURE_2D, texture);
        // A sampler object overrides the texture's own filters. Only the picture has one; the
        // reflection keeps its own.
        glBindSampler(unit, unit == 0 ? mesh.sampler : 0);
    };
    if (isReflecting) {
        // The scale takes a pixel's place to coordinates of the reflection. With alpha 0.5 and a
        // share of 0.4 the mesh's colour weighs 0.5 * 0.6 = 0.3 and the mirrored one 0.4, and the
        // result has alpha 0.7.
        glUniform2fv(program.reflectionScale, 1, mesh.reflection.scale.data());
        bind(1, mesh.reflection.texture);
    }
    // Unit 0 comes last, so it is the active one afterwards.
    bind(0, mesh.texture);
    _vertices.Begin();
    const auto send = [&](Attribute attribute, GLint size, const float* values) {
        // Null gives an empty span, which switches the array off. Only the colour needs a constant
        // then: without coordinates or shares the program was chosen so that it doesn't use them.
        _vertices.Send(attribute, size, {values, values ? std::size_t(size) * mesh.vertexCount : 0});
    };
    send(Places, 3, mesh.vertices);
    send(Colours, 4, mesh.colours);
    send(Coordinates, 2, mesh.coordinates);
    send(Shares, 1, mesh.reflecting);
    if (!mesh.colours)
        glVertexAttrib4fv(Colours, mesh.colour.data());
    DrawState state = CardState::Get();
    if (mesh.isOpaque)
        state.blending = {};
    const DrawnIn drawnIn(state);
    _vertices.Draw(mesh.shape, mesh.vertexCount, {mesh.indices, mesh.indices ? mesh.indexCount : 0});
    if (isReflecting)
        bind(1, 0);
    bind(0, 0);
    // The call before has bound the mesh's sampler once more along with no texture, so it is taken
    // off here, or it would rule whatever comes to unit 0 next.
    glBindSampler(0, 0);
}

} // namespace QRTInternal
