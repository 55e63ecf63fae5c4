#pragma once

#include <cstdint>

/// Hears which shape the mouse cursor should have over a viewer. Derive from it, and call SetCursorHandler of the viewer.
class QRTVizCursor
{
public:
    enum QRTVizStyle : std::int32_t {
        Arrow = 1,
        Hand = 3,
        Move = 6,
        Zoom,
        Target,
        Forward,
        Backward,
        Turn,
        Grab = 13,
        Refused
    };

    virtual ~QRTVizCursor() = default;

    virtual QRTVizStyle ChangeCursor(QRTVizStyle style) { return style; } ///< answers the former shape
};
