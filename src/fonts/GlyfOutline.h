#pragma once

#include "fonts/QRTSfntGlyph.h"

namespace QRTInternal {

class SfntFace;

/// What a component's offset means in a composite glyph that also scales or turns the component.
enum class ComponentOffset {
    AsItIs,     ///< it is added after the transformation
    Transformed ///< it is added before
};

/// Loads a glyph with TrueType outlines from its face.
HRESULT LoadGlyfOutline(const SfntFace& face, int glyph, ComponentOffset offset, SfntOutline& outline);

/// Turns an outline's curves into lines: ten for each control point.
void FlattenGlyfOutline(const SfntOutline& outline, QRTGlyphPolylineSet& polylines);

} // namespace QRTInternal
