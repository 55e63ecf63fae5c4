#pragma once

#include <cstdint>

/// What a 3D mouse did. Hosts that read one themselves hand it to QRTSpaceListenerBase::OnEvent; windows listen where a 3D
/// mouse is attached, or the variable QRTVRStartSpaceDaemon is set before they are made.
struct QRTTypeSpaceEvent_s
{
    enum Kind : std::int32_t { Motion = 1, Button = 2 };
    struct ButtonState
    {
        std::int32_t number, isPressed;
    };

    std::int32_t kind;
    union
    {
        /// Rows 0 to 2 turn, row 3 moves: by some 10 when the mouse is fully deflected. The identity ends the move.
        double motion[4][4];
        ButtonState button;
    };
};
