// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTOutlineGlyph.h"

void QRTOutlineGlyph::Tessellate(QRTOutlineFont*, Quality, bool) {}
void QRTOutlineGlyph::KeepOutline(Quality quality, std::unique_ptr<QRTGlyphOutline> outline)
{
    _results[quality] = {std::move(outline), nullptr};
}
