#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <vector>

/// A primitive as a display list takes it.
struct QRTLeafPiece
{
    const void* primitive;
    std::uint8_t opcode, stream;
    QRTGraphicAttributeSet look;
    bool isEdge = false; ///< only there where the view shows edges
    bool isWire = false; ///< a surface of which only the wires are drawn

    bool operator==(const QRTLeafPiece&) const = default;
};

/// What a leaf draws whenever it is seen, so that its bag can pack it: level after level, the finest first.
struct QRTLeafContent
{
    std::vector<QRTLeafPiece> pieces;
    std::vector<std::uint32_t> levelEnds; ///< empty: one level
    std::vector<float> sags;              ///< as Get3DLODNumber takes them
};
