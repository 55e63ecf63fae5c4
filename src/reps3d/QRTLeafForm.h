#pragma once

#include "looks/PiecePlace.h"

#include <cstdint>

class QRTGraphicMaterial;

/// What a view, and the reps above, make of simple leaves: in another form the same leaves go into other streams. See
/// QRT3DCustomRep::DrawShading.
struct QRTLeafForm : QRTInternal::PieceView
{
    bool showsOutlines = false;
    bool outlinesAll = false;      ///< surfaces only hide what lies behind them: their outlines are all that shows
    bool marksHiddenLines = false; ///< each comes once more where something covers it
    bool showsBlackLines = false;  ///< on faces whose colour their bag lends
    bool showsLinesAlone = false;  ///< see outlinesAll; none of them is seen through
    bool hidesGlass = false;
    bool hidesPoints = false; ///< of drawings
    bool hidesLines = false;  ///< and markers: surfaces alone are wanted

    // Bodies
    bool packsBodies = false; ///< nothing is asked of them that only a visit shows
    bool showsFaces = false, showsEdges = false;
    bool areFacesLit = false;                          ///< else they show no colour, and edges may have theirs
    bool areEdgesAlike = false, takesLineType = false; ///< see QRTLeafContent

    // Where materials are shown
    std::uint8_t materialInheritance = 0;
    std::uint32_t materialChanges = 0;      ///< see QRTGraphicMaterial::CountKindChanges
    std::uint32_t holeChanges = 0;          ///< where they only decide which lines are hidden: see ShadowChanges.h
    QRTGraphicMaterial* material = nullptr; ///< of a rep above

    bool operator==(const QRTLeafForm&) const = default;

    /// Where this differs, the same looks may show other colours.
    std::uint32_t GetColouring() const
    {
        return static_cast<std::uint32_t>(opacity) | showsBlackLines << 2 | showsLinesAlone << 3;
    }
};
