/*
 * Builds a rod as a row of bodies from fine to coarse, with a plain line along the axis as the
 * last level. Modify makes the levels anew from the two ends and the radius, and both constructors
 * with a shape go through it. GetShape later reads the shape back from the line level and the sags
 * instead of from fields of its own.
 */
#include "reps3d/QRT3DCylinderRep.h"

#include "foundation/QRTRender.h"
#include "mathematics/QRTTolerance.h"
#include "outlines/QRT3DCylinderOutlineBuilder.h"
#include "system/As.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

QRT3DCylinderRep::QRT3DCylinderRep(const QRTMathPointf& base, const QRTMathPointf& top, float radius, float* sag)
{
    Modify(base, top, radius, sag);
}

QRT3DCylinderRep::QRT3DCylinderRep(QRTModelIdentificator& identificator, void* controller, const QRTMathPointf& base,
                                   const QRTMathPointf& top, float radius, float* sag)
    : QRTRoundRep(identificator, controller)
{
    Modify(base, top, radius, sag);
}

void QRT3DCylinderRep::Modify(const QRTMathPointf& base, const QRTMathPointf& top, float radius, float* sag)
{
    // The sags must be there first, since the loop below reads one for each body.
    if (sag)
        ComputeSag(*sag, radius);
    else
        ComputeSag(radius);
    _axis = top - base;
    const int last = GetLevelCount() - 1;
    for (int i = 0; i < last; ++i) {
        QRTMathPointf centre = base;
        QRTMathVectorf axis = _axis;
        SetLevel(i, new QRT3DCylinderGP(centre.Data(), axis.Data(), radius, GetSags()[i]));
    }
    const float ends[] = {base.x, base.y, base.z, top.x, top.y, top.z};
    SetLevel(last, new QRT3DLineGP(ends, 2, 1, QRT3DLineGP::Segments));
    // Level 0 must be a cylinder by now, as GeomCylinder casts without a check.
    SetBoundingElement(
        QRT3DBoundingSphere(QRTMathPointf(GeomCylinder()->GetSphereCenter()), GeomCylinder()->GetSphereRadius(), 0));
}

bool QRT3DCylinderRep::GetShape(QRTMathPointf& base, QRTMathPointf& top, float& radius) const
{
    const auto* const line = QRTInternal::As<QRT3DLineGP>(GetLevel(GetLevelCount() - 1));
    if (!line || line->GetNbPoints() != 2)
        return false;
    base = QRTMathPointf(line->GetPoints());
    top = QRTMathPointf(line->GetPoints() + 3);
    // The last sag belongs to the line level and holds the radius.
    radius = GetSags().back();
    return true;
}

bool QRT3DCylinderRep::IsTooShort(const QRTRender& render) const
{
    float scale = 1;
    render.GetToleranceScale(scale);
    // The largest component stands in for the length: an axis of (3, 4, 0) counts as 4, not 5.
    return std::max({std::abs(_axis.x), std::abs(_axis.y), std::abs(_axis.z)}) <=
           scale * QRTGetDefaultTolerance().length;
}

std::array<QRTRoundRep::Ring, 2> QRT3DCylinderRep::GetEnds(QRTGraphicPrimitive& body) const
{
    float *points = nullptr, *normals = nullptr, axis[3], direction[3];
    int count = 0;
    static_cast<QRT3DCylinderGP&>(body).Get(&points, &count, &normals, axis, direction);
    std::array<Ring, 2> ends = {Ring(points, points + 3 * count), Ring(points, points + 3 * count)};
    // Both rings start as the same points, and the second is moved along the axis; i % 3 picks x,
    // y or z, so i = 4 adds axis[1].
    for (int i = 0; i < 3 * count; ++i)
        ends[1][i] += axis[i % 3];
    return ends;
}

std::unique_ptr<QRTOutlineBuilder> QRT3DCylinderRep::MakeOutlineBuilder() const
{
    return std::make_unique<QRT3DCylinderOutlineBuilder>();
}
