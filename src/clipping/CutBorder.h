#pragma once

#include "clipping/QRTSectionTree.h"

#include <array>
#include <vector>

namespace QRTInternal {

/// Adds where the tree parts what it keeps of a triangle from what it removes: two points a piece.
void AddCutBorder(const QRTSectionTree& tree, const std::array<QRTMathPoint, 3>& triangle, std::vector<float>& points);

} // namespace QRTInternal
