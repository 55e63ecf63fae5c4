// Texts as geometry: how they are placed, measured and turned into lines, triangles or pictures.

#include "fonts/LetterCell.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextBoundingBox.h"
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTFont.h"
#include "fonts/QRTFontTextOutput.h"
#include "fonts/TextLayout.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <mutex>
#include <numbers>

using namespace QRTInternal;

// One lock for all fonts, held by AppendText and Show2DText from the layout until the letters are
// put out. With constinit it is ready before any dynamic initialisation runs.
constinit QRTMutex QRTFont::sTextLock;

namespace {

constexpr unsigned FirstVersionWithTwins = 18000;

float ToRadians(double degrees)
{
    return static_cast<float>(degrees * std::numbers::pi / 180);
}

/// Points that leave through the interface as one array, two numbers each.
float* Export(const std::vector<QRTMathPoint2Df>& points)
{
    // Allocated with malloc, so whoever receives the array must release it with free. If memory
    // runs out the result is null and the loop copies nothing.
    auto* const numbers = static_cast<float*>(std::malloc(points.size() * 2 * sizeof(float)));
    for (std::size_t i = 0; numbers && i < points.size(); ++i) {
        numbers[2 * i] = points[i].x;
        numbers[2 * i + 1] = points[i].y;
    }
    return numbers;
}

/// How far along the text each character ends, after 0. What stands between two letters belongs half to each.
std::vector<float> GetCellBoundaries(const std::vector<PlacedLetter>& letters, std::size_t count)
{
    // Preset to the end of the last letter, so characters after the last placed one end there too.
    // Without letters the entries are all 0.
    std::vector<float> boundaries(count + 1, letters.empty() ? 0 : letters.back().end);
    std::size_t next = 0;
    float boundary = 0;
    // Needs letters in ascending order of place, with places below count. Take three characters
    // with letters at places 0 and 2 that span 0 to 4 and 6 to 10: entry 0 gets 0, entries 1 and 2
    // get (4 + 6) / 2 = 5, and entry 3 keeps 10. The character without a letter thus has no width.
    for (std::size_t i = 0; i < letters.size(); ++i) {
        if (i > 0)
            boundary = (letters[i - 1].end + letters[i].begin) / 2;
        for (; next <= letters[i].place; ++next)
            boundaries[next] = boundary;
    }
    return boundaries;
}

} // namespace

// Version 18000 and later get the successor, earlier ones this font. A font that has no successor
// serves all versions itself.
QRTFont& QRTFont::GetFontForVersion(unsigned version)
{
    QRTFont* const successor = version >= FirstVersionWithTwins ? GetSuccessor() : this;
    return successor ? *successor : *this;
}

// Letters ------------------------------------------------------------------------------------------------------------

void QRTFont::PrepareLetters(std::u16string_view /*text*/) {}

// Takes the box from the entry's own metrics, else from its glyph, else from the font's cell. A
// character with neither metrics nor glyph is replaced by the default character, and this is
// written back to cell.code so that the caller goes on with the replacement.
void QRTFont::MeasureLetter(char16_t /*next*/, const QRT2DGeomTextAttributeSet& attributes, LetterCell& cell)
{
    constexpr int Proportional = 1;
    const QRTGlyphEntry* entry = GetGlyphEntry(cell.code);
    if (!entry || (!entry->HasMetrics() && !entry->Glyph)) {
        cell.code = _DefaultCharCode;
        entry = GetGlyphEntry(_DefaultCharCode);
    }
    // The order is top, bottom, right, left. The font's cell remains in use if even the default
    // character has no entry.
    QRTGlyph::GlyphBox box{_CellTop, _CellBottom, _CellRight, _CellLeft};
    if (entry && entry->HasMetrics())
        box = {entry->Top, entry->Bottom, entry->Right, entry->Left};
    else if (entry && entry->Glyph)
        box = entry->Glyph->Box;
    const bool isOutline = _Kind != QRTFontTypeStroke;
    // A pitch of -1 leaves the choice to the text's attributes. Otherwise outline fonts count as
    // proportional and stroke fonts go by their own pitch. Whenever the outcome isn't 1, the
    // letter takes the full width of the cell, while its height stays its own.
    if ((_Pitch == -1 ? attributes.PitchMode : isOutline ? Proportional : _Pitch) != Proportional) {
        box.Right = _CellRight;
        box.Left = _CellLeft;
    }
    if (box.Top == box.Bottom && IsColumn(attributes.Path)) { // a blank keeps the room of a letter
        box.Top = _CellTop;
        box.Bottom = _CellBottom;
    }
    cell.top = box.Top;
    cell.bottom = box.Bottom;
    cell.right = box.Right;
    cell.left = box.Left;
}

