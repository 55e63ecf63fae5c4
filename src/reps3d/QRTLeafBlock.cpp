#include "reps3d/QRTLeafBlock.h"

#include "geometry/QRT3DBoundingSphere.h"

void QRTLeafBounds::Add(const QRTLeafBounds& others, const QRT4x4Matrix* matrix)
{
    if (others.smallestRadius == Large)
        return;
    QRT3DBoundingSphere added(others.center, others.outerRadius, 0);
    if (matrix)
        added *= *matrix;
    if (smallestRadius != Large)
        added += QRT3DBoundingSphere(center, outerRadius, 0);
    center = added.GetCenter();
    outerRadius = added.GetRadius();
    const float scaling = matrix ? matrix->GetScaling() : 1;
    smallestRadius = std::min(smallestRadius, others.smallestRadius * scaling);
    largestRadius = std::max(largestRadius, others.largestRadius * scaling);
}

/// For a version that is changed while frames still read this one.
QRTLeafBlock::QRTLeafBlock(const QRTLeafBlock& other)
    : count(other.count),
      number(other.number),
      version(other.version),
      areAllPlaced(other.areAllPlaced),
      lendsLooks(other.lendsLooks),
      areAlike(other.areAlike),
      streams(other.streams),
      thicknesses(other.thicknesses),
      bounds(other.bounds),
      others(other.others),
      kinds(other.kinds),
      spheres(other.spheres),
      matrices(other.matrices),
      otherSpheres(other.otherSpheres)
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

std::uint64_t QRTLeafBlock::GetStreams(const QRTChosenLeaves& chosen) const
{
    if (chosen.count == count || (areAlike && chosen.numbers))
        return streams;
    std::uint64_t found = 0;
    for (std::uint32_t i = chosen.count; i-- > 0 && found != streams;)
        if (!IsAbsent(chosen[i]))
            found |= GetContent(chosen[i]).streams;
    return found;
}

std::optional<QRTLeafBlock::Last> QRTLeafBlock::FindLast(std::uint32_t stream, const QRTChosenLeaves& chosen) const
{
    for (std::uint32_t i = chosen.count; i-- > 0;) {
        const Content& content = GetContent(chosen[i]);
        if (!(content.streams >> stream & 1) || IsAbsent(chosen[i]))
            continue;
        const Look* const lent = GetLook(chosen[i]);
        return Last{lent ? lent->inheritance : 0, content.GetPieces(stream).back().look};
    }
    return {};
}
