#pragma once

#include "looks/QRTVisColor.h"

/// An effect for parts that a viewpoint highlights by `AddRepForHighlight`: an outline, a halo round it, and a glow that runs over
/// them. One sees it through walls. Lines have no such outline: set `_withUsual` to see edges too.
struct QRTVisAdvancedHighlightData
{
    unsigned _withUsual : 1 = 0; ///< 1: parts are also highlighted in the usual way
    unsigned _isDrawn : 1 = 1;   ///< 0: parts are only highlighted in the usual way
    QRTVisColor _outlineColor{0, 255, 255, 255};
    QRTVisColor _haloColor{0, 155, 255, 255};
    int _haloPasses = 1;
    float _haloSize = 3, _haloIntensity = 2;
    QRTVisColor _scanEffectColor{0, 155, 255, 255};
    float _scanEffectIntensity = 1.5f;
};
