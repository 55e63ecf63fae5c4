#pragma once

#include <cstdint>

/// What a 3D mouse did.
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
        double motion[4][4]; ///< rows 0 to 2 turn, row 3 moves
        ButtonState button;
    };
};
