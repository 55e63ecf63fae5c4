#pragma once

#include "fonts/QRTGlyph.h"

#include <cstdint>
#include <memory>

/// What a font's glyph table holds for a character: metrics that are known before the outline is, and the glyph once
/// somebody needed it. A stroke font's entries come with their glyph.
struct QRTGlyphEntry
{
    static constexpr std::int16_t NoMetrics = -30000; ///< `Top` of a character that has no outline

    bool HasMetrics() const { return Top != NoMetrics; }

    std::int16_t Top = NoMetrics, Bottom = -NoMetrics, Right = NoMetrics, Left = -NoMetrics;
    std::uint16_t GlyphIndex = 0; ///< in a CID-keyed font the character identifier
    std::unique_ptr<QRTGlyph> Glyph;
};
using QRTPostScriptGlyphEntry = QRTGlyphEntry;
