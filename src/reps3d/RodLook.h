#pragma once

namespace QRTInternal {

/// What one sees of a round body.
enum class RodLook {
    Body,
    Band, ///< its near side alone, which turns with the eye
    Line  ///< as wide as a pixel, and lit as the body is
};

/// What a view may show in place of bodies.
struct RodForm
{
    bool hasLines, hasBands;
};

/// Chooses by the width in pixels. What is hardly wider than one falls between their middles: the coarsest bodies have three or
/// four sides. In few pixels its faces would show now their bright side and now their dark one.
constexpr RodLook ChooseRodLook(float width, RodForm form)
{
    constexpr float Hardly = 1.5f, Few = 4.5f;
    return width <= Hardly && form.hasLines ? RodLook::Line
           : width <= Few && form.hasBands  ? RodLook::Band
                                            : RodLook::Body;
}

/// How wide a rod may be for its two sides to be drawn as one line: in views, in exact drawings and on the card.
constexpr float GetWidthOfOneLine(float ofLines = 1)
{
    return ofLines + 1;
}

} // namespace QRTInternal
