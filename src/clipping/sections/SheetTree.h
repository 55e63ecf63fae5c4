#pragma once

#include "clipping/sections/SectionPartition.h"

namespace QRTInternal {

/// Of one geometry or two whose sections are sheets: each parts all space in two. Empty: some are none, or there are more.
///
/// No cells lie between nearly equal planes, through which one side could leak into the other. Two sheets keep what both keep;
/// where that lies apart what either keeps, as two planes do that take out what lies between.
QRTSectionTree MakeTreeOfSheets(SectionPartition::Geometries geometries);

} // namespace QRTInternal
