#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "geometry/QRTFourSpheres.h"

#include <cstdint>
#include <span>
#include <vector>

class QRT3DViewpoint;
class QRT3DViewport;

namespace QRTInternal {

class FrameArena;

/// A 3D view in the frame of the reps that are visited: its six sides, and how far things lie in front of the eye. It
/// moves into the frame below a matrix without an inverse, and is small enough to be kept for every level.
class SceneCamera
{
public:
    SceneCamera() = default;
    SceneCamera(QRT3DViewport& viewport, const QRT3DViewpoint& viewpoint);

    void MoveBelow(const QRT4x4Matrix& matrix);
    bool operator==(const SceneCamera& other) const; ///< they see the same from the same place

    bool IsOutside(const QRTMathPointf& center, float radius) const
    {
        const Distances to = GetDistances(center);
        const Row r = {radius, radius, radius, radius};
        return IsAnyOf((to.low > r) | ((to.high > r) & Sides));
    }
    bool IsInside(const QRTMathPointf& center, float radius) const
    {
        const Distances to = GetDistances(center);
        const Row r = {-radius, -radius, -radius, -radius};
        return _isBounded && !IsAnyOf(~(to.low <= r) | (~(to.high <= r) & Sides));
    }

    /// In front of the eye, along the sight. In parallel views every point has the same size and so the same depth.
    float GetDepth(const QRTMathPointf& point) const
    {
        return _isPerspective ? GetDistances(point).high[Sight] : _depth;
    }
    bool IsPerspective() const { return _isPerspective; }

    /// Whether the eye looks at a side of a surface from where its normal points.
    bool IsFacing(const QRTMathPointf& point, const QRTMathVectorf& normal) const
    {
        return (_isPerspective ? QRTMathVectorf(point) - _eye : _eye) * normal <= 0;
    }

    class Sieve;

private:
    using Row = QRTMatrixElements::Row;
    using Mask = QRTFourSpheres::Mask;

    struct Distances
    {
        Row low, high;
    };
    static constexpr int Sight = 2; // of the second row
    static constexpr Mask Sides = {-1, -1, 0, 0};

    static bool IsAnyOf(Mask mask) { return mask[0] | mask[1] | mask[2] | mask[3]; }
    Distances GetDistances(const QRTMathPointf& point) const
    {
        return {point.x * _x[0] + point.y * _y[0] + point.z * _z[0] + _d[0],
                point.x * _x[1] + point.y * _y[1] + point.z * _z[1] + _d[1]};
    }

    // Eight planes: the six sides of the view, whose normals leave it, the one through the eye that looks along the
    // sight, and one for nothing.
    Row _x[2] = {}, _y[2] = {}, _z[2] = {}, _d[2] = {};
    QRTMathVectorf _eye; // its place; in parallel views the sight
    float _depth = 1;
    bool _isPerspective = false;
    bool _isBounded = false; // by six planes or fewer
};

/// Tells which of many spheres are in the view and not too small, four at a time. A sphere is too small when its radius
/// stays below `culling` times its depth.
class SceneCamera::Sieve
{
public:
    static constexpr float Anywhere = 3e38f;

    /// For spheres inside the one with this center and radius: sides of the view that are beyond it need no test.
    Sieve(const SceneCamera& camera, float culling, const QRTMathPointf& center = {}, float radius = Anywhere);

    Mask GetHidden(const QRTFourSpheres& four) const ///< of each sphere: not 0
    {
        const auto distance = [&](const Plane& plane) {
            return four.x * plane.x + four.y * plane.y + four.z * plane.z + plane.d;
        };
        Mask hidden = four.radius < 0;
        for (int side = 0; side < _sideCount; ++side)
            hidden |= distance(_sides[side]) > four.radius;
        if (!_cullsSmall)
            return hidden;
        const Row depth = _isPerspective ? distance(_sight) : _sameDepth;
        return hidden | ((_culling * depth > four.radius) & (four.radius != 0));
    }
    std::span<const std::uint32_t> GetVisible(const std::vector<QRTFourSpheres>& fours, FrameArena& arena) const;

private:
    struct Plane
    {
        Row x, y, z, d;
    };
    static Row GetRow(float value) { return Row{value, value, value, value}; }

    static constexpr int MostSides = 6;

    Plane _sides[MostSides], _sight;
    int _sideCount = 0;
    Row _culling, _sameDepth;
    bool _isPerspective, _cullsSmall;
};

} // namespace QRTInternal
