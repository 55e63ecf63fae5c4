#pragma once

#include <cstdint>

/// A point of a TrueType or OpenType glyph as its font describes it, in font units.
///
/// TrueType outlines hold offsets from the point before; the first point of a glyph, or of a component of a composite
/// one, counts from the origin. CFF outlines hold places.
struct QRTGlyphPoint
{
    enum Flag : std::uint16_t {
        LineStart = 0x1, ///< in TrueType outlines: of a first line after a curve
        InLine = 0x2,
        LineEnd = 0x4,
        CurveStart = 0x8,
        OffCurve = 0x10, ///< a control point
        CurveEnd = 0x20,
        ContourStart = 0x40,
        ContourEnd = 0x80,
        Controls2 = 0x100, ///< at a curve's start in TrueType outlines: two or more control points follow in a row
        Controls3 = 0x200,
        Controls4 = 0x400,
        Controls5 = 0x800,
        Controls6 = 0x1000,
        Controls7 = 0x2000,
    };

    bool IsOffCurve() const { return flags & OffCurve; }

    std::uint16_t flags = 0;
    float x = 0, y = 0;
};
