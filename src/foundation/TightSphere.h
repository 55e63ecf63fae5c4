#pragma once

#include "geometry/QRT3DBoundingSphere.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

/// Spheres that were united one after the other make one that is larger than need be, and lies towards the first ones: a
/// view that is framed on it shows the scene small, and beside its middle. This answers a clearly smaller one round them
/// all, or the union. `parts(use)` calls `use` with each sphere, and may be asked twice.
template <class Parts>
QRT3DBoundingSphere GetTightSphere(const QRT3DBoundingSphere& all, const Parts& parts)
{
    constexpr float ClearlySmaller = 0.97f;
    if (!all.HasFinitePart() || !std::isfinite(all.GetRadius()))
        return all;
    QRTMathPointf low = all.GetCenter(), high = low; // of the box round all
    bool isFirst = true;
    const auto forEach = [&parts](auto use) {
        parts([&use](const QRT3DBoundingSphere& part) {
            if (part.HasFinitePart() && std::isfinite(part.GetRadius()) &&
                std::isfinite(QRTMathVectorf(part.GetCenter()).SquaredLength()))
                use(part.GetCenter(), part.GetRadius());
        });
    };
    forEach([&](const QRTMathPointf& center, float radius) {
        const QRTMathVectorf reach(radius, radius, radius);
        low = isFirst ? center - reach : QRTMathPointf::GetMinimum(low, center - reach);
        high = isFirst ? center + reach : QRTMathPointf::GetMaximum(high, center + reach);
        isFirst = false;
    });
    const QRTMathVectorf size = high - low;
    if (std::max({size.x, size.y, size.z}) * 0.5f >= ClearlySmaller * all.GetRadius())
        return all;
    const QRTMathPointf middle = low + size * 0.5f;
    float radius = 0;
    forEach([&](const QRTMathPointf& center, float partRadius) {
        radius = std::max(radius, middle.DistanceTo(center) + partRadius);
    });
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

} // namespace QRTInternal
