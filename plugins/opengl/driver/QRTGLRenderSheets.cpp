/*
 * Writes flat elements as records of the context's sheet painter and draws whole pages from the
 * sheet store. For single elements a SheetWriter reserves the records and ties them to the current
 * look and frame, then a Write function fills them in. Pages bring records of their own; per
 * drawing only their looks, frames and text heights are worked out anew. Both ways read colour and
 * line style from the render's current appearance, so whoever changes that for a while must put it
 * back.
 */
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "reps2d/QRTSheetRun.h"
#include "reps2d/SheetWriting.h"
#include "support/PaperScale.h"
#include "support/QRTCharacterFont.h"

#include "window/QRTScreenFont.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace QRTInternal {

namespace {

/// Of what hides that which lies under it.
QRTGraphicAttributeSet GetCover(const QRTSheetPage::Look& look)
{
    // With MapCover the colour is an index into the colour map; otherwise it is a direct colour,
    // and SetColorRGBA carries its value.
    const bool isOfMap = look.pen == QRTSheetPage::Look::MapCover;
    QRTGraphicAttributeSet cover;
    cover.SetColor(isOfMap ? static_cast<unsigned>(look.colour) : QRTGraphicAttributeSet::DirectColor);
    cover.SetColorRGBA(static_cast<std::uint32_t>(look.colour));
    return cover;
}

} // namespace

// What lies in a plane: each line, triangle and mark is a record of the sheet. Single elements are written each time, pages
// stay on the card.

void QRTGLRender::SetSheetLetters(SheetPainter& sheet) const
{
    const LetterShapes& letters = _picture->GetContext()->GetLetters();
    sheet.SetLetters(letters.GetShapes(), letters.GetStyles(), GetSmallestReadable(GetMMInSupportUnit()));
}

SheetFrame QRTGLRender::GetSheetFrame() const
{
    // The element's own matrix stays apart from the way to the eye, which comes from the parent
    // render if there is one, else from the scene.
    return {_level.own, (_parent ? _parent->GetToEye() : _drawing->GetSceneToEye()).GetMatrix()};
}

SheetLook QRTGLRender::GetSheetLook() const
{
    const Look& look = _now->look;
    std::uint32_t colour = _now->colour;
    if (look.opacity != 1) {
        // Opacity scales only the top byte, which holds alpha, and 0.5 rounds to the nearest: 255
        // at half opacity gives 128. The three colour bytes below stay as they are.
        const auto alpha = static_cast<std::uint32_t>(static_cast<float>(colour >> 24) * look.opacity + 0.5f);
        colour = (colour & 0xFFFFFF) | alpha << 24;
    }
    return {colour, look.width, look.pattern, look.patternRatio};
}

// ---- single elements

/// Records that look alike and stand under the current matrix.
class QRTGLRender::SheetWriter
{
public:
    // Takes look and colour from the render as they are at this moment, so they must be set before
    // a writer is made. The caller then has to fill all count records. The frame is kept with the
    // level and asked for through sheetFrame, so that elements under one matrix can share it.
    SheetWriter(QRTGLRender& render, std::size_t count, GLuint picture = 0)
    {
        const Painter& painter = render._drawing->GetPainter();
        SheetPainter& sheet = render._picture->GetContext()->GetSheet();
        sheet.MakeRoom(count);
        render.SetSheetLetters(sheet);
        const std::uint32_t frame =
            render._level.sheetFrame.Get(painter, [&] { return sheet.AddFrame(render.GetSheetFrame()); });
        writing = {sheet.AddLook(render.GetSheetLook()), frame};
        records = sheet.Add(count, picture);
    }

    SheetWriting writing;
    QRTSheetRecord* records;
};

void QRTGLRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag)
{
    // A negative count is taken as zero. The number of records depends on the kind of line as well
    // as on the points, so CountLines must see the same kind as WriteLines.
    const std::size_t ends = static_cast<std::size_t>(std::max(count, 0)), lines = CountLines(ends, kind);
    if (lines == 0 || _drawing->IsSilent())
        return;
    const SheetWriter writer(*this, lines);
    WriteLines(writer.records, points, ends, kind, flag, writer.writing);
}

void QRTGLRender::ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol)
{
    if (count < 1 || _drawing->IsSilent())
        return;
    const SheetWriter writer(*this, static_cast<std::size_t>(count));
    WriteMarks(writer.records, points, static_cast<std::size_t>(count), symbol, writer.writing);
}

void QRTGLRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                         const int* sizes, const int* indices, TessFlag flag)
{
    // Without a fill only the outline is drawn, as a line of kind 2 through all points; groups,
    // types, sizes and indices play no part then.
    if (!fill) {
        ImmediateDraw2DLine(points, count, 2, flag);
        return;
    }
    // The list belongs to the current appearance and is used again, which saves an allocation for
    // each polygon. Three corners make one record: 12 corners give 4.
    std::vector<std::uint32_t>& corners = _now->triangles;
    FindTriangles(count, groups, types, sizes, indices, corners);
    if (corners.empty() || _drawing->IsSilent())
        return;
    const SheetWriter writer(*this, corners.size() / 3);
    WriteTriangles(writer.records, points, corners, writer.writing);
}

void QRTGLRender::ImmediateDraw2DImage(const float* low, const float* high, const QRTPixelImage* image)
{
    // The opposite corner travels as the two extra numbers of the record.
    DrawOnSheet(QRTSheetRecord::ImageInPlace, low, {high[0], high[1]}, image);
}

void QRTGLRender::DrawOnSheet(QRTSheetRecord::Kind kind, const float* point, const std::array<float, 2>& more,
                              const QRTPixelImage* image)
{
    const ImageAtlas::Place* const picture = FindImage(image);
    if (!picture)
        return;
    // The writer reads the colour in its constructor, so white must be set before it and the old
    // colour may return only afterwards.
    const std::uint32_t colour = std::exchange(_now->colour, ~0u); // white: the picture as it is
    const SheetWriter writer(*this, 1, picture->texture);
    WriteImage(writer.records, kind, point, more, {picture->x, picture->y, picture->width, picture->height},
               writer.writing);
    // The bit is added to the finished record, since WriteImage isn't told whether a 2D viewpoint
    // is set.
    if (!_viewpoint2D)
        writer.records->look |= QRTSheetRecord::InSpace << QRTSheetRecord::KindShift;
    _now->colour = colour;
}

/// Texts whose letters depend on nothing but their height on the screen.
void QRTGLRender::Draw2DGeometricText(QRT2DGeometricTextGP& text, QRTViewpoint* viewpoint, QRTViewport* viewport)
{
    if (!text.HasPlainLetters()) {
        QRTDrawRender::Draw2DGeometricText(text, viewpoint, viewport);
        return;
    }
    text.DrawBackground(*this);
    // One list per thread serves all texts and keeps its memory, hence the Clear before each use.
    thread_local SheetLetters shown;
    shown.Clear();
    shown.Add(text);
    if (shown.letters.empty() || _drawing->IsSilent())
        return;
    LetterShapes& shapes = _picture->GetContext()->GetLetters();
    // Until here, number and style count within this text's own list. Both are replaced by the
    // numbers the context's letter shapes use, which the records refer to.
    for (SheetLetters::Letter& letter : shown.letters) {
        letter.number = shapes.GetStart(letter.number);
        letter.style = shapes.GetNumber(shown.styles[letter.style]);
    }
    // Must follow the last lookup, which may have brought new letters, and come before the writer
    // passes the shapes to the sheet.
    shapes.Send();
    const SheetWriter writer(*this, shown.letters.size());
    WriteLetters(writer.records, shown.letters, 0, writer.writing);
}

// ---- pages

int QRTGLRender::DrawsPages(QRTVizElementType)
{
    // The answer is the same for every type of element.
    return DrawsBlocks();
}

