#pragma once

#include "opengl/card/GL.h"
#include "opengl/card/View.h"

#include <cstdint>

namespace QRTInternal {

/// A shape in its place, as the shaders read it: numbers of its matrix and of the frame that this stands in, and the
/// colour's bytes, red lowest, then green, blue, alpha.
struct Instance
{
    std::uint32_t leaf, frame, colour;
};

/// A piece of a shape in its place, where the order shows: some of the corners that were staged.
struct PieceInstance
{
    static constexpr std::uint32_t MostCorners = 96, CountShift = 25;

    Instance instance;
    std::uint32_t corners; ///< the first one, and above it their count
};

/// The same where the colour stays on the card too, or is one for all.
struct LeafPlace
{
    std::uint32_t leaf, frame;
};
struct LeafColours
{
    static constexpr std::uint32_t Count = 4;
    std::uint32_t bytes[Count];
};

/// Many instances at once, in buffers of the card: a part of a list, and the textures that hold matrices and colours.
struct Places
{
    static constexpr int OneColour = -1;

    GLuint instances = 0; ///< of LeafPlace
    std::uint32_t first = 0, count = 0;
    GLuint leaves = 0, frames = 0, colours = 0;
    int colour = OneColour; ///< which of each leaf's colours
};

/// What one call draws: where its points and indices lie. A buffer with the name 0 is what the painter staged.
struct Shape
{
    static constexpr std::uint32_t None = ~0u;

    GLenum mode = GL_TRIANGLES;
    GLuint points = 0, indices = 0;
    std::uint32_t count = 0; ///< of indices, or of points when there are none
    // Where they start, in bytes
    std::uint32_t places = 0, normals = None, coordinates = None, tints = None, firstIndex = None;
    float normal[3] = {0, 0, 0}; ///< of all points, while they have none of their own; 0: as the surface lies
    std::uint64_t order = 0;     ///< shapes whose order is free are drawn by it
    std::uint32_t firstCorner = 0, cornerCount = 0; ///< the same triangles as the painter staged them; 0: it did not
};

/// How the texel of a picture changes a surface.
enum class TextureRule : std::int32_t {
    Replace,     ///< its colour in place of the surface's, whose opacity stays
    Modulate,    ///< its colour times the surface's, whose opacity stays
    ModulateAll, ///< with its opacity
    ReplaceAll
};

/// How shapes look. Those that differ in it are drawn by calls of their own.
struct Look
{
    std::uint32_t kind = 0; ///< bits of ProgramKind, without those that follow from the view

    // Surfaces. The colours hold their coefficients; 1 behind them: times the leaf's colour.
    View::Four ambient = {0.3f, 0.3f, 0.3f, 1}, diffuse = {0.8f, 0.8f, 0.8f, 1};
    View::Four specular = {0, 0, 0, 1}; ///< and the shininess
    float opacity = 1;
    GLuint picture = 0, sampler = 0; ///< 0: the texture's own way
    TextureRule rule = TextureRule::Modulate;
    bool reflects = false;
    float pictureFrame[16] = {}; ///< from the eye's frame to the coordinates, for points as rows

    // Lines and markers
    static constexpr std::uint16_t Solid = 0xffff;
    float width = 1;                                 ///< pixels
    std::uint16_t pattern = Solid, patternRatio = 1; ///< pixels of a bit
    std::uint32_t symbol = 0;

    bool operator==(const Look&) const = default;
};

} // namespace QRTInternal
