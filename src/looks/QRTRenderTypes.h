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

/// One numbering for marks of points, arrow heads and shapes with a size.
enum QRTSymbolType : std::int32_t {
    // Marks of some pixels
    QRTSymbolCross = 1,
    QRTSymbolPlus,
    QRTSymbolRings,
    QRTSymbolRing,
    QRTSymbolDisc,
    QRTSymbolSquare,
    QRTSymbolStar,
    QRTSymbolDot,
    QRTSymbolPixel,

    // Heads of arrows; hollow ones hide what lies below
    QRTSymbolOpenHead = 14,
    QRTSymbolOutlinedHead,
    QRTSymbolHollowHead,
    QRTSymbolFilledHead,
    QRTSymbolDoubleOpenHead = 30,
    QRTSymbolHalfCircles,
    QRTSymbolDoubleFilledHead,

    // Shapes, beside the first two marks
    QRTSymbolCircle = 18,
    QRTSymbolHollowDisc,
    QRTSymbolFilledDisc,
    QRTSymbolCrossedDisc,
    QRTSymbolHollowSquare,
    QRTSymbolFilledSquare,
    QRTSymbolHollowTriangle,
    QRTSymbolFilledTriangle,
    QRTSymbolFramedSquare,
    QRTSymbolYellowDiamond,
    QRTSymbolGreenDisc,
    QRTSymbolRedTriangle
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
