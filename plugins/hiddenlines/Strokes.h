#pragma once

#include "View.h"

#include <vector>

namespace HiddenLines {

/// A stretch of a side that is seen from end to end, or not at all.
struct Piece
{
    std::uint32_t side;
    bool isHidden;
    double begin, end, length; // the last one on the picture
};

/// One that lies upon seen lines of other parts. Colours tell which of them shows.
struct SharedPiece
{
    std::uint32_t part;
    Piece piece;
    std::vector<LineOwner> others;
};

/// How near to each other lines are one, on the picture.
struct Nearness
{
    double shortest; // they can't be told apart
    double beside;   // dashes would only make a seen line uneven
    bool isSheet;    // of which one may enlarge any detail
};

/// Where lines lie upon each other on the picture one remains, and a seen one before a hidden one: touching parts have
/// edges in common, and dashes upon dashes make a full line. Answers the shared ones in the order of their parts. Past the
/// deadline some remain.
std::vector<SharedPiece> DropCovered(const Cells& cells, const Nearness& near, std::span<const View> views,
                                     const Deadline& deadline, std::vector<std::vector<Piece>>& pieces);

} // namespace HiddenLines
