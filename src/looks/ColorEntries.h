#pragma once

/// Entries of the colour map that have a meaning of their own: `look.SetColor(QRTColorEntry::Red)`. The settings choose the
/// colours of some.
namespace QRTColorEntry {

enum Entry : int {
    SelectedEdge = 239, ///< a part with it keeps its colour whatever is forced on it
    UpdateNeeded = 240,
    Handles = 241,
    Cyan = 242,
    Magenta = 243,
    Yellow = 244,
    Blue = 245,
    Green = 246,
    Red = 247,
    White = 248,
    Black = 249,
    DirectHighlight = 250, ///< renders keep the colour there that a highlighted part brings along
    SelectedElement = 251, ///< what is highlighted
    UnderIntensified = 252,
    Foreground = 253, ///< the colour of what has none of its own; it stands out against the background
    Background = 254
};

} // namespace QRTColorEntry
