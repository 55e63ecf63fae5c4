#include "reps3d/QRTLeafBlock.h"

#include <algorithm>

/// For a version that is changed while frames still read this one.
QRTLeafBlock::QRTLeafBlock(const QRTLeafBlock& other)
    : number(other.number),
      kinds(other.kinds),
      version(other.version),
      x(other.x),
      y(other.y),
      z(other.z),
      radius(other.radius),
      matrices(other.matrices),
      areAllPlaced(other.areAllPlaced),
      others(other.others)
{}

std::span<const QRTLeafPiece> QRTLeafBlock::Content::GetPieces(std::uint32_t stream) const
{
    std::uint32_t begin = 0;
    for (const Run& run : runs) {
        if (run.stream == stream)
            return {&pieces[begin], run.end - begin};
        begin = run.end;
    }
    return {};
}

const QRTLeafPiece* QRTLeafBlock::FindLastPiece(std::uint32_t stream, const QRTChosenLeaves& chosen,
                                                std::uint32_t& leaf) const
{
    if (chosen.count == GetCount()) {
        const auto last = std::ranges::find(lasts, stream, &Last::stream);
        if (last == lasts.end())
            return nullptr;
        leaf = last->leaf;
        return last->piece;
    }
    for (std::uint32_t i = chosen.count; i-- > 0;) {
        leaf = chosen[i];
        const Content& content = GetContent(leaf);
        if (content.streams >> stream & 1 && !IsAbsent(leaf))
            return &content.GetPieces(stream).back();
    }
    return nullptr;
}
