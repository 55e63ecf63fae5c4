#pragma once

#include "clipping/PolygonCuts.h"

#include <vector>

namespace QRTInternal {

/// A part of a line that cuts leave, from its first point (0) to its last one (1).
struct KeptStretch
{
    double from = 0, to = 1;
    QRTMathVector outwards;    ///< of the side through which the line comes in; null: it begins here
    bool closesSolids = false; ///< on that side: one sees a face there, and not into the solid
    double rounding = 0;       ///< what lies so little before it still counts as kept

    bool IsEntry() const { return outwards != QRTMathVector(); }
};

/// The stretches of the line from a to b that lie in one of these convex parts, in order, and joined where they touch. What lies
/// so little beyond a side, in the unit of its measure, counts as kept.
std::vector<KeptStretch> GetKeptStretches(const QRTMathPoint& a, const QRTMathPoint& b,
                                          const std::vector<std::vector<HalfSpace>>& parts, double tolerance = 0);

/// The stretches that both lists have in common.
std::vector<KeptStretch> GetCommonStretches(const std::vector<KeptStretch>& first,
                                            const std::vector<KeptStretch>& second);

} // namespace QRTInternal
