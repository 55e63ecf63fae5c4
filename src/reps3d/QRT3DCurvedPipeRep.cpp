/*
 * Adds to the round rep what is particular to curved pipes: the rings at the ends of an open body,
 * and the builder of its outline.
 */
#include "reps3d/QRT3DCurvedPipeRep.h"

#include "outlines/QRT3DCurvedPipeOutlineBuilder.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"

void QRT3DCurvedPipeRep::AddLOD(int index, QRTGraphicPrimitive* gp)
{
    if (0 <= index && index < GetLevelCount())
        SetLevel(index, gp);
}

std::array<QRTRoundRep::Ring, 2> QRT3DCurvedPipeRep::GetEnds(QRTGraphicPrimitive& body) const
{
    // A body of another kind, such as a line for the far view, has no rings.
    if (!body.IsAKindOf(QRT3DCurvedPipeGP::MetaObject()))
        return {};
    float *spine = nullptr, *sections = nullptr, *start = nullptr, *end = nullptr, inverseRadius;
    int count = 0, size = 0;
    static_cast<QRT3DCurvedPipeGP&>(body).Get(&spine, &count, &sections, &size, &start, &end, &inverseRadius);
    if (count == 0 || QRT3DCurvedPipeGP::IsClosed(sections, count, size))
        return {};
    // Each section takes 3 * size floats: with 10 sections of 8 points the last starts at float
    // 216.
    const float* const last = sections + 3 * size * (count - 1);
    return {Ring(sections, sections + 3 * size), Ring(last, last + 3 * size)};
}

std::unique_ptr<QRTOutlineBuilder> QRT3DCurvedPipeRep::MakeOutlineBuilder() const
{
    return std::make_unique<QRT3DCurvedPipeOutlineBuilder>();
}
