/*
 * Splits the scene into at most 32 groups of reps and measures each with a bounding-box render,
 * which gives a box and a sphere for each part. MeasureParts starts with one group that holds the
 * scene; Divide opens bags and splits off large reps, and Measure turns each group that is left
 * into a part. Box and parts are stored in the scene, and later calls return them while it still
 * has them.
 */
#include "effects/MeasureParts.h"

#include "geometry/BoxRound.h"
#include "mathematics/QRTMathTransformation.h"
#include "renders/QRT3DBoundingBoxRender.h"
#include "reps3d/PlacedParts.h"
#include "reps3d/QRT3DBagRepWithBox.h"

#include <algorithm>
#include <deque>
#include <optional>
#include <span>

namespace QRTInternal {

namespace {

constexpr std::size_t Most = 32; // each costs time in every frame

float GetSize(const QRTRep* rep)
{
    const QRT3DBoundingSphere& sphere = static_cast<const QRT3DRep*>(rep)->GetBoundingElement();
    // A rep without a finite part counts as 0, so it sorts last, and a group that begins with it
    // isn't divided.
    return sphere.HasFinitePart() ? sphere.GetRadius() : 0;
}

struct Group // that stands in one frame
{
    std::span<QRTRep* const> reps; // the largest ones come first
    QRT4x4Matrix toScene;

    const QRT3DBagRep* GetBag() const ///< null: it isn't one that can be opened
    {
        return reps.size() == 1 ? AsGroup(static_cast<const QRT3DRep&>(*reps[0])) : nullptr;
    }
    float GetSizeToDivide() const ///< 0: it can't be
    {
        return reps.size() > 1 || GetBag() ? toScene.GetLargestScaling() * GetSize(reps[0]) : 0;
    }
};

/// Again and again the largest group is opened, or its largest rep stands alone from then on.
void Divide(std::vector<Group>& groups, bool isShowSpace, std::deque<std::vector<QRTRep*>>& children)
{
    while (groups.size() < Most) {
        const auto largest = std::ranges::max_element(groups, {}, &Group::GetSizeToDivide);
        if (largest == groups.end() || largest->GetSizeToDivide() == 0)
            return;
        // A copy, because the entry it comes from is overwritten below while its reps and matrix
        // are still needed.
        const Group group = *largest;
        if (const QRT3DBagRep* const bag = group.GetBag()) {
            // Groups hold only spans, so the lists live in the deque, whose elements stay in place
            // as more are appended.
            std::vector<QRTRep*>& shown = children.emplace_back();
            for (QRTRep* const child : *bag->GetChildren())
                if (!isShowSpace || !child->IsHidden())
                    shown.push_back(child);
            // Sorting the first 32 is enough: each split takes one rep off the front and adds a
            // group, and the loop ends at 32 groups.
            const auto end = shown.begin() + static_cast<std::ptrdiff_t>(std::min(Most, shown.size()));
            std::ranges::partial_sort(shown, end, std::ranges::greater(), GetSize);
            if (shown.empty())
                groups.erase(largest);
            else
                *largest = {shown, GetMatrixInside(*bag, group.toScene)};
        } else {
            *largest = {group.reps.subspan(1), group.toScene};
            // This comes last, as push_back may move the groups and leave `largest` invalid.
            groups.push_back({group.reps.first(1), group.toScene});
        }
    }
}

std::optional<QRT3DBagRepWithBox::Part> Measure(const QRTSupport& support, const Group& group)
{
    QRT3DBoundingBoxRender measure(support, QRTMathTransformation());
    measure.DisableDynamicElements();
    measure.DisableMarkerElements();
    measure.DisableLineicElements();
    measure.SetMatrix(group.toScene);
    for (QRTRep* const rep : group.reps)
        rep->Draw(measure, 1);
    QRTMathPointf low, high;
    if (FAILED(measure.GetBoundingBox(low, high)))
        return std::nullopt;
    // Half the diagonal reaches the corners: a box of 2 by 4 by 4 has a diagonal of 6, so the
    // radius is 3.
    QRT3DBoundingSphere sphere(low + (high - low) / 2, (high - low).Length() / 2, 0);
    if (group.reps.size() == 1) {
        // A lone rep brings its own sphere, which can be smaller: for a ball of radius 1 the box
        // would give 1.73.
        sphere = static_cast<const QRT3DRep*>(group.reps[0])->GetBoundingElement();
        sphere *= group.toScene;
    }
    return QRT3DBagRepWithBox::Part{
        {low.x, low.y, low.z, high.x, high.y, high.z}, sphere.GetCenter(), sphere.GetRadius()};
}

} // namespace

const float* MeasureBox(const QRTSupport& support, QRT3DBagRepWithBox& scene)
{
    QRTRep* const root = &scene;
    if (!scene.GetBoundingBox())
        if (std::optional<QRT3DBagRepWithBox::Part> all = Measure(support, {{&root, 1}, {}}))
            scene.SetBoundingBox(all->box.data());
    return scene.GetBoundingBox();
}

const std::vector<QRT3DBagRepWithBox::Part>& MeasureParts(const QRTSupport& support, QRT3DBagRepWithBox& scene,
                                                          bool isShowSpace)
{
    // MeasureBox may have set a box without parts, so both are needed here.
    if (scene.GetBoundingBox() && !scene.GetParts().empty())
        return scene.GetParts();
    QRTRep* const root = &scene;
    std::vector<Group> groups{{{&root, 1}, {}}};
    std::deque<std::vector<QRTRep*>> children;
    Divide(groups, isShowSpace, children);
    std::vector<QRT3DBagRepWithBox::Part> parts;
    BoxRound<QRTMathPointf> all;
    for (const Group& group : groups)
        if (const std::optional<QRT3DBagRepWithBox::Part> part = Measure(support, group)) {
            all.Add({QRTMathPointf(part->box.data()), QRTMathPointf(part->box.data() + 3)});
            parts.push_back(*part);
        }
    float box[] = {all.low.x, all.low.y, all.low.z, all.high.x, all.high.y, all.high.z};
    // If no group could be measured, `all` has received nothing and null is passed instead of its
    // corners.
    scene.SetBoundingBox(parts.empty() ? nullptr : box);
    scene.SetParts(std::move(parts));
    return scene.GetParts();
}

} // namespace QRTInternal
