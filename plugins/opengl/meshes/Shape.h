#pragma once

#include "opengl/gl/GL.h"
#include "opengl/shaders/View.h"

#include <cstdint>

namespace QRTInternal {

struct CardPage;

/// A shape in its place, as the shaders read it: numbers of its matrix and of the frame that this stands in, and the
/// colour's bytes, red lowest, then green, blue, alpha.
struct Instance
{
    std::uint32_t leaf, frame, colour;

    bool operator==(const Instance&) const = default;
};

/// The same where the colour stays on the card too, or is one for all.
struct LeafPlace
{
    std::uint32_t leaf, frame;
};
struct LeafColours
{
    static constexpr std::uint32_t Count = 3;
    std::uint32_t bytes[Count];
    std::uint32_t material; ///< a row of the table of materials

    // Which one a piece shows
    static constexpr std::uint32_t Other = Count; ///< none of them: it brings its own
    static constexpr std::uint32_t KeepsOpacity =
        4;                                        ///< beside it: the opacity is the piece's own, whoever lends a colour
    static constexpr std::uint32_t IsInwards = 8; ///< the same: its normals point into its solid

    // Beside it, who keeps these colours although a group lends its own; see Frame. And whether the edges show them, too
    static constexpr std::uint32_t KeptByAll = 1u << 31, KeptByLines = 1u << 30, LentToLines = 1u << 29;
    static constexpr std::uint32_t HasOpacity = 1u << 28; ///< the same: that of all its colours is kept
};

/// What leaves stand in: the way into the eye's frame, and a colour that is forced on all of them.
struct Frame
{
    WayToEye toEye; ///< behind its centre stands the opacity that glass is lent, from 1 on. 0: none
    /// What has an opacity of its own keeps that. Highlighted leaves keep all, and with the second one lines to which a bag
    /// lends theirs.
    static constexpr float Lent = -2, LentToMost = -3, LentToFaces = -1.5f; ///< the last one: not to borders of cuts
    static constexpr float Highlight = -1.75f;                              ///< of glass. That of others is forced
    View::Four colour = {0, 0, 0, -1}; ///< its bytes, and behind them one of these. -1: none

    void LendOpacity(float byte) { toEye.center[3] = 1 + byte; }
    void LendOpacityOf(const Frame& other) { toEye.center[3] = other.toEye.center[3]; }
    bool LendsOpacity() const { return toEye.center[3] > 0; }
    float GetOpacity() const { return toEye.center[3] - 1; }

    bool LendsColour(std::uint32_t bytes) const
    {
        const auto isSame = [&](int i) { return colour[i] == static_cast<float>(bytes >> 8 * i & 0xFF); };
        return colour[3] != -1 && isSame(0) && isSame(1) && isSame(2);
    }
    bool LendsTo(std::uint32_t owner) const ///< as LeafColours tell it
    {
        return colour[3] < -1 && owner < (colour[3] == LentToMost ? LeafColours::KeptByLines : LeafColours::KeptByAll);
    }
    bool LendsToBorders(std::uint32_t owner) const ///< or the leaf's own bag does
    {
        return colour[3] >= 0 ||
               (colour[3] < -1 && owner < LeafColours::KeptByLines ? colour[3] != LentToFaces
                                                                   : (owner & LeafColours::LentToLines) != 0);
    }

    bool IsHighlighted(std::uint32_t owner) const
    {
        return colour[3] >= 0 || colour[3] == Highlight || owner >= LeafColours::KeptByAll;
    }

    bool operator==(const Frame&) const = default;
};

/// How surfaces answer the light. The colours hold their coefficients; 1 behind them: times the leaf's colour.
struct MaterialRow
{
    View::Four ambient, diffuse, specular; ///< behind the last one the shininess
    View::Four shares; ///< opacity, and the coefficients of the first two colours, for highlighted leaves

    bool operator==(const MaterialRow&) const = default;
};

/// For what only some levels of detail show.
struct LevelRow
{
    View::Four sphere; ///< for which the level is chosen, in the frame of the shape
    View::Four sags;   ///< shown where a deviation from the first one on, and below the second, can't be seen
};

/// Many instances at once, in buffers of the card: a part of a list, and the textures that hold matrices and colours.
struct Places
{
    GLuint instances = 0; ///< of LeafPlace
    std::uint32_t first = 0, count = 0;
    GLuint leaves = 0, frames = 0, colours = 0, materials = 0; ///< 0 at the end: the look tells
    std::uint32_t colour = LeafColours::Other;                 ///< which of each leaf's colours
    GLuint levels = 0;                                         ///< 0: all levels of detail show it
    std::uint32_t level = 0;                                   ///< its row there
    GLuint areCut = 0;                                         ///< by planes
    bool mayBeHighlighted = false;                             ///< some of them
};

/// A point of a shape, as the card keeps it. Without a normal the surface is lit as it lies. Free lines that bend have the way to the skin
/// that they may follow in its place: their stretches lie as far under it, at most.
///
/// Where an outline runs on a saddle the ends of its edge have a point behind them that holds a SaddleEdge. They tell by their last
/// number, from -1 to 1, that it is there: it is shifted by a step for the first one and by two for the second one.
struct ShapePoint
{
    static constexpr int SaddleStep = 4;

