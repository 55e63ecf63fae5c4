#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <vector>

/// A primitive, as a display list gets it.
struct QRTLeafPiece
{
    const void* primitive;
    std::uint8_t opcode, stream;
    QRTGraphicAttributeSet look;
    bool isEdge : 1 = false;    ///< it is only drawn in views that show edges
    bool isWire : 1 = false;    ///< only the wires of this surface are drawn
    bool isOutline : 1 = false; ///< it is a QRTInternal::DrawnLines, of which only a part is seen
    bool isBorder : 1 = false;  ///< only the place where a cut ends this face is drawn

    // It is drawn from the first of these levels of detail on, up to the second
    static constexpr std::uint8_t AllLevels = 255;
    std::uint8_t firstLevel = 0, endLevel = AllLevels;

    bool IsAt(std::uint32_t level) const { return firstLevel <= level && level < endLevel; }

    bool operator==(const QRTLeafPiece&) const = default;
};

/// What a part draws whenever it is seen. Its bag keeps this in a block. Levels of detail follow each other, the finest first.
struct QRTLeafContent
{
    // The question
    bool areFacesLit = true;     ///< false: edges may take the colour of faces
    bool areEdgesAlike = false;  ///< all edges have the same look, but for those of a body with a look for them
    bool withOutlines = false;   ///< the outlines of bodies are wanted
    bool areAllOutlined = false; ///< the outlines of all surfaces are wanted
    bool showsEdges = false;     ///< edges are wanted
    bool takesLineType = false;  ///< a rep above lends its type of lines

    // The answer
    std::vector<QRTLeafPiece> pieces;
    std::vector<std::uint32_t> levelEnds; ///< empty: one level
    std::vector<float> sags;              ///< as Get3DLODNumber takes them
};
