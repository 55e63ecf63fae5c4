#include "reps3d/QRTLeafBlock.h"

#include "basics/ChangeLog.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "system/Lasting.h"

static QRTInternal::ChangeLog<std::uint64_t>& GetEndedKinds()
{
    static QRTInternal::Lasting<QRTInternal::ChangeLog<std::uint64_t>> ended; // scenes may end after everything else
    return *ended;
}

QRTLeafBlock::Kinds::~Kinds()
{
    GetEndedKinds().Add(number);
}

std::uint64_t QRTLeafBlock::GetEnded(std::uint64_t since, std::vector<std::uint64_t>& numbers)
{
    return GetEndedKinds().Get(since, numbers);
}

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
      areAlike(other.areAlike),
      streams(other.streams),
      thicknesses(other.thicknesses),
      bounds(other.bounds),
      others(other.others),
      kinds(other.kinds),
      looks(other.looks),
      materials(other.materials),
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

bool QRTLeafBlock::Look::HasSameLines(const Look& other) const
{
    const int lent = inheritance & QRTInheritance::Lines;
    return lent == (other.inheritance & QRTInheritance::Lines) &&
           (!(lent & QRTInheritance::LineWidth) || attributes.GetThickness() == other.attributes.GetThickness()) &&
           (!(lent & QRTInheritance::LineType) || attributes.GetLineType() == other.attributes.GetLineType());
}

void QRTLeafBlock::SetLook(std::uint32_t leaf, const Look& look)
{
    if (looks.empty() && !look.inheritance)
        return;
    looks.resize(count);
    looks[leaf] = look;
    if (look.inheritance & QRTInheritance::LineWidth)
        thicknesses |= std::uint64_t{1} << look.attributes.GetThickness();
}

void QRTLeafBlock::SetMaterial(std::uint32_t leaf, QRTGraphicMaterial* material)
{
    if (materials.empty() && !material)
        return;
    materials.resize(count);
    materials[leaf] = material;
}
