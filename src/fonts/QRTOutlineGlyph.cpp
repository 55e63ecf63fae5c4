#include "fonts/QRTOutlineGlyph.h"

void QRTOutlineGlyph::Tessellate(QRTOutlineFont* /*font*/, Quality /*quality*/, bool /*growsFont*/) {}

void QRTOutlineGlyph::KeepOutline(Quality quality, std::unique_ptr<QRTGlyphOutline> outline)
{
    std::unique_ptr<QRTGlyphTriangles> triangles;
    if (outline->GetContourCount() > 0) {
        outline->ComputeOrientations();
        outline->GroupHolesWithOuters();
        triangles = outline->Triangulate();
    }
    _results[quality].triangles = std::move(triangles); // the former ones refer to the former outline
    _results[quality].outline = std::move(outline);
}
