/*
 * Collects what shaders need to draw letters in two growing tables of texels, one for shapes and
 * one for styles, and copies them to buffers. GetStart and GetStartOnScreen add a letter when it
 * is first asked for, and the GetNumber methods do the same for styles and steps. Send then
 * uploads what was appended since its last call, so it has to come after them and before drawing.
 * BeginFrame may empty the styles, but shapes stay as long as the object.
 */
#include "opengl/meshes/LetterShapes.h"

#include "fonts/GlyphFilling.h"
#include "fonts/LetterTable.h"
#include "opengl/batches/Painter.h"
#include "opengl/gl/BufferTexture.h"
#include "opengl/shaders/SheetShaders.h"
#include "support/QRTCharacterFont.h"
#include "window/QRTScreenFont.h"

#include <algorithm>

namespace QRTInternal {

LetterShapes::LetterShapes()
{
    glGenBuffers(TableCount, _buffers);
    glGenTextures(TableCount, _textures);
}

LetterShapes::~LetterShapes()
{
    glDeleteBuffers(TableCount, _buffers);
    glDeleteTextures(TableCount, _textures);
}

bool LetterShapes::BeginFrame()
{
    constexpr std::size_t Many = 1 << 16;
    // The first frame that had any styles gives the measure for how many are needed at once.
    if (_isFirstFrame && !_styles.empty()) {
        _isFirstFrame = false;
        _neededStyles = _styles.size();
    }
    // Sizes are in texels: if the first frame took 10000, the styles are dropped above 20000 +
    // 65536 = 85536.
    if (_styles.size() <= 2 * _neededStyles + Many)
        return false;
    _styles = {};
    // Both maps hold numbers into _styles, so they have to go with it.
    _styleNumbers.clear();
    _stepNumbers.clear();
    // Without this, Send would take new styles for sent ones as soon as there were as many as
    // before.
    _sent[Styles] = _room[Styles] = 0;
    _isFirstFrame = true;
    return true;
}

std::uint32_t LetterShapes::GetStart(std::uint32_t letter)
{
    // Starts are indexed by the letter's number, so letters before it are added as well: with 3
    // known, asking for number 5 adds 3, 4 and 5.
    while (_starts.size() <= letter) {
        _starts.push_back(static_cast<std::uint32_t>(_texels.size()));
        Add(LetterTable::Get().GetOutline(static_cast<std::uint32_t>(_starts.size() - 1)));
    }
    return _starts[letter];
}

void LetterShapes::Add(const QRT2DGeomTextPolylineList& outline)
{
    std::vector<Texel> edges;
    Texel box = {0, 0, 0, 0}; // nothing to draw
    const QRTMathPoint2Df* point = outline.Points.data();
    for (const std::uint32_t size : outline.ContourSizes) {
        // Written as i + 1 < size, because size - 1 would wrap around for an empty contour. The
        // last point isn't joined to the first, so 4 points give 3 edges.
        for (std::uint32_t i = 0; i + 1 < size; ++i)
            edges.push_back({point[i].x, point[i].y, point[i + 1].x, point[i + 1].y});
        point += size;
    }
    if (!outline.Points.empty()) {
        box = {outline.Points[0].x, outline.Points[0].y, outline.Points[0].x, outline.Points[0].y};
        for (const QRTMathPoint2Df& p : outline.Points)
            box = {std::min(box[0], p.x), std::min(box[1], p.y), std::max(box[2], p.x), std::max(box[3], p.y)};
    }

    const std::size_t start = _texels.size();
    _texels.push_back(box);
    // Room for the table of bands, which AddBands fills in at the end, when it knows where their
    // edges went.
    _texels.resize(start + 1 + LetterBands); // rows, then columns
    QRT2DGeomTextTriPrimitiveList filled;
    FillBetweenStrokes(outline, filled);
    const std::vector<QRTMathPoint2Df>& corners = filled.Vertices;
    // Where the list of all edges begins, counted from the letter's first texel, as all its
    // offsets are. It follows the box, the bands and this texel itself: with 16 bands that is 18,
    // and with 10 edges the triangles begin at 28.
    const std::size_t all = _texels.size() + 1 - start;
    _texels.push_back({static_cast<float>(all), static_cast<float>(edges.size()),
                       static_cast<float>(all + edges.size()), static_cast<float>(corners.size() / 3)});
    _texels.insert(_texels.end(), edges.begin(), edges.end());
    for (std::size_t i = 0; i < corners.size(); i += 3) {
        _texels.push_back({corners[i].x, corners[i].y, corners[i + 1].x, corners[i + 1].y});
        _texels.push_back({corners[i + 2].x, corners[i + 2].y, 0, 0});
    }
    // Axis 1 sorts by y into rows, axis 0 by x into columns.
    AddBands(start, start + 1, edges, 1);
    AddBands(start, start + 1 + LetterBands / 2, edges, 0);
}

/// Sorts the edges by one of their coordinates.
void LetterShapes::AddBands(std::size_t start, std::size_t table, const std::vector<Texel>& edges, int axis)
{
    // Copied before the loop, which makes _texels grow and may move it.
    const float lowest = _texels[start][axis], size = (_texels[start][2 + axis] - lowest) / LetterBands;
    for (int band = 0; band < LetterBands; ++band) {
        // A little more, so that no rounding loses an edge
        const float bottom = lowest + (static_cast<float>(band) - 0.01f) * size,
                    top = lowest + (static_cast<float>(band) + 1.01f) * size;
        const std::size_t first = _texels.size();
        // Each band gets its own copies of the edges that touch it, so that a shader reads them in
        // one run. A long edge is therefore there several times.
        for (const Texel& edge : edges)
            if (std::max(edge[axis], edge[2 + axis]) >= bottom && std::min(edge[axis], edge[2 + axis]) <= top)
                _texels.push_back(edge);
        // Taken only now, since push_back may have moved the texels. Band 5 goes to the third
        // texel of the table, into its last two numbers.
        Texel& entry = _texels[table + static_cast<std::size_t>(band) / 2];
        entry[band % 2 * 2] = static_cast<float>(first - start);
        entry[band % 2 * 2 + 1] = static_cast<float>(_texels.size() - first);
    }
}

std::uint32_t LetterShapes::GetNumber(const LetterStyle& style)
{
    const float* const m = style.matrix;
    const std::array<float, 6> key = {m[0], m[1], m[2], m[3], style.height, static_cast<float>(style.when)};
    // Numbers count pairs of texels and are shared with the steps. What is added must therefore
    // come in whole pairs, or the next number would point into the middle of something else.
    const auto [known, isNew] = _styleNumbers.try_emplace(key, static_cast<std::uint32_t>(_styles.size() / 2));
    if (isNew) {
        _styles.push_back({m[0], m[1], m[2], m[3]});
        _styles.push_back({key[4], key[5], 0, 0});
    }
    return known->second;
}

std::uint32_t LetterShapes::GetNumber(const ScreenSteps& steps)
{
    const auto [known, isNew] = _stepNumbers.try_emplace(steps, static_cast<std::uint32_t>(_styles.size() / 2));
    // Two sizes fill a texel, so their count has to be even.
    for (std::size_t i = 0; isNew && i < steps.ofSizes.size(); i += 2)
        _styles.push_back({steps.ofSizes[i].x, steps.ofSizes[i].y, steps.ofSizes[i + 1].x, steps.ofSizes[i + 1].y});
    return known->second;
}

std::uint32_t LetterShapes::GetStartOnScreen(char32_t letter, const QRTCharacterFont& font)
{
    static_assert(ScreenSizes == QRTCharacterFont::FontCount && ScreenBarHeight == QRTCharacterFont::BarHeight);
    const std::size_t start = _texels.size();
    const auto [known, isNew] = _screenStarts.try_emplace(letter, static_cast<std::uint32_t>(start));
    if (!isNew)
        return known->second;
    // Headers for all sizes come first, filled with zeros. A size whose font is missing or lacks
    // the letter keeps them, and so has a width and height of 0.
    _texels.resize(start + 2 * QRTCharacterFont::FontCount);
    for (int i = 0; i < QRTCharacterFont::FontCount; ++i)
        if (QRTGlyphPicture picture; font.GetScreenFont(i) && font.GetScreenFont(i)->GetGlyph(letter, picture))
            AddPixels(picture, start, start + 2 * static_cast<std::size_t>(i));
    return known->second;
}

// Takes the header as an index, not a reference, because the texels grow below.
void LetterShapes::AddPixels(const QRTGlyphPicture& letter, std::size_t start, std::size_t header)
{
    _texels[header] = {static_cast<float>(letter.left), static_cast<float>(letter.bottom),
                       static_cast<float>(letter.width), static_cast<float>(letter.height)};
    // The bits are appended next, so the present end is where they begin.
    _texels[header + 1] = {static_cast<float>(_texels.size() - start), 0, 0, 0};
    const auto pixels = static_cast<std::size_t>(letter.width * letter.height);
    std::vector<std::uint32_t> numbers((pixels + BitsOfNumber - 1) / BitsOfNumber);
    // Any coverage above 0 sets the bit. Pixels are counted through all rows without a break: the
    // one in column 3 of row 2, at a width of 10, is number 23.
    for (std::size_t i = 0; i < pixels; ++i)
        if (letter.coverage[i])
            numbers[i / BitsOfNumber] |= 1u << i % BitsOfNumber;
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        if (i % 4 == 0)
            _texels.emplace_back();
        // A float holds whole numbers exactly only up to 24 bits, so BitsOfNumber must not exceed
        // that.
        _texels.back()[i % 4] = static_cast<float>(numbers[i]);
    }
}

