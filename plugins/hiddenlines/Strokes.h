#pragma once

#include "View.h"

#include <map>
#include <optional>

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

/// They go to the right: hardly any edge stands upright on that.
inline const QRTMathVector2D WayOfDashes(1, 0.37);

/// Of which end of an edge they begin, 0 or 1, though it be seen there. None: it has none, or not before the eye.
std::optional<int> FindStartOfDashes(const View& view, const Curve& curve, const Projection& projection);

struct CoveredLines
{
    std::vector<SharedPiece> shared; // in the order of its parts
    std::map<LineOwner, LineOwner>
        withStart; // hidden edges that lie upon each other in part have one start of dashes: this one's
};

/// How near to each other lines are one, on the picture.
struct Nearness
{
    double shortest; // they can't be told apart
    double beside;   // dashes would only make a seen line uneven
    double ofTube;   // both sides of what is hardly wider than a line, as spokes are
};

/// Where lines lie upon each other on the picture one remains, and a seen one before a hidden one: touching parts have
/// edges in common, and dashes upon dashes make a full line.
CoveredLines DropCovered(const Cells& cells, const Nearness& near, std::span<const View> views,
                         std::vector<std::vector<Piece>>& pieces);

} // namespace HiddenLines
