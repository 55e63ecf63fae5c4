#include "fonts/TextLayout.h"

#include "fonts/LetterCell.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/QRTFont.h"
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

constexpr char16_t MissingCharacter = 0;

bool IsControl(char16_t code)
{
    return code < 0x20 || (code >= 0x7F && code < 0xA0);
}

/// Two units that stand for one character beyond the first 65,536.
bool IsPair(std::u16string_view text, std::size_t place)
{
    return text[place] >= 0xD800 && text[place] < 0xDC00 && place + 1 < text.size() && text[place + 1] >= 0xDC00 &&
           text[place + 1] < 0xE000;
}

/// From font units to those of the text.
struct LetterScale
{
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
    const float before = horizontal == Centre || horizontal == Right ? shares[horizontal] : 0;
    // Columns stand centred on their start, texts to the left end there.
    const float start = isColumn ? 0.5f : attributes.Path == ToTheLeft ? 1.0f : 0.0f;

    float up = 0;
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
            up = frame.Top;
        }
    else
        switch (attributes.VerticalAlignment) {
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
    return {(start - before) * frame.Length, up};
}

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
    corners[4] = corners[0];
}

} // namespace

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

void LayOutText(QRTFont& given, std::u16string_view text, const QRT2DGeomTextAttributeSet& attributes,
                std::vector<PlacedLetter>& letters, QRT2DGeomTextBoundingBox& frame)
{
    constexpr float RightAngleInDegrees = 90; // what empty texts have always answered
    QRTFont& font = given.GetFontForVersion(attributes.Version);
    const std::lock_guard lock(font.GetTextLock());
    font.PrepareLetters(text);

    const int path = attributes.Path;
    const bool isColumn = IsColumn(path), isStroke = font.GetKind() == QRTFontTypeStroke;
    const auto [base, axis, direction] = GetTextDirections(attributes);

    letters.clear();
    letters.reserve(text.size());
    float pen = 0, highest = std::numeric_limits<float>::lowest(), lowest = -highest, widest = 0;
    float firstBottom = 0, lastBottom = 0, firstExcess = 0, lastExcess = 0, firstShift = 0;
    LetterCell cell;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::uint32_t place = static_cast<std::uint32_t>(i);
        char16_t code = text[i];
        if (IsControl(code))
            continue;          // it draws nothing and takes no room
        if (IsPair(text, i)) { // fonts are asked for 16-bit characters alone
            code = MissingCharacter;
            ++i;
        }
        const int rise = cell.rise;
        cell = {&font, code};
        cell.rise = rise;
        font.MeasureLetter(i + 1 < text.size() ? text[i + 1] : MissingCharacter, attributes, cell);
        if (text == u"'") {
            cell.top = std::max(cell.top, font.GetCellTop());
            cell.bottom = std::min(cell.bottom, font.GetCellBottom());
        }
        const bool isLinked = cell.font != &font;
        const LetterScale scale = isLinked ? LetterScale(*cell.font, attributes) : LetterScale(attributes);
        const float top = static_cast<float>(cell.top) * scale.y, bottom = static_cast<float>(cell.bottom) * scale.y;
        const float right = static_cast<float>(cell.right) * scale.x, left = static_cast<float>(cell.left) * scale.x;
        const float extent = isColumn ? top - bottom : right - left;
        const float unit = static_cast<float>(cell.font->GetUnits()) * attributes.Spacing;
        if (!letters.empty())
            pen += isColumn               ? unit * scale.y
                   : cell.font->GetFace() ? unit * scale.x
                                          : unit * attributes.SpacingScale * cell.spacingRatio;

        // The glyph's origin, from the point where its cell begins
        const float shift = path == Down ? top : path == Up ? -bottom : path == ToTheLeft ? right : -left;
        const float excess = top - static_cast<float>(cell.font->GetUnits()) * scale.y;
        if (letters.empty()) {
            firstBottom = bottom;
            firstExcess = excess;
            firstShift = shift;
        }
        lastBottom = bottom;
        lastExcess = excess;
        highest = std::max(highest, top);
        lowest = std::min(lowest, bottom);
        widest = std::max(widest, right - left);

        PlacedLetter letter{cell.font, cell.code, place, {}, {}, pen, pen + extent};
        const float* matrix = attributes.Matrix;
        const float widen = isLinked && attributes.ScaleX != 0 ? scale.x / attributes.ScaleX : 1,
                    raise = isLinked && attributes.ScaleY != 0 ? scale.y / attributes.ScaleY : 1;
        letter.matrix[0] = matrix[0] * widen;
        letter.matrix[1] = matrix[1] * raise;
        letter.matrix[2] = matrix[2] * widen;
        letter.matrix[3] = matrix[3] * raise;
        const float raised = static_cast<float>(rise);
        letter.origin =
            QRTMathPoint2Df(letter.matrix[1] * raised, letter.matrix[3] * raised) + direction * (pen + shift);
        if (isColumn) // its letters stand centred
            letter.origin += base * ((left + right) * -0.5f);
        letters.push_back(letter);
        pen += extent;
    }

    frame = {};
    if (letters.empty()) {
        frame.Start = frame.GlyphOrigin = attributes.Position;
        frame.AxisAngle = RightAngleInDegrees;
        frame.Box = QRT2DBoundingBox(0.0f, 0.0f, 0.0f, 0.0f);
        return;
    }
    frame.AngleRadians = attributes.AngleRadians;
    frame.AxisAngle = attributes.AxisAngle;
    frame.Length = isColumn ? widest : pen;
    frame.Bottom = path == Down ? lastBottom : path == Up ? firstBottom : lowest;
    frame.Top = isColumn ? frame.Bottom + pen : highest;
    frame.ExtentHeight = isColumn ? pen : highest - lowest;
    frame.Middle = frame.Bottom + frame.ExtentHeight / 2;
    frame.Reference = isColumn ? frame.Top - (path == Down ? firstExcess : lastExcess) : attributes.Height;

    const QRTMathVector2Df alignment = Align(attributes, frame);
    frame.Start = attributes.Position + base * alignment.x + axis * alignment.y;
    // Letters to the left have always told their origin one step too far; what is stored keeps it.
    const float told = path == Up ? 0 : path == ToTheLeft && !isStroke ? 2 * firstShift : firstShift;
    frame.GlyphOrigin = frame.Start + direction * told;
    FillCorners(path, base, axis, frame);

    // A text upwards begins at its first baseline, its cells at that letter's lowest point.
    const QRTMathPoint2Df cells = path == Up ? frame.Start + axis * frame.Bottom : frame.Start;
    for (PlacedLetter& letter : letters)
        letter.origin = cells + (letter.origin - QRTMathPoint2Df());

    const auto [low, high] = GetTextSides(attributes, frame);
    frame.Box = QRT2DBoundingBox();
    for (const QRTMathPoint2Df& side : {low, high})
        for (const float along : {0.0f, pen}) {
            const QRTMathPoint2Df corner = side + direction * along;
            frame.Box += QRT2DBoundingBox(corner.x, corner.x, corner.y, corner.y);
        }
}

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
