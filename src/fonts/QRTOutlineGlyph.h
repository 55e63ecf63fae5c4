#pragma once

#include "fonts/QRTGlyph.h"
#include "fonts/QRTGlyphOutline.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class QRTOutlineFont;

/// A glyph that keeps the program that draws it, and what was made of it: at the quality of all texts, and at the
/// font's own one when it has one.
class QRTOutlineGlyph : public QRTGlyph
{
public:
    enum Quality { DefaultQuality, CustomQuality };

    explicit QRTOutlineGlyph(std::span<const std::uint8_t> program) : _program(program.begin(), program.end()) {}

    /// Fills the outline and the triangles of a quality. `growsFont`: the font's box grows with the glyph.
    virtual void Tessellate(QRTOutlineFont* font, Quality quality, bool growsFont);

    const QRTGlyphOutline* GetOutline(Quality quality) const { return _results[quality].outline.get(); }
    const QRTGlyphTriangles* GetTriangles(Quality quality) const { return _results[quality].triangles.get(); }
    void ReleaseCustomTessellation() { _results[CustomQuality] = {}; }

protected:
    struct Result
    {
        std::unique_ptr<QRTGlyphOutline> outline;
        std::unique_ptr<QRTGlyphTriangles> triangles; // they refer to the outline
    };

    /// Orients and groups the contours, makes the triangles and keeps both.
    void KeepOutline(Quality quality, std::unique_ptr<QRTGlyphOutline> outline);

    std::vector<std::uint8_t> _program;

private:
    Result _results[2];
};
