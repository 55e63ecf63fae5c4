#pragma once

/// What a rep lends to all that hangs below it: its look is used there in place of theirs. The outermost rep that lends a
/// kind decides. Kinds add up: `rep.SetInheritanceMode(QRTInheritance::Color | QRTInheritance::LineWidth)`.
namespace QRTInheritance {

enum Kind : int {
    Highlight = 0x1, ///< renders open it for highlighted reps; nobody sets it
    Color = 0x4,
    LineWidth = 0x10,
    LineType = 0x40,
    Background = 0x100, ///< what is no part of the 3D background leaves this for its visit
    ASMColor = 0x400,   ///< the colour again, as one with Color; over shaded faces with edges lines and texts are black
    Alpha = 0x1000,     ///< opacity of a direct colour, own or lent; LineType and active opaque materials keep theirs
    Filter = 0x4000,
    Priority = 0x10000, ///< picks prefer what lies below the rep
    Mode2D = 0x40000,   ///< off the working plane
    Lines = LineWidth | LineType,
    Colors = Color | ASMColor
};

/// The bits that end these kinds: each stands above the one that opens it.
constexpr int End(int kinds)
{
    return 2 * kinds;
}

/// Kinds that open together do so in this order, and close in the other one.
inline constexpr Kind OpeningOrder[] = {LineWidth, LineType, ASMColor, Color, Alpha, Highlight};

} // namespace QRTInheritance
