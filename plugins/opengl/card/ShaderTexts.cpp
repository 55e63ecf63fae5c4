/*
 * Puts together the opening text that shaders of one kind share. GetShaderStart turns the bits of
 * a kind into macros, adds those that follow from combinations of bits, and writes out constants
 * of the C++ headers as GLSL numbers. The view block and the functions of Common come last, since
 * GLSL wants names declared before they are used and Common reads these constants. GetRoomText
 * hands out one more piece, which belongs behind such a start because it reads `view` and the
 * macros of caps. Nothing is kept between calls.
 */
#include "opengl/card/ShaderTexts.h"

#include "clipping/CutOrder.h"
#include "looks/LinePrecedence.h"
#include "opengl/card/LineDepths.h"
#include "opengl/card/NearestDepths.h"
#include "opengl/card/Piece.h"
#include "opengl/card/Symbols.h"
#include "opengl/card/View.h"
#include "opengl/card/ViewBlock.h"
#include "primitives3d/compact/TextureTriples.h"
#include "reps3d/InnerWall.h"

#include <charconv>
#include <iterator>

namespace QRTInternal {

namespace {

/// What all texts share: the names of the kind, the view, and what one point hands on.
const char* const Common = R"(
const float NoNormal = 1e-20;            // cards still tell its sign once they have divided it by distances and pixels
const float Nowhere = -1e9;

int CountCapPlanes()
{
    return view.capPlaneCount;
}

// Where they begin in the table of cuts. See View
int GetFirstRim()
{
    return 2 * view.cutNodeCount + CountCapPlanes();
}
int GetFirstEdge()
{
    return GetFirstRim() + 2 * view.capRimCount;
}

vec3 GetSight(vec3 place)                // the way on which one sees it
{
    return view.projection[2][3] == 0 ? vec3(0, 0, -1) : normalize(place);
}

float GetPixelSize(float w)              // where the division by w comes later
{
    return 2 * w / (abs(view.projection[0][0]) * view.size.x);
}

int GetPixelOfScreen()                   // in those of the picture, which may be enlarged
{
    return max(int(view.symbolSize / float(SymbolSize) + 0.5), 1);
}

bool IsHighlight(vec3 colour)
{
    return view.isAllHighlighted || all(lessThan(abs(colour - view.highlightColour), vec3(0.5 / 255)));
}

/// Of lines in one place the same one wins in every view, see LinePrecedence and LineDepths.
float GetPrecedence(vec3 colour)
{
    return IsHighlight(colour) || view.haveDashesOneStart ? HighlightPrecedence
                                                : ForegroundPrecedence * (1 - dot(abs(colour - view.foregroundColour), PrecedenceWeights));
}

/// How much nearer lines come, before the division by w: as a pixel is wide, as far as depths are as fine, see LineDepths.
/// Along a line it is straight, also where that begins behind the eye.
float GetHair(float w)
{
    const float Least = 0.1;             // of the most
    float fine = view.lineOffsetByPixel + Least * view.lineOffset * w;
    return w > 0 ? min(fine, view.lineOffset * w) : fine;
}

float GetStepOfPixels(float count)       // as deep as they are wide, before the division by w
{
    return 2 * count * (view.projection[2][3] == 0 ? view.pixelDepth : abs(view.projection[3][2] / view.projection[0][0]) / view.size.x);
}

/// Labels lie a little above their part. Where lines are all that shows the border of a white one would wipe out the dark edges below
/// it: what stands out comes as much nearer. What faces hide is asked in its true place.
float GetStepOverLabels(float precedence)
{
    const float Faint = 0.25, Clear = 0.35;
    return view.areLinesAlone ? GetStepOfPixels(PixelsUnderPrints) * smoothstep(Faint, Clear, precedence) : 0;
}

/// Of the edges of parts that touch that of a highlighted one shows whole, though they lie a hair apart. What faces hide is asked in its
/// true place.
float GetStepOverEdges(vec3 colour)
{
    return IsHighlight(colour) ? GetStepOfPixels(PixelsOverEdges) : 0;
}

float GetHair(float w, vec3 colour)      // of a line that has it
{
    float precedence = GetPrecedence(colour);
    return precedence * GetHair(w) + GetStepOverLabels(precedence);
}

/// Dashes of lines of which nobody knows where they begin go by their place, measured along one of four directions, so that
/// stretches that follow each other and lines that lie on one another agree.
const float Directions = 4;
float GetDirection(vec2 along)
{
    return mod(floor(atan(along.y, along.x) * Directions / 3.14159265 + 0.5), Directions);
}
float GetPlaceAlong(float direction, vec2 pixel)
{
    float turn = direction * 3.14159265 / Directions;
    return dot(pixel, vec2(cos(turn), sin(turn)));
}
float GetDirection(vec3 place, vec3 along) // of a line in the eye's frame
{
    vec4 here = view.projection * vec4(place, 1), way = view.projection * vec4(along, 0);
    return GetDirection((way.xy * here.w - here.xy * way.w) * view.size);
}

/// The opacity of a border of a cut face tells its direction, and these in between.
const int CoveredBorder = 1, WideBorder = 2, BorderOfSeen = 4, BorderKinds = 8;
float TellBorder(float direction, bool isCovered, bool isOfSeen, float width)
{
    bool isWide = width > 1.5 * float(GetPixelOfScreen());
    float kind = float((isCovered ? CoveredBorder : 0) + (isWide ? WideBorder : 0) + (isOfSeen ? BorderOfSeen : 0));
    return 1 - (direction + kind / float(BorderKinds)) / (2 * Directions);
}
int ReadBorder(float opacity)            // its direction times BorderKinds, and its kind
{
    return int(round((1 - opacity) * 2 * Directions * float(BorderKinds)));
}

bool IsFlat(vec2 way)
{
    return abs(way.x) * 1.001 >= abs(way.y);
}

/// Cards round places to parts of a pixel, and would round the sides of a line apart.
vec2 RoundAsCard(vec2 pixel)
{
    const float Steps = 256;
    return floor(pixel * Steps + 0.5) / Steps;
}

/// From the middle of a line to its side. Thin ones have exactly one pixel for each step along the longer axis, and no hole. At 45
/// degrees a line lies alike in all rows of pixels: had it no whole number in each, the next one of a hatching would get one more.
vec2 GetSideOfLine(vec2 along, float width)
{
    vec2 across = vec2(-along.y, along.x), off = abs(along);
    if (width < 1.5)
        return 0.5 * sign(across) * (IsFlat(along) ? vec2(0, 1) : vec2(1, 0));
    float longer = max(off.x, off.y), slope = min(off.x, off.y) / longer;
    return RoundAsCard(across * longer * mix(width, floor(width * sqrt(2) + 0.5), slope * slope) * 0.5);
}

/// Behind the eye there are no pixels: a line ends before it. False: all of it lies there.
bool EndBeforeEye(inout vec4 first, inout vec3 firstEye, inout vec4 second, inout vec3 secondEye)
{
    float near0 = first.z + first.w, near1 = second.z + second.w;
    if (near0 < 0 && near1 < 0)
        return false;
    if (near0 < 0) {
        float part = near0 / (near0 - near1);
        first = mix(first, second, part);
        firstEye = mix(firstEye, secondEye, part);
    } else if (near1 < 0) {
        float part = near1 / (near1 - near0);
        second = mix(second, first, part);
        secondEye = mix(secondEye, firstEye, part);
    }
    return true;
}
)";

// The result falls below zero where a place lies farther beyond the plane than the room allows. At
// a distance of 100 with pixels of 0.05 the room is 0.01 + 0.2 = 0.21: where ways.x is -2, a place
// 0.1 above the plane gives 0.11 and one 0.3 above it gives -0.09. A negative pixel size, as
// GetPixelSize yields for a negative w, must not shrink the room, hence the max. Programs for caps
// ask the first cap plane, which follows the two texels of each node; the others ask the first
// node, and get 1 where that has -2 on neither way.
const char* const RoomText = R"(
uniform samplerBuffer cuts;

/// What lies well beyond the first plane goes before its pixels are asked, most of all in front of the cut.
float FindRoomBeforeCut(vec3 place, float pixel)
{
    const float Pixels = 4;              // lines may lack their last one
    float room = 1e-4 * length(place) + Pixels * max(pixel, 0);
#if defined(CapCount) || defined(CapColour)
    return room - dot(texelFetch(cuts, 2 * view.cutNodeCount), vec4(place, 1));
#endif
    if (view.cutNodeCount == 0)
        return 1.0;
    vec4 plane = texelFetch(cuts, 0), ways = texelFetch(cuts, 1);
    float above = dot(plane, vec4(place, 1));
    return ways.x == -2 ? room - above : ways.y == -2 ? room + above : 1;
}
)";

