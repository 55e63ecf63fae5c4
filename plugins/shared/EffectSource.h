#pragma once

#include "shared/QRTEffectText.h"

namespace QRTInternal {

/// What a pass of an effect is in the card's own language. Vertices come as `place`, `normal`, `coordinates` and `tint`, at the
/// locations 0 to 3; parameters are uniforms of the same names.
struct EffectSource
{
    std::string vertex, fragment; ///< empty: the pass has a function that the text hasn't

    static EffectSource Make(const EffectText& effect, const EffectText::Pass& pass);
};

} // namespace QRTInternal
