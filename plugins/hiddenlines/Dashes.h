#pragma once

#include "Picture.h"

#include <array>
#include <span>
#include <vector>

namespace HiddenLines {

/// A dashed line that is round, or so short that one dash could take all of it.
struct MeetingLine
{
    std::uint32_t run;
    bool isLong;                         // it goes on where it hardly bends
    std::array<QRTMathVector2D, 2> ends; // on the picture, as its length
    double length;
};

/// Of such a line: how much of the pattern comes before it, on the picture.
struct DashesBefore
{
    std::uint32_t line;
    bool isTurned; // they run from its last point to the first one
    double length;
};

/// Where lines of a part meet, their dashes run on from one to the next, as round the head of a bolt or the rim of a tube. Those
/// that meet no other one are left out.
std::vector<DashesBefore> JoinMeetingLines(std::span<const MeetingLine> lines, const std::vector<Run>& runs,
                                           double near);

} // namespace HiddenLines