/// As shaders read them, whatever language the host has chosen.
std::string GetText(float number)
{
    // The shortest form that reads back as the same float fits easily. A whole number comes out
    // without a point, 1.0f as "1", which GLSL takes for an int: it turns into a float beside
    // other floats, but two such constants divided by each other would divide as integers.
    char digits[32];
    return {digits, std::to_chars(digits, std::end(digits), number).ptr};
}
std::string GetText(int number)
{
    return std::to_string(number);
}
// The suffix makes it a uint in GLSL. Version 3.30 doesn't turn an int into a uint by itself, so
// an expression like `bits & Constant` compiles only if both have the same signedness.
std::string GetText(std::uint32_t number)
{
    return std::to_string(number) + 'u';
}

} // namespace

// Works in three steps whose order matters. First, combinations of bits that stand for a variant
// of their own are noted in flags, and bits that would mislead the shaders are taken out of
// `kind`. Then macros are written for the bits that remain and for the flags. Last come
// declarations and constants that depend on both. Whatever asks `kind` further down therefore sees
// the reduced bits, not those that the caller passed.
std::string GetShaderStart(std::uint32_t kind)
{
    // The place in this list is the number of the bit, so it has to keep the order of the bits in
    // ProgramKind: bit 0 gives "#define Lit 1". The thirty-two names fill a std::uint32_t, and
    // further variants are told by combinations of bits instead.
    static const char* const names[ProgramKind::Count] = {
        "Lit",      "Textured",   "MadeCoordinates", "Tinted",       "Cut",        "Fenced",      "Pen",
        "Symbols",  "Pixels",     "LeafColours",     "Pieces",       "Backs",      "Fronts",      "LeafMaterials",
        "CapCount", "CapColour",  "Normals",         "Facing",       "Shining",    "Levels",      "Outline",
        "Unlit",    "Rims",       "AtEdges",         "PointColours", "FaceDepths", "BehindFaces", "UnderFaces",
        "OnFaces",  "StepsLater", "Joined",          "SmoothCut"};
    // GLSL wants the version before all else, and extensions before the first declaration, so
    // nothing may be put in front of these.
    std::string text = "#version 330 core\n";
    // A combination counts only if all of its bits are set, hence the comparison with the mask
    // instead of a mere test for nonzero. Here a single bit is dropped and the others of the mask
    // still get their macros, so that shaders see CapCrowd in place of CapColour.
    const bool isCrowd = (kind & ProgramKind::CapCrowd) == ProgramKind::CapCrowd;
    if (isCrowd)
        kind &= ~std::uint32_t{ProgramKind::CapColour};
    const bool isFolded = (kind & ProgramKind::CapFolded) == ProgramKind::CapFolded;
    if (isFolded)
        kind &= ~std::uint32_t{ProgramKind::StepsLater};
    // Without FaceDepths a bordered kind also goes without the wall, the rim and the edge mark
    // that HoleBeside would declare for it below.
    const bool isBordered = (kind & ProgramKind::Bordered) == ProgramKind::Bordered;
    if (isBordered)
        kind &= ~std::uint32_t{ProgramKind::FaceDepths};
    const bool isParted = (kind & ProgramKind::Parted) == ProgramKind::Parted;
    if (isParted)
        kind &= ~std::uint32_t{ProgramKind::Joined};
    // From here on most combinations lose all of their bits, not just one: the shaders then see
    // the flag's macro and none of the bits that spell it. Since each test works on what the
    // former ones left, moving one of them can change which combinations are found.
    const bool awaitsSteps = (kind & ProgramKind::AwaitsSteps) == ProgramKind::AwaitsSteps;
    if (awaitsSteps)
        kind &= ~std::uint32_t{ProgramKind::AwaitsSteps};
    const bool isBand = (kind & ProgramKind::Band) == ProgramKind::Band;
    if (isBand)
        kind &= ~std::uint32_t{ProgramKind::Band};
    const bool isHead = (kind & ProgramKind::Head) == ProgramKind::Head;
    if (isHead)
        kind &= ~std::uint32_t{ProgramKind::Head};
    // This and the test for SortedLine both look at the bits before either takes some away, so a
    // kind that fits both masks is treated as both. A sorted line gets no macro of its own, it
    // merely loses Backs.
    const bool isLitLine = (kind & ProgramKind::LitLine) == ProgramKind::LitLine;
    if ((kind & ProgramKind::SortedLine) == ProgramKind::SortedLine)
        kind &= ~std::uint32_t{ProgramKind::Backs};
    if (isLitLine)
        kind &= ~std::uint32_t{ProgramKind::LitLine};
    // Parted kinds have lost Joined by now, so they ask for the extension only if SmoothCut is
    // set. With `enable`, a driver that lacks it warns instead of refusing the shader.
    if (kind & (ProgramKind::Joined | ProgramKind::SmoothCut))
        text += "#extension GL_ARB_sample_shading : enable\n";
    // The type of the value picks the overload of GetText and with it the type in GLSL: an int
    // stays bare, a std::uint32_t gets its suffix. Changing the type of a constant in a header
    // thus changes how shaders may use it.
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
    if (awaitsSteps)
        define("AwaitsSteps", 1);
    if (isBand)
        define("Band", 1);
    if (isHead)
        define("Head", 1);
    if (isLitLine)
        define("LitLine", 1);
    // Flat colours aren't blended between corners: a whole triangle or line takes that of its
    // provoking corner. Only tinted kinds need the blending. The macro leaves out the semicolon,
    // which OnePoint adds, whereas HoleBeside and Body bring their own because they may be empty.
    text += kind & ProgramKind::Tinted ? "#define PointColour vec4 colour\n" : "#define PointColour flat vec4 colour\n";
    // The wall of a hole that the eye doesn't see: its normal, and how far it lies behind its triangles; out of the hole; and the normal
    // of its rim. And 1 for the edges of flat faces. Or the way from the next edge to an outline that lies on that: see LieOnNextSide
    constexpr std::uint32_t HiddenOutline = ProgramKind::Outline | ProgramKind::UnderFaces;
    // The mask includes FaceDepths but the value it is compared with doesn't, so this asks in one
    // step that Outline and UnderFaces are set and FaceDepths is not.
    const bool liesAside = (kind & (HiddenOutline | ProgramKind::FaceDepths)) == HiddenOutline;
    // Or from another line to the skin on which its points lie, on the screen
    const bool isLine = kind & ProgramKind::UnderFaces &&
                        !(kind & (ProgramKind::Outline | ProgramKind::PointColours)) &&
                        !ProgramKind::StandsOnFace(kind);
    // At most one of the three extra sets is declared. FaceDepths goes first, and the other two
    // exclude each other, as one needs Outline and the other forbids it. HoleBeside is defined in
    // each case, if need be as nothing, because OnePoint names it unconditionally.
    text += kind & ProgramKind::FaceDepths
                ? "#define HoleBeside flat vec4 wall; flat vec3 outwards; flat vec3 rim; flat float isEdge;\n"
            : liesAside ? "#define LiesAside\n#define HoleBeside vec3 aside;\n"
            : isLine    ? "#define FollowsSkin\n#define HoleBeside vec3 toSkin;\n"
                        : "#define HoleBeside\n";
    // Faces in the planes of cuts are marked by their body, for its edges
    const bool tellsBody = kind & ProgramKind::Rims || (kind & ProgramKind::Cut && kind & ProgramKind::UnderFaces);
    // Written by the same rule as HoleBeside: shaders that fill or read `body` have to ask for
    // TellsBody, since the member is absent otherwise.
    text += tellsBody ? "#define TellsBody\n#define Body flat vec3 body;\n" : "#define Body\n";
    // What one point hands on, in all shaders
    text += std::string("#define OnePoint Point { vec3 eye; ") + (kind & ProgramKind::Lit ? "vec3 normal; " : "") +
            (isBand ? "vec4 rod; " : "") + (kind & ProgramKind::Textured ? "vec3 coordinates; " : "") +
            "PointColour; HoleBeside Body }\n";
    if (ProgramKind::ClipsAtCut(kind))
        define("ClipsAtCut", 1);
    constexpr std::uint32_t Caps = ProgramKind::Rims | ProgramKind::CapCount | ProgramKind::CapColour;
    // Lit surfaces that are cut, except for bands and for the programs that draw rims and caps.
    if (kind & ProgramKind::Cut && kind & ProgramKind::Lit && !(kind & Caps) && !isBand)
        define("TellsCorner", 1);
    // From here on the shaders take their numbers from the headers that C++ uses too, so that both
    // sides agree. A change there needs no change of the texts, as long as the type stays.
    define("FarthestCoordinate", FarthestCoordinate);
    define("SymbolSize", SymbolSize);
    define("SymbolNumbers", SymbolNumbers);

    // Colours and pieces
    define("OtherColour", LeafColours::Other);
    define("KeepsOpacity", LeafColours::KeepsOpacity);
    define("IsInwards", LeafColours::IsInwards);
    define("IsOfSolid", LeafColours::IsOfSolid);
    define("KeptByAll", LeafColours::KeptByAll);
    define("KeptByLines", LeafColours::KeptByLines);
    define("LentToLines", LeafColours::LentToLines);
    define("HasOpacity", LeafColours::HasOpacity);
    define("LentToFaces", Frame::LentToFaces);
    define("Highlight", Frame::Highlight);
    // The braces pick the overload for int and refuse at compile time a constant that doesn't fit.
    define("ColourShift", int{Piece::ColourShift});
    define("StartAtPoint", Piece::StartAtPoint);
    define("OfOutline", Piece::OfOutline);
    define("WallStep", InnerWall::Step);
    define("WallSteps", InnerWall::StepsOfRadius);
    define("WallStepsOfTwice", InnerWall::StepsOfTwice);
    define("SaddleStep", ShapePoint::SaddleStep);

    // Lines in one place
    const auto& weights = LinePrecedence::Weights;
    // The constructor of vec3 makes floats of all three, also of a weight that GetText writes as a
    // whole number.
    text += "const vec3 PrecedenceWeights = vec3(" + GetText(weights[0]) + ", " + GetText(weights[1]) + ", " +
            GetText(weights[2]) + ");\n";
    // GetPrecedence in Common reads both. A line in the foreground's colour differs from it by 0
    // and gets ForegroundPrecedence whole; others lose a share of it that grows with their
    // weighted difference.
    define("ForegroundPrecedence", LinePrecedence::OfForeground);
    define("HighlightPrecedence", LinePrecedence::OfHighlight);
    define("PartOfWires", LinePrecedence::PartOfWires);
    define("FinestDepth", LineDepths::Finest);
    define("PixelsOfHighlights", LineDepths::PixelsOfHighlights);
    define("StepsOfHighlights", LineDepths::StepsOfHighlights);
    define("PixelsUnderPrints", LineDepths::PixelsUnderPrints);
    define("PixelsOverEdges", LineDepths::PixelsOverEdges);
    define("MostUnderPrints", LineDepths::MostUnderPrints);
    define("CellSize", NearestDepths::CellSize);
    define("HairOfCuts", LineDepths::HairOfCuts);
    define("RoundingOfCuts", LineDepths::RoundingOfCuts);
    define("RiseOfCuts", LineDepths::RiseOfCuts);
    define("KeptMark", LineDepths::KeptMark);
    define("EdgeOfCut", LineDepths::EdgeOfCut);
    define("EndingWall", LineDepths::EndingWall);

    // Cuts
    text += "const float KeptFace = 0.75, GoneFace = 0.9;\n"; // among the directions of rims, which end at a half
    text += "const float MostLineWidth = 255;\n";             // that an opacity tells
    define("RimsAtOnce", ProgramKind::RimsAtOnce);
    // Worked out here, so the macro is a single number and no expression that would need brackets
    // where it is used: 8 rims at once would give 20.
    define("RimEnds", 2 * ProgramKind::RimsAtOnce + 4); // and a face in one of the planes
    if (isCrowd)
        define("CapCrowd", 1);
    if (isFolded)
        define("CapFolded", 1);
    define("CrowdCounts", 4096); // two share a number
    // Inverses below has to reach this number, and has eight entries because it also counts 0.
    define("MostSolids", 7);     // that are told apart by the sums of their numbers
    define("CutOrderBits", int{CutOrder::NumberBits});
    define("VolumeBitsLeftOut", int{CutOrder::BitsLeftOut});
    define("CutPrime", CutOrder::Prime);
    define("SolidIgnoresNormals", CutOrder::IgnoresNormals);
    define("SolidIsOpen", CutOrder::IsOpen);
    define("SolidIsInwards", CutOrder::IsInwards);
    // 0 has no inverse and merely fills the first place, so that the number itself is the index.
    text += "const uint Inverses[8] = uint[](0u"; // by the prime
    // Tries factors upwards until the product leaves the rest 1. Were the prime 11, the number 3
    // would get 4, as 12 % 11 is 1. The search relies on a prime above 7: with a divisor in common
    // there would be no inverse to find.
    for (std::uint32_t number = 1, inverse; number < 8; ++number) {
        for (inverse = 1; inverse * number % CutOrder::Prime != 1;)
            ++inverse;
        text += ", " + GetText(inverse);
    }
    text += ");\n";
    // Common goes behind the constants and the view block because its functions use both, for
    // example SymbolSize and `view`.
    return text + GetViewBlock() + Common;
}

// Declares the sampler `cuts` itself, so a shader that takes this text must not declare it again.
std::string GetRoomText()
{
    return RoomText;
}

} // namespace QRTInternal
