/*
 * Gathers what primitives draw as records at the end of a page, each with the number of a look and
 * of a group in tables of that page. Record chooses the look and lets the primitive draw, which
 * comes back through the overridden drawing methods. A group has to be set before that, as places
 * are worked out with it. EndChild then sums up the records, texts and bounds since the last child
 * into one extent, and Finish, called last, makes the box of the page from all of them.
 */
#include "reps2d/SheetRecorder.h"

#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTLeafContent.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DSymbolGP.h"
#include "support/PaperScale.h"
#include "support/QRTCharacterFont.h"
#include "system/QRTCodePage.h"
#include "system/QRTUnicodeString.h"
#include "window/QRTScreenFont.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace QRTInternal {

namespace {

/// Where records gather: room that has grown once serves the next page too, and pages keep no more than they need.
thread_local std::vector<QRTSheetRecord> spareRoom;

} // namespace

SheetRecorder::SheetRecorder(const QRTSupport& support, float toleranceScale, QRTSheetPage& page)
    : QRTRender(support), _page(page)
{
    _toleranceScale = toleranceScale;
    // The page takes the room this thread has kept; clearing drops the old records but not their
    // memory.
    _page.records.swap(spareRoom);
    _page.records.clear();
}

void SheetRecorder::SetGroup(const QRTSheetPage::Group& group)
{
    // Compared with the last group alone: going back to an earlier one adds it again, which costs
    // an entry but leaves older numbers valid.
    if (_page.groups.empty() || !(_page.groups.back() == group))
        _page.groups.push_back(group);
    _group = static_cast<std::uint32_t>(_page.groups.size() - 1);
}

std::uint32_t SheetRecorder::AddLook(const QRTSheetPage::Look& look)
{
    const auto known = std::find(_page.looks.rbegin(), _page.looks.rend(), look);
    if (known != _page.looks.rend())
        return static_cast<std::uint32_t>(_page.looks.rend() - known - 1);
    // Looks are only added at the end, so numbers in earlier records and pieces stay right. A
    // match found from the back is turned into a number from the front: the last of three gives 3
    // - 0 - 1 = 2.
    _page.looks.push_back(look);
    return static_cast<std::uint32_t>(_page.looks.size() - 1);
}

void SheetRecorder::Record(const QRTLeafPiece& piece, int inheritance, const QRTGraphicAttributeSet& lent)
{
    // Without inheritance the lent attributes are replaced by default ones, so that they cannot
    // make two equal looks differ. The look must be chosen before Draw, since all records take it
    // from `_look`; the piece keeps this one even if the primitive changes colour meanwhile.
    _look = AddLook({piece.look, inheritance, inheritance ? lent : QRTGraphicAttributeSet()});
    _currentAttribute = piece.look;
    _page.types |= 1u << piece.look.GetType();
    _page.priorities |= 1u << piece.look.GetPriority();
    _page.pieces.push_back({piece.primitive, piece.opcode, _look, _group});
    static_cast<QRTGraphicPrimitive*>(const_cast<void*>(piece.primitive))->Draw(*this);
}

/// Letters may lean out of their text.
void SheetRecorder::MeasureText(const QRT2DGeometricTextGP& text)
{
    int count = 0;
    const char16_t* characters = nullptr;
    QRTFont* font = nullptr;
    QRT2DGeomTextAttributeSet attributes;
    QRT2DGeomTextBoundingBox frame;
    text.Get(&count, &characters, &font, &attributes, &frame);
    float c[8];
    text.GetBoundingBox(c);
    const auto [left, right] = std::minmax({c[0], c[2], c[4], c[6]});
    const auto [bottom, top] = std::minmax({c[1], c[3], c[5], c[7]});
    const QRTSheetPage::Group& group = _page.groups[_group];
    // The box is widened by one letter height on all sides. All four corners are taken, as the
    // group may turn them, and they wait in `_texts` for EndChild.
    for (const float x : {left - attributes.Height, right + attributes.Height})
        for (const float y : {bottom - attributes.Height, top + attributes.Height})
            _texts.Add(group.GetPlace(x, y));
    _isPickedElsewhere |= text.GetApplicativeMetrics() != nullptr;
}

