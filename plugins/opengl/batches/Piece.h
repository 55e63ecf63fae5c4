#pragma once

#include "opengl/meshes/Shape.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace QRTInternal {

/// Some corners of a shape in its place. The shaders read it from a texture, so that one call draws many shapes.
struct Piece
{
    static constexpr std::uint32_t MostCorners = 96, ColourShift = 8;

    /// Of a part of a line, for its pattern: the corner behind the first one of the line. 0: each stretch is a line.
    static constexpr std::uint32_t StartAtPoint = ~0u; ///< each point knows it
    static constexpr std::uint32_t OfOutline = ~1u;    ///< each stretch is a line, and shows from some places
    static std::uint32_t GetLineStart(const Shape& shape)
    {
        return shape.isOutline   ? OfOutline
               : shape.hasStarts ? StartAtPoint
               : shape.isOneLine ? shape.firstCorner + 1
                                 : 0;
    }

    Instance instance;
    std::uint32_t point;  ///< the shape's first one
    std::uint32_t corner; ///< the first one of the piece
    std::uint32_t count;  ///< of corners, and above it which of the leaf's colours it has
    std::uint32_t
        normal; ///< of all points: it lies before this corner; 0: each has its own. Of lines: see GetLineStart
    std::uint32_t kind = 0; ///< for who lists it; in the list its row of levels of detail

    /// Adds the pieces of a shape. `colour`: which of the leaf's colours it has.
    static void Cut(const Shape& shape, const Instance& instance, std::uint32_t colour, std::vector<Piece>& pieces);
    /// Cuts those from `first` on once more, where that leaves the card less to do. Answers the corners of the longest.
    static std::uint32_t Balance(std::vector<Piece>& pieces, std::size_t first);
};

/// Pieces that one call draws: a part of a list on the card, and what they are made of.
struct Pieces
{
    GLenum mode = GL_TRIANGLES;
    const CardPage *pointPage = nullptr, *cornerPage = nullptr;
    GLuint list = 0; ///< the texture
    std::uint32_t first = 0, count = 0;
    std::uint32_t cornerCount = 0; ///< of the longest one
    GLuint leaves = 0, frames = 0, colours = 0, materials = 0, levels = 0, areCut = 0;
    bool mayBeHighlighted = false; ///< some of them
};

} // namespace QRTInternal
