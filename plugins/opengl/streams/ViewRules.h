#pragma once

namespace QRTInternal {

/// Whether lines show where cuts end solids. Alone: nothing else does.
enum class CutBorders { None, OnFaces, Alone };

/// What a view asks of all its streams.
struct ViewRules
{
    bool isLit = true;
    bool doColoursTellParts = false; ///< though the scene is lit: nothing may change them
    bool keepsAlpha = false;         ///< what isn't blended is opaque, whatever its colour says
    bool keepsGlare = false;         ///< of surfaces, until shadows lie on them
    int shadowsOnSurfaces = 0;       ///< see Painter::ShadeSurfaces

    bool areLinesAlone = false;    ///< nothing else shows
    bool areOutlinesExact = false; ///< in the picture that highlights cover
    bool marksHiddenEdges = false; ///< these are dashed

    CutBorders borders = CutBorders::None; ///< where cuts end what is drawn …
    bool areBordersOfHighlights = false;   ///< … or only what of it is highlighted
    bool showsBorders = true;              ///< of the solids that come now
};

} // namespace QRTInternal
