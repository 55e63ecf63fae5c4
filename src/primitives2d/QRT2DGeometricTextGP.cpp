/*
 * Lays out a text and answers questions about its place. Initialize turns the requested values
 * into computed attributes and a frame, then makes a twin of the same text in strokes, fitted to
 * the width of the outlines. That order matters, since the twin is built from the finished
 * attributes and frame. Corners, background and the pickable rectangle are derived from these two
 * as well. Streams keep the computed layout, and reading takes it as it stands; only the spacing
 * and the frame of the twin are found again.
 */
#include "primitives2d/QRT2DGeometricTextGP.h"

#include "fonts/QRTFont.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>

namespace {

// These numbers come in as the path of a text and go into streams, so their order must stay.
enum Path { ToTheRight, Down, ToTheLeft, Up };
// Added to the spacing of the text as a start for the twin, before FitTwin corrects it.
constexpr float StrokeSpacing = 1 / 7.0f;
constexpr unsigned StrokeVersion = 1000; // of the twin: its strokes stand apart as its letters are wide

// Takes radians, unlike Angle and Slant of the attributes, which are in degrees.
QRTMathVector2Df GetDirection(float angle)
{
    return {std::cos(angle), std::sin(angle)};
}

/// Italic letters come slanted from their font; a text upside down leans to the other side.
float GetSlant(const QRTFont& font, bool isItalic, float slant)
{
    constexpr float UpsideDown = 180, Lean = 15, Nearly = 0.01f;
    const bool isUpsideDown = std::abs(slant - UpsideDown) <= Nearly;
    if (font.GetKind() == QRTFontTypeStroke) {
        // A stroke font shows its style only by its name. An italic one gets a lean of 15, or 165
        // when upside down, whatever slant was asked for.
        const std::size_t place = font.GetName().find("_Italic");
        return place == std::string::npos || place == 0 ? slant : isUpsideDown ? UpsideDown - Lean : Lean;
    }
    // An italic outline font leans already, so the requested slant is dropped. Only the turn
    // upside down stays.
    return !isItalic ? slant : isUpsideDown ? UpsideDown : 0;
}

/// A character that the font has none for looks like its default one.
bool CanShow(const QRTFont& font, std::u16string_view text)
{
    // Codes up to the space have nothing to show and need no glyph.
    return std::ranges::all_of(text, [&](char16_t code) { return code <= u' ' || font.GetGlyphEntry(code); });
}

// The one list of streamed attributes, for writing and reading alike, so the two can't drift
// apart. Its order is the layout of the file: moving or adding a line makes older files
// unreadable. Kerning and Version are missing here because they depend on the version of the
// stream.
template <class Use>
void ForEachField(QRT2DGeomTextAttributeSet& attributes, Use use)
{
    use(attributes.AngleRadians);
    use(attributes.WidthRatio);
    use(attributes.Height);
    use(attributes.ScaleX);
    use(attributes.HorizontalAlignment);
    for (float& value : attributes.Matrix)
        use(value);
    use(attributes.Angle);
    use(attributes.Path);
    use(attributes.PitchMode);
    use(attributes.Position.x);
    use(attributes.Position.y);
    use(attributes.Slant);
    use(attributes.Spacing);
    use(attributes.AxisAngle);
    use(attributes.SpacingScale);
    use(attributes.ScaleY);
    use(attributes.VerticalAlignment);
}

// The same for the frame, without its Box, which streams itself just before.
template <class Use>
void ForEachField(QRT2DGeomTextBoundingBox& frame, Use use)
{
    for (QRTMathPoint2Df& corner : frame.Corners) {
        use(corner.x);
        use(corner.y);
    }
    for (float* value :
         {&frame.Bottom, &frame.Middle, &frame.Reference, &frame.Top, &frame.ExtentHeight, &frame.GlyphOrigin.x,
          &frame.GlyphOrigin.y, &frame.Start.x, &frame.Start.y, &frame.AngleRadians, &frame.AxisAngle, &frame.Length})
        use(*value);
}

// The type of a field picks the overload, and so its size in the stream. Negative short values
// pass through the unsigned type with their bits unchanged: -1 goes out as 65535 and is read as
// -1.
struct Writer
{
    QRTStreamer& streamer;
    void operator()(float value) const { streamer.WriteFloat(value); }
    void operator()(std::int16_t value) const { streamer.WriteUShort(static_cast<unsigned short>(value)); }
};
// The references allow no conversion, so a field of another type doesn't compile instead of being
// read at the wrong size.
struct Reader
{
    QRTStreamer& streamer;
    void operator()(float& value) const { streamer.ReadFloat(value); }
    void operator()(std::int16_t& value) const { streamer.ReadShort(value); }
};

} // namespace

