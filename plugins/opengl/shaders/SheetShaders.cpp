/*
 * Builds the vertex and fragment shaders for what lies in a plane, upon the start that other
 * shaders have too. The numbers of QRTSheetRecord and the sizes of letters and symbols become
 * macros, so that shaders and host read records alike. Both stages need the same viewKind.
 */
#include "opengl/shaders/SheetShaders.h"

#include "fonts/StepsWithoutGaps.h"
#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/Glsl.h"
#include "opengl/shaders/ShaderTexts.h"
#include "reps2d/QRTSheetRecord.h"

namespace QRTInternal {

namespace {

std::string GetStart(std::uint32_t viewKind)
{
    std::string text = GetShaderStart(viewKind);
    // Right behind #version, which must come first. The start holds code already, and GLSL takes
    // no #extension after that.
    text.insert(text.find('\n') + 1, "#extension GL_ARB_gpu_shader5 : enable\n");
    const auto define = [&](const char* name, std::uint32_t value, const char* unit) {
        text += std::string("#define ") + name + ' ' + std::to_string(value) + unit + '\n';
    };
    // These stand behind the common start, so plain names such as Line or Mark replace nothing in
    // it, but do in each text that follows.
    define("KindShift", QRTSheetRecord::KindShift, "");
    define("KindMask", QRTSheetRecord::KindMask, "u");
    define("NeverDashed", QRTSheetRecord::NeverDashed, "u");
    define("HasPrevious", QRTSheetRecord::HasPrevious, "u");
    define("HasNext", QRTSheetRecord::HasNext, "u");
    define("BarSide", QRTSheetRecord::BarSide, "u");
    define("BarSides", QRTSheetRecord::BarSides, "u");
    define("IsSpare", QRTSheetRecord::IsSpare, "u");
    define("Line", QRTSheetRecord::Line, "u");
    define("Triangle", QRTSheetRecord::Triangle, "u");
    define("Mark", QRTSheetRecord::Mark, "u");
    define("Letter", QRTSheetRecord::Letter, "u");
    define("StrokeLetter", QRTSheetRecord::StrokeLetter, "u");
    define("InMillimetres", QRTSheetRecord::InMillimetres, "u");
    define("ScreenLetter", QRTSheetRecord::ScreenLetter, "u");
    define("Image", QRTSheetRecord::Image, "u");
    define("ImageInPlace", QRTSheetRecord::ImageInPlace, "u");
    define("InSpace", QRTSheetRecord::InSpace, "u");
    define("LetterBands", LetterBands, "");
    define("StepsWithoutGaps", StepsWithoutGaps, "");
    define("BitsOfNumber", BitsOfNumber, "");
    define("ScreenSizes", ScreenSizes, "");
    define("ScreenBarHeight", ScreenBarHeight, "");
    define("SymbolCount", SymbolCount, "");
    return text;
}

} // namespace

std::string GetSheetVertexShader(std::uint32_t viewKind)
{
    // Vertex is defined in this stage alone, before the Glsl::SheetPoint that both share.
    return GetStart(viewKind) + "#define Vertex\n" + Glsl::SheetPoint + Glsl::SheetVertex;
}

std::string GetSheetFragmentShader(std::uint32_t viewKind)
{
    // Stands before Glsl::Face, since GLSL knows a name from its declaration on.
    constexpr const char* LiesInFaces = "const float isClosed = 1;\n"; // as the edges of a solid do
    return GetStart(viewKind) + Glsl::SheetPoint + Glsl::Cut + LiesInFaces + Glsl::Face + GetSymbolText() +
           Glsl::SheetFragment;
}

} // namespace QRTInternal