// With this empty body, and the one below for triangles, a letter simply adds nothing to the list.
void QRTFont::AppendLetter(char16_t, const float*, const float*, QRT2DGeomTextPolylineList&) {}

void QRTFont::AppendLetter(char16_t, const float*, const float*, QRT2DGeomTextTriPrimitiveList&) {}

template <class List>
void QRTFont::AppendText(std::u16string_view text, const QRT2DGeomTextAttributeSet& attributes, List& list)
{
    // Each letter is put out by the font that the layout chose for it, which need not be this one.
    // The geometry is added to what the list already holds.
    const std::lock_guard lock(sTextLock);
    std::vector<PlacedLetter> letters;
    QRT2DGeomTextBoundingBox frame;
    LayOutText(*this, text, attributes, letters, frame);
    for (const PlacedLetter& letter : letters) {
        // Places are made relative to the frame's glyph origin: a letter at (12, 5) with the
        // origin at (10, 5) goes out at (2, 0). Show2DText, by contrast, keeps the full
        // coordinates.
        const QRTMathVector2Df place = letter.origin - frame.GlyphOrigin;
        letter.font->AppendLetter(letter.code, place.Data(), letter.matrix, list);
    }
}
// The body of the template is visible only here, so both kinds of list are instantiated for
// callers in other files.
template void QRTFont::AppendText(std::u16string_view, const QRT2DGeomTextAttributeSet&, QRT2DGeomTextPolylineList&);
template void QRTFont::AppendText(std::u16string_view, const QRT2DGeomTextAttributeSet&,
                                  QRT2DGeomTextTriPrimitiveList&);

HRESULT QRTFont::GetTextPolyLine(QRTUnicodeString text, QRT2DGeomTextAttributeSet& attributes,
                                 QRT2DGeomTextPolylineList& list)
{
    // AppendText only adds, so the list must be emptied first to hold this text alone.
    list.Clear();
    AppendText({text.ConvertToUCChar(), static_cast<std::size_t>(text.GetLengthInChar())}, attributes, list);
    return S_OK;
}

// Placing and measuring ----------------------------------------------------------------------------------------------