QRT2DGeometricTextGP::QRT2DGeometricTextGP()
{
    Initialize({});
}

QRT2DGeometricTextGP::QRT2DGeometricTextGP(const float position[2], const QRTUnicodeString& text, float height,
                                           int horizontalAnchor, int verticalAnchor, int pitchMode, QRTFont* font,
                                           int path, float angle, float spacing, float ratio, float slant, int option,
                                           unsigned fontVersion)
    : QRT2DTextGP(position, text, font)
{
    // Asks for the twin only where it needs no other font.
    constexpr unsigned TwinIfComplete = 18300, Twin = 18000;
    // The twin meant here is the OpenType font for a TrueType one, not the twin in strokes. The
    // request becomes Twin if that font has the characters of the text, and 0 otherwise. For fonts
    // of other kinds the version stays as it came.
    if (fontVersion == TwinIfComplete && _font && _font->GetKind() == QRTFontTypeTrueType) {
        QRTFont* const twin = QRTOpenTypeFont::sGetOTFForTTF(_font->GetIndex());
        const bool isComplete = twin && static_cast<QRTOpenTypeFont*>(twin)->CheckIfAllCharactersPresent(
                                            static_cast<int>(_text.size()), _text.data());
        fontVersion = isComplete ? Twin : 0;
    }
    QRT2DGeomTextAttributeSet attributes;
    attributes.Position = _position;
    attributes.Height = height;
    attributes.HorizontalAlignment = static_cast<std::int16_t>(horizontalAnchor);
    attributes.VerticalAlignment = static_cast<std::int16_t>(verticalAnchor);
    attributes.PitchMode = static_cast<std::int16_t>(pitchMode);
    attributes.Path = static_cast<std::int16_t>(path);
    attributes.Angle = angle;
    attributes.Spacing = spacing;
    attributes.WidthRatio = ratio;
    attributes.Slant = slant;
    attributes.Kerning = option;
    attributes.Version = fontVersion;
    Initialize(attributes);
}

QRT2DGeometricTextGP::QRT2DGeometricTextGP(const QRTUnicodeString& text, QRT2DGeomTextAttributeSet attributes,
                                           const QRTFont* font)
    : QRT2DTextGP(attributes.Position.Data(), text, const_cast<QRTFont*>(font))
{
    Initialize(attributes);
}

QRT2DGeometricTextGP::~QRT2DGeometricTextGP() = default;

// Works on a copy, because the layout overwrites _attributes while the requested values are still
// being read.
void QRT2DGeometricTextGP::Initialize(QRT2DGeomTextAttributeSet attributes)
{
    // Without a font or characters there is no layout, but the requested values are kept.
    _attributes = attributes;
    if (!_font || _text.empty())
        return;
    // The version may lead to another font, so this comes before its style and kind are asked for.
    _font = &_font->GetFontForVersion(attributes.Version);
    int isBold = 0, isItalic = 0;
    QRTFont::sGetFontStyle(_font->GetIndex(), isBold, isItalic);
    attributes.Slant = GetSlant(*_font, isItalic, attributes.Slant);

    const QRTUnicodeString text(_text.data(), static_cast<int>(_text.size()));
    QRTFont::sComputeGeomAttributeSet(
        _attributes, _position.Data(), text, attributes.Height, attributes.HorizontalAlignment,
        attributes.VerticalAlignment, attributes.PitchMode, _font, attributes.Path, attributes.Angle,
        attributes.Spacing, attributes.WidthRatio, attributes.Slant, attributes.Kerning, attributes.Version);
    // Measures with the attributes just computed, so it must follow them.
    _font->Compute2DGeomTextBoundingBox(text, _attributes, _frame);
    // A text that is made of strokes already needs no twin.
    if (_font->GetKind() != QRTFontTypeStroke)
        MakeStrokeTwin(isItalic);
}

/// Null where it lacks signs, and where letters stand so close that the text runs backwards: strokes as wide as that would
/// cover all around it.
QRTFont* QRT2DGeometricTextGP::FindTwinFont() const
{
    QRTFont* const strokes = QRTFont::sDefaultStrokeFont;
    return strokes && _frame.Length > 0 && CanShow(*strokes, _text) ? strokes : nullptr;
}

