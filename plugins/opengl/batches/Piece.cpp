/*
 * Splits shapes into pieces of at most MostCorners corners and evens out their lengths. Cut
 * appends the pieces to a list; Balance may then split the end of that list again, weighing fewer
 * corners in the longest piece against more pieces.
 */
#include "opengl/batches/Piece.h"

#include <algorithm>

namespace QRTInternal {

void Piece::Cut(const Shape& shape, const Instance& instance, std::uint32_t colour, std::vector<Piece>& pieces)
{
    // 200 corners give pieces of 96, 96 and 8; none gives no piece. The count stays below 256,
    // which leaves the bits from ColourShift on to the colour.
    for (std::uint32_t i = 0; i < shape.count; i += MostCorners)
        pieces.push_back({instance, shape.firstPoint, shape.firstCorner + i,
                          std::min(shape.count - i, MostCorners) | colour << ColourShift,
                          shape.hasNormal ? shape.firstCorner : GetLineStart(shape)});
}

std::uint32_t Piece::Balance(std::vector<Piece>& pieces, std::size_t first)
{
    constexpr std::uint32_t CountMask = (1 << ColourShift) - 1;
    std::uint32_t counts[MostCorners + 1] = {}, longest = 0;
    for (std::size_t i = first; i < pieces.size(); ++i)
        ++counts[pieces[i].count & CountMask];
    for (std::uint32_t count = 0; count <= MostCorners; ++count)
        if (counts[count] > 0)
            longest = count;

    constexpr std::uint64_t PieceCost = 12; // in corners
    std::uint32_t best = longest;
    std::uint64_t least = ~std::uint64_t{0}, bestCount = 0;
    for (const std::uint32_t size : {longest, 48u, 24u, 12u}) { // whole triangles, and whole lines
        std::uint64_t pieceCount = 0;
        for (std::uint32_t count = 1; count <= longest; ++count)
            pieceCount += std::uint64_t{counts[count]} * ((count + size - 1) / size);
        // Each piece is reckoned as long as the longest. One of 96 and nine of 12 cost 10 * 108 =
        // 1080 uncut, but 17 * 24 = 408 in twelves.
        const std::uint64_t cost = pieceCount * (size + PieceCost);
        if (size <= longest && cost < least) {
            least = cost;
            best = size;
            bestCount = pieceCount;
        }
    }
    if (best == longest)
        return best;
    std::size_t from = pieces.size(), to = first + bestCount; // from the end, so that none is overwritten
    pieces.resize(to);
    while (from > first) {
        // A copy, since its last part may be written to this very slot.
        const Piece piece = pieces[--from];
        const std::uint32_t count = piece.count & CountMask;
        // Last part first: 30 corners in twelves start at 24, 12 and 0, with 6, 12 and 12 corners.
        for (std::uint32_t start = (count - 1) / best * best + best; start > 0;) {
            start -= best;
            Piece& part = pieces[--to] = piece;
            part.corner += start;
            part.count = std::min(count - start, best) | (piece.count & ~CountMask);
        }
    }
    return best;
}

} // namespace QRTInternal
