/*
 * Puts together the GLSL sources of a program from the bits of its kind and from its light. Each
 * stage begins with the text of GetShaderStart, which turns the bits and the host's constants into
 * macros and spells out the block that carries a point to the next stage; then fixed pieces
 * follow, chosen by the same bits. The stages fit together when they are given the same kind, and
 * vertices and pixels the same light.
 */
#include "opengl/shaders/ShaderTexts.h"
#include "opengl/shaders/Glsl.h"

#include "looks/LinePrecedence.h"
#include "looks/QRTVisShadowTypes.h"
#include "opengl/batches/Piece.h"
#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/shaders/View.h"
#include "opengl/shaders/ViewBlock.h"
#include "outlines/EdgeTable.h"
#include "primitives3d/compact/TextureTriples.h"
#include "reps3d/InnerWall.h"
#include "reps3d/RodLook.h"

#include <charconv>
#include <cstdlib>
#include <iterator>

namespace QRTInternal {

namespace {

/// As shaders read them, whatever language the host has chosen.
std::string GetText(float number)
{
    // The shortest digits that read back as the same float; they fit in 32 characters. A whole
    // number gets no point: 2.0f becomes 2, which GLSL takes for an int.
    char digits[32];
    return {digits, std::to_chars(digits, std::end(digits), number).ptr};
}
std::string GetText(int number)
{
    return std::to_string(number);
}
// GLSL 3.30 turns no int into a uint by itself, so what meets unsigned bits needs the suffix: 8
// becomes 8u.
std::string GetText(std::uint32_t number)
{
    return std::to_string(number) + 'u';
}

} // namespace

std::string GetShaderStart(std::uint32_t kind)
{
    // In the order of the bits: names[i] belongs to 1 << i, as names[4] to Cut = 16. A new bit
    // needs its name at that place and a greater Count; places left out would be null.
    static const char* const names[ProgramKind::Count] = {
        "Lit",         "Textured",   "MadeCoordinates", "Tinted",  "Cut",      "Fenced",        "Pen",
        "Symbols",     "Pixels",     "LeafColours",     "Pieces",  "OneSide",  "LeafMaterials", "Normals",
        "Facing",      "Shining",    "Levels",          "Outline", "Unlit",    "PointColours",  "FaceDepths",
        "BehindFaces", "UnderFaces", "OnFaces",         "Joined",  "SmoothCut"};
    std::string text = "#version 330 core\n";
    // Combinations borrow bits of others, so each is noted and its borrowed bits are cleared
    // before the names are defined. Bordered contains Parted and goes first: Lit | Textured |
    // Joined | FaceDepths loses FaceDepths here and Joined next, and ends as Lit and Textured with
    // both Parted and Bordered. The other way round, Joined would be gone before Bordered is
    // asked.
    const bool isBordered = (kind & ProgramKind::Bordered) == ProgramKind::Bordered;
    if (isBordered)
        kind &= ~std::uint32_t{ProgramKind::FaceDepths};
    const bool isParted = (kind & ProgramKind::Parted) == ProgramKind::Parted;
    if (isParted)
        kind &= ~std::uint32_t{ProgramKind::Joined};
    // Band must come before LitLine: a lit band has Lit, Tinted and PointColours, and LitLine
    // would take the first and the last of them. This way Lit is left, and LitLine no longer
    // matches.
    const bool isBand = (kind & ProgramKind::Band) == ProgramKind::Band;
    if (isBand)
        kind &= ~std::uint32_t{ProgramKind::Band};
    const bool isHead = (kind & ProgramKind::Head) == ProgramKind::Head;
    if (isHead)
        kind &= ~std::uint32_t{ProgramKind::Head};
    const bool isLitLine = (kind & ProgramKind::LitLine) == ProgramKind::LitLine;
    if (isLitLine)
        kind &= ~std::uint32_t{ProgramKind::LitLine};
    if (kind & (ProgramKind::Joined | ProgramKind::SmoothCut | ProgramKind::Pixels))
        text += "#extension GL_ARB_sample_shading : enable\n";
    const auto define = [&](const char* name, auto value) {
        text += std::string("#define ") + name + ' ' + GetText(value) + '\n';
    };
    for (int i = 0; i < ProgramKind::Count; ++i)
        if (kind >> i & 1)
            define(names[i], 1);
    if (isParted)
        define("Parted", 1);
    if (isBordered)
        define("Bordered", 1);
    if (isBand)
        define("Band", 1);
    if (isHead)
        define("Head", 1);
    if (isLitLine)
        define("LitLine", 1);
    // Colours of tinted points blend between the corners, others are flat. Bands and heads have
    // lost Tinted by now, so theirs are flat too.
    text += kind & ProgramKind::Tinted ? "#define PointColour vec4 colour\n" : "#define PointColour flat vec4 colour\n";
    // The wall of a hole that the eye doesn't see: its normal, and how far it lies behind its triangles; out of the hole; and the normal
    // of its rim. And 1 for the edges of flat faces. Or the way from the next edge to an outline that lies on that: see LieOnNextSide
    constexpr std::uint32_t HiddenOutline = ProgramKind::Outline | ProgramKind::UnderFaces;
    const bool liesAside = (kind & (HiddenOutline | ProgramKind::FaceDepths)) == HiddenOutline;
    const bool isHiddenLine = kind & ProgramKind::UnderFaces && !isLitLine;
    // Or from another line to the skin on which its points lie, on the screen
    constexpr std::uint32_t NoLines = ProgramKind::Lit | ProgramKind::Unlit | ProgramKind::Outline |
                                      ProgramKind::Tinted | ProgramKind::Pixels | ProgramKind::Symbols;
    // LitLine, Band and Head have lost the bits by which NoLines would catch them, so their flags
    // are asked as well.
    const bool isLine = !(kind & NoLines) && !ProgramKind::StandsOnFace(kind) && !isLitLine && !isBand && !isHead,
               followsSkin = isLine && kind & ProgramKind::UnderFaces;
    if (isLine)
        define("PlainLine", 1);
    // The first match wins; bordered surfaces have lost FaceDepths and don't take the first case.
    // OnePoint names HoleBeside, AskedPoint and CutLeaf for each kind, so they are defined even
    // where they stand for nothing.
    text += kind & ProgramKind::FaceDepths
                ? "#define HoleBeside flat vec4 wall; flat vec3 outwards; flat vec3 rim; flat float isEdge;\n"
            : liesAside   ? "#define LiesAside\n#define HoleBeside vec3 aside; flat float isEdge;\n"
            : followsSkin ? "#define FollowsSkin\n#define HoleBeside vec3 toSkin;\n"
                          : "#define HoleBeside\n";
    // Thin lines ask in each pixel, and software renderers read each number of the view anew there: points tell what follows from it.
    // Each four of these take 48 bytes a line
    const bool isTold = isHiddenLine && !(kind & (ProgramKind::Pen | ProgramKind::OnFaces));
    text +=
        isTold
            ? "#define ToldByPoints\n#define AskedPoint vec3 seen; vec3 beside; float hairOfCut; flat float lastDepth; "
              "flat float pixelDepth; flat float sag; flat float reach;" +
                  std::string(kind & ProgramKind::Outline ? " float way; float most;\n" : "\n")
            : "#define AskedPoint\n";
    // Edges of what is cut may lie in a plane
    const bool tellsCut = kind & ProgramKind::Cut && kind & ProgramKind::UnderFaces;
    // An integer that reaches the fragment shader has to be flat in GLSL.
    text += tellsCut ? "#define TellsCut\n#define CutLeaf flat uint isCut;\n" : "#define CutLeaf\n";
    // What one point hands on, in all shaders
    text += std::string("#define OnePoint Point { vec3 eye; ") + (kind & ProgramKind::Lit ? "vec3 normal; " : "") +
            (isBand ? "vec4 rod; " : "") + (kind & ProgramKind::Textured ? "vec3 coordinates; " : "") +
            "PointColour; HoleBeside AskedPoint CutLeaf }\n";
    if (ProgramKind::ClipsAtCut(kind))
        define("ClipsAtCut", 1);
    if (kind & ProgramKind::Cut && kind & ProgramKind::Lit && !isBand)
        define("TellsCorner", 1);
    define("FarthestCoordinate", FarthestCoordinate);
    define("SymbolSize", SymbolSize);
    define("SymbolNumbers", SymbolNumbers);

    // Colours and pieces
    define("OtherColour", LeafColours::Other);
    define("KeepsOpacity", LeafColours::KeepsOpacity);
    define("IsInwards", LeafColours::IsInwards);
    define("KeptByAll", LeafColours::KeptByAll);
    define("KeptByLines", LeafColours::KeptByLines);
    define("HasOpacity", LeafColours::HasOpacity);
    define("Highlight", Frame::Highlight);
    // The braces choose the int overload of GetText, so the shift is written without a u.
    define("ColourShift", int{Piece::ColourShift});
    define("StartAtPoint", Piece::StartAtPoint);
    define("OfOutline", Piece::OfOutline);
    define("WidthOfOneLine", GetWidthOfOneLine());
    define("Sharp", LeastCosineOfSmooth);
    define("WallStep", InnerWall::Step);
    define("WallStepsOfTwice", InnerWall::StepsOfTwice);
    define("SaddleStep", ShapePoint::SaddleStep);

    // Lines in one place
    const auto& weights = LinePrecedence::Weights;
    // The first line that is no directive: each #extension has to stand above it.
    text += "const vec3 PrecedenceWeights = vec3(" + GetText(weights[0]) + ", " + GetText(weights[1]) + ", " +
            GetText(weights[2]) + ");\n";
    define("ForegroundPrecedence", LinePrecedence::OfForeground);
    define("HighlightPrecedence", LinePrecedence::OfHighlight);
    define("PartOfWires", LinePrecedence::PartOfWires);
    define("FinestDepth", LineDepths::Finest);
    define("PixelsOfHighlights", LineDepths::PixelsOfHighlights);
    define("StepsOfHighlights", LineDepths::StepsOfHighlights);
    define("PixelsUnderPrints", LineDepths::PixelsUnderPrints);
    define("PixelsOverEdges", LineDepths::PixelsOverEdges);
    define("MostUnderPrints", LineDepths::MostUnderPrints);
    define("HairOfCuts", LineDepths::HairOfCuts);
    define("RoundingOfCuts", LineDepths::RoundingOfCuts);
    define("RiseOfCuts", LineDepths::RiseOfCuts);
    define("StepOfCuts", LineDepths::StepOfCuts);
    return text + GetViewBlock() + Glsl::Common;
}

// AddShadows is a loop written out, since GLSL 3.30 takes constants alone as an index into
// samplers. With a count of 2 it calls AddShadow(0, maps[0], …) and then AddShadow(1, maps[1], …),
// all in one line, as a macro ends with its line; with 0 it is empty.
std::string GetShadowText(std::size_t count)
{
    std::string text = "#define MostShadows " + std::to_string(QRTMostShadows) + "\n#define ShadowCount " +
                       std::to_string(count) + "\n#define AddShadows";
    for (std::size_t i = 0; i < count; ++i) { // a map can't be chosen in the shader
        const std::string number = std::to_string(i);
        text += " AddShadow(" + number + ", maps[" + number + "], here, normal, lie, shine, all, allGleam, shade);";
    }
    return text + '\n' + Glsl::Shadow;
}

/// Whether points tell pixels how their surface answers the light.
static bool HandsOnAnswer(std::uint32_t kind, const LightKind& light)
{
    // The kind is as the caller gave it, with its combinations whole. So LitLine and Band still
    // have PointColours and are ruled out here, though Lit may be set.
    constexpr std::uint32_t Others = ProgramKind::Textured | ProgramKind::Tinted | ProgramKind::PointColours |
                                     ProgramKind::Unlit | ProgramKind::Normals | ProgramKind::Facing |
                                     ProgramKind::Shining;
    return light.isOne && kind & ProgramKind::Lit && !(kind & Others);
}

// The vertex shader takes this text when its points hand on the answer. The fragment shader takes
// it for each kind, and the same test tells it whether the answer comes with the point.
static std::string GetMaterialText(std::uint32_t kind, const LightKind& light)
{
    return std::string(light.isOne ? "#define OneLight\n" : "") +
           (HandsOnAnswer(kind, light) ? "#define HandsOnAnswer\n" : "") + Glsl::Material;
}

std::string GetVertexShader(std::uint32_t kind, const LightKind& light)
{
    std::string text = GetShaderStart(kind);
    if (HandsOnAnswer(kind, light))
        text += GetMaterialText(kind, light);
    // Agrees with the macro ClipsAtCut from GetShaderStart, which clears none of the bits asked
    // here: the macro and Glsl::Room come together.
    if (ProgramKind::ClipsAtCut(kind))
        text += Glsl::Room;
    text += Glsl::Point;
    if (kind & ProgramKind::Outline)
        text += Glsl::Outline;
    const bool isHead = (kind & ProgramKind::Head) == ProgramKind::Head;
    // StandsOnFace is false with Pen, so heads are asked for by themselves.
    if (ProgramKind::StandsOnFace(kind) || isHead)
        text += Glsl::MarkFind;
    if (isHead)
        text += Glsl::MarkHead;
    return text + Glsl::Placing;
}

// ClipsAtCut is false for pens, so their vertex shader goes without Glsl::Room; if they are cut,
// it comes in here.
std::string GetGeometryShader(std::uint32_t kind)
{
    return kind & ProgramKind::Pen ? GetShaderStart(kind) + (kind & ProgramKind::Cut ? Glsl::Room : "") + Glsl::Pen
                                   : "";
}

std::string GetFragmentShader(std::uint32_t kind, const LightKind& light)
{
    std::string text = GetShaderStart(kind) + Glsl::Lamp + GetMaterialText(kind, light);
    // The test stands before the cast, so a negative count can't become a huge one.
    if (light.shadows > 0)
        text += "#define InShade\n" + GetShadowText(static_cast<std::size_t>(light.shadows));
    if (light.passesRods)
        text += "#define PassesRods\n";
    // OnePoint is a macro, so this becomes the whole block: in Point { … } point. Its members have
    // to match those that the stage before hands on, which the common start sees to.
    text += std::string("in OnePoint point;\n") + Glsl::NormalPacking + Glsl::Cut + Glsl::Face;
    if (kind & ProgramKind::Symbols)
        text += GetSymbolText();
    text += std::string(Glsl::Pixel) + Glsl::Line + Glsl::Light;
    if (ProgramKind::StandsOnFace(kind))
        text += Glsl::MarkDepth;
    return text + Glsl::Paint;
}

} // namespace QRTInternal
