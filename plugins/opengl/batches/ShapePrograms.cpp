/*
 * Makes the programs that draw shapes, keeps them by variant, and tells them how a shape looks.
 * Get makes a missing program and first notes which related ones may be wanted soon; MakeNext
 * makes those, one with each call. Make sets what stays the same for a program's whole life, such
 * as its texture units, while Apply sets what changes with the look. Both leave the program in
 * use, so whoever asks for one must not count on the former one.
 */
#include "opengl/batches/ShapePrograms.h"

#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/ShaderTexts.h"
#include "opengl/targets/ShadowOverlay.h"

#include <cstdio>
#include <span>

namespace QRTInternal {

void ShapeProgram::Apply(const Look& look, std::uint32_t kind, float widening) const
{
    glUseProgram(program.GetName());
    glUniform1f(opacity, look.opacity);
    glUniform1i(isPrint, look.isPrint);
    glUniform1i(isCutFace, look.isCutFace);
    if (kind & (ProgramKind::Lit | ProgramKind::Cut | ProgramKind::UnderFaces))
        glUniform1f(isClosed, look.isClosed);
    // With materials of leaves the colours come from a table, so those of the look would have no
    // reader.
    if (kind & ProgramKind::Lit && !(kind & ProgramKind::LeafMaterials)) {
        glUniform4fv(ambient, 1, look.ambient.data());
        glUniform4fv(diffuse, 1, look.diffuse.data());
        glUniform4fv(specular, 1, look.specular.data());
        glUniform1i(isHighlighted, look.isHighlighted);
    }
    if (kind & ProgramKind::Textured) {
        glActiveTexture(GL_TEXTURE0 + PictureUnit);
        glBindTexture(GL_TEXTURE_2D, look.picture);
        glBindSampler(PictureUnit, look.sampler);
        glUniform1i(pictureRule, static_cast<GLint>(look.rule));
        glUniform1f(mostPlaces, look.mostPlaces);
        glUniform2fv(repeats, 1, look.repeats.data());
    }
    if (kind & ProgramKind::Pixels)
        glUniform1i(isSmoothLetter, look.isSmoothLetter);
    if (kind & ProgramKind::MadeCoordinates) {
        glUniform1i(reflects, look.reflects);
        glUniformMatrix4fv(pictureFrame, 1, GL_FALSE, look.pictureFrame);
    }
    if (kind & ProgramKind::Pen)
        glUniform4f(pen, look.width + widening, look.pattern, look.patternRatio, look.runsOn);
    // This asks the look's own kind and not that of the program, as the two may differ.
    glUniform1i(havePointsColours, (look.kind & ProgramKind::PointColours) != 0);
    if (kind & ProgramKind::Outline)
        glUniform2fv(fading, 1, look.fading.data());
    if (kind & ProgramKind::Symbols) {
        const std::span dots = GetSymbol(look.symbol);
        glUniform1iv(symbol, static_cast<GLsizei>(dots.size()), dots.data());
    }
}

const ShapeProgram& ShapePrograms::Get(const Variant& asked)
{
    // The shortened variant is the key, so requests that differ only in needless bits share one
    // program.
    const Variant variant = asked.WithoutNeedless();
    return _programs.Get(variant, [&] {
        Expect(variant);
        return Make(variant);
    });
}

void ShapePrograms::Expect(const Variant& variant)
{
    constexpr std::uint32_t Special = ProgramKind::Cut | ProgramKind::Fenced | ProgramKind::Textured |
                                      ProgramKind::Symbols | ProgramKind::Pixels | ProgramKind::Normals |
                                      ProgramKind::Facing | ProgramKind::Shining;
    const auto& [kind, light] = variant;
    // Only plain kinds have followers. A cut variant that is asked for directly ends here, so cuts
    // don't lead to further cuts.
    if (kind & Special)
        return;
    // OpenGL answers for the frame that is bound now, so the guess fits the target that is being
    // drawn into.
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    std::uint32_t cut = kind | ProgramKind::Cut;
    if (samples > 0)
        cut |= ProgramKind::SmoothCut;
    if (kind & ProgramKind::Unlit) // cuts ask how it is turned
        cut |= ProgramKind::Lit;
    _expected.push_back(Variant{cut, light}.WithoutNeedless());
    constexpr std::uint32_t OfSolids = ProgramKind::LeafColours | ProgramKind::LeafMaterials | ProgramKind::Levels;
    // For example, Lit with LeafColours becomes Lit with Pieces and OneSide: the bits of solids
    // go, the two of glass come.
    const Variant glass{(kind & ~OfSolids) | ProgramKind::Pieces | ProgramKind::OneSide, light}; // in its order
    if (kind & ProgramKind::Lit && glass.IsValid()) // rods have no far side
        _expected.push_back(glass);
}

bool ShapePrograms::MakeNext()
{
    if (_expected.empty())
        return false;
    // The last one noted comes first, so glass is made before the cut variant that was pushed
    // ahead of it.
    const Variant variant = _expected.back();
    _expected.pop_back();
    _programs.Get(variant, [&] { return Make(variant); }); // which makes nobody expect more
    return !_expected.empty();
}

ShapeProgram ShapePrograms::Make(const Variant& variant)
{
    const auto& [kind, light] = variant;
    ShapeProgram known{};
    if (!variant.IsValid()) // parts that look odd tell more than parts that are missing
        std::fprintf(stderr, "OpenGL: no shape should have a program of kind %x\n", static_cast<unsigned>(kind));
    known.program = Program(GetVertexShader(kind, light), GetGeometryShader(kind), GetFragmentShader(kind, light));
    const Program& program = known.program;
    const GLuint name = program.GetName();
    // Callers learn of the failure by the missing name. Nothing below could be set without a
    // program.
    if (!name)
        return known;
#define FIND_PLACE(name) known.name = program.GetPlace(#name);
    SHAPE_UNIFORMS(FIND_PLACE)
#undef FIND_PLACE
    glUseProgram(name);
    glUniformBlockBinding(name, glGetUniformBlockIndex(name, "View"), 0);
    // Uniforms belong to the program in use, hence the call of glUseProgram before these. A
    // program keeps its values, so the units needn't be set again in Apply.
    glUniform1i(program.GetPlace("picture"), PictureUnit);
    glUniform1i(program.GetPlace("leaves"), LeafUnit);
    glUniform1i(program.GetPlace("frames"), FrameUnit);
    glUniform1i(program.GetPlace("leafColours"), ColourUnit);
    glUniform1i(program.GetPlace("pieces"), PieceUnit);
    glUniform1i(program.GetPlace("points"), PointUnit);
    glUniform1i(program.GetPlace("corners"), CornerUnit);
    glUniform1i(program.GetPlace("cuts"), CutTextureUnit);
    glUniform1i(program.GetPlace("faceDepths"), DepthTextureUnit);
    glUniform1i(program.GetPlace("facePlanes"), PlaneTextureUnit);
    glUniform1i(program.GetPlace("glassDepths"), GlassDepthUnit);
    glUniform1i(program.GetPlace("materials"), MaterialUnit);
    glUniform1i(program.GetPlace("levels"), LevelUnit);
    glUniform1i(program.GetPlace("areCut"), CutLeafUnit);
    glUniform1i(program.GetPlace("rods"), RodTextureUnit);
    glUniform1i(program.GetPlace("rodDepths"), RodDepthUnit);
    glUniform1i(program.GetPlace("seen"), SeenTextureUnit);
    if (light.shadows > 0)
        TakeShadows(program, static_cast<std::size_t>(light.shadows));
    return known;
}

} // namespace QRTInternal
