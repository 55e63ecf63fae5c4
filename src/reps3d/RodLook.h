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

/// A body narrower than a pixel falls between their middles: the coarsest ones have three or four sides. In few pixels its faces would
/// show now their bright side and now their dark one.
constexpr RodLook ChooseRodLook(float pixels, RodForm form)
{
    constexpr float Few = 3;
    return pixels <= 1 && form.hasLines     ? RodLook::Line
           : pixels <= Few && form.hasBands ? RodLook::Band
                                            : RodLook::Body;
}

} // namespace QRTInternal