void SheetRecorder::Draw2DGeometricText(QRT2DGeometricTextGP& text)
{
    MeasureText(text);
    _page.characterCount += static_cast<std::uint32_t>(text.GetCharacterCount());
    // Such texts draw themselves and come back as lines, polygons or other immediate operations;
    // they are measured and counted above all the same.
    if (!text.HasPlainLetters() || text.HasBackground()) {
        DrawDynamicGP(text);
        return;
    }
    _letters.Clear();
    _letters.Add(text);
    const std::size_t first = _page.records.size();
    _page.records.resize(first + _letters.letters.size());
    const auto isKnown = [&](const LetterStyle& style) {
        return _page.letterStyles.size() > 0 && _page.letterStyles.back() == style;
    };
    // A single style that equals the last of the page is used again. The first style is then found
    // by the same subtraction in both cases: with 5 styles and the last one reused 5 - 1 = 4, with
    // two new ones 7 - 2 = 5.
    if (_letters.styles.size() != 1 || !isKnown(_letters.styles[0]))
        _page.letterStyles.insert(_page.letterStyles.end(), _letters.styles.begin(), _letters.styles.end());
    WriteLetters(_page.records.data() + first, _letters.letters,
                 static_cast<std::uint32_t>(_page.letterStyles.size() - _letters.styles.size()), {_look, _group});
}

/// In a group of its own round its place, the same for all views.
void SheetRecorder::DrawInMillimetres(const QRT2DSymbolGP& symbol)
{
    const std::uint32_t outer = _group;
    const std::size_t first = _page.records.size();
    // A copy, because SetGroup may move the groups in memory.
    QRTSheetPage::Group group = _page.groups[outer];
    const QRT3x3Matrix matrix = group.GetMatrix();
    group.origin = group.GetPlace(symbol.GetPosition().x, symbol.GetPosition().y);
    QRTMathPoint2Df unused;
    matrix.GetComponents(group.x, group.y, unused);
    // The axes keep their direction but lose the scale of the model: with a scaling of 2, (2, 0)
    // becomes (1, 0).
    group.x /= matrix.GetScaling();
    group.y /= matrix.GetScaling();
    SetGroup(group);
    symbol.DrawAtOrigin(*this);
    for (std::size_t i = first; i < _page.records.size(); ++i)
        _page.records[i].look |= QRTSheetRecord::InMillimetres << QRTSheetRecord::KindShift;
    _page.hasScreenSizes = true;
    // Later records of the same leaf belong to the outer group again; its number is still valid,
    // so nothing is added.
    _group = outer;
}

void SheetRecorder::DrawDynamicGP(QRTDynamicGP& primitive)
{
    if (primitive.IsAKindOf(QRT2DSymbolGP::MetaObject()))
        if (const auto& symbol = static_cast<const QRT2DSymbolGP&>(primitive); !symbol.IsOfModel()) {
            DrawInMillimetres(symbol);
            return;
        }
    primitive.ImmediateDraw(*this, nullptr, nullptr);
}

void SheetRecorder::ChooseColour(QRTSheetPage::Look::Pen pen, int colour)
{
    // Changes a copy: records already written share the entry in the table and must keep their
    // colour. The new look holds until the next change or the next Record.
    QRTSheetPage::Look look = _page.looks[_look];
    look.pen = pen;
    look.colour = colour;
    _look = AddLook(look);
}

void SheetRecorder::SetForeground(const int& index)
{
    ChooseColour(QRTSheetPage::Look::MapColour, index);
}

void SheetRecorder::SetForegroundRGBA(int rgba)
{
    ChooseColour(QRTSheetPage::Look::DirectColour, rgba);
}

void SheetRecorder::BeginCover(const QRTGraphicAttributeSet& look)
{
    const bool isDirect = look.HasDirectColor();
    ChooseColour(isDirect ? QRTSheetPage::Look::DirectCover : QRTSheetPage::Look::MapCover,
                 static_cast<int>(isDirect ? look.GetColorWord() : look.GetColor()));
}

// --- Records ---------------------------------------------------------------------------------------------------------

void SheetRecorder::ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol)
{
    // A negative count would become a huge size, so it is cut to 0 first. The start is kept as a
    // number because resizing may move the records.
    const std::size_t first = _page.records.size(), marks = static_cast<std::size_t>(std::max(count, 0));
    _page.records.resize(first + marks);
    WriteMarks(_page.records.data() + first, points, marks, symbol, {_look, _group});
}

