#pragma once

#include "fonts/sfnt/QRTSfntGlyph.h"

namespace QRTInternal {

class CFFFontSet;

/// Draws a glyph of the set's first font by its program. Curves are flattened on the way, in ten steps each.
HRESULT LoadCFFOutline(const CFFFontSet& fonts, int glyph, SfntOutline& outline, QRTGlyphPolylineSet& polylines);

} // namespace QRTInternal
