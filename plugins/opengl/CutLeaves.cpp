/*
 * Picks the leaves that a cut may pass through, judged by their bounding spheres. The planes are
 * first brought from eye space into the space of the leaves. Choose then tests the whole block,
 * and only if that passes its leaves, four at a time. Doubtful leaves are kept, as the tests allow
 * for rounding.
 */
#include "opengl/CutLeaves.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

CutLeaves::Plane::Plane(const View::Four& inEye, const Affine& toEye)
{
    constexpr float Hair = 1e-5f;
    for (int i = 0; i < 4; ++i)
        plane[i] = inEye[0] * toEye.columns[0][i] + inEye[1] * toEye.columns[1][i] + inEye[2] * toEye.columns[2][i];
    // Taken before the two parts are added, because they may nearly cancel: 1000 and -999.5 leave
    // 0.5, but the slack is about 0.02.
    slack = Hair * (std::abs(plane[3]) + std::abs(inEye[3]));
    plane[3] += inEye[3];
    // The normal may not have length 1 here, so radii are scaled by its length: with a length of
    // 2, a radius of 3 reaches 6.
    reach = std::hypot(plane[0], plane[1], plane[2]) * (1 + Hair);
}

CutLeaves::CutLeaves(std::span<const CutPlane> planes, std::span<const View::Four> closed, const Affine& toEye)
{
    for (const View::Four& plane : closed)
        _closed.emplace_back(plane, toEye);
    for (const auto& [plane, isAround, isOfOuter] : planes) {
        if (isAround && planes.size() > 1)
            _around.emplace_back(plane, toEye);
        // Without closed planes, all the cutting planes take their place.
        if (closed.empty())
            _closed.emplace_back(plane, toEye);
    }
}

bool CutLeaves::MayCut(const QRTLeafBounds& bounds) const
{
    const QRTMathPointf& center = bounds.center;
    const auto measure = [&](const Plane& p) {
        return p.plane[0] * center.x + p.plane[1] * center.y + p.plane[2] * center.z + p.plane[3];
    };
    const auto getReach = [&](const Plane& p) { return p.reach * bounds.outerRadius + p.slack; };
    // The sphere must touch a closed plane and not lie wholly outside a surrounding one. The
    // negation keeps bounds that give NaN.
    return std::ranges::any_of(_closed, [&](const Plane& p) { return !(std::abs(measure(p)) > getReach(p)); }) &&
           std::ranges::none_of(_around, [&](const Plane& p) { return measure(p) > getReach(p); });
}

/// Absent ones have a negative radius.
QRTFourSpheres::Mask CutLeaves::MayCut(const QRTFourSpheres& spheres) const
{
    const auto measure = [&](const Plane& p) {
        return spheres.x * p.plane[0] + spheres.y * p.plane[1] + spheres.z * p.plane[2] + p.plane[3];
    };
    // No number is above itself, so this starts with all four false.
    QRTFourSpheres::Mask areCut = spheres.radius > spheres.radius;
    for (const Plane& plane : _closed) {
        const QRTFourSpheres::Row distances = measure(plane), reaches = spheres.radius * plane.reach + plane.slack;
        // Both comparisons together test the absolute distance; a negative reach can never pass.
        areCut |= (distances <= reaches) & (-distances <= reaches);
    }
    for (const Plane& plane : _around)
        areCut &= measure(plane) <= spheres.radius * plane.reach + plane.slack;
    return areCut;
}

// The result points into `numbers`, so it holds only until that vector is changed or used for
// another run.
QRTLeafRun CutLeaves::Choose(const QRTLeafRun& run, std::vector<std::uint32_t>& numbers) const
{
    numbers.clear();
    const QRTChosenLeaves& chosen = run.chosen;
    if (MayCut(run.block->bounds)) {
        const std::vector<QRTFourSpheres>& fours = run.block->spheres.GetFours();
        if (chosen.numbers) {
            for (std::uint32_t i = 0; i < chosen.count; ++i)
                if (const std::uint32_t leaf = chosen.numbers[i]; MayCut(fours[leaf / 4])[leaf % 4])
                    numbers.push_back(leaf);
        } else {
            // The range need not start or end at a multiple of four. First 6 and count 5 test
            // fours 1 and 2, leaves 4 to 11, and keep at most 6 to 10.
            const std::uint32_t end = chosen.first + chosen.count;
            for (std::uint32_t four = chosen.first / 4; 4 * four < end; ++four) {
                const QRTFourSpheres::Mask cut = MayCut(fours[four]);
                for (std::uint32_t leaf = 4 * four; leaf < 4 * four + 4; ++leaf)
                    if (cut[leaf % 4] && chosen.first <= leaf && leaf < end)
                        numbers.push_back(leaf);
            }
        }
    }
    return {run.block, run.number, run.version, false, {numbers.data(), 0, static_cast<std::uint32_t>(numbers.size())}};
}

} // namespace QRTInternal
