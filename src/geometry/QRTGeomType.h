#pragma once

#include <cstdint>

/// The kinds of elements that a tessellated body holds beside its faces. Wire bodies keep faces and edges under numbers of
/// their own.
enum QRTGeomType : std::int32_t {
    QRTGeomBorderEdges = 0,
    QRTGeomSharpEdges = 1,
    QRTGeomSmoothEdges = 2,
    QRTGeomIsos = 3, ///< and on to 6
    QRTGeomPoints = 7,
    QRTGeomLines = 8,
    QRTGeomFaces = 9,

    QRTWireFaces = 3,
    QRTWireEdges = 8
};
