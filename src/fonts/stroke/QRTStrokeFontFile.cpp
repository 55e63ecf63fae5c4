/*
 * Turns the text file of a stroke font into glyph entries. StrokeFontReader goes through the file
 * once: ReadGrid has to come first, because the grid decides where the pen starts and whether
 * codes are followed by a box, and then ReadGlyph is called until it returns null. Each glyph is
 * drawn by adding up relative moves and is measured when it ends. ReadStrokeFontFile stores the
 * glyphs, gathers the extents of the font, and at last derives the default character and the
 * double-byte sets, which need all entries in place.
 */
#include "fonts/stroke/QRTStrokeFont.h"

#include "fonts/QRTFontResourceError.h"
#include "fonts/stroke/QRTStrokeGlyph.h"
#include "system/QRTFiles.h"
#include "system/QRTTokens.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdlib>
#include <fstream>
#include <memory>

// The file of a stroke font:
//
//     / comments
//     WIDTH TOP [word]            the grid; a word says that x counts from 0, not from the middle of the cell
//     $ 0041 DX DY DX DY …        a character and the moves of its pen; the first one only places it
//     DX DY 128 0 DX DY …         (128, 0) lifts the pen for the next move
//     ; comment                   ends the character, also on a line of moves

namespace {

constexpr int PenUp = 128; // as the x of a move

enum class Number { Read, TooLarge };

/// What is no number counts as 0.
Number ReadNumber(std::string_view word, int& value, int base = 10)
{
    // Set first because from_chars leaves the value alone when it fails, so that a word and a
    // number that is too large both end as 0.
    value = 0;
    // from_chars accepts a minus sign but no plus sign.
    if (word.starts_with('+'))
        word.remove_prefix(1);
    return std::from_chars(word.data(), word.data() + word.size(), value, base).ec == std::errc::result_out_of_range
               ? Number::TooLarge
               : Number::Read;
}

struct Grid
{
    int width = 0, top = 0;
    bool isVariable = false, isCentred = true;

    // Both halves are cut towards zero and stay symmetric: a width of 15 gives 7 and -7.
    int GetRight() const { return static_cast<int>(width * 0.5); }
    int GetLeft() const { return static_cast<int>(width * -0.5); }
};

class StrokeFontReader
{
public:
    StrokeFontReader(const std::string& path, const std::string& name, bool isLineLibrary)
        : _path(path), _name(name), _isLineLibrary(isLineLibrary), _stream(path)
    {
        if (!_stream.is_open())
            QRTThrow(QRTFontResourceError(FoInNotReadable), _path.c_str());
    }

    const Grid& ReadGrid();

    /// Null: there are no more.
    std::unique_ptr<QRTStrokeGlyph> ReadGlyph(char16_t& code);

private:
    template <class... Values>
    [[noreturn]] void Fail(QRTFontErrorCode code, const std::string& font, Values... values) const
    {
        QRTThrow(QRTFontResourceError(code), font.c_str(), _lineNumber, values...);
    }
    bool ReadLine();
    char16_t ReadCode(QRTTokens& words);
    bool DrawLine(QRTTokens& words);
    void Move(int dx, int dy);
    void Measure(QRTGlyph::GlyphBox& box) const;

    // References to the caller's strings, which must outlive the reader.
    const std::string& _path;
    const std::string& _name;
    const bool _isLineLibrary;
    std::ifstream _stream;
    std::string _line;
    int _lineNumber = 0;
    Grid _grid;

