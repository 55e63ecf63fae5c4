#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <vector>

/// A primitive as a display list takes it.
struct QRTLeafPiece
{
    const void* primitive;
    std::uint8_t opcode, stream;
    QRTGraphicAttributeSet look;
    bool isEdge : 1 = false;    ///< only there where the view shows edges
    bool isWire : 1 = false;    ///< a surface of which only the wires are drawn
    bool isOutline : 1 = false; ///< QRTInternal::DrawnLines, of which a part shows
    bool isBorder : 1 = false;  ///< a face that only shows where a cut ends it

    // In a block: from the first of these levels of detail on, up to the second
    static constexpr std::uint8_t AllLevels = 255;
    std::uint8_t firstLevel = 0, endLevel = AllLevels;

    bool IsAt(std::uint32_t level) const { return firstLevel <= level && level < endLevel; }

    bool operator==(const QRTLeafPiece&) const = default;
};

/// What a leaf draws whenever it is seen, so that its bag can pack it: level after level, the finest first.
struct QRTLeafContent
{
    // What is asked for
    bool areFacesLit = true;     ///< else edges may take their colour
    bool areEdgesAlike = false;  ///< … unless the body's own edges have one
    bool withOutlines = false;   ///< of bodies
    bool areAllOutlined = false; ///< … and of all other surfaces
    bool showsEdges = false;     ///< beside these
    bool takesLineType = false;  ///< that of a rep above

    // The answer
    std::vector<QRTLeafPiece> pieces;
    std::vector<std::uint32_t> levelEnds; ///< empty: one level
    std::vector<float> sags;              ///< as Get3DLODNumber takes them
};
