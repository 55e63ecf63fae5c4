#pragma once

#include "shared/QRTEffectText.h"

namespace QRTInternal {

/// What an effect draws on. The ground of an ambiance has colours of its own, which fade out, and a mirror: the effect's alpha
/// is how much of that shows. A background is as opaque as its effect times its own opacity.
enum class EffectPlace { Anywhere, Ground, Background };

/// What a pass of an effect is in the card's own language. Vertices come as `place`, `normal`, `coordinates` and `tint`, at the
/// locations 0 to 3; parameters are uniforms, whose names GetName tells. On a ground there are `mirror_`, a picture of the whole view, and
/// `hasMirror_` too, on a background `opacity_`.
struct EffectSource
{
    std::string vertex, fragment; ///< empty: the pass has a function that the text hasn't

    static std::string GetName(const std::string& name); ///< of a parameter, in the card's language
    static EffectSource Make(const EffectText& effect, const EffectText::Pass& pass,
                             EffectPlace place = EffectPlace::Anywhere);
};

} // namespace QRTInternal