/// The same text in strokes.
void QRT2DGeometricTextGP::MakeStrokeTwin(bool isItalic)
{
    constexpr float Lean = 15;
    QRTFont* const strokes = FindTwinFont();
    // Without a twin the text keeps its outlines at any size.
    if (!strokes)
        return;
    _twin = std::make_unique<StrokeTwin>();
    const QRTUnicodeString text(_text.data(), static_cast<int>(_text.size()));
    // Starts from the finished attributes of the outlines. The lean is given anew for italics,
    // since GetSlant has taken it out for fonts whose letters are slanted by themselves.
    QRTFont::sComputeGeomAttributeSet(_twin->attributes, _position.Data(), text, _attributes.Height,
                                      _attributes.HorizontalAlignment, _attributes.VerticalAlignment, GetTwinPitch(),
                                      strokes, _attributes.Path, _attributes.Angle, _attributes.Spacing + StrokeSpacing,
                                      _attributes.WidthRatio, isItalic ? Lean : _attributes.Slant, _attributes.Kerning,
                                      StrokeVersion);
    FitTwin(*strokes);
}

std::int16_t QRT2DGeometricTextGP::GetTwinPitch() const
{
    constexpr float FixedPitchSpacing = 0.01f;
    // Gives 1 or 0: a spacing of 0.05 gives 1, one of 0.005 gives 0. ReadTwin asks again, as the
    // pitch of the twin isn't in the file.
    return _attributes.Spacing >= FixedPitchSpacing;
}

/// As wide as the outlines are.
void QRT2DGeometricTextGP::FitTwin(QRTFont& strokes)
{
    constexpr float LeastRoom = 0.001f;
    QRT2DGeomTextAttributeSet& twin = _twin->attributes;
    const QRTUnicodeString text(_text.data(), static_cast<int>(_text.size()));
    strokes.Compute2DGeomTextBoundingBox(text, twin, _twin->frame);
    const float width = _twin->frame.Length;
    // A single letter has no gap to change, and a width of 0 can't be scaled, so the twin stays as
    // measured.
    if (_text.size() < 2 || width <= 0)
        return;

    const bool isColumn = twin.Path == Down || twin.Path == Up;
    const float units = strokes.GetUnits() ? static_cast<float>(strokes.GetUnits()) : 100.0f;
    // How much the text grows when the spacing grows by 1: one gap fewer than letters, each of
    // them units wide at the scale of its direction. Five letters of 100 units at 0.02 have a room
    // of 8. If the outlines are 50 long and the strokes 46, the spacing grows by 0.5.
    const float room = static_cast<float>(_text.size() - 1) * units * (isColumn ? twin.SpacingScale : twin.ScaleX);
    twin.Spacing += (_frame.Length - width) / std::max(room, LeastRoom);
    if (twin.Spacing < 0) { // letters would run into each other: make them narrow
        // Goes back to the spacing with which `width` was measured, as the ratio below holds only
        // for that one. Outlines of 30 and strokes of 40 make the letters 0.75 as wide.
        // SpacingScale isn't changed, and by this ReadTwin recognizes narrow letters.
        twin.Spacing = _attributes.Spacing + StrokeSpacing;
        const float narrow = _frame.Length / width;
        for (float* value : {&twin.ScaleX, &twin.ScaleY, &twin.Matrix[0], &twin.Matrix[2]})
            *value *= narrow;
    }
    // Spacing or scale have changed since the first measure, so the frame has to follow.
    strokes.Compute2DGeomTextBoundingBox(text, twin, _twin->frame);
}

void QRT2DGeometricTextGP::Draw(QRTRender& render)
{
    if (_font)
        render.Draw2DGeometricText(*this);
}

// What others ask ----------------------------------------------------------------------------------------------------

void QRT2DGeometricTextGP::Get(int* count, const char16_t** text, QRTFont** font, QRT2DGeomTextAttributeSet* attributes,
                               QRT2DGeomTextBoundingBox* frame) const
{
    // All or nothing: a single null pointer leaves the other results untouched.
    if (!count || !text || !font || !attributes || !frame)
        return;
    *count = static_cast<int>(_text.size());
    *text = _text.data();
    *font = _font;
    *attributes = _attributes;
    *frame = _frame;
}

