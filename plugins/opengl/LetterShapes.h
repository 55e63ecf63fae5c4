#pragma once

#include "opengl/card/GL.h"
#include "primitives2d/SheetLetters.h"

#include <array>
#include <map>
#include <span>
#include <vector>

struct QRT2DGeomTextPolylineList;

namespace QRTInternal {

/// The outlines of letters on the card, each once for a context, and the styles that letters have. The shader asks whether
/// a pixel lies inside, so that they are sharp at any zoom.
///
///     box | sixteen rows from the bottom, two to a texel: first edge, number of edges | sixteen columns from the left |
///     all edges in the same way | edges: both ends
class LetterShapes
{
public:
    LetterShapes();
    LetterShapes(const LetterShapes&) = delete;
    LetterShapes& operator=(const LetterShapes&) = delete;
    ~LetterShapes();

    std::uint32_t GetStart(std::uint32_t letter); ///< its first texel
    std::uint32_t GetNumber(const LetterStyle& style);
    void Send(); ///< what is new

    GLuint GetShapes() const { return _textures[Shapes]; }
    GLuint GetStyles() const { return _textures[Styles]; }

private:
    enum Table { Shapes, Styles, TableCount };
    using Texel = std::array<float, 4>;

    void Add(const QRT2DGeomTextPolylineList& outline);
    void AddBands(std::size_t start, std::size_t table, const std::vector<Texel>& edges, int axis);

    std::vector<std::uint32_t> _starts; ///< by the letters' numbers
    std::vector<Texel> _texels, _styles;
    std::map<std::array<float, 6>, std::uint32_t> _styleNumbers;
    std::size_t _sent[TableCount] = {};
    GLuint _buffers[TableCount] = {}, _textures[TableCount] = {};
};

} // namespace QRTInternal
