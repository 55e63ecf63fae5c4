#pragma once

#include "looks/QRTVisColor.h"

/// How parts stand out that a viewpoint got by `AddRepForHighlight`, as an effect: an outline, a halo round it, and a
/// glow that runs over them. All of it shows through walls. Lines have no such outline: chosen edges show with `_withUsual`.
struct QRTVisAdvancedHighlightData
{
    unsigned _withUsual : 1 = 0; ///< as well
    unsigned _isDrawn : 1 = 1;  ///< off: they are highlighted as usual
    QRTVisColor _outlineColor{0, 255, 255, 255};
    QRTVisColor _haloColor{0, 155, 255, 255};
    int _haloPasses = 1;
    float _haloSize = 3, _haloIntensity = 2;
    QRTVisColor _scanEffectColor{0, 155, 255, 255};
    float _scanEffectIntensity = 1.5f;
};