// Gives the same characters as Get, with the font and the layout of the twin. Without a twin
// nothing is written, so callers keep what they had.
void QRT2DGeometricTextGP::GetStroke(int* count, const char16_t** text, QRTFont** font,
                                     QRT2DGeomTextAttributeSet* attributes, QRT2DGeomTextBoundingBox* frame) const
{
    if (!count || !text || !font || !attributes || !frame || !_twin)
        return;
    *count = static_cast<int>(_text.size());
    *text = _text.data();
    *font = QRTFont::sDefaultStrokeFont;
    *attributes = _twin->attributes;
    *frame = _twin->frame;
}

void QRT2DGeometricTextGP::GetBoundingBox(float corners[8]) const
{
    sComputeBoundingBox(_attributes, _frame, corners);
}

// Needs no object, so it serves any pair of attributes and frame that belong together.
void QRT2DGeometricTextGP::sComputeBoundingBox(const QRT2DGeomTextAttributeSet& attributes,
                                               const QRT2DGeomTextBoundingBox& frame, float corners[8])
{
    const QRTMathVector2Df base = GetDirection(frame.AngleRadians), axis = GetDirection(frame.AxisAngle);
    const QRTMathVector2Df along = base * frame.Length, up = axis * frame.ExtentHeight;
    QRTMathPoint2Df corner = frame.Start + axis * frame.Bottom;
    // Writes the corner first and then walks along the side. Hence the last side is empty, and
    // each path has to give four of them to fill the eight numbers.
    const auto trace = [&](std::initializer_list<QRTMathVector2Df> sides) {
        for (const QRTMathVector2Df& side : sides) {
            *corners++ = corner.x;
            *corners++ = corner.y;
            corner += side;
        }
    };
    switch (attributes.Path) {
    case Down:
        // A column hangs below its start and is centred on it. With a start at (0, 0), length 2,
        // height 10 and upright axes the corners are (1, 0), (1, -10), (-1, -10) and (-1, 0).
        corner = frame.Start + along * 0.5f;
        trace({-up, -along, up, {}});
        break;
    case ToTheLeft:
        trace({-along, up, along, {}});
        break;
    case Up:
        // Centred like the other column, but it grows upwards.
        corner -= along * 0.5f;
        trace({up, along, -up, {}});
        break;
    default: { // upright, also around slanted letters
        // Stands at a right angle to the base line, where the other paths follow the axis of the
        // frame.
        const QRTMathVector2Df square(-base.y, base.x);
        corner = frame.Start + square * frame.Bottom;
        trace({along, square * frame.ExtentHeight, -along, {}});
    }
    }
}

void QRT2DGeometricTextGP::GetApplicativeUpValues(float values[5]) const
{
    // Leaves the values as they are, so callers should set them first, as GetFontCorners does.
    if (!_font)
        return;
    const auto units = static_cast<float>(_font->GetUnits());
    // From units of the font to those of the drawing; a font without units is taken as it is.
    // Height 5 with 1000 units gives 0.005, so a cell from -200 to 900 yields -1, 1.75, 5, 4.5 and
    // 5.5: bottom, middle, height of the units, top, and the whole cell.
    const float scale = units == 0 ? 1 : _attributes.Height / units;
    const float top = static_cast<float>(_font->GetCellTop()) * scale;
    const float bottom = static_cast<float>(_font->GetCellBottom()) * scale;
    const float result[] = {bottom, bottom + (top - bottom) / 2, units * scale, top, top - bottom};
    std::ranges::copy(result, values);
}

QRT2DGeometricTextGP::Corners QRT2DGeometricTextGP::GetFontCorners() const
{
    // Zeros make a cell without height where there is no font.
    float levels[5] = {};
    GetApplicativeUpValues(levels);
    const float bottom = levels[0], height = levels[4];
    const float lean = std::tan(_attributes.Slant * std::numbers::pi_v<float> / 180);
    // A slant shifts the lower and the upper edge by different amounts, and the one further left
    // counts. At 45 degrees, with a bottom of -1 and a height of 5, the shifts are -1 and 4. So
    // the cell starts at -1 and is 5 longer than the text.
    const float left = std::min(bottom * lean, (bottom + height) * lean);
    const float span = _frame.Length + std::abs(height * lean);
    const QRTMathVector2Df base = GetDirection(_frame.AngleRadians), up(-base.y, base.x);
    const QRTMathPoint2Df corner = _frame.Start + base * left + up * bottom;
    return {corner, corner + base * span, corner + base * span + up * height, corner + up * height};
}

// Parts that an application makes pickable ----------------------------------------------------------------------------

