#include "opengl/CutLeaves.h"

#include <cmath>

namespace QRTInternal {

CutLeaves::CutLeaves(const View::Four& plane, const Affine& toPlane)
{
    constexpr float Hair = 1e-5f;
    for (int i = 0; i < 4; ++i)
        _plane[i] =
            plane[0] * toPlane.columns[0][i] + plane[1] * toPlane.columns[1][i] + plane[2] * toPlane.columns[2][i];
    _slack = Hair * (std::abs(_plane[3]) + std::abs(plane[3]));
    _plane[3] += plane[3];
    _reach = std::hypot(_plane[0], _plane[1], _plane[2]) * (1 + Hair);
}

bool CutLeaves::MayCut(const QRTLeafBounds& bounds) const
{
    const QRTMathPointf& center = bounds.center;
    const float distance = _plane[0] * center.x + _plane[1] * center.y + _plane[2] * center.z + _plane[3];
    return !(std::abs(distance) > _reach * bounds.outerRadius + _slack);
}

/// Absent ones have a negative radius.
QRTFourSpheres::Mask CutLeaves::MayCut(const QRTFourSpheres& spheres) const
{
    const QRTFourSpheres::Row distances =
        spheres.x * _plane[0] + spheres.y * _plane[1] + spheres.z * _plane[2] + _plane[3];
    const QRTFourSpheres::Row reaches = spheres.radius * _reach + _slack;
    return (distances <= reaches) & (-distances <= reaches);
}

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