void SheetRecorder::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag)
{
    const std::size_t first = _page.records.size(), ends = static_cast<std::size_t>(std::max(count, 0));
    // The room has to match what WriteLines fills: 5 points give 2 lines in pairs, 4 as an open
    // polyline and 5 as a closed one.
    _page.records.resize(first + CountLines(ends, kind));
    WriteLines(_page.records.data() + first, points, ends, kind, flag, {_look, _group});
}

void SheetRecorder::ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                           const int* sizes, const int* indices, TessFlag flag)
{
    // Unfilled polygons become their closed outline, with a line back to the first point.
    if (!fill) {
        ImmediateDraw2DLine(points, count, 2, flag);
        return;
    }
    std::vector<std::uint32_t> corners;
    // A wrong index leaves no corners at all, and then no record is added.
    FindTriangles(count, groups, types, sizes, indices, corners);
    const std::size_t first = _page.records.size();
    _page.records.resize(first + corners.size() / 3);
    WriteTriangles(_page.records.data() + first, points, corners, {_look, _group});
}

std::uint32_t SheetRecorder::AddSteps(const ScreenSteps& steps)
{
    // Map and list grow together, so the size of the list is the number of the next new entry.
    const auto [known, isNew] = _stepNumbers.try_emplace(steps, static_cast<std::uint32_t>(_page.screenSteps.size()));
    if (isNew)
        _page.screenSteps.push_back(steps);
    return known->second;
}

/// Only the view tells which size the letters have, so each knows its place in all of them.
void SheetRecorder::ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text,
                                                  QRTAnchorPoint anchor, float size, int,
                                                  const QRTGraphicAttributeSet* textAttributes,
                                                  const QRTGraphicAttributeSet*)
{
    static_assert(ScreenSteps::Count == QRTCharacterFont::TooSmall + 1);
    if (!_characterFont)
        return;
    const auto count = static_cast<std::size_t>(text.GetLengthInChar());
    std::vector<ScreenSteps> steps(count);
    std::vector<int> advances(count, 1); // of a bar
    float farthest = 0;
    // Counts down so that the steps without a font, met first, still find the advances of 1; a
    // font overwrites them with its widths.
    for (int i = ScreenSteps::Count - 1; i >= 0; --i) {
        const QRTScreenFont* const font = i < QRTCharacterFont::FontCount ? _characterFont->GetScreenFont(i) : nullptr;
        if (font)
            font->GetTextWidth(text.ConvertToUCChar(), text.GetLengthInChar(), advances.data());
        auto [x, y] = QRTCharacterFont::GetStart(text, anchor, font);
        const int start = x;
        for (std::size_t letter = 0; letter < count; ++letter) {
            // A letter stands where the advances before it end: from -6 with advances of 7 and 5
            // the places are -6 and 1, and the text ends at 6.
            steps[letter].ofSizes[static_cast<std::size_t>(i)] = {static_cast<float>(x), static_cast<float>(y)};
            x += advances[letter];
        }
        const int height = font ? font->GetHeight() : QRTCharacterFont::BarHeight;
        // The reach goes to the farther end and over the full height: for ends at -6 and 6 and a
        // height of 8 it is 10 pixels.
        farthest = std::max(farthest, std::hypot(static_cast<float>(std::max(-start, x)), static_cast<float>(height)));
    }
    constexpr float Spare = 1.2f; // letters may lean out, and screens differ a little
    _screenReach =
        std::max(_screenReach, Spare * farthest * GetPaperScale(_pixelsPerMillimetre) / _pixelsPerMillimetre);

    // `_look` itself stays as it is, so the text attributes do not pass on to what is drawn next.
    QRTSheetPage::Look look = _page.looks[_look];
    if (textAttributes) {
        look.attributes = *textAttributes;
        look.pen = QRTSheetPage::Look::OfAttributes;
    }
    const SheetWriting writing{AddLook(look), _group};
    _page.hasScreenSizes = true;
    for (int i = 0, last = -1; i < text.GetLengthInChar(); ++i) {
        const auto step = static_cast<float>(AddSteps(steps[static_cast<std::size_t>(i)]));
        char32_t letter = u' '; // the second unit of a pair is seen in bars alone
        // The assignment hands over `last` itself, so that reading can move it on. With a pair at
        // 4 and 5 it becomes 5, and unit 5 keeps its blank but still gets a record and a step.
        if (i > last)
            letter = QRTSysTSCodePage::ReadCharacter(text.ConvertToUCChar(), text.GetLengthInChar(), last = i);
        _page.records.push_back({{point[0], point[1], static_cast<float>(letter), size},
                                 {step, 0},
                                 writing.GetLook(QRTSheetRecord::ScreenLetter),
                                 writing.group});
    }
}