void QRT2DGeometricTextGP::SetApplicativePickingRectangle(float a, float b, float c, float d)
{
    _pageMark.NoteOtherPicks(this);
    const QRTMathVector2Df base = GetDirection(_frame.AngleRadians), axis = GetDirection(_frame.AxisAngle);
    const bool isColumn = _attributes.Path == Down || _attributes.Path == Up;
    // Tells on which side of the base line the axis lies, so that `side` turns over together with
    // a text that stands upside down.
    const float turn = (base ^ axis) > 0 ? 1.0f : -1.0f;
    const float half = _frame.Length / 2, middle = _frame.Middle;

    // Will be the middle of the text across its direction, and for rows also along it. `along`
    // points the way the text runs: a and b count in this direction, c and d across it.
    QRTMathPoint2Df origin = _frame.Start;
    QRTMathVector2Df along = base;
    switch (_attributes.Path) {
    case Down:
        origin += axis * (middle - _frame.Top);
        along = -axis;
        break;
    case ToTheLeft:
        origin += axis * middle - base * half;
        along = -base;
        break;
    case Up:
        origin += axis * middle;
        along = axis;
        break;
    default:
        origin += base * half + axis * middle;
    }
    // For a column the sides are right and left of its axis, for a row above and below its base.
    const QRTMathVector2Df side =
        isColumn ? QRTMathVector2Df(axis.y, -axis.x) * turn : QRTMathVector2Df(-base.y, base.x) * turn;

    enum { Left, Centre, Right };
    enum { Top, Reference, MiddleLine, Baseline, Bottom };
    // Leads from the middle to the point by which the text is aligned. With a length of 10 and
    // alignment at the left it is -5 along the base, which is back at the start. Centre and
    // MiddleLine need no shift.
    QRTMathVector2Df shift;
    if (_attributes.HorizontalAlignment == Left)
        shift -= base * half;
    else if (_attributes.HorizontalAlignment == Right)
        shift += base * half;
    switch (_attributes.VerticalAlignment) {
    case Top:
        shift += axis * (_frame.Top - middle);
        break;
    case Reference:
        shift += axis * (_frame.Reference - middle);
        break;
    case Baseline:
        shift -= axis * middle;
        break;
    case Bottom:
        shift += axis * (_frame.Bottom - middle);
        break;
    }
    // The product is the part of the shift that goes across the text. Taking it out keeps the line
    // from a to b in the middle, and c and d are corrected by as much, so the rectangle stays
    // where it was asked for. With a part of 2, `aside` is -2 and a c of 1 becomes 3, counted from
    // the middle line.
    const float aside = -(shift * side);
    const QRTMathPoint2Df from = origin + shift + along * a + side * aside, to = from + along * (b - a);

    // Replaces an earlier rectangle. The fields that stay empty here are filled from the font
    // below, so without a font they remain so.
    _applicativeMetrics = std::make_unique<ApplicativeMetrics>(
        ApplicativeMetrics{{from.x, from.y, to.x, to.y, c - aside, d - aside}, 0, 0, {}, {}});
    if (!_font)
        return;
    // The font may set these to arrays, which then belong to this method and are released with
    // std::free in the loop.
    float *baseLine = nullptr, *topLine = nullptr;
    ApplicativeMetrics& metrics = *_applicativeMetrics;
    _font->ComputeTextApplicativeMetrics(metrics.first, metrics.last, baseLine, topLine,
                                         QRTUnicodeString(_text.data(), static_cast<int>(_text.size())), _attributes,
                                         metrics.rectangle);
    for (auto [line, points] : {std::pair{baseLine, &metrics.base}, std::pair{topLine, &metrics.top}}) {
        // One point more than there are letters, to close the last one: letters 2 to 4 have 4
        // points. A line that stayed null gives none, and std::free accepts it.
        for (int i = 0; line && i < metrics.last - metrics.first + 2; ++i)
            points->emplace_back(line + 2 * i);
        std::free(line);
    }
}

void QRT2DGeometricTextGP::ResetApplicativePickingRectangle()
{
    _applicativeMetrics.reset();
}

void QRT2DGeometricTextGP::SetTextBackground(const float* points, int count, const int* rgb)
{
    _pageMark.NoteChange(this);
    // Copies the points, two numbers for each, so the caller may drop its own. With missing points
    // or colour the former background stays.
    if (points && count > 0 && rgb)
        _background = std::make_unique<Background>(Background{{points, points + 2 * count}, {rgb[0], rgb[1], rgb[2]}});
}

