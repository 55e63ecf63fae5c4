/*
 * Turns a string into letters with a place and a matrix each, and into a frame that describes the
 * whole text. LayOutText picks the font for the version, locks it and drives a TextLine. That
 * walks the text once, measuring each letter and moving a pen along the path, with origins counted
 * from the start of the text. Only when the total length and the extreme heights are known can
 * Frame align the text, so it moves the stored letters to their final place afterwards. Directions
 * come from the two angles and the path, and the same code serves rows and columns.
 */
#include "fonts/TextLayout.h"

#include "fonts/LetterCell.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/QRTFont.h"
#include "system/QRTCodePage.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <mutex>

namespace QRTInternal {

namespace {

QRTMathVector2Df GetDirection(float angle)
{
    return {std::cos(angle), std::sin(angle)};
}

// Used both as the code of a character beyond 16 bits and as the neighbour of the last letter.
constexpr char16_t MissingCharacter = 0;

bool IsControl(char32_t code)
{
    return code < 0x20 || (code >= 0x7F && code < 0xA0);
}

/// From font units to those of the text.
struct LetterScale
{
    // Divides the text height by the font's units, or by 100 if it reports none, which also avoids
    // dividing by zero. Height 5 with 1000 units and a width ratio of 0.8 gives y = 0.005 and x =
    // 0.004.
    LetterScale(const QRTFont& font, const QRT2DGeomTextAttributeSet& attributes)
    {
        constexpr float UnitsOfNoFont = 100;
        const float units = font.GetUnits() ? static_cast<float>(font.GetUnits()) : UnitsOfNoFont;
        y = attributes.Height / units;
        x = y * attributes.WidthRatio;
    }
    LetterScale(const QRT2DGeomTextAttributeSet& attributes) : x(attributes.ScaleX), y(attributes.ScaleY) {}

    float x, y;
};

/// Where the text begins, from its position, along the baseline and along the upright strokes.
QRTMathVector2Df Align(const QRT2DGeomTextAttributeSet& attributes, const QRT2DGeomTextBoundingBox& frame)
{
    enum Horizontal { Left, Centre, Right };
    enum Vertical { Top, Reference, Middle, Baseline, Bottom };
    const bool isColumn = IsColumn(attributes.Path);
    const float shares[] = {0, 0.5f, 1}; // of the length that stands before the position
    const int horizontal = attributes.HorizontalAlignment;
    // Any value but Centre and Right counts as Left; the test also keeps the index within the
    // array.
    const float before = horizontal == Centre || horizontal == Right ? shares[horizontal] : 0;
    // Columns stand centred on their start, texts to the left end there.
    const float start = isColumn ? 0.5f : attributes.Path == ToTheLeft ? 1.0f : 0.0f;

    float up = 0;
    // Downwards the text starts at the top edge of its first cell, so the start must go up by
    // whatever is to stand above the position. On the other paths it starts on a baseline.
    if (attributes.Path == Down)
        switch (attributes.VerticalAlignment) {
        case Top:
            up = 0;
            break;
        case Reference:
            up = frame.Top - frame.Reference;
            break;
        case Middle:
            up = frame.ExtentHeight / 2;
            break;
        case Bottom:
            up = frame.ExtentHeight;
            break;
        default:
            // Puts the last letter's baseline on the position. With a column 30 long and a last
            // bottom of -2, Top is 28, and that baseline lies 28 below the start.
            up = frame.Top;
        }
    else
        switch (attributes.VerticalAlignment) {
        // Top, Bottom and the others are heights over the baseline, so taking one off brings that
        // line to the position. Baseline has no case and keeps the 0.
        case Top:
            up = -frame.Top;
            break;
        case Reference:
            up = -frame.Reference;
            break;
        case Middle:
            up = -frame.Middle;
            break;
        case Bottom:
            up = -frame.Bottom;
            break;
        }
    // A centred row to the right of length 10 starts at (0 - 0.5) * 10 = -5. The same row to the
    // left starts at (1 - 0.5) * 10 = 5 and runs back over the position.
    return {(start - before) * frame.Length, up};
}

// Needs Start, Length, Bottom, Reference and ExtentHeight to be set. Rows get a box from the
// baseline up to Reference, so what hangs below the baseline lies outside it; columns get their
// full extent, half a Length to each side of the start. The order of corners depends on the path:
// with an upright axis, Down begins at the top right, Up at the bottom left, and a row at its
// start on the baseline.
void FillCorners(int path, QRTMathVector2Df base, QRTMathVector2Df axis, QRT2DGeomTextBoundingBox& frame)
{
    const QRTMathVector2Df along = base * frame.Length,
                           up = axis * (IsColumn(path) ? frame.ExtentHeight : frame.Reference);
    QRTMathPoint2Df* corners = frame.Corners;
    switch (path) {
    case Down:
        corners[0] = frame.Start + along * 0.5f;
        corners[1] = corners[0] - up;
        corners[2] = corners[1] - along;
        corners[3] = corners[2] + up;
        break;
    case Up:
        corners[0] = frame.Start + axis * frame.Bottom - along * 0.5f;
        corners[1] = corners[0] + up;
        corners[2] = corners[1] + along;
        corners[3] = corners[2] - up;
        break;
    default:
        corners[0] = frame.Start;
        corners[1] = path == ToTheLeft ? frame.Start - along : frame.Start + along;
        corners[2] = corners[1] + up;
        corners[3] = corners[0] + up;
    }
    // The fifth point repeats the first, so that the corners form a closed line.
    corners[4] = corners[0];
}

/// The letters of a text, set one behind the other along its path.
class TextLine
{
public:
    // Members are initialized in the order of their declaration, so _path must stay declared
    // before _isColumn. The font, the attributes and the letters are held by reference and must
    // outlive this object.
    TextLine(QRTFont& font, const QRT2DGeomTextAttributeSet& attributes, std::vector<PlacedLetter>& letters)
        : _font(font),
          _attributes(attributes),
          _path(attributes.Path),
          _isColumn(IsColumn(_path)),
          _directions(GetTextDirections(attributes)),
          _letters(letters)
    {}