void QRTFont::sComputeGeomAttributeSet(QRT2DGeomTextAttributeSet& attributes, const float position[2],
                                       const QRTUnicodeString& /*text*/, float height, int horizontalAlignment,
                                       int verticalAlignment, int pitchMode, const QRTFont* given, int path,
                                       float angle, float spacing, float widthRatio, float slant, int kerning,
                                       unsigned version)
{
    constexpr float LeastHeight = 0.0001f, UsualHeight = 10, UsualSpacing = -9000, StrokeSpacing = 1 / 7.0f;
    constexpr float UnitsOfNoFont = 100, Upright = 90;

    // TrueType fonts had no texts of their own between the first version and the one that brought the twins.
    QRTFont* font = const_cast<QRTFont*>(given);
    // Without a given font the default one is used, if there is one. A font whose successor is
    // another font is kept for version 0 and replaced by the successor from 18000 on; for versions
    // between them the font becomes null, and the calculation goes on with the values for no font.
    if (!font)
        font = sGetDefaultFont() ? sGetFont(sGetDefaultFont()) : nullptr;
    else if (font->GetSuccessor() != font)
        font = version >= FirstVersionWithTwins ? font->GetSuccessor() : version == 0 ? font : nullptr;

    attributes.Position = QRTMathPoint2Df(position);
    attributes.Height = height < LeastHeight ? UsualHeight : height;
    attributes.HorizontalAlignment = static_cast<std::int16_t>(horizontalAlignment);
    attributes.VerticalAlignment = static_cast<std::int16_t>(verticalAlignment);
    attributes.PitchMode = static_cast<std::int16_t>(pitchMode);
    attributes.Path = static_cast<std::int16_t>(path);
    attributes.Angle = angle;
    attributes.Spacing = spacing;
    // A spacing below -9000 selects the usual one of the font: 1/7 for stroke fonts, 0 for others.
    // Without a font the given number is kept.
    if (font && spacing < UsualSpacing)
        attributes.Spacing = font->_Kind == QRTFontTypeStroke ? StrokeSpacing : 0;
    attributes.WidthRatio = widthRatio;
    attributes.Slant = slant;
    attributes.Kerning = kerning;
    attributes.Version = version;
    attributes.AngleRadians = ToRadians(angle);
    // Direction of the upright strokes: an angle of 30 and a slant of 15 degrees give 30 + 90 - 15
    // = 105.
    attributes.AxisAngle = ToRadians(double(angle) + Upright - slant);

    // The fallback to 100 also covers a font that reports 0 units, which would make the division
    // below fail.
    const float units = font && font->_Units ? static_cast<float>(font->_Units) : UnitsOfNoFont;
    // A height of 10 with 1000 units gives 0.01 per unit upwards, and a width ratio of 0.8 makes
    // that 0.008 across.
    const float sy = height / units, sx = sy * widthRatio;
    attributes.ScaleY = attributes.SpacingScale = sy;
    attributes.ScaleX = sx;

    // The matrix, stored by rows, scales first, then slants, then turns. At angle 0 and slant 30
    // the sine is 0.5, so it becomes sx, 0.5 sy, 0, sy: a point moves right by half its scaled
    // height and keeps that height. A slant above 90 degrees turns the sign of the height and so
    // flips the letters.
    const float turned = ToRadians(angle), slanted = ToRadians(slant), mirrored = slant > Upright ? -1.0f : 1.0f;
    const float cosine = std::cos(turned), sine = std::sin(turned), shear = std::sin(slanted);
    attributes.Matrix[0] = sx * cosine;
    attributes.Matrix[1] = sy * (shear * cosine - mirrored * sine);
    attributes.Matrix[2] = sx * sine;
    attributes.Matrix[3] = sy * (mirrored * cosine + shear * sine);
}

void QRTFont::sComputeTextGlobalMetrics(QRT2DGeomTextBoundingBox& frame, const QRTUnicodeString& text,
                                        const QRT2DGeomTextAttributeSet& attributes, QRTFont* font)
{
    if (!font && sGetDefaultFont())
        font = sGetFont(sGetDefaultFont());
    // If there is no default font either, the frame is left as it was.
    if (font)
        font->Compute2DGeomTextBoundingBox(text, attributes, frame);
}

void QRTFont::Compute2DGeomTextBoundingBox(const QRTUnicodeString& text, const QRT2DGeomTextAttributeSet& attributes,
                                           QRT2DGeomTextBoundingBox& frame)
{
    // The frame is the result and the letters only a by-product. Keeping the vector per thread
    // lets later calls reuse its memory without sharing it between threads.
    thread_local std::vector<PlacedLetter> letters;
    LayOutText(*this, {text.ConvertToUCChar(), static_cast<std::size_t>(text.GetLengthInChar())}, attributes, letters,
               frame);
}

