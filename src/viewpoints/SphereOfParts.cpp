#include "viewpoints/SphereOfParts.h"

#include "foundation/PartBoxes.h"
#include "foundation/SemanticLevel.h"
#include "foundation/TightSphere.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DScalePlaneRep.h"

#include <vector>

namespace QRTInternal {

namespace {

struct Bag // to be looked into
{
    const QRT3DBagRep* rep;
    QRT4x4Matrix outside;
};

bool IsGroup(const QRT3DRep& rep)
{
    return rep.IsAKindOf(QRT3DBagRep::MetaObject()) && !rep.IsAKindOf(QRT2DTo3DRep::MetaObject()) &&
           !rep.IsAKindOf(QRT3DScalePlaneRep::MetaObject()) && !rep.GetChildren()->IsEmpty();
}

bool IsCutOff(const QRT3DBoundingSphere& part, const ViewCut& cut)
{
    for (int i = 0; i < 3 * cut.count; i += 3)
        if ((part.GetCenter() - QRTMathPointf(cut.points + i)) * QRTMathDirectionf(QRTMathVectorf(cut.normals + i)) <=
            -part.GetRadius())
            return true;
    return false;
}

/// Calls `use` with the spheres of small parts and groups, and the corners of large parts.
template <class Use>
void ForEachPart(std::vector<Bag> bags, int isShowSpace, const ViewCut& cut, float small, Use use)
{
    int bagsLeft = 1 << 16; // the rest counts as spheres
    while (!bags.empty()) {
        const Bag bag = bags.back();
        bags.pop_back();
        const QRT4x4Matrix matrix = bag.rep->GetMatrix() ? *bag.rep->GetMatrix() * bag.outside : bag.outside;
        const float scaling = matrix.GetLargestScaling();
        for (QRTRep* const child : *bag.rep->GetChildren()) {
            auto& rep = static_cast<QRT3DRep&>(*child);
            const QRT3DBoundingSphere& own = rep.GetBoundingElement();
            if ((isShowSpace && rep.IsHidden()) || !BoxOfSpheres::IsCounted(own))
                continue;
            const QRT3DBoundingSphere sphere(matrix * own.GetCenter(), scaling * own.GetRadius(), 0);
            if (IsCutOff(sphere, cut))
                continue;
            const bool isLarge = sphere.GetRadius() > small;
            if (isLarge && IsGroup(rep) && --bagsLeft > 0) {
                bags.push_back({static_cast<const QRT3DBagRep*>(&rep), matrix});
                continue;
            }
            const BoxOfSpheres box = isLarge ? GetBoxOfPart(rep) : BoxOfSpheres();
            if (box.IsEmpty())
                use(sphere);
            else
                for (const QRTMathPointf& corner : box.GetCorners())
                    use(QRT3DBoundingSphere(matrix * corner, 0, 0));
        }
    }
}

} // namespace

QRT3DBoundingSphere GetSphereOfParts(const QRT3DBoundingSphere& known, std::initializer_list<const QRT3DBagRep*> scenes,
                                     int isShowSpace, const ViewCut& cut)
{
    const SemanticLevel level(SemanticLevel::AsItIs); // a look at parts reads no file
    constexpr float Small = 0.05f;
    std::vector<Bag> bags;
    for (const QRT3DBagRep* const scene : scenes)
        bags.push_back({scene, {}});
    return GetTightSphere(known,
                          [&](auto use) { ForEachPart(bags, isShowSpace, cut, Small * known.GetRadius(), use); });
}

} // namespace QRTInternal