    // Call Set once and then Frame, which needs at least one letter. Set empties the letters but
    // not the pen and the extremes, so each text needs an object of its own.
    void Set(std::u16string_view text);
    void Frame(QRT2DGeomTextBoundingBox& frame);

private:
    /// What a letter takes, in the units of the text.
    struct Room
    {
        float top, bottom, left, right;
        float excess; ///< over the height of the font
        float shift;  ///< from where its cell begins to the origin of its glyph
    };

    void SetLetter(char16_t code, char16_t next, std::uint32_t place);
    Room GetRoom(const LetterScale& scale) const;
    float GetSpacing(const LetterScale& scale) const;
    void Place(const LetterScale& scale, const Room& room, std::uint32_t place, float extent);

    QRTFont& _font;
    const QRT2DGeomTextAttributeSet& _attributes;
    const int _path;
    const bool _isColumn;
    const TextDirections _directions;
    std::vector<PlacedLetter>& _letters;

    bool _isApostrophe = false; ///< and nothing else: it is as high as the font
    // Kept between letters because its rise carries over from one to the next.
    LetterCell _cell;
    // The extremes start reversed, so the first letter replaces both. _lowest is computed from
    // _highest and must stay declared after it.
    float _pen = 0, _highest = std::numeric_limits<float>::lowest(), _lowest = -_highest, _widest = 0;
    Room _first = {}, _last = {};
};

void TextLine::Set(std::u16string_view text)
{
    _letters.clear();
    _letters.reserve(text.size());
    _isApostrophe = text == u"'";
    const int count = static_cast<int>(text.size());
    for (int i = 0; i < count; ++i) {
        // Taken before ReadCharacter is handed i, so the letter keeps the index where its
        // character begins.
        const auto place = static_cast<std::uint32_t>(i);
        const char32_t character = QRTSysTSCodePage::ReadCharacter(text.data(), count, i);
        if (IsControl(character))
            continue; // it draws nothing and takes no room
        // Fonts are asked for 16-bit characters alone.
        const char16_t code = character > 0xFFFF ? MissingCharacter : static_cast<char16_t>(character);
        // The neighbour is the next 16-bit unit as it stands, even a control character that will
        // not be set itself. In "AB", A is measured with B and B with MissingCharacter.
        SetLetter(code, i + 1 < count ? text[i + 1] : MissingCharacter, place);
    }
}

// Measures one letter, adds its room to the extremes and places it. The pen stands at the end of
// the previous cell on entry and at the end of this one on return. Spacing is added before each
// letter but the first, so none trails behind the text.
void TextLine::SetLetter(char16_t code, char16_t next, std::uint32_t place)
{
    const int rise = _cell.rise;
    _cell = {&_font, code};
    _cell.rise = rise;
    _font.MeasureLetter(next, _attributes, _cell);
    if (_isApostrophe) {
        _cell.top = std::max(_cell.top, _font.GetCellTop());
        _cell.bottom = std::min(_cell.bottom, _font.GetCellBottom());
    }
    // Measuring may have put another font into the cell. Its units can differ, so its scale is
    // worked out anew from the text height instead of taken from the attributes.
    const bool isLinked = _cell.font != &_font;
    const LetterScale scale = isLinked ? LetterScale(*_cell.font, _attributes) : LetterScale(_attributes);
    const Room room = GetRoom(scale);
    const float extent = _isColumn ? room.top - room.bottom : room.right - room.left;
    if (_letters.empty())
        _first = room;
    else
        _pen += GetSpacing(scale);
    _last = room;
    _highest = std::max(_highest, room.top);
    _lowest = std::min(_lowest, room.bottom);
    _widest = std::max(_widest, room.right - room.left);
    Place(scale, room, place, extent);
    _pen += extent;
}

TextLine::Room TextLine::GetRoom(const LetterScale& scale) const
{
    Room room{};
    room.top = static_cast<float>(_cell.top) * scale.y;
    room.bottom = static_cast<float>(_cell.bottom) * scale.y;
    room.left = static_cast<float>(_cell.left) * scale.x;
    room.right = static_cast<float>(_cell.right) * scale.x;
    room.excess = room.top - static_cast<float>(_cell.font->GetUnits()) * scale.y;
    // Measured along the path, from the cell's leading edge to the glyph's origin. To the right, a
    // left edge of 3 gives -3, as the origin lies behind the edge; downwards, a top of 7 gives 7.
    room.shift = _path == Down ? room.top : _path == Up ? -room.bottom : _path == ToTheLeft ? room.right : -room.left;
    return room;
}

float TextLine::GetSpacing(const LetterScale& scale) const
{
    // Spacing is a share of the font's units: 0.1 of 1000 units at a scale of 0.005 adds 0.5.
    // Fonts without a face take their scale in rows from SpacingScale and the cell's ratio
    // instead.
    const float unit = static_cast<float>(_cell.font->GetUnits()) * _attributes.Spacing;
    if (_isColumn)
        return unit * scale.y;
    return _cell.font->GetFace() ? unit * scale.x : unit * _attributes.SpacingScale * _cell.spacingRatio;
}

void TextLine::Place(const LetterScale& scale, const Room& room, std::uint32_t place, float extent)
{
    PlacedLetter letter{_cell.font, _cell.code, place, {}, {}, _pen, _pen + extent};
    const bool isLinked = _cell.font != &_font;
    // The attributes' matrix is made for the text's own font, so a linked one is corrected by the
    // ratio of the scales: 0.01 against 0.005 doubles the letter. A zero scale leaves the matrix
    // alone, as there is nothing to divide by.
    const float widen = isLinked && _attributes.ScaleX != 0 ? scale.x / _attributes.ScaleX : 1,
                raise = isLinked && _attributes.ScaleY != 0 ? scale.y / _attributes.ScaleY : 1;
    const float* const matrix = _attributes.Matrix;
    letter.matrix[0] = matrix[0] * widen;
    letter.matrix[1] = matrix[1] * raise;
    letter.matrix[2] = matrix[2] * widen;
    letter.matrix[3] = matrix[3] * raise;
    const float rise = static_cast<float>(_cell.rise);
    // The rise goes through the matrix as the point (0, rise) and so follows any slant. The origin
    // is still relative to the start of the cells; Frame adds that later.
    letter.origin =
        QRTMathPoint2Df(letter.matrix[1] * rise, letter.matrix[3] * rise) + _directions.path * (_pen + room.shift);
    if (_isColumn) // its letters stand centred
        letter.origin += _directions.base * ((room.left + room.right) * -0.5f);
    _letters.push_back(letter);
}

/// Brings the letters to where the text stands, too.
void TextLine::Frame(QRT2DGeomTextBoundingBox& frame)
{
    const auto [base, axis, direction] = _directions;
    frame.AngleRadians = _attributes.AngleRadians;
    frame.AxisAngle = _attributes.AxisAngle;
    frame.Length = _isColumn ? _widest : _pen;
    // Heights count from a baseline: the last letter's for Down, the first one's for Up, the
    // common one for rows. In a column both are the lowest letter.
    frame.Bottom = _path == Down ? _last.bottom : _path == Up ? _first.bottom : _lowest;
    frame.Top = _isColumn ? frame.Bottom + _pen : _highest;
    frame.ExtentHeight = _isColumn ? _pen : _highest - _lowest;
    frame.Middle = frame.Bottom + frame.ExtentHeight / 2;
    // In a column the excess of the topmost letter is taken off, which is the first one downwards
    // and the last one upwards.
    frame.Reference = _isColumn ? frame.Top - (_path == Down ? _first.excess : _last.excess) : _attributes.Height;

    // Align reads the lengths and heights set above, and the start, the corners and the sides
    // below depend on its result.
    const QRTMathVector2Df alignment = Align(_attributes, frame);
    frame.Start = _attributes.Position + base * alignment.x + axis * alignment.y;
    // Letters to the left have always told their origin one step too far; what is stored keeps it.
    const bool isStroke = _font.GetKind() == QRTFontTypeStroke;
    const float told = _path == Up ? 0 : _path == ToTheLeft && !isStroke ? 2 * _first.shift : _first.shift;
    frame.GlyphOrigin = frame.Start + direction * told;
    FillCorners(_path, base, axis, frame);

    // A text upwards begins at its first baseline, its cells at that letter's lowest point.
    const QRTMathPoint2Df cells = _path == Up ? frame.Start + axis * frame.Bottom : frame.Start;
    // Subtracting a point turns the stored origin into an offset. Upwards with a first bottom of
    // -2, the cells begin 2 below Start and the shift of 2 brings the first origin back onto it.
    for (PlacedLetter& letter : _letters)
        letter.origin = cells + (letter.origin - QRTMathPoint2Df());

    // All four corners go into the box, since a turned or slanted text can have its extremes at
    // any of them. An upright column with Length 4 and a pen at 10 gets a box 8 wide and 10 high.
    const auto [low, high] = GetTextSides(_attributes, frame);
    frame.Box = QRT2DBoundingBox();
    for (const QRTMathPoint2Df& side : {low, high})
        for (const float along : {0.0f, _pen}) {
            const QRTMathPoint2Df corner = side + direction * along;
            frame.Box += QRT2DBoundingBox(corner.x, corner.x, corner.y, corner.y);
        }
}

} // namespace

// The angles are taken in radians. The path is the base or the axis or its reverse, so letters of
// a column follow a slanted axis.
TextDirections GetTextDirections(const QRT2DGeomTextAttributeSet& attributes)
{
    TextDirections directions{GetDirection(attributes.AngleRadians), GetDirection(attributes.AxisAngle), {}};
    switch (attributes.Path) {
    case Down:
        directions.path = -directions.axis;
        break;
    case ToTheLeft:
        directions.path = -directions.base;
        break;
    case Up:
        directions.path = directions.axis;
        break;
    default:
        directions.path = directions.base;
    }
    return directions;
}

// The lock is that of the font chosen for the version, not of the one given, and is held until the
// return, so preparing, measuring and framing happen under it. Earlier contents of letters and
// frame are replaced.
void LayOutText(QRTFont& given, std::u16string_view text, const QRT2DGeomTextAttributeSet& attributes,
                std::vector<PlacedLetter>& letters, QRT2DGeomTextBoundingBox& frame)
{
    constexpr float RightAngleInDegrees = 90; // what empty texts have always answered
    QRTFont& font = given.GetFontForVersion(attributes.Version);
    const std::lock_guard lock(font.GetTextLock());
    font.PrepareLetters(text);
    TextLine line(font, attributes, letters);
    line.Set(text);
    frame = {};
    // Empty also when the text holds nothing but control characters. Frame can't serve then, as
    // the extremes still have their reversed starting values.
    if (!letters.empty()) {
        line.Frame(frame);
        return;
    }
    frame.Start = frame.GlyphOrigin = attributes.Position;
    frame.AxisAngle = RightAngleInDegrees;
    frame.Box = QRT2DBoundingBox(0.0f, 0.0f, 0.0f, 0.0f);
}

// Relies on Start, Bottom, Top and Length in the frame, so it works only after those are filled.
// Following the path from both points spans the strip that the text covers.
std::pair<QRTMathPoint2Df, QRTMathPoint2Df> GetTextSides(const QRT2DGeomTextAttributeSet& attributes,
                                                         const QRT2DGeomTextBoundingBox& frame)
{
    const auto [base, axis, direction] = GetTextDirections(attributes);
    if (!IsColumn(attributes.Path))
        return {frame.Start + axis * frame.Bottom, frame.Start + axis * frame.Top};
    const QRTMathPoint2Df middle = attributes.Path == Up ? frame.Start + axis * frame.Bottom : frame.Start;
    return {middle - base * frame.Length, middle + base * frame.Length}; // a whole column on each side
}

} // namespace QRTInternal