// Besides the frame this gives three lines along the bottom, middle and top of the text, each with
// one point per character boundary, so count + 1 points. The caller releases them with free. For a
// null or empty text they stay null, though the layout still runs for the frame.
void QRTFont::Compute2DGeomTextBoundingBox(int count, const char16_t* text, const QRT2DGeomTextAttributeSet& attributes,
                                           QRT2DGeomTextBoundingBox& frame, float*& bottomLine, float*& middleLine,
                                           float*& topLine)
{
    bottomLine = middleLine = topLine = nullptr;
    std::vector<PlacedLetter> letters;
    const std::size_t length = text && count > 0 ? static_cast<std::size_t>(count) : 0;
    LayOutText(*this, {text, length}, attributes, letters, frame);
    if (length == 0)
        return;

    const QRTMathVector2Df direction = GetTextDirections(attributes).path;
    const auto [bottom, top] = GetTextSides(attributes, frame);
    // In a column the middle lies halfway between the two sides; in a row it is measured from the
    // start along the upright axis.
    const QRTMathPoint2Df middle = IsColumn(attributes.Path)
                                       ? bottom + (top - bottom) * 0.5f
                                       : frame.Start + GetTextDirections(attributes).axis * frame.Middle;
    const std::vector<float> boundaries = GetCellBoundaries(letters, length);
    const auto makeLine = [&](QRTMathPoint2Df begin) {
        std::vector<QRTMathPoint2Df> points;
        for (const float boundary : boundaries)
            points.push_back(begin + direction * boundary);
        return Export(points);
    };
    bottomLine = makeLine(bottom);
    middleLine = makeLine(middle);
    topLine = makeLine(top);
}

// Finds the characters around the stretch between two points and builds two lines alongside it.
// The parameters hold the start point in 0 and 1, the end point in 2 and 3, and the sideways
// distances of lineA and lineB in 4 and 5; a null pointer counts as six zeros. The caller releases
// both lines with free.
void QRTFont::ComputeTextApplicativeMetrics(int& first, int& last, float*& lineA, float*& lineB,
                                            const QRTUnicodeString& text, const QRT2DGeomTextAttributeSet& attributes,
                                            const float parameters[6])
{
    first = last = 0;
    lineA = lineB = nullptr;
    const int count = text.GetLengthInChar();
    // An empty text has no middle line to search, so each line becomes two points at the origin
    // and both indices stay 0.
    if (count == 0) {
        lineA = Export({{}, {}});
        lineB = Export({{}, {}});
        return;
    }
    constexpr float None[6] = {};
    const float* const given = parameters ? parameters : None;
    const QRTMathPoint2Df from(given), to(given + 2);

    QRT2DGeomTextBoundingBox frame;
    float *bottomLine, *middleLine, *topLine;
    Compute2DGeomTextBoundingBox(count, text.ConvertToUCChar(), attributes, frame, bottomLine, middleLine, topLine);
    std::vector<QRTMathPoint2Df> middle;
    for (int i = 0; middleLine && i <= count; ++i)
        middle.emplace_back(middleLine + 2 * i);
    // The middle line has been copied by now, so all three arrays, which belong to this function,
    // can go.
    for (float* line : {bottomLine, middleLine, topLine})
        std::free(line);
    // The text isn't empty here, so this happens when the middle line could not be allocated; both
    // results then stay null.
    if (middle.empty())
        return;

    const auto [base, axis, along] = GetTextDirections(attributes);
    const float turn = (base ^ axis) > 0 ? 1.0f : -1.0f; // of the upright strokes, seen from the baseline
    // Direction in which the two distances count. For level, upright text it is (0, 1) in a row
    // and (1, 0) in a column.
    const QRTMathVector2Df side =
        IsColumn(attributes.Path) ? QRTMathVector2Df(axis.y, -axis.x) * turn : QRTMathVector2Df(-base.y, base.x) * turn;

    // Boundaries are compared with the points by their distance along the text. Take boundaries 0,
    // 10, 20, 30 and a stretch from 12 to 18: beyond stops at 2 and before at 1, so first is 0 and
    // last is 2. The range thus takes in one character on either side of the one that holds the
    // stretch, cut off at the ends of the text.
    int beyond = 0, before = count;
    while (beyond < count && (middle[beyond] - from) * along <= 0)
        ++beyond;
    first = std::max(beyond - 2, 0);
    while (before > 0 && (middle[before] - to) * along >= 0)
        --before;
    last = std::min(before + 1, count - 1);

    if (last - first + 2 < 0)
        return;
    std::vector<QRTMathPoint2Df> a, b;
    // The lines have last - first + 2 points, which is how a caller can tell their length. The
    // outer two are the given points themselves, those between are character boundaries.
    for (int i = first; i <= last + 1; ++i) {
        const QRTMathPoint2Df point = i == first ? from : i == last + 1 ? to : middle[i];
        a.push_back(point + side * given[4]);
        b.push_back(point + side * given[5]);
    }
    lineA = Export(a);
    lineB = Export(b);
}

