// Outlines of TrueType and OpenType glyphs: whole fonts against FreeType's, and what is special in single glyphs.

#include "fonts/CFFFontSet.h"
#include "fonts/GlyfOutline.h"
#include "fonts/SfntFace.h"
#include "fonts/Type2Charstring.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <filesystem>
#include <gtest/gtest.h>

namespace {

using Point = QRTMathPoint2Df;

/// A glyph as FreeType describes it, with ten steps for each curve.
class ReferenceGlyph
{
public:
    ReferenceGlyph(FT_Face face, int glyph)
    {
        if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING))
            return;
        const FT_Outline_Funcs functions{MoveTo, LineTo, ConicTo, CubicTo, 0, 0};
        isLoaded = FT_Outline_Decompose(&face->glyph->outline, &functions, this) == 0;
        advance = static_cast<int>(face->glyph->metrics.horiAdvance);
        Close();
    }

    bool isLoaded = false;
    int advance = 0;
    std::vector<Point> points;

private:
    static Point ToPoint(const FT_Vector* v) { return {static_cast<float>(v->x), static_cast<float>(v->y)}; }
    void Close()
    {
        if (!points.empty())
            points.push_back(_start);
    }
    static int MoveTo(const FT_Vector* to, void* self)
    {
        auto& glyph = *static_cast<ReferenceGlyph*>(self);
        glyph.Close();
        glyph.points.push_back(glyph._start = ToPoint(to));
        return 0;
    }
    static int LineTo(const FT_Vector* to, void* self)
    {
        static_cast<ReferenceGlyph*>(self)->points.push_back(ToPoint(to));
        return 0;
    }
    static int ConicTo(const FT_Vector* control, const FT_Vector* to, void* self)
    {
        auto& points = static_cast<ReferenceGlyph*>(self)->points;
        const Point a = points.back(), b = ToPoint(control), c = ToPoint(to);
        for (int i = 1; i <= 10; ++i) {
            const float t = static_cast<float>(i) / 10, u = 1 - t;
            points.emplace_back(u * u * a.x + 2 * t * u * b.x + t * t * c.x,
                                u * u * a.y + 2 * t * u * b.y + t * t * c.y);
        }
        return 0;
    }
    static int CubicTo(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* self)
    {
        auto& points = static_cast<ReferenceGlyph*>(self)->points;
        const Point a = points.back(), b = ToPoint(first), c = ToPoint(second), d = ToPoint(to);
        for (int i = 1; i <= 10; ++i) {
            const float t = static_cast<float>(i) / 10, u = 1 - t;
            points.emplace_back(u * u * u * a.x + 3 * t * u * u * b.x + 3 * t * t * u * c.x + t * t * t * d.x,
                                u * u * u * a.y + 3 * t * u * u * b.y + 3 * t * t * u * c.y + t * t * t * d.y);
        }
        return 0;
    }

    Point _start;
};

/// Both come to the same places in the same order. Either may stand still where a point is there twice.
bool IsSamePath(const std::vector<Point>& a, const std::vector<Point>& b, float near)
{
    std::size_t i = 0, k = 0;
    const auto measure = [&](std::size_t i, std::size_t k) {
        return i < a.size() && k < b.size() ? a[i].DistanceTo(b[k]) : 1e9f;
    };
    while (i < a.size() && k < b.size()) {
        if (measure(i, k) >= near)
            return false;
        const float both = measure(i + 1, k + 1), first = measure(i + 1, k), second = measure(i, k + 1);
        const bool isFirst = both <= second || first <= second, isSecond = both <= first || second < first;
        i += isFirst;
        k += isSecond;
    }
    return i == a.size() && k == b.size();
}

struct Comparison
{
    int glyphs = 0, outlines = 0;
    std::vector<int> different;
};

/// Compares all glyphs of a font file, point by point: both must come to the same places in the same order.
Comparison CompareFont(FT_Library library, const std::string& path)
{
    Comparison comparison;
    FT_Face reference;
    if (FT_New_Face(library, path.c_str(), 0, &reference)) {
        ADD_FAILURE() << path;
        return comparison;
    }
    const auto face = SfntFace::Open(path.c_str());
    const auto cff = face->HasTable("CFF") ? CFFFontSet::Read(face->GetTable("CFF")) : nullptr;
    const float near = static_cast<float>(reference->units_per_EM) / 100;
    comparison.glyphs = static_cast<int>(reference->num_glyphs);
    for (int glyph = 0; glyph < comparison.glyphs; ++glyph) {
        const ReferenceGlyph expected(reference, glyph);
        SfntOutline outline;
        QRTGlyphPolylineSet polylines;
        HRESULT result = cff ? LoadCFFOutline(*cff, glyph, outline, polylines)
                             : LoadGlyfOutline(*face, glyph, ComponentOffset::AsItIs, outline);
        if (!cff && SUCCEEDED(result))
            result = FlattenGlyfOutline(outline, polylines);

        // The widths of some missing-character glyphs differ between the tables of one font.
        const bool isAdvanceEqual = outline.advanceWidth == expected.advance || (cff && glyph == 0);
        if (SUCCEEDED(result) != expected.isLoaded || !isAdvanceEqual ||
            !IsSamePath(polylines.Points, expected.points, near))
            comparison.different.push_back(glyph);
        comparison.outlines += !polylines.Points.empty();
    }
    FT_Done_Face(reference);
    return comparison;
}

TEST(GlyphOutlines, WholeFontsEqualFreeTypes)
{
    FT_Library library;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    for (const char* folder : {"/usr/share/fonts/truetype/dejavu", "/usr/share/fonts/opentype/urw-base35"}) {
        int fonts = 0;
        for (const auto& file : std::filesystem::directory_iterator(folder)) {
            if (file.path().extension() != ".ttf" && file.path().extension() != ".otf")
                continue;
            ++fonts;
            const Comparison comparison = CompareFont(library, file.path());
            EXPECT_TRUE(comparison.different.empty())
                << file.path() << ": " << comparison.different.size() << " of " << comparison.glyphs
                << " glyphs, the first is " << comparison.different.front();
            EXPECT_GT(comparison.outlines, 100);
        }
        EXPECT_GT(fonts, 5) << folder;
    }
    FT_Done_FreeType(library);
}

} // namespace
