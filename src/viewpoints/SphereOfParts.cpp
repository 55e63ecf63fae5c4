/*
 * Finds a tighter sphere round scenes by going down their groups and handing over small spheres
 * and corners of boxes in place of the large spheres of groups and walls. Each part is first
 * placed by the frame of its group, then dropped if a plane of the cut removes it whole.
 */
#include "viewpoints/SphereOfParts.h"

#include "foundation/PartBoxes.h"
#include "foundation/TightSphere.h"
#include "reps3d/PlacedParts.h"

#include <vector>

namespace QRTInternal {

namespace {

struct Frame // of the children of a group
{
    Frame() = default;
    Frame(const Frame& outside, const QRT3DBagRep& group)
        : matrix(GetMatrixInside(group, outside.matrix)), scaling(matrix.GetLargestScaling())
    {}
    QRT4x4Matrix matrix;
    float scaling = 1;
};

bool IsCutOff(const QRT3DBoundingSphere& part, const ViewCut& cut)
{
    // The product is the signed distance of the centre from the plane. A sphere of radius 5 with
    // its centre 5 behind the plane is cut off, one of radius 6 still reaches through and stays.
    for (int i = 0; i < 3 * cut.count; i += 3)
        if ((part.GetCenter() - QRTMathPointf(cut.points + i)) * QRTMathDirectionf(QRTMathVectorf(cut.normals + i)) <=
            -part.GetRadius())
            return true;
    return false;
}

/// Calls `use` with the spheres of small parts and groups, and the corners of large parts.
template <class Use>
void ForEachPart(std::vector<PlacedGroup<Frame>> groups, int isShowSpace, const ViewCut& cut, float small, Use use)
{
    int groupsLeft = 1 << 16; // the rest counts as spheres
    ForEachPlaced(groups, isShowSpace, [&](QRT3DRep& rep, const Frame& frame) {
        const QRT3DBoundingSphere& own = rep.GetBoundingElement();
        if (!BoxOfSpheres::IsCounted(own))
            return;
        // The largest scaling keeps the part inside its sphere even where a group scales unevenly.
        const QRT3DBoundingSphere sphere(frame.matrix * own.GetCenter(), frame.scaling * own.GetRadius(), 0);
        if (IsCutOff(sphere, cut))
            return;
        const bool isLarge = sphere.GetRadius() > small;
        const QRT3DBagRep* const group = isLarge ? AsGroup(rep) : nullptr;
        // An empty group, or one met when the budget is used up, isn't opened but measured below
        // like a single part.
        if (group && !group->GetChildren()->IsEmpty() && --groupsLeft > 0) {
            groups.push_back({group, frame});
            return;
        }
        const BoxOfSpheres box = isLarge ? GetBoxOfPart(rep) : BoxOfSpheres();
        if (box.IsEmpty())
            use(sphere);
        else
            for (const QRTMathPointf& corner : box.GetCorners())
                use(QRT3DBoundingSphere(frame.matrix * corner, 0, 0));
    });
}

} // namespace

QRT3DBoundingSphere GetSphereOfParts(const QRT3DBoundingSphere& known, std::initializer_list<const QRT3DBagRep*> scenes,
                                     int isShowSpace, const ViewCut& cut)
{
    constexpr float Small = 0.05f;
    std::vector<PlacedGroup<Frame>> groups;
    for (const QRT3DBagRep* const scene : scenes)
        groups.push_back({scene, {}});
    // Where `known` has radius 100, parts up to radius 5 count as spheres. The groups are handed
    // on by copy, so the list here stays whole.
    return GetTightSphere(known,
                          [&](auto use) { ForEachPart(groups, isShowSpace, cut, Small * known.GetRadius(), use); });
}

} // namespace QRTInternal
