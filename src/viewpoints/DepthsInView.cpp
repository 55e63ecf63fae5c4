/*
 * Finds the range of depth that a parallel view must cover for the parts it shows. Add walks a
 * scene, looks into groups too deep to count as one and skips what lies beside the view; a part
 * that remains widens the range, is taken as ground without end, or is noted as lying too far off.
 * Get turns the outcome into a middle and a half depth, so every Add has to come before it.
 */
#include "viewpoints/DepthsInView.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

void DepthsInView::Add(const QRT3DBagRep& scene, const QRT4x4Matrix& toCamera, int isShowSpace)
{
    // AddRep appends deeper groups to this list during the walk, so keep no reference to an
    // element across that call.
    _groups.push_back({&scene, Frame(toCamera)});
    ForEachPlaced(
        _groups, isShowSpace, [&](const QRT3DRep& rep, const Frame& frame) { AddRep(rep, frame); },
        [&](const QRTLeafBlock& block, QRTLeafPacker&, const Frame& frame, auto) {
            if (!TellsNothing(block.bounds.center, block.bounds.outerRadius, frame))
                AddSpheres(block.spheres.GetFours(), frame);
        });
}

void DepthsInView::Get(float& depth, float& half) const
{
    // Ground has no ends to measure, so it counts as reaching `_fine` to each side of the focus.
    const float nearest = _hasGround ? std::min(_nearest, _focus - _fine) : _nearest,
                farthest = _hasGround ? std::max(_farthest, _focus + _fine) : _farthest;
    if (nearest > farthest)
        return;
    constexpr float Room = 1.05f, Rounding = 0x1p-21f;
    depth = (nearest + farthest) / 2;
    // From 90 to 110 with a `_reach` of 20, the depth is 100 and the half 20 * 1.05, plus a trace
    // for rounding that grows with the distance.
    half = std::max((farthest - nearest) / 2, _reach) * Room + std::abs(depth) * Rounding;
}

void DepthsInView::AddRep(const QRT3DRep& rep, const Frame& frame)
{
    const QRT3DBoundingSphere& sphere = rep.GetBoundingElement();
    if (!sphere.HasFinitePart())
        return;
    const QRTMathPointf center = frame.toCamera * sphere.GetCenter();
    const float radius = frame.scaling * sphere.GetRadius() + sphere.GetRadiusMM() * _millimetre;
    if (!(std::max(std::abs(center.x), std::abs(center.y)) < _reach + radius))
        return;
    // A group no larger than `_fine` counts whole; looking into it would gain little.
    if (const QRT3DBagRep* const group = radius > _fine ? AsGroup(rep) : nullptr)
        _groups.push_back({group, frame});
    else
        AddPart(-center.z, radius);
}

/// Four at a time; most are as usual, and only widen what is known.
void DepthsInView::AddSpheres(const std::vector<QRTFourSpheres>& fours, const Frame& frame)
{
    using Row = QRTFourSpheres::Row;
    using Mask = QRTFourSpheres::Mask;
    const float* const m = frame.toCamera.GetMatrix();
    const auto size = [](Row row) { return row < 0 ? -row : row; };
    const Row none{};
    Row nearest = none + _nearest, farthest = none + _farthest;
    for (const QRTFourSpheres& four : fours) {
        const Row x = four.x * m[0] + four.y * m[4] + four.z * m[8] + m[12],
                  y = four.x * m[1] + four.y * m[5] + four.z * m[9] + m[13],
                  depth = -(four.x * m[2] + four.y * m[6] + four.z * m[10] + m[14]),
                  radius = four.radius * frame.scaling;
        // The usual lanes are those that AddPart would pass straight to Widen. Keep both
        // conditions in step, or a sphere counts differently here.
        const Mask isSeen = (four.radius >= 0) & (size(x) < _reach + radius) & (size(y) < _reach + radius),
                   isUsual = (radius <= _fine) & (size(depth - _focus) < Coarsest * _fine), counts = isSeen & isUsual,
                   others = isSeen & ~isUsual;
        nearest = counts & (depth - radius < nearest) ? depth - radius : nearest;
        farthest = counts & (depth + radius > farthest) ? depth + radius : farthest;
        if (others[0] | others[1] | others[2] | others[3])
            for (int lane = 0; lane < 4; ++lane)
                if (others[lane])
                    AddPart(depth[lane], radius[lane]);
    }
    // AddPart may have widened the range since the lanes were loaded from it; Widen merges the
    // two.
    for (int lane = 0; lane < 4; ++lane)
        Widen(nearest[lane], farthest[lane]);
}

/// All that a sphere holds lies beside the view, or among what is known.
bool DepthsInView::TellsNothing(const QRTMathPointf& center, float radius, const Frame& frame) const
{
    const QRTMathPointf middle = frame.toCamera * center;
    const float size = frame.scaling * radius;
    return !(std::max(std::abs(middle.x), std::abs(middle.y)) < _reach + size) ||
           (_nearest <= -middle.z - size && -middle.z + size <= _farthest);
}

// With a pixel of 0.001, `_fine` is about 8389. If there are too many depths, a part of radius 5
// counts up to about 134218 from the focus; farther off, only the one closest to the focus is
// remembered.
void DepthsInView::AddPart(float depth, float radius)
{
    if (_areTooMany && radius > _fine)
        _hasGround = true;
    else if (!_areTooMany || std::abs(depth - _focus) < Coarsest * _fine)
        Widen(depth - radius, depth + radius);
    else if (std::abs(depth - _focus) < std::abs(_beyond - _focus))
        _beyond = depth;
}

void DepthsInView::Widen(float nearest, float farthest)
{
    _nearest = std::min(_nearest, nearest);
    _farthest = std::max(_farthest, farthest);
}

} // namespace QRTInternal
