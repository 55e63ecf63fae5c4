#pragma once

#include "looks/QRTRenderTypes.h"
#include "primitives2d/SheetLetters.h"
#include "reps2d/QRTSheetRecord.h"
#include "reps2d/SheetBars.h"

#include <array>
#include <bit>
#include <cmath>
#include <cstddef>
#include <span>
#include <vector>

// Immediate operations as records: the same for single elements and for pages.

namespace QRTInternal {

/// What the records have in common.
struct SheetWriting
{
    std::uint32_t look, group;

    std::uint32_t GetLook(QRTSheetRecord::Kind kind) const { return look | kind << QRTSheetRecord::KindShift; }
};

inline std::size_t CountLines(std::size_t points, int kind)
{
    constexpr int Pairs = 0, Closed = 2;
    return kind == Pairs ? points / 2 : points < 2 ? 0 : points - 1 + (kind == Closed);
}

/// Each line knows how long its polyline is before it: dashes run on through all points. It knows its neighbours too, so that
/// none covers another one that shines through.
inline void WriteLines(QRTSheetRecord* record, const float* points, std::size_t count, int kind, TessFlag flag,
                       SheetWriting writing)
{
    constexpr std::uint32_t Shift = QRTSheetRecord::KindShift;
    const std::size_t lines = CountLines(count, kind);
    const bool isInPairs = kind == 0;
    const std::uint32_t look =
        writing.GetLook(QRTSheetRecord::Line) | (flag == QRTTessNoLineType ? QRTSheetRecord::NeverDashed << Shift : 0);
    QRTSheetRecord* const first = record;
    float before = 0;
    for (std::size_t i = 0; i < lines; ++i, ++record) {
        const float* const start = points + (isInPairs ? 4 : 2) * i;
        const float* const end = !isInPairs && i + 1 == count ? points : start + 2;
        *record = {{start[0], start[1], end[0], end[1]}, {before, 0}, look, writing.group};
        if (isInPairs)
            continue;
        before += std::hypot(end[0] - start[0], end[1] - start[1]);
        record->look |=
            (i > 0 ? QRTSheetRecord::HasPrevious << Shift : 0) | (i + 1 < lines ? QRTSheetRecord::HasNext << Shift : 0);
    }
    if (isInPairs || lines < 3)
        return;
    constexpr float Hair = 1e-5f; // circles end a rounding error beside their start
    QRTSheetRecord& last = record[-1];
    if (std::hypot(last.at[2] - first->at[0], last.at[3] - first->at[1]) > Hair * before)
        return;
    first->look |= QRTSheetRecord::HasPrevious << Shift;
    last.look |= QRTSheetRecord::HasNext << Shift;
    first->more[1] = static_cast<float>(lines - 1);
    last.more[1] = -first->more[1];
}

inline void WriteMarks(QRTSheetRecord* record, const float* points, std::size_t count, QRTSymbolType symbol,
                       SheetWriting writing)
{
    const std::uint32_t look = writing.GetLook(QRTSheetRecord::Mark);
    for (std::size_t i = 0; i < count; ++i)
        *record++ = {{points[2 * i], points[2 * i + 1], 0, 0}, {static_cast<float>(symbol), 0}, look, writing.group};
}

inline void WriteTriangles(QRTSheetRecord* record, const float* points, std::span<const std::uint32_t> corners,
                           SheetWriting writing)
{
    const std::uint32_t look = writing.GetLook(QRTSheetRecord::Triangle);
    QRTSheetRecord* const first = record;
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
        const float *const a = points + 2 * std::size_t(corners[i]),
                           *const b = points + 2 * std::size_t(corners[i + 1]),
                           *const c = points + 2 * std::size_t(corners[i + 2]);
        *record++ = {{a[0], a[1], b[0], b[1]}, {c[0], c[1]}, look, writing.group};
    }
    MarkBars(first, points, corners);
}

/// Styles count from that one on.
inline void WriteLetters(QRTSheetRecord* record, std::span<const SheetLetters::Letter> letters,
                         std::uint32_t firstStyle, SheetWriting writing)
{
    for (const SheetLetters::Letter& letter : letters)
        *record++ = {{letter.origin.x, letter.origin.y, static_cast<float>(letter.number), 0},
                     {static_cast<float>(firstStyle + letter.style), 0},
                     writing.GetLook(letter.isStrokes ? QRTSheetRecord::StrokeLetter : QRTSheetRecord::Letter),
                     writing.group};
}

/// `more`: pixels from its place to its corner; of an image in place the other corner. `inTexture`: left, bottom, width, height.
inline void WriteImage(QRTSheetRecord* record, QRTSheetRecord::Kind kind, const float* place,
                       const std::array<float, 2>& more, const std::array<int, 4>& inTexture, SheetWriting writing)
{
    const auto pack = [&](int i) {
        return std::bit_cast<float>(static_cast<std::uint32_t>(inTexture[i]) |
                                    static_cast<std::uint32_t>(inTexture[i + 1]) << 16);
    };
    *record = {{place[0], place[1], more[0], more[1]}, {pack(0), pack(2)}, writing.GetLook(kind), writing.group};
}

/// The triangles of a filled polygon: groups of triangles (4), strips (5) and fans (6), whose indices count from 1. Without
/// any the outline is convex. Empty: an index is wrong.
inline void FindTriangles(int count, int groups, const int* types, const int* sizes, const int* indices,
                          std::vector<std::uint32_t>& corners)
{
    enum { Triangles = 4, Fan = 6 };
    corners.clear();
    for (int i = 1; groups == 0 && i + 1 < count; ++i)
        for (const int corner : {0, i, i + 1})
            corners.push_back(static_cast<std::uint32_t>(corner));
    for (int group = 0; group < groups; indices += sizes[group++])
        for (int i = 0; i + 2 < sizes[group]; i += types[group] == Triangles ? 3 : 1) {
            const int first = types[group] == Fan ? 0 : i;
            for (const int corner : {first, i + 1, i + 2})
                corners.push_back(static_cast<std::uint32_t>(indices[corner] - 1));
        }
    for (const std::uint32_t corner : corners)
        if (corner >= static_cast<std::uint32_t>(count)) {
            corners.clear();
            break;
        }
}

} // namespace QRTInternal
