/*
 * Finds one girth for a part by trying known shapes in turn: cylinder, block, curved pipe, and at
 * last the box around the part. The overloads for cylinder and block work out dimensions and a
 * volume, which SolidGirth turns into the result.
 */
#include "foundation/PartBoxes.h"
#include "foundation/TightSphere.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/SolidGirth.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "system/As.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace QRTInternal {

namespace {

float GetGirth(QRT3DCylinderGP& cylinder)
{
    float axis[3], e2[3], e1[3], centre[3], length = 0;
    cylinder.Get(axis, e2, e1, &length, centre);
    // Half the length and the radius are the legs of a right triangle below the sphere's radius:
    // reach 5 and length 8 give 3. The max keeps rounding from putting a negative number under the
    // root.
    const double reach = cylinder.GetSphereRadius(), radius = std::sqrt(std::max(reach * reach - length * length / 4.0, 0.));
    return SolidGirth::GetOfRod(radius, std::numbers::pi * radius * radius * length);
}

float GetGirth(const QRT3DCuboidRep& block)
{
    QRTMathVectorf u, v, w;
    block.GetEdges(u, v, w);
    float sides[] = {u.Length(), v.Length(), w.Length()};
    std::ranges::sort(sides);
    // Edges of 1, 2 and 3 at right angles pass 3, 2 and the volume 6. The sign of the triple
    // product depends on the order of the edges, hence abs.
    return SolidGirth::GetOfBar(sides[2], sides[1], std::abs((u ^ v) * w));
}

} // namespace

float GetGirthOfPart(QRTRep& part)
{
    if (const auto* const round = As<QRT3DCylinderRep>(&part); round && round->GeomCylinder())
        return GetGirth(*round->GeomCylinder());
    if (const auto* const block = dynamic_cast<const QRT3DCuboidRep*>(&part))
        return GetGirth(*block);
    const auto* const bent = As<QRT3DCurvedPipeRep>(&part);
    // Any other rep is judged by its first primitive alone.
    QRTGraphicPrimitive* const body = bent ? bent->GeomCurvedPipe() : part.GetGeomElement(0);
    if (auto* const pipe = body ? As<QRT3DCurvedPipeGP>(body) : nullptr)
        return pipe->GetTurn().girth;
    if (auto* const cylinder = body ? As<QRT3DCylinderGP>(body) : nullptr)
        return GetGirth(*cylinder);
    ::list<QRTRep> parts;
    parts.Append(&part);
    return SolidGirth::Get(GetBoxOfParts(parts));
}

} // namespace QRTInternal