void SheetRecorder::AddBounds(const QRT2DBoundingBox& box)
{
    // An empty or endless box would spoil the extent of the child.
    if (!box.HasFinitePart() || box.HasInfinitePart())
        return;
    float xMin, xMax, yMin, yMax;
    box.GetParameter(&xMin, &xMax, &yMin, &yMax);
    for (const float x : {xMin, xMax})
        for (const float y : {yMin, yMax})
            _bounds.Add(_page.groups[_group].GetPlace(x, y));
}

// Every call adds one extent, even without records, so children keep the order of the calls. What
// was gathered for the child is reset on the way.
void SheetRecorder::EndChild(float reach)
{
    QRTSheetPage::Extent extent = std::exchange(_texts, {});
    // The position stays between calls, so each record counts for one child.
    for (; _firstOfChild < _page.records.size(); ++_firstOfChild) {
        const QRTSheetRecord& record = _page.records[_firstOfChild];
        const QRTSheetPage::Group& group = _page.groups[record.group];
        const std::uint32_t kind = record.GetKind();
        if (record.look >> QRTSheetRecord::KindShift & QRTSheetRecord::InMillimetres) {
            extent.Add(group.origin);
            // Just above the square root of 2: a corner at (4, 4) is 5.66 away, and 1.5 * 4 = 6
            // covers it.
            constexpr float Diagonal = 1.5f;
            for (const float corner : record.at)
                _screenReach = std::max(_screenReach, Diagonal * std::abs(corner));
            // Only triangles have a corner here; lines keep the length before them.
            for (const float corner : record.more)
                if (kind == QRTSheetRecord::Triangle)
                    _screenReach = std::max(_screenReach, Diagonal * std::abs(corner));
            continue;
        }
        extent.Add(group.GetPlace(record.at[0], record.at[1]));
        // Relies on the order of the kinds: in letters, for instance, these values are no place.
        if (kind <= QRTSheetRecord::Triangle)
            extent.Add(group.GetPlace(record.at[2], record.at[3]));
        if (kind == QRTSheetRecord::Triangle)
            extent.Add(group.GetPlace(record.more[0], record.more[1]));
    }
    // Added before the bounds of the leaves, so the box of the page follows only what was recorded
    // and the texts.
    _all.Add(extent);
    extent.Add(std::exchange(_bounds, {}));
    extent.reach = reach;
    extent.millimetres = std::exchange(_screenReach, 0.f);
    _farthest = std::max(_farthest, extent.millimetres);
    if (std::exchange(_isPickedElsewhere, false)) {
        constexpr float Far = std::numeric_limits<float>::max();
        // Hides the child from no view by its place. The box of the page is not affected, as
        // `_all` is already complete.
        extent = {-Far, Far, -Far, Far};
    }
    _page.children.push_back(extent);
}

/// Marks, thick lines and letters of the screen reach out by some pixels.
void SheetRecorder::Finish()
{
    // The page keeps a copy without spare capacity, and the grown room goes back to the thread.
    // Above 262144 records it is freed instead, so that one huge page does not hold memory for
    // good.
    std::vector<QRTSheetRecord> room(_page.records.begin(), _page.records.end());
    _page.records.swap(room);
    if (constexpr std::size_t LargestRoom = 1 << 18; room.capacity() <= LargestRoom)
        spareRoom.swap(room);
    // Without records the box stays as it was.
    if (_page.records.empty())
        return;
    // Two opposite corners with the same reach in millimetres span the whole page.
    _page.box = QRT2DBoundingBox(_all.xMin, _all.yMin, _farthest);
    _page.box += QRT2DBoundingBox(_all.xMax, _all.yMax, _farthest);
}

} // namespace QRTInternal
