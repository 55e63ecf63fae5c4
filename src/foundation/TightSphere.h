#pragma once

#include "geometry/QRT3DBoundingSphere.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace QRTInternal {

/// The box round spheres.
class BoxOfSpheres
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
        _low = QRTMathPointf::GetMinimum(_low, sphere.GetCenter() - reach);
        _high = QRTMathPointf::GetMaximum(_high, sphere.GetCenter() + reach);
    }
    void operator+=(const BoxOfSpheres& other)
    {
        _low = QRTMathPointf::GetMinimum(_low, other._low);
        _high = QRTMathPointf::GetMaximum(_high, other._high);
    }

    bool IsEmpty() const { return _low.x > _high.x; }
    QRTMathVectorf GetSize() const { return _high - _low; }
    QRTMathPointf GetMiddle() const { return _low + GetSize() * 0.5f; }
    float GetFarthestFrom(const QRTMathPointf& point) const ///< the distance of a corner
    {
        const QRTMathVectorf low = point - _low, high = _high - point;
        return QRTMathVectorf(std::max(low.x, high.x), std::max(low.y, high.y), std::max(low.z, high.z)).Length();
    }

private:
    static constexpr float Far = std::numeric_limits<float>::infinity();
    QRTMathPointf _low{Far, Far, Far}, _high{-Far, -Far, -Far};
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

} // namespace QRTInternal
