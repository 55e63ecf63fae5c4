#pragma once

#include <cstdint>

/// The host's hook for the shape of the mouse cursor over a viewer.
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

    virtual QRTVizStyle ChangeCursor(QRTVizStyle style) { return style; } ///< the former one
};
