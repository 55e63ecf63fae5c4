#include "reps3d/QRTLeafBlock.h"

#include <algorithm>

/// For a version that is changed while frames still read this one.
QRTLeafBlock::QRTLeafBlock(const QRTLeafBlock& other)
    : count(other.count),
      number(other.number),
      version(other.version),
      areAllPlaced(other.areAllPlaced),
      lendsLooks(other.lendsLooks),
      lastCount(other.lastCount),
      center(other.center),
      outerRadius(other.outerRadius),
      smallestRadius(other.smallestRadius),
      others(other.others),
      kinds(other.kinds),
      spheres(other.spheres),
      matrices(other.matrices),
      otherSpheres(other.otherSpheres)
{
    std::copy_n(other.lasts, lastCount, lasts);
}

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

QRTLeafBlock::Last QRTLeafBlock::GetLast(std::uint32_t stream, std::uint32_t leaf) const
{
    const Look* const lent = GetLook(leaf);
    return {stream, lent ? lent->inheritance : 0, GetContent(leaf).GetPieces(stream).back().look};
}

const QRTLeafBlock::Last* QRTLeafBlock::FindLast(std::uint32_t stream, const QRTChosenLeaves& chosen, Last& found) const
{
    if (chosen.count == count) {
        const Last* const end = lasts + lastCount;
        const Last* const last = std::find_if(lasts, end, [&](const Last& l) { return l.stream == stream; });
        return last == end ? nullptr : last;
    }
    for (std::uint32_t i = chosen.count; i-- > 0;) {
        const std::uint32_t leaf = chosen[i];
        const Content& content = GetContent(leaf);
        if (!(content.streams >> stream & 1) || IsAbsent(leaf))
            continue;
        found = GetLast(stream, leaf);
        return &found;
    }
    return nullptr;
}
