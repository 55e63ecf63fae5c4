/*
 * Turns plane lines, marks and polygons into records of the context's sheet. Each immediate method
 * checks its input and makes a SheetWriter for one call; the constructor makes room and settles
 * colour and frame, and one Draw method then writes the records. Polygons become triangle indices
 * first, while unfilled ones go the way of lines.
 */
#include "opengl/QRTGLContext.h"
#include "opengl/QRTGLRender.h"
#include "opengl/SupportPicture.h"
#include "opengl/card/Symbols.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

// What lies in a plane: each line, triangle and mark becomes a record of the sheet.

/// Records that look alike and stand under the current matrix.
class QRTGLRender::SheetWriter
{
public:
    // The room asked for has to cover the records that the following Draw method adds.
    SheetWriter(QRTGLRender& render, std::size_t most)
        : _sheet(render._picture->GetContext()->GetSheet()), _painter(render._drawing->GetPainter())
    {
        _sheet.MakeRoom(most);
        const Appearance& now = *render._now;
        _look = now.look;
        _colour = now.colour;
        // Opacity scales the top byte, which is alpha, and rounds: 255 at 0.5 becomes 128.
        if (now.look.opacity != 1)
            _colour = (_colour & 0xFFFFFF) |
                      static_cast<std::uint32_t>(static_cast<float>(_colour >> 24) * now.look.opacity + 0.5f) << 24;
        // A frame pairs this render's own matrix with the one outside it: the parent's, or that of
        // the scene where there is no parent.
        _frame = render._sheetFrame.Get(_painter, [&] {
            const Affine& outer = render._parent ? render._parent->GetToEye() : render._drawing->GetSceneToEye();
            return _sheet.AddFrame({render._own, outer});
        });
    }

    void DrawLine(const float* points, std::size_t count, int kind, bool isPlain)
    {
        const bool isDashed = !isPlain && _look.pattern != Look::Solid;
        const std::uint32_t look =
            GetLook(QRTSheetRecord::Line, _look.width, isDashed ? _look.pattern : Look::Solid, _look.patternRatio);
        const bool isInPairs = kind == 0;
        // Kind 0 takes points in pairs, kind 2 closes the line, and others leave it open: 4 points
        // give 2, 4 or 3 lines. The count must not be 0, or the subtraction wraps.
        const std::size_t lines = isInPairs ? count / 2 : count - 1 + (kind == 2);
        float before = 0;
        QRTSheetRecord* record = _sheet.Add(lines);
        for (std::size_t i = 0; i < lines; ++i, ++record) {
            const float* const start = points + (isInPairs ? 4 : 2) * i;
            // Reached for the last line of a closed one, which ends at the first point.
            const float* const end = i + 1 == count ? points : start + 2;
            *record = {{start[0], start[1], end[0], end[1]}, {before, 0}, look, _frame};
            // The length so far lets the dashes run on round corners: after a line from (0, 0) to
            // (3, 4) the next starts at 5. Pairs each start at 0.
            if (isDashed && !isInPairs)
                before += std::hypot(end[0] - start[0], end[1] - start[1]);
        }
    }
    void DrawMarks(const float* points, std::size_t count, std::uint32_t symbol)
    {
        const std::uint32_t look = GetLook(QRTSheetRecord::Mark);
        QRTSheetRecord* record = _sheet.Add(count);
        for (std::size_t i = 0; i < count; ++i)
            *record++ = {{points[2 * i], points[2 * i + 1]}, {static_cast<float>(symbol), 0}, look, _frame};
    }
    void DrawTriangles(const float* points, std::span<const std::uint32_t> corners)
    {
        const std::uint32_t look = GetLook(QRTSheetRecord::Triangle);
        QRTSheetRecord* record = _sheet.Add(corners.size() / 3);
        for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
            const float *const a = points + 2 * corners[i], *const b = points + 2 * corners[i + 1],
                               *const c = points + 2 * corners[i + 2];
            *record++ = {{a[0], a[1], b[0], b[1]}, {c[0], c[1]}, look, _frame};
        }
    }

private:
    std::uint32_t GetLook(QRTSheetRecord::Kind kind, float width = 1, std::uint16_t pattern = Look::Solid,
                          std::uint16_t ratio = 1)
    {
        // The kind sits in the bits above the number of the look.
        return _sheet.AddLook({_colour, width, pattern, ratio}) | kind << QRTSheetRecord::KindShift;
    }

    SheetPainter& _sheet;
    Painter& _painter;
    Look _look;
    std::uint32_t _colour, _frame;
};

void QRTGLRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag)
{
    if (count > 1 && !_drawing->IsSilent())
        SheetWriter(*this, static_cast<std::size_t>(count))
            .DrawLine(points, static_cast<std::size_t>(count), kind, flag == QRTTessNoLineType);
}

void QRTGLRender::ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol)
{
    const auto number = static_cast<std::uint32_t>(std::clamp<int>(symbol, 0, SymbolCount - 1));
    if (count > 0 && !_drawing->IsSilent())
        SheetWriter(*this, static_cast<std::size_t>(count)).DrawMarks(points, static_cast<std::size_t>(count), number);
}

/// Groups of triangles (4), strips (5) and fans (6); their indices count from 1. Without any the outline is convex.
void QRTGLRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                         const int* sizes, const int* indices, TessFlag flag)
{
    if (!fill) {
        ImmediateDraw2DLine(points, count, 2, flag);
        return;
    }
    if (_drawing->IsSilent())
        return;
    std::vector<std::uint32_t>& triangles = _now->triangles;
    triangles.clear();
    // A fan from the first point: 5 points give 0 1 2, 0 2 3 and 0 3 4.
    for (int i = 1; groups == 0 && i + 1 < count; ++i)
        for (const int corner : {0, i, i + 1})
            triangles.push_back(static_cast<std::uint32_t>(corner));
    // The indices move on by the size of each group, and a group of fewer than 3 gives nothing. A
    // strip 1 2 3 4 becomes 0 1 2 and 1 2 3, without swapping corners of the second.
    for (int group = 0; group < groups; indices += sizes[group++])
        for (int i = 0; i + 2 < sizes[group]; i += types[group] == GL_TRIANGLES ? 3 : 1) {
            const int first = types[group] == GL_TRIANGLE_FAN ? 0 : i;
            for (const int corner : {first, i + 1, i + 2})
                triangles.push_back(static_cast<std::uint32_t>(indices[corner] - 1));
        }
    // An index of 0 has wrapped to a huge number by now and is caught too. One wrong index drops
    // the whole polygon.
    const auto isWrong = [count](std::uint32_t index) { return index >= static_cast<std::uint32_t>(count); };
    if (!triangles.empty() && std::ranges::none_of(triangles, isWrong))
        SheetWriter(*this, triangles.size() / 3).DrawTriangles(points, triangles);
}

} // namespace QRTInternal
