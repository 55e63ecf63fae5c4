#pragma once

/// What a rep lends to all reps below it: these take its colour, for instance, in place of their own. Where several reps on the way
/// down lend the same, the uppermost one decides. Kinds can be combined:
/// `rep.SetInheritanceMode(QRTInheritance::Color | QRTInheritance::LineWidth)`.
namespace QRTInheritance {

enum Kind : int {
    Highlight = 0x1, ///< the library uses it for highlighted reps; hosts don't set it
    Color = 0x4,
    LineWidth = 0x10,
    LineType = 0x40,
    Background = 0x100, ///< the library uses it in views with a 3D background; hosts don't set it
    ASMColor = 0x400,   ///< as Color, but lines and texts are black in shaded views with edges
    /// The alpha of direct colours. Reps of LineType keep theirs, as do opaque materials that are shown.
    Alpha = 0x1000,
    Filter = 0x4000,
    Priority = 0x10000, ///< clicks prefer the reps below this one
    Mode2D = 0x40000,   ///< for reps that lie beside the working plane
    Lines = LineWidth | LineType,
    Colors = Color | ASMColor
};

/// The bits that tell a render that these kinds end. Each stands beside the bit that tells that the kind begins.
constexpr int End(int kinds)
{
    return 2 * kinds;
}

/// Kinds that begin together do so in this order, and end in the opposite one.
inline constexpr Kind OpeningOrder[] = {LineWidth, LineType, ASMColor, Color, Alpha, Highlight};

} // namespace QRTInheritance
