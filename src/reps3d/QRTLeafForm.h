#pragma once

#include "looks/PiecePlace.h"

#include <cstdint>

class QRTGraphicMaterial;

/// What a view, and the reps above, make of simple leaves: in another form the same leaves go into other streams.
/// QRT3DCustomRep::DrawShading does the same for a rep that is visited.
struct QRTLeafForm : QRTInternal::PieceView
{
    bool showsOutlines = false;
    bool outlinesAll = false;      ///< surfaces only hide what lies behind them: their outlines are all that shows
    bool marksHiddenLines = false; ///< each line is drawn once more where something covers it
    bool showsBlackLines = false;  ///< lines are black on faces whose colour comes from their bag
    bool showsLinesAlone = false;  ///< lines are all that shows, and one sees through none of them
    bool hidesGlass = false;
    bool hidesPoints = false; ///< points of drawings aren't shown
    bool hidesLines = false;  ///< neither lines nor markers are shown, but surfaces alone

    // Bodies
    bool packsBodies = false; ///< bodies are packed, since nothing is asked of them that only a visit shows
    bool showsFaces = false, showsEdges = false;
    bool areFacesLit = false;                          ///< false: faces show no colour, and edges may have theirs
    bool areEdgesAlike = false, takesLineType = false; ///< see QRTLeafContent

    // Where materials are shown
    std::uint8_t materialInheritance = 0;
    std::uint32_t materialChanges = 0;      ///< the value of QRTGraphicMaterial::CountKindChanges at that time
    std::uint32_t holeChanges = 0;          ///< where they only decide which lines are hidden: see ShadowChanges.h
    QRTGraphicMaterial* material = nullptr; ///< the material that a rep above forces on them

    bool operator==(const QRTLeafForm&) const = default;

    /// A number for all that decides on colours: where it differs, the same looks may show others.
    std::uint32_t GetColouring() const
    {
        return static_cast<std::uint32_t>(opacity) | showsBlackLines << 2 | showsLinesAlone << 3;
    }
};
