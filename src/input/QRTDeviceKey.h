#pragma once

/// The keys that a window also reports as presses and releases of its keyboard device.
enum class QRTDeviceKey {
    Left = 1,
    Right = 2,
    Up = 3,
    Down = 4,
    PageUp = 5,
    PageDown = 6,
    Insert = 7,
    Delete = 8,
    Escape = 11,
    Shift = 12,
    Control = 13,
    Return = 14,
    Alt = 15,
};