void LetterShapes::Send()
{
    // In the order of the enum Table, whose values index the buffers, textures and sizes.
    const std::vector<Texel>* const tables[] = {&_texels, &_styles};
    for (int i = 0; i < TableCount; ++i) {
        const std::vector<Texel>& texels = *tables[i];
        // Tables only grow until BeginFrame empties one, so an equal size means that nothing is
        // new.
        if (_sent[i] == texels.size())
            continue;
        constexpr std::size_t Size = sizeof(Texel);
        glBindBuffer(GL_COPY_WRITE_BUFFER, _buffers[i]);
        // The new storage is empty, so everything is sent again. Doubling makes that rare: 250
        // texels in a room of 200 get one of 500.
        if (texels.size() > _room[i]) {
            _room[i] = 2 * texels.size();
            _sent[i] = 0;
            glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(_room[i] * Size), nullptr, GL_STATIC_DRAW);
            ShowBuffer(_textures[i], GL_RGBA32F, _buffers[i]);
        }
        glBufferSubData(GL_COPY_WRITE_BUFFER, static_cast<GLintptr>(_sent[i] * Size),
                        static_cast<GLsizeiptr>((texels.size() - _sent[i]) * Size), texels.data() + _sent[i]);
        _sent[i] = texels.size();
    }
}

} // namespace QRTInternal
