#pragma once

#include "Picture.h"

#include <array>
#include <span>
#include <vector>

namespace HiddenLines {

/// A hidden line so short that one dash could take all of it.
struct ShortLine
{
    std::uint32_t run;
    std::array<QRTMathVector2D, 2> ends; // on the picture, as its length
    double length;
};

/// Of a short line: how much of the pattern comes before it, on the picture.
struct DashesBefore
{
    std::uint32_t line;
    bool isTurned; // they run from its last point to the first one
    double length;
};

/// Where short lines of a part meet, their dashes run on from one to the next, as round the head of a bolt. Those that meet no
/// other one are left out.
std::vector<DashesBefore> JoinShortLines(std::span<const ShortLine> lines, const std::vector<Run>& runs, double near);

} // namespace HiddenLines
