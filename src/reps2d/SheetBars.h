#pragma once

#include "reps2d/QRTSheetRecord.h"

#include <cstdint>
#include <span>

namespace QRTInternal {

/// Marks the triangles of a filled polygon that reach from one side of it to the other, as in bars and walls: `BarSides`
/// numbers their longest side on the border, from 1 on. Where they are narrower than a pixel views show a line along it, but
/// for a spare one, whose neighbour has the same line. `corners`: numbers of points, three for each record.
void MarkBars(QRTSheetRecord* records, const float* points, std::span<const std::uint32_t> corners);

} // namespace QRTInternal
