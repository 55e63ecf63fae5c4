#pragma once

#include "looks/ColorEntries.h"
#include "looks/QRTColorMap.h"
#include "looks/QRTGraphicAttributeSet.h"

#include <array>
#include <cmath>

namespace QRTInternal {

/// Touching parts have lines in one place. The same one wins in every view, whichever part came first: that of what is
/// highlighted, else who stands out more against the background, as the foreground does. 0 to 1; shaders do the same.
struct LinePrecedence
{
    /// Colours that are as bright differ too. Some of it is left to all lines, which keeps them before highlighted faces.
    static constexpr float Weights[] = {0.073f, 0.438f, 0.219f};
    static constexpr float OfForeground = 0.85f, OfHighlight = 1;
    static constexpr float PartOfWires = 0.2f; ///< of faces: they stay behind all lines
};

/// Whether it is highlighted or not: then a click takes the same line before and after.
inline float GetLinePrecedence(const QRTGraphicAttributeSet& look, const QRTColorMap& colours)
{
    std::array<float, 3> colour, foreground;
    const auto get = [&](unsigned entry, std::array<float, 3>& found) {
        colours.GetColor(static_cast<int>(entry), &found[0], &found[1], &found[2]);
    };
    get(QRTColorEntry::Foreground, foreground);
    if (look.HasDirectColor() && !look.IsLowlighted())
        for (int i = 0; i < 3; ++i)
            colour[i] = static_cast<float>(look.GetColorWord() >> (24 - 8 * i) & 0xFF) / 255;
    else
        get(look.IsLowlighted() ? unsigned{QRTColorEntry::UnderIntensified} : look.GetColor(), colour);
    float apart = 0;
    for (int i = 0; i < 3; ++i)
        apart += LinePrecedence::Weights[i] * std::abs(colour[i] - foreground[i]);
    return LinePrecedence::OfForeground * (1 - apart);
}

} // namespace QRTInternal