// Output -------------------------------------------------------------------------------------------------------------

const void* QRTFont::Show2DText(QRTTextOutput output, const PixmapRenderingInformationType* information, int count,
                                const char16_t* text, const QRT2DGeomTextAttributeSet& attributes,
                                const QRT2DGeomTextBoundingBox& frame)
{
    // They belong to the thread that asks, until it asks again.
    thread_local QRT2DGeomTextPolylineList polylines;
    // Cleared and filled again by later calls on the same thread, so a caller that needs the
    // result for longer must copy it.
    thread_local QRT2DGeomTextTriPrimitiveList triangles;
    thread_local std::vector<PlacedLetter> letters;

    const std::lock_guard lock(sTextLock);
    QRT2DGeomTextBoundingBox ownFrame;
    LayOutText(*this, {text, static_cast<std::size_t>(text && count > 0 ? count : 0)}, attributes, letters, ownFrame);
    // A text from a file begins where its writer put it.
    const QRTMathVector2Df moved = frame.GlyphOrigin - ownFrame.GlyphOrigin;
    // The new layout can have another glyph origin than the given frame. If the frame says (10, 0)
    // and the layout (8, 0), each letter moves right by 2.
    for (PlacedLetter& letter : letters)
        letter.origin += moved;

    const bool isImage = output == QRTTextAsGlyphImages || output == QRTTextAsImage;
    // Images come from the font that serves the text's version, not necessarily from this one. A
    // request for images without information passes on and ends with null.
    if (isImage && information)
        return GetFontForVersion(attributes.Version).ShowLetterImages(output, *information, letters, attributes, frame);
    // Both lists are emptied whichever is asked for, so an earlier result for this thread is gone
    // even if it was of the other kind.
    polylines.ContourSizes.clear();
    polylines.Points.clear();
    triangles.PrimitiveKinds.clear();
    triangles.PrimitiveSizes.clear();
    triangles.Indices.clear();
    triangles.Vertices.clear();
    for (const PlacedLetter& letter : letters)
        if (output == QRTTextAsPolylines)
            letter.font->AppendLetter(letter.code, letter.origin.Data(), letter.matrix, polylines);
        else if (output == QRTTextAsTriangles)
            letter.font->AppendLetter(letter.code, letter.origin.Data(), letter.matrix, triangles);
    // The type behind the pointer depends on the requested output, so the caller must cast by what
    // it asked for: polylines, null for images, and triangles otherwise.
    return output == QRTTextAsPolylines ? static_cast<const void*>(&polylines) : isImage ? nullptr : &triangles;
}

// Gives no images here, so Show2DText returns null to its caller unless the chosen font has a
// version of its own.
const void* QRTFont::ShowLetterImages(QRTTextOutput, const PixmapRenderingInformationType&, std::span<PlacedLetter>,
                                      const QRT2DGeomTextAttributeSet&, const QRT2DGeomTextBoundingBox&)
{
    return nullptr;
}

// Any value of filled other than 0 asks for triangles, and 0 for outlines; the variable itself
// isn't changed. The result has the same limited life as that of Show2DText.
const void* QRTFont::Tess2DText(int& filled, int count, const char16_t* text,
                                const QRT2DGeomTextAttributeSet& attributes, const QRT2DGeomTextBoundingBox& frame)
{
    return Show2DText(filled ? QRTTextAsTriangles : QRTTextAsPolylines, nullptr, count, text, attributes, frame);
}
