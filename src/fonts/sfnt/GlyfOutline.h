#pragma once

#include "fonts/sfnt/QRTSfntGlyph.h"

namespace QRTInternal {

class SfntFace;

/// Loads a glyph with TrueType outlines from its face.
HRESULT LoadGlyfOutline(const SfntFace& face, int glyph, SfntOutline& outline);

/// Turns an outline's curves into lines: ten for each control point.
void FlattenGlyfOutline(const SfntOutline& outline, QRTGlyphPolylineSet& polylines);

} // namespace QRTInternal
