#pragma once

#include <cstdint>

/// What a polyline stands for, such as a curve or an endless line.
enum TessFlag : std::int32_t { QRTTessOrdinary, QRTTessCurve, QRTTessUnbounded, QRTTessNoLineType };

/// The point of a text that lies at the position of the text.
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

/// The symbols for points, heads of arrows, and shapes that have a size.
enum QRTSymbolType : std::int32_t {
    // Marks, which have some pixels
    QRTSymbolCross = 1,
    QRTSymbolPlus,
    QRTSymbolRings,
    QRTSymbolRing,
    QRTSymbolDisc,
    QRTSymbolSquare,
    QRTSymbolStar,
    QRTSymbolDot,
    QRTSymbolPixel,

    // Heads of arrows. Hollow ones hide what lies below them
    QRTSymbolOpenHead = 14,
    QRTSymbolOutlinedHead,
    QRTSymbolHollowHead,
    QRTSymbolFilledHead,
    QRTSymbolDoubleOpenHead = 30,
    QRTSymbolHalfCircles,
    QRTSymbolDoubleFilledHead,

    // Shapes. The first two marks are shapes, too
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

/// How parts beside the working plane are shown in a 2D mode.
enum QRTVis2DModeType : std::int32_t {
    QRT2DModeOff,
    QRT2DModeRemove,
    QRT2DModeDim,
    QRT2DModePick,
    QRT2DModeDimAndPick
};