    // The glyph that is being drawn.
    std::unique_ptr<QRTStrokeGlyph> _glyph;
    // The two extremes follow the pen even when it is up, unlike the points of the glyph.
    int _x = 0, _y = 0, _rightmost = 0, _leftmost = 0;
    bool _isUp = true, _isStrokeOpen = false;
};

/// The next line that says something.
bool StrokeFontReader::ReadLine()
{
    while (QRTReadLine(_stream, _line)) {
        // Comments and blank lines are counted, too, so that errors name the line an editor shows.
        ++_lineNumber;
        if (!_line.starts_with('/') && _line.find_first_not_of(' ') != std::string::npos)
            return true;
    }
    return false;
}

const Grid& StrokeFontReader::ReadGrid()
{
    if (!ReadLine())
        Fail(FoSxIncompFont, _path);
    QRTTokens words(_line, " ");
    std::string_view width, top, rest;
    if (!words.Next(width) || !words.Next(top))
        Fail(FoSxIncompGrid, _path);
    for (const auto& [word, value] : {std::pair{width, &_grid.width}, std::pair{top, &_grid.top}})
        if (ReadNumber(word, *value) == Number::TooLarge)
            QRTThrow(QRTFontResourceError(FoSxInteger), _path.c_str(), std::string(word).c_str(), _lineNumber);
    // The word VARIABLE in place of the width was read as the number 0 above, so such a grid has
    // no cell width and passes the range check below.
    _grid.isVariable = width == "VARIABLE";
    _grid.isCentred = !words.Next(rest) || rest == "VARIABLE";
    // A centred grid has a width from 0 to 255, one that counts from 0 a width from -127 to 128.
    const int narrowest = _grid.isCentred ? 0 : -127, widest = _grid.isCentred ? 255 : 128;
    if (_grid.width < narrowest || _grid.width > widest)
        Fail(FoSxWidthLarge, _path);
    if (_grid.top < -128 || _grid.top > 127)
        Fail(FoSxTopLarge, _path);
    return _grid;
}

char16_t StrokeFontReader::ReadCode(QRTTokens& words)
{
    std::string_view word;
    if (!words.Next(word) || (word != "$" && word != "%"))
        Fail(FoSxDollar, _name);
    if (!words.Next(word) || word.size() != 4)
        Fail(FoSxCodeLength, _name);
    int code = 0;
    if (!std::isxdigit(static_cast<unsigned char>(word[0])))
        Fail(FoSxHexaCode, _name);
    ReadNumber(word, code, 16);
    // The four words are skipped but must be there, or the moves after them would be paired
    // wrongly.
    for (int i = 0; _grid.isVariable && i < 4; ++i) // a box that the moves tell as well
        if (!words.Next(word))
            Fail(FoSxVarDescr, _name);
    return static_cast<char16_t>(code);
}

std::unique_ptr<QRTStrokeGlyph> StrokeFontReader::ReadGlyph(char16_t& code)
{
    if (!ReadLine())
        return nullptr;
    _glyph = std::make_unique<QRTStrokeGlyph>();
    // The pen starts at the left side of the cell: for a width of 20 at -((10 + 10) / 2) = -10.
    // Where x counts from 0 it starts at 0.
    _x = _leftmost = _grid.isCentred ? -((_grid.GetRight() - _grid.GetLeft()) / 2) : 0;
    _y = _rightmost = 0;
    _isUp = true;
    _isStrokeOpen = false;

    QRTTokens words(_line, " ");
    code = ReadCode(words);
    bool isOpen = DrawLine(words);
    // A glyph goes on over lines until a semicolon or the end of the file. ReadLine overwrites the
    // line, hence new tokens for each.
    while (isOpen && ReadLine()) {
        QRTTokens more(_line, " ");
        isOpen = DrawLine(more);
    }
    Measure(_glyph->Box);
    return std::move(_glyph);
}

/// False: the glyph ends here.
bool StrokeFontReader::DrawLine(QRTTokens& words)
{
    std::string_view word;
    while (words.Next(word)) {
        if (word.starts_with(';'))
            return false;
        int dx, dy;
        ReadNumber(word, dx);
        // Both numbers of a move must stand on the same line.
        if (!words.Next(word) || word.starts_with(';'))
            Fail(FoSxPartialPair, _name);
        ReadNumber(word, dy);
        // Looked at before the range check, which 128 would fail.
        if (dx == PenUp) {
            if (dy != 0)
                Fail(FoSx128000, _name);
            // A lift needs a pen that is down, so neither two in a row nor one at the very start
            // of a glyph is accepted.
            if (_isUp)
                Fail(FoSxWrong128, _name);
            _isUp = true;
            _isStrokeOpen = false;
        } else {
            for (const int distance : {dx, dy})
                if (distance < -64 || distance > 63)
                    Fail(FoSxOutOfRange, _name, distance);
            Move(dx, dy);
        }
    }
    return true;
}

void StrokeFontReader::Move(int dx, int dy)
{
    constexpr std::size_t MaxPoints = 2048;
    constexpr int Furthest = 32767;
    const auto addPoint = [&] {
        // The limit holds for all strokes of a glyph together, and so the count of a single stroke
        // fits its 16 bits.
        if (_glyph->Points.size() == MaxPoints)
            Fail(FoSxTooMany, _name);
        _glyph->Points.push_back({static_cast<std::int16_t>(_x), static_cast<std::int16_t>(_y)});
        ++_glyph->StrokeSizes.back();
    };
    // A stroke begins with the first move that draws, at the place the pen had before it. From
    // (-10, 0) the moves "0 10 5 0 0 5" place the pen at (-10, 10), then open a stroke with that
    // point and (-5, 10), and add (-5, 15): one stroke of three points.
    if (!_isUp && !_isStrokeOpen) {
        _glyph->StrokeSizes.push_back(0);
        addPoint();
        _isStrokeOpen = true;
    }
    _x += dx;
    _y += dy;
    // Checked before a point is added, since the point keeps 16 bits of each coordinate.
    for (const int place : {_x, _y})
        if (std::abs(place) > Furthest)
            Fail(FoSxOutOfRange, _name, place);
    if (!_isUp)
        addPoint();
    // After a lift a single move goes without drawing; the next one draws again.
    _isUp = false;
    _rightmost = std::max(_rightmost, _x);
    _leftmost = std::min(_leftmost, _x);
}

void StrokeFontReader::Measure(QRTGlyph::GlyphBox& box) const
{
    constexpr double BlankPart = 0.6666; // of the cell
    const std::vector<QRTStrokeGlyph::Point>& points = _glyph->Points;
    // A glyph without strokes, such as a blank, gets a box that is never empty: a right side of 10
    // becomes 6 and a left side of -10 becomes -6, and narrow grids end at 1 and -1.
    if (points.empty()) {
        box.Top = std::max({_grid.top, 1, static_cast<int>(_grid.top * BlankPart)});
        box.Bottom = -1;
        box.Right = std::max(1, static_cast<int>(_grid.GetRight() * BlankPart));
        box.Left = std::min(-1, static_cast<int>(_grid.GetLeft() * BlankPart));
        return;
    }
    const auto [lowest, highest] = std::ranges::minmax(points, {}, &QRTStrokeGlyph::Point::y);
    const auto [leftmost, rightmost] = std::ranges::minmax(points, {}, &QRTStrokeGlyph::Point::x);
    box = {highest.y, lowest.y, rightmost.x, leftmost.x};
    if (_isLineLibrary) { // the gaps at the ends of a line pattern count
        box.Right = _rightmost;
        box.Left = _leftmost;
    }
}

/// Codes of the double-byte sets' symbols and users' characters, which are higher than Latin text.
bool IsOutsideOfLatin(char16_t code)
{
    // The upper byte decides: 0x2190 lies on page 0x21 and is left out of the Latin extents,
    // 0x0041 on page 0 counts.
    const int page = code >> 8;
    return (page >= 0x21 && page <= 0x27) || (page >= 0xF0 && page <= 0xF7);
}

} // namespace

