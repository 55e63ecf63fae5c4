#pragma once

#include "geometry/BoxRound.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT4x4Matrix.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace QRTInternal {

/// The box round spheres, and whatever else is added.
class BoxOfSpheres : public BoxRound<QRTMathPointf>
{
public:
    static bool IsCounted(const QRT3DBoundingSphere& sphere)
    {
        return sphere.HasFinitePart() && std::isfinite(sphere.GetRadius()) &&
               std::isfinite(QRTMathVectorf(sphere.GetCenter()).SquaredLength());
    }
    void operator+=(const QRT3DBoundingSphere& sphere)
    {
        if (!IsCounted(sphere))
            return;
        const QRTMathVectorf reach(sphere.GetRadius(), sphere.GetRadius(), sphere.GetRadius());
        Add({sphere.GetCenter() - reach, sphere.GetCenter() + reach});
    }
    void operator+=(const BoxOfSpheres& other) { Add(other); }
    BoxOfSpheres operator*(const QRT4x4Matrix& matrix) const ///< the box round this one after the matrix has moved it
    {
        BoxOfSpheres box;
        if (IsEmpty())
            return box;
        const QRTMathPointf middle = matrix * GetMiddle();
        QRTMathVectorf reach;
        for (const QRTMathVectorf& side : GetHalfSides(matrix))
            reach += QRTMathVectorf(std::abs(side.x), std::abs(side.y), std::abs(side.z));
        box.Add({middle - reach, middle + reach});
        return box;
    }

    /// Half its sides, after the matrix has moved them.
    std::array<QRTMathVectorf, 3> GetHalfSides(const QRT4x4Matrix& matrix) const
    {
        const QRTMathVectorf half = GetSize() * 0.5f;
        return {matrix * QRTMathVectorf(half.x, 0, 0), matrix * QRTMathVectorf(0, half.y, 0),
                matrix * QRTMathVectorf(0, 0, half.z)};
    }
    std::array<QRTMathPointf, 8> GetCorners() const
    {
        std::array<QRTMathPointf, 8> corners;
        for (unsigned i = 0; i < corners.size(); ++i)
            corners[i] = {(i & 1 ? high : low).x, (i & 2 ? high : low).y, (i & 4 ? high : low).z};
        return corners;
    }
    float GetFarthestFrom(const QRTMathPointf& point) const ///< the distance to the farthest corner
    {
        const QRTMathVectorf toLow = point - low, toHigh = high - point;
        return QRTMathVectorf(std::max(toLow.x, toHigh.x), std::max(toLow.y, toHigh.y), std::max(toLow.z, toHigh.z))
            .Length();
    }
};

/// Spheres that were united one after the other make one that is larger than need be, and lies towards the first ones: a
/// view that is framed on it shows the scene small, and beside its middle. This answers a clearly smaller one round them
/// all, or the union. `getFarthest(middle)` tells how far from there they reach.
template <class GetFarthest>
QRT3DBoundingSphere GetTightSphere(const QRT3DBoundingSphere& all, const BoxOfSpheres& box, GetFarthest getFarthest)
{
    constexpr float ClearlySmaller = 0.97f;
    if (!all.HasFinitePart() || !std::isfinite(all.GetRadius()) || box.IsEmpty())
        return all;
    const QRTMathVectorf size = box.GetSize();
    if (std::max({size.x, size.y, size.z}) * 0.5f >= ClearlySmaller * all.GetRadius())
        return all;
    const QRTMathPointf middle = box.GetMiddle();
    const float radius = getFarthest(middle);
    if (radius >= ClearlySmaller * all.GetRadius())
        return all;
    QRT3DBoundingSphere tight(middle, radius, all.GetRadiusMM());
    if (all.HasInfinitePart()) {
        QRT3DBoundingSphere endless;
        endless.SetInfinite();
        tight += endless;
    }
    return tight;
}

/// `parts(use)` calls `use` with each sphere, and may be asked twice.
template <class Parts>
QRT3DBoundingSphere GetTightSphere(const QRT3DBoundingSphere& all, const Parts& parts)
{
    BoxOfSpheres box;
    parts([&box](const QRT3DBoundingSphere& part) { box += part; });
    return GetTightSphere(all, box, [&parts](const QRTMathPointf& middle) {
        float farthest = 0;
        parts([&](const QRT3DBoundingSphere& part) {
            if (BoxOfSpheres::IsCounted(part))
                farthest = std::max(farthest, middle.DistanceTo(part.GetCenter()) + part.GetRadius());
        });
        return farthest;
    });
}

/// The sphere after a matrix has moved it. One that makes a rope of a short cylinder would stretch it far beyond what lies in it:
/// `getBox` tells the box round that, before the matrix.
template <class GetBox>
QRT3DBoundingSphere PlaceSphere(const QRT3DBoundingSphere& sphere, const QRT4x4Matrix& matrix, GetBox getBox)
{
    QRT3DBoundingSphere placed = sphere;
    placed *= matrix;
    constexpr float Stretched = 1.01f;
    if (!(placed.GetRadius() > Stretched * std::abs(matrix.GetScaling()) * sphere.GetRadius()))
        return placed;
    const BoxOfSpheres box = getBox();
    return GetTightSphere(placed, box * matrix, [&](const QRTMathPointf&) {
        const auto [x, y, z] = box.GetHalfSides(matrix);
        const float farthest = std::max({(x + y + z).SquaredLength(), (x + y - z).SquaredLength(),
                                         (x - y + z).SquaredLength(), (x - y - z).SquaredLength()});
        return std::sqrt(farthest);
    });
}

} // namespace QRTInternal
