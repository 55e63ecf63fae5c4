#pragma once

#include "View.h"

namespace HiddenLines {

/// A stretch of a side that is seen from end to end, or not at all.
struct Piece
{
    std::uint32_t side;
    bool isHidden;
    double begin, end, length; // the last one on the picture
};

/// Where lines lie upon each other on the picture one remains, and a seen one before a hidden one: touching parts have
/// edges in common, and dashes upon dashes make a full line.
/// Those nearer to each other than `shortest` can't be told apart. Dashes that are as near as `beside` to a seen line would
/// only make it uneven.
void DropCovered(const Cells& cells, double shortest, double beside, std::span<const View> views,
                 std::vector<std::vector<Piece>>& pieces);

} // namespace HiddenLines
