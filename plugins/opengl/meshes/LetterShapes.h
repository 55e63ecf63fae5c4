#pragma once

#include "opengl/gl/GL.h"
#include "primitives2d/SheetLetters.h"

#include <array>
#include <map>
#include <span>
#include <unordered_map>
#include <vector>

struct QRT2DGeomTextPolylineList;
struct QRTGlyphPicture;
class QRTCharacterFont;

namespace QRTInternal {

/// The outlines of letters on the card, each once for a context, and the styles that letters have. The shader asks whether
/// a pixel lies inside, so that they are sharp at any zoom.
///
///     box | sixteen rows from the bottom, two to a texel: first edge, number of edges | sixteen columns from the left |
///     all edges, and what they fill as strokes, in the same way | edges: both ends | triangles between strokes: two texels each
///
/// Letters of the screen are pixels, in each size of their font. Two texels for each: left, bottom, width, height | where its
/// bits begin, a row after the other from the bottom, BitsOfNumber in each number
class LetterShapes
{
public:
    LetterShapes();
    LetterShapes(const LetterShapes&) = delete;
    LetterShapes& operator=(const LetterShapes&) = delete;
    ~LetterShapes();

    /// Texts that turn or grow have other styles in each frame. True: there are so many old ones that all numbers of styles and
    /// steps begin anew.
    bool BeginFrame();

    std::uint32_t GetStart(std::uint32_t letter);                                  ///< its first texel
    std::uint32_t GetStartOnScreen(char32_t letter, const QRTCharacterFont& font); ///< the same
    std::uint32_t GetNumber(const LetterStyle& style);
    std::uint32_t GetNumber(const ScreenSteps& steps); ///< among the styles
    void Send();                                       ///< what is new

    GLuint GetShapes() const { return _textures[Shapes]; }
    GLuint GetStyles() const { return _textures[Styles]; }

private:
    enum Table { Shapes, Styles, TableCount };
    using Texel = std::array<float, 4>;

    void Add(const QRT2DGeomTextPolylineList& outline);
    void AddPixels(const QRTGlyphPicture& letter, std::size_t start, std::size_t header);
    void AddBands(std::size_t start, std::size_t table, const std::vector<Texel>& edges, int axis);

    std::vector<std::uint32_t> _starts; ///< by the letters' numbers
    std::vector<Texel> _texels, _styles;
    std::map<std::array<float, 6>, std::uint32_t> _styleNumbers;
    std::unordered_map<char32_t, std::uint32_t> _screenStarts;
    std::unordered_map<ScreenSteps, std::uint32_t, ScreenSteps::Hash> _stepNumbers;
    std::size_t _neededStyles = 0; ///< as many as the first frame took
    bool _isFirstFrame = true;
    std::size_t _sent[TableCount] = {}, _room[TableCount] = {};
    GLuint _buffers[TableCount] = {}, _textures[TableCount] = {};
};

} // namespace QRTInternal