    float place[3], normal[3], coordinates[2];
};

/// What each point of a shape tells beside its place.
struct PointContent
{
    bool hasTints = false;       ///< four numbers more for each point, staged with it
    bool hasCoordinates = false; ///< of a texture
    bool hasNormal = false;      ///< one for all points; it lies before the corners too, in their page
    float normal[3] = {0, 0, 0};
    bool hasStarts = false;  ///< each point knows where its line begins: in place of the normal
    bool hasColours = false; ///< each point its own, in place of the coordinates
};

/// What one call draws: points, and numbers of them for the corners of triangles or the ends of lines.
struct Shape : PointContent
{
    static constexpr std::uint32_t None = ~0u;

    GLenum mode = GL_TRIANGLES;                                 ///< GL_TRIANGLES, GL_LINES or GL_POINTS
    const CardPage *pointPage = nullptr, *cornerPage = nullptr; ///< null: the painter staged them
    std::uint32_t firstPoint = 0, firstCorner = None;           ///< in their pages. None: the points follow each other
    std::uint32_t count = 0;                                    ///< of corners
    bool isOneLine = false;                                     ///< its pattern goes on from corner to corner
    bool isOutline = false; ///< its lines show where one of two normals faces the eye, see DrawnLines::Beside
    bool isLit = false; ///< lines: as the faces for which they stand, see BodyLine. Triangles: see ProgramKind::Band
    std::array<float, 2> opacity = {1, 0}; ///< of an outline, see DrawnLines
    std::uint32_t kept[2] = {0, 0};        ///< keys of what is kept of it, for who lists it; 0: nothing
    std::uint32_t order = 0;               ///< surfaces whose order is free are drawn by it

    static constexpr std::uint32_t NormalSize = 3; ///< in corners
};

/// How the texel of a picture changes a surface.
enum class TextureRule : std::int32_t {
    Replace,     ///< its colour in place of the surface's, whose opacity stays
    Modulate,    ///< its colour times the surface's, whose opacity stays
    ModulateAll, ///< with its opacity
    ReplaceAll,
    Reflection, ///< it covers the view, and shows through wherever the surface is seen
    Tinge,   ///< of highlighted surfaces: half its colour and half theirs, so that both are told; their opacity stays
    TingeAll ///< with its opacity
};

/// Whether surfaces are opaque in some places and not in others.
constexpr bool TakesOpacity(TextureRule rule)
{
    return rule == TextureRule::ModulateAll || rule == TextureRule::ReplaceAll || rule == TextureRule::TingeAll;
}

/// The colours hold their coefficients; 1 behind them: times the leaf's colour.
struct SurfaceLook
{
    View::Four ambient = {0.3f, 0.3f, 0.3f, 1}, diffuse = {0.8f, 0.8f, 0.8f, 1};
    View::Four specular = {0, 0, 0, 1}; ///< and the shininess
    float opacity = 1;
    bool isHighlighted = false; ///< it is never quite dark
    bool isClosed = false;      ///< of a body whose cuts are closed
    bool isPrint = false;       ///< in views of lines: it hides none of the part on which it lies, see LineDepths
    bool isCutFace = false;     ///< of ClosingFaces: in the depth of its plane, nearer by its first coordinate in steps
    GLenum filling = GL_FILL;   ///< GL_FILL, GL_LINE or GL_POINT

    bool operator==(const SurfaceLook&) const = default;
};

/// Of a picture that lies on a surface.
struct PictureLook
{
    GLuint picture = 0, sampler = 0; ///< 0: the texture's own way
    TextureRule rule = TextureRule::Modulate;
    bool isSmoothLetter = false;           ///< it has as many samples of a pixel as its picture's opacity tells
    float mostPlaces = 1;                  ///< of the picture in a pixel, where the face slants
    std::array<float, 2> repeats = {0, 0}; ///< 1: the picture goes on beyond its end, to the right or upwards
    bool reflects = false;                 ///< the surroundings, to whose frame the next one leads
    /// From the eye's frame, or the pixels of a reflection, to the coordinates, for points as rows.
    float pictureFrame[16] = {};

    bool operator==(const PictureLook&) const = default;
};

/// Of lines and markers.
struct LineLook
{
    static constexpr std::uint16_t Solid = 0xffff;
    static constexpr float Wide = 1.5f; ///< those above ask the face at their middle

    float width = 1;                      ///< pixels
    std::uint16_t pattern = Solid;        ///< its bits
    bool runsOn = false;                  ///< the pattern: from one short line of a shape to the next
    float patternRatio = 1;               ///< pixels of a bit
    std::array<float, 2> fading = {1, 0}; ///< the opacity of an outline, see DrawnLines
    std::uint32_t symbol = 0;

    bool operator==(const LineLook&) const = default;
};

/// How shapes look. Those that differ in it are drawn by calls of their own.
struct Look : SurfaceLook, PictureLook, LineLook
{
    std::uint32_t kind = 0; ///< bits of ProgramKind, without those that follow from the view

    bool operator==(const Look&) const = default;
};

} // namespace QRTInternal