/// As the attributes of this render turn out now: other colours, thicknesses or marks change this table, not the pages.
std::uint32_t QRTGLRender::AddLooksOfPages(SheetPainter& sheet, std::span<const QRTSheetPage::Look> looks)
{
    // Looks are worked out by really setting them on this render, so the appearance and the
    // attributes are saved first. The result is the number of the first look in the sheet's table;
    // the others follow in the order of the pages' looks.
    const Appearance kept = *_now;
    const QRTGraphicAttributeSet current = _currentAttribute;
    std::vector<SheetLook> resolved;
    resolved.reserve(looks.size());
    const auto choose = [this](const QRTGraphicAttributeSet& attributes) {
        // The complement differs from the wanted attributes in every bit, so SetCurrentAttribute
        // can't take any of them for already set.
        _currentAttribute = QRTGraphicAttributeSet(~attributes.GetLookWord(), ~attributes.GetColorWord());
        SetCurrentAttribute(attributes);
    };
    for (const QRTSheetPage::Look& look : looks) {
        if (look.inheritance)
            InheritAttributes(&look.lent, look.inheritance);
        choose(look.attributes);
        if (look.pen == QRTSheetPage::Look::MapColour)
            SetForeground(look.colour);
        else if (look.pen == QRTSheetPage::Look::DirectColour)
            SetForegroundRGBA(look.colour);
        else if (look.pen != QRTSheetPage::Look::OfAttributes)
            BeginCover(GetCover(look));
        // Has to be read while the cover and the lent attributes still hold; both are ended just
        // after.
        resolved.push_back(GetSheetLook());
        if (look.pen == QRTSheetPage::Look::MapCover || look.pen == QRTSheetPage::Look::DirectCover)
            EndCover();
        if (look.inheritance)
            InheritAttributes(&look.lent, 2 * look.inheritance);
    }
    // Brings back the attributes first. This touches the appearance too, so the saved copy is put
    // back last.
    choose(current);
    *_now = kept;
    return sheet.AddLooks(resolved);
}

/// Of texts in the font of the screen: from which height in the model on they have each of its sizes. Exactly as they are
/// found for single texts, so that rounding makes no difference.
std::array<float, ScreenSizes> QRTGLRender::GetTextHeights() const
{
    // Infinity means that no height reaches this size. It stays for size 0, for sizes without a
    // font, and where the scale is zero or not finite, by which nothing could be divided.
    std::array<float, ScreenSizes> heights;
    heights.fill(std::numeric_limits<float>::infinity());
    const float pixels = GetTextPixels(1);
    for (int i = 1; _characterFont && i < ScreenSizes; ++i) {
        const QRTScreenFont* const font = _characterFont->GetScreenFont(i);
        if (!font || !std::isnormal(pixels))
            continue;
        const auto isTaken = [&](float height) { return _characterFont->GetFontIndex(GetTextPixels(height)) >= i; };
        constexpr int MostSteps = 8; // roundings
        float& height = heights[static_cast<std::size_t>(i)];
        // A first guess: a font 12 high at 2 pixels a unit starts at 6 * (1 - Rounding). The loops
        // then move it by single floats, down until the size is no longer taken, then up until it
        // just is. That leaves the smallest height that gets this size, if it lies within the
        // eight steps.
        height = static_cast<float>(font->GetHeight()) * (1 - QRTCharacterFont::Rounding) / pixels;
        for (int step = 0; step < MostSteps && isTaken(height); ++step)
            height = std::nextafter(height, 0.f);
        for (int step = 0; step < MostSteps && !isTaken(height); ++step)
            height = std::nextafter(height, std::numeric_limits<float>::infinity());
    }
    return heights;
}

void QRTGLRender::DrawPages(std::span<const QRTSheetRun> pages)
{
    if (_drawing->IsSilent())
        return;
    _drawing->GetPainter();
    SheetPainter& sheet = _picture->GetContext()->GetSheet();
    SheetStore& store = _picture->GetContext()->GetSheetStore();
    SheetKept kept;
    LetterShapes& letters = _picture->GetContext()->GetLetters();
    SheetStore::Looks used;
    // Fills in which records are to be drawn and which range of the store's looks they use. If it
    // fails, nothing has been added to the sheet yet.
    if (!store.Place(pages, {letters, _characterFont}, kept, used))
        return;
    letters.Send();
    const auto looks = store.GetLooks().subspan(used.first, used.end - used.first);
    sheet.MakeRoom(0, looks.size());
    SetSheetLetters(sheet);
    // Only the number of this first frame is kept. The second goes in directly behind it and holds
    // the way to the eye without a matrix of its own, so the two must stay together in this order.
    kept.frame = sheet.AddFrame(GetSheetFrame());
    sheet.AddFrame({{}, GetToEye().GetMatrix()});
    // Records number their looks as the store does, while the sheet gets only the used range. If
    // that is 40 to 45 and lands at 7, firstLook is -33, and look 42 is found at 9. The difference
    // can be negative, hence the signed type.
    kept.firstLook = std::int64_t{AddLooksOfPages(sheet, looks)} - used.first;
    // The first page speaks for all: pages given together are drawn with its smallest size and its
    // millimetre.
    kept.smallest = pages[0].smallest;
    kept.millimetre = pages[0].millimetre;
    kept.textHeights = GetTextHeights();
    sheet.Draw(std::move(kept));
}

} // namespace QRTInternal
