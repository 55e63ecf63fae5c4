#pragma once

#include <cstdint>

/// How a polyline is meant.
enum TessFlag : std::int32_t { QRTTessOrdinary, QRTTessCurve, QRTTessUnbounded, QRTTessNoLineType };

/// The point of a text that lies on its position.
enum QRTAnchorPoint : std::int32_t {
    QRTAnchorBottomLeft,
    QRTAnchorBottom,
    QRTAnchorBottomRight,
    QRTAnchorBaseLeft,
    QRTAnchorBase,
    QRTAnchorBaseRight,
    QRTAnchorTopLeft,
    QRTAnchorTop,
    QRTAnchorTopRight
};

enum QRTProjectionType : std::int32_t { QRTParallelProjection, QRTPerspectiveProjection };

/// What happens to what lies off the working plane of a 2D mode.
enum QRTVis2DModeType : std::int32_t {
    QRT2DModeOff,
    QRT2DModeRemove,
    QRT2DModeDim,
    QRT2DModePick,
    QRT2DModeDimAndPick
};
