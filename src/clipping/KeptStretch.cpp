/*
 * Works out which stretches of a line segment survive cutting, as ranges of a parameter from 0 to
 * 1. Each convex part yields at most one range, narrowed by its half-spaces in turn; the ranges
 * are then sorted and joined, and two finished lists can be intersected. A range carries the side
 * that set its start through all these steps.
 */
#include "clipping/KeptStretch.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

namespace {

/// Empty when it ends before it begins.
KeptStretch GetInside(const QRTMathPoint& a, const QRTMathPoint& b, const std::vector<HalfSpace>& part,
                      double tolerance)
{
    KeptStretch inside;
    for (const HalfSpace& space : part) {
        const double atA = space.Measure(a), atB = space.Measure(b);
        // Outside at both ends means outside all along; the range from 1 to 0 is dropped by the
        // caller.
        if (atA > 0 && atB > 0)
            return {1, 0, {}, false, 0};
        if (atA > 0) {
            // The measure is linear along the line: with 3 at a and -1 at b it enters at 3 / 4.
            // The same difference turns the tolerance into a share of the line.
            const double from = atA / (atA - atB);
            if (from >= inside.from)
                inside = {from, inside.to, space.outwards, false, tolerance / (atA - atB)};
        } else if (atB > 0) {
            inside.to = std::min(inside.to, atA / (atA - atB));
        }
    }
    return inside;
}

} // namespace

std::vector<KeptStretch> GetKeptStretches(const QRTMathPoint& a, const QRTMathPoint& b,
                                          const std::vector<std::vector<HalfSpace>>& parts, double tolerance)
{
    std::vector<KeptStretch> stretches;
    for (const std::vector<HalfSpace>& part : parts)
        if (const KeptStretch stretch = GetInside(a, b, part, tolerance); stretch.from < stretch.to)
            stretches.push_back(stretch);
    // Joining looks at the last stretch alone, so they must come in order of their starts.
    std::ranges::sort(stretches, {}, &KeptStretch::from);

    constexpr double Touching = 1e-9; // where two parts meet, the line goes on
    std::vector<KeptStretch> joined;
    for (const KeptStretch& stretch : stretches) {
        if (!joined.empty() && stretch.from <= joined.back().to + Touching)
            joined.back().to = std::max(joined.back().to, stretch.to);
        else
            joined.push_back(stretch);
    }
    return joined;
}

std::vector<KeptStretch> GetCommonStretches(const std::vector<KeptStretch>& first,
                                            const std::vector<KeptStretch>& second)
{
    std::vector<KeptStretch> common;
    for (const KeptStretch& one : first)
        for (const KeptStretch& other : second) {
            // The later start limits the common stretch, so its side and rounding count: 0.2 to
            // 0.7 and 0.5 to 1 share 0.5 to 0.7.
            const bool isOneLater = one.from > other.from || (one.from == other.from && one.closesSolids);
            KeptStretch both = isOneLater ? one : other;
            both.to = std::min(one.to, other.to);
            if (both.from < both.to)
                common.push_back(both);
        }
    return common;
}

} // namespace QRTInternal