void QRTStrokeFont::ReadStrokeFontFile()
{
    StrokeFontReader reader(_Path, _Name, _LineTypeLibrary);
    const Grid& grid = reader.ReadGrid();
    _CellTop = _Units = static_cast<std::int16_t>(grid.top);
    _CellBottom = 0;
    _CellRight = static_cast<std::int16_t>(grid.GetRight());
    _CellLeft = static_cast<std::int16_t>(grid.GetLeft());

    // Upper limits start far below and lower ones far above usual values, so that the first glyph
    // replaces them.
    _Extents = {-30000, 30000, -30000, 30000, -30000, 30000};
    const auto grow = [](std::int16_t& extent, int value, bool isUpper) {
        extent = static_cast<std::int16_t>(isUpper ? std::max<int>(extent, value) : std::min<int>(extent, value));
    };
    char16_t code = 0;
    while (std::unique_ptr<QRTStrokeGlyph> glyph = reader.ReadGlyph(code)) {
        // A repeated code is still read and checked in full, but changes neither the entry nor the
        // extents.
        if (GetGlyphEntry(code))
            continue; // the first one counts
        const QRTGlyph::GlyphBox& box = glyph->Box;
        grow(_Extents.Top, box.Top, true);
        grow(_Extents.Bottom, box.Bottom, false);
        grow(_Extents.Right, box.Right, true);
        grow(_Extents.Left, box.Left, false);
        if (!IsOutsideOfLatin(code)) {
            grow(_Extents.LatinTop, box.Top, true);
            grow(_Extents.LatinBottom, box.Bottom, false);
        }
        auto entry = std::make_unique<QRTGlyphEntry>();
        entry->Top = static_cast<std::int16_t>(box.Top);
        entry->Bottom = static_cast<std::int16_t>(box.Bottom);
        entry->Right = static_cast<std::int16_t>(box.Right);
        entry->Left = static_cast<std::int16_t>(box.Left);
        entry->Glyph = std::move(glyph);
        SetGlyphEntry(code, std::move(entry));
    }
    // Both steps look at the finished entries and so come after the loop.
    ChooseDefaultCharacter();
    FindDoubleByteSets();
}

void QRTStrokeFont::ChooseDefaultCharacter()
{
    const auto choose = [this](char16_t code) {
        const QRTGlyphEntry* entry = GetGlyphEntry(code);
        if (entry) {
            _DefaultCharCode = code;
            // The entry goes on owning the glyph; this pointer is valid as long as the entry
            // stays.
            _DefaultGlyph = entry->Glyph.get();
        }
        return entry != nullptr;
    };
    // The underscore is preferred, then the first character there is from the blank to the tilde.
    // A font with none of these is refused.
    if (choose(u'_'))
        return;
    for (char16_t code = u' '; code <= u'~'; ++code)
        if (choose(code))
            return;
    QRTThrow(QRTFontResourceError(FoInNoDefaultChar), _Path.c_str());
}