void QRT2DGeometricTextGP::UnsetTextBackground()
{
    _pageMark.NoteChange(this);
    _background.reset();
}

// Files --------------------------------------------------------------------------------------------------------------
//
// [tag] · font name and characters · attribute set · frame · of an outline font: scales and matrix of its stroke twin.
// The layout is kept as it was made, so that a text looks the same where fonts differ.

void QRT2DGeometricTextGP::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::GeometricText2D);
    QRT2DTextGP::Stream(streamer, 0);
    ForEachField(_attributes, Writer{streamer});
    // UnStream tests the same versions in the same order, so both must change together. A field
    // that an older stream lacks keeps the value it had before reading.
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::TextOptions)
        streamer.WriteInt(_attributes.Kerning);
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::FontVersions)
        streamer.WriteUInt(_attributes.Version);
    _frame.Box.Stream(streamer);
    ForEachField(_frame, Writer{streamer});

    if (!_font || _font->GetKind() <= QRTFontTypeStroke)
        return;
    // An outline font without a twin writes default numbers, since the reader expects seven floats
    // in either case.
    const QRT2DGeomTextAttributeSet none;
    const QRT2DGeomTextAttributeSet& twin = _twin ? _twin->attributes : none;
    for (const float value : {twin.SpacingScale, twin.ScaleX, twin.ScaleY})
        streamer.WriteFloat(value);
    streamer.WriteFloat(twin.Matrix, 4);
}

void QRT2DGeometricTextGP::UnStream(QRTStreamer& streamer)
{
    // These belong to the former text and aren't in the stream in this form, so they would no
    // longer fit what is read.
    _twin.reset();
    _applicativeMetrics.reset();
    _background.reset();
    QRT2DTextGP::UnStream(streamer);
    ForEachField(_attributes, Reader{streamer});
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::TextOptions)
        streamer.ReadInt(_attributes.Kerning);
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::FontVersions)
        streamer.ReadUInt(_attributes.Version);
    _frame.Box.UnStream(streamer);
    ForEachField(_frame, Reader{streamer});
    // The position comes back with the attributes and has to agree with them.
    _position = _attributes.Position;
    if (_hasTwinInFile)
        ReadTwin(streamer);
    // Half-read values are dropped. Without characters ImmediateDraw leaves early, and the empty
    // frame takes up no room.
    if (streamer.IsCorrupted()) {
        _text.clear();
        _twin.reset();
        _frame = {};
    } else if (_font)
        _font = &_font->GetFontForVersion(_attributes.Version);
}

void QRT2DGeometricTextGP::ReadTwin(QRTStreamer& streamer)
{
    // Starts from the attributes just read, and sets again what MakeStrokeTwin would choose. The
    // spacing must be the same start as there, because FitTwin relies on it.
    QRT2DGeomTextAttributeSet twin = _attributes;
    twin.PitchMode = GetTwinPitch();
    twin.Spacing = _attributes.Spacing + StrokeSpacing;
    twin.Kerning = 0;
    twin.Version = StrokeVersion;
    for (float* value : {&twin.SpacingScale, &twin.ScaleX, &twin.ScaleY})
        streamer.ReadFloat(*value);
    streamer.ReadFloat(twin.Matrix, 4);
    // Checked only after the seven numbers are read, so that the stream stands at the right place
    // even where no twin is made. FindTwinFont needs the characters and the frame, which are there
    // by now.
    QRTFont* const strokes = FindTwinFont();
    if (streamer.IsCorrupted() || !strokes)
        return;
    _twin = std::make_unique<StrokeTwin>(StrokeTwin{twin, {}});
    // The file tells how narrow the letters are, not how far they stand apart
    constexpr float Rounded = 0.9999f;
    // Letters that weren't narrowed have a ScaleX of SpacingScale times WidthRatio, and the factor
    // forgives rounding. With 0.02 and a ratio of 1, a ScaleX of 0.015 is narrow: the spacing is
    // the starting one, and measuring is enough. A ScaleX of 0.02 means that the spacing was
    // changed instead, and FitTwin finds it again from the length of the outlines.
    const bool areNarrow = twin.ScaleX < Rounded * twin.SpacingScale * twin.WidthRatio;
    if (areNarrow)
        strokes->Compute2DGeomTextBoundingBox(QRTUnicodeString(_text.data(), static_cast<int>(_text.size())), twin,
                                              _twin->frame);
    else
        FitTwin(*strokes);
}
