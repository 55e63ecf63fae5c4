// The Type 1 fonts that fonts-urw-base35 installs, as another reader sees them.

#include "FontEnvironment.h"
#include "fonts/QRTPostScriptGlyph.h"
#include "fonts/QRTType1Font.h"

#include <cmath>
#include <gtest/gtest.h>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TYPE1_TABLES_H

namespace {

struct Point
{
    double x, y;
};
using Polygons = std::vector<std::vector<Point>>;

double GetDistance(Point p, Point a, Point b)
{
    const double dx = b.x - a.x, dy = b.y - a.y, square = dx * dx + dy * dy;
    const double t = square > 0 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / square, 0.0, 1.0) : 0;
    return std::hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}

/// Whether all points of an outline lie so near the lines of another one. Neighbours mostly lie near the same line.
bool StaysNear(const Polygons& points, const Polygons& lines, double distance)
{
    std::vector<std::pair<Point, Point>> sides;
    for (const auto& contour : lines)
        for (std::size_t i = 0; i < contour.size(); ++i)
            sides.emplace_back(contour[i], contour[(i + 1) % contour.size()]);
    std::size_t last = 0;
    for (const auto& contour : points)
        for (const Point& point : contour) {
            std::size_t tried = 0;
            for (; tried < sides.size(); ++tried, last = (last + 1) % sides.size())
                if (GetDistance(point, sides[last].first, sides[last].second) < distance)
                    break;
            if (tried == sides.size())
                return false;
        }
    return true;
}

Polygons Convert(const QRTGlyphOutline& outline)
{
    Polygons polygons;
    auto point = outline.Points.begin();
    for (const int size : outline.ContourSizes) {
        auto& polygon = polygons.emplace_back();
        for (int i = 0; i < size; ++i, ++point)
            polygon.push_back({double(point->x), double(point->y)});
    }
    return polygons;
}

Polygons Convert(FT_Outline& outline)
{
    struct Pen
    {
        Polygons polygons;
        void Add(double x, double y) { polygons.back().push_back({x, y}); }
    } pen;
    FT_Outline_Funcs functions{};
    functions.move_to = [](const FT_Vector* to, void* user) {
        static_cast<Pen*>(user)->polygons.emplace_back();
        static_cast<Pen*>(user)->Add(to->x, to->y);
        return 0;
    };
    functions.line_to = [](const FT_Vector* to, void* user) {
        static_cast<Pen*>(user)->Add(to->x, to->y);
        return 0;
    };
    functions.cubic_to = [](const FT_Vector* b, const FT_Vector* c, const FT_Vector* d, void* user) {
        auto& pen = *static_cast<Pen*>(user);
        const Point a = pen.polygons.back().back();
        for (int i = 1; i <= 8; ++i) {
            const double t = i / 8.0, u = 1 - t;
            const double f[] = {u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t};
            pen.Add(f[0] * a.x + f[1] * b->x + f[2] * c->x + f[3] * d->x,
                    f[0] * a.y + f[1] * b->y + f[2] * c->y + f[3] * d->y);
        }
        return 0;
    };
    FT_Outline_Decompose(&outline, &functions, &pen);
    return pen.polygons;
}

class InstalledType1Fonts : public testing::Test
{
protected:
    InstalledType1Fonts() { FT_Init_FreeType(&_library); }
    ~InstalledType1Fonts() override { FT_Done_FreeType(_library); }

    template <class Check>
    int ForEach(const std::string& extension, Check check)
    {
        int count = 0;
        for (int i = 0; i < QRTFont::sGetFontCount(); ++i) {
            const EnvFontGeneralInformationType& font = QRTFont::sEnvFontGenInfo[i];
            FT_Face face;
            if (!font.FileName.ends_with(extension) || FT_New_Face(_library, font.FilePath.c_str(), 0, &face) != 0)
                continue;
            check(i, font.FileName, face);
            FT_Done_Face(face);
            ++count;
        }
        return count;
    }

    /// All glyphs of a font that characters reach, against the other reader's.
    static int CompareGlyphs(const std::string& file, FT_Face face)
    {
        auto* font = static_cast<QRTType1Font*>(QRTFont::sGetFont(file.c_str()));
        EXPECT_NE(font, nullptr) << file;
        if (!font)
            return 0;
        constexpr double Hundredth = 10; // of the em
        int count = 0;
        font->ForEachGlyphEntry([&](char16_t code, QRTGlyphEntry& entry) {
            if (!entry.Glyph)
                return;
            font->TessGlyphList(1, &code);
            const auto& glyph = static_cast<const QRTPostScriptGlyph&>(*entry.Glyph);
            FT_Load_Glyph(face, FT_Get_Name_Index(face, glyph.GetName().c_str()), FT_LOAD_NO_SCALE);
            const Polygons ours = Convert(*glyph.GetOutline(QRTOutlineGlyph::DefaultQuality));
            const Polygons theirs = Convert(face->glyph->outline);
            EXPECT_TRUE(StaysNear(ours, theirs, Hundredth)) << file << " " << glyph.GetName();
            EXPECT_TRUE(StaysNear(theirs, ours, Hundredth)) << file << " " << glyph.GetName();
            const QRTGlyphTriangles* triangles = glyph.GetTriangles(QRTOutlineGlyph::DefaultQuality);
            EXPECT_EQ(triangles && !triangles->Indices.empty(), !ours.empty()) << file << " " << glyph.GetName();
            EXPECT_EQ(entry.Right, face->glyph->metrics.horiAdvance) << file << " " << glyph.GetName();
            ++count;
        });
        return count;
    }

    FontEnvironment _environment{{"QRTVisTesselation", "1"}};

private:
    FT_Library _library = nullptr;
};

TEST_F(InstalledType1Fonts, HaveTheirOutlines)
{
    int glyphs = 0;
    EXPECT_EQ(ForEach(".t1", [&](int, const std::string& file, FT_Face face) { glyphs += CompareGlyphs(file, face); }),
              35);
    EXPECT_GT(glyphs, 35 * 700);
}

/// Dingbats have no Unicode names, so such a font is reached by its own codes only.
TEST_F(InstalledType1Fonts, CanBeReachedByTheirOwnCodes)
{
    const FontEnvironment environment{{"QRT_NYONLY_VIS_FONT_POSTSCRIPT_SPECIFIC_ENCODING_DISPLAY", ""}};
    int glyphs = 0;
    EXPECT_EQ(
        ForEach("D050000L.t1", [&](int, const std::string& file, FT_Face face) { glyphs = CompareGlyphs(file, face); }),
        1);
    EXPECT_GT(glyphs, 200);
    const QRTFont* symbols = QRTFont::sGetFont("StandardSymbolsPS.t1");
    ASSERT_NE(symbols, nullptr);
    for (const char16_t code : {u'a', u'\u03B1'}) { // the font's own code for alpha, and the character
        const QRTGlyphEntry* entry = symbols->GetGlyphEntry(code);
        ASSERT_TRUE(entry && entry->Glyph) << int{code};
        EXPECT_EQ(static_cast<const QRTPostScriptGlyph&>(*entry->Glyph).GetName(), "alpha");
    }
}

TEST_F(InstalledType1Fonts, AreListedWithTheirNames)
{
    const auto check = [](int index, const std::string& file, FT_Face face) {
        QRTString longName, shortName, family, weight, fullName, postScriptName;
        int bold = -1, italic = -1, proportional = -1;
        float angle = 0;
        QRTFont::sGetFontOtherGeneralInformation(index, longName, shortName, bold, italic, family, proportional, angle,
                                                 weight, fullName, postScriptName);
        PS_FontInfoRec info;
        FT_Get_PS_Font_Info(face, &info);
        EXPECT_STREQ(fullName, info.full_name) << file;
        EXPECT_STREQ(family, info.family_name) << file;
        EXPECT_STREQ(weight, info.weight) << file;
        EXPECT_STREQ(postScriptName, FT_Get_Postscript_Name(face)) << file;
        EXPECT_EQ(proportional, !info.is_fixed_pitch) << file;
        EXPECT_EQ(italic, info.italic_angle != 0) << file;
        EXPECT_EQ(bold, std::string(info.weight) == "Bold") << file;
        for (const char* style : {"Bold", "Italic", "Oblique", "Regular"})
            EXPECT_EQ(std::string(longName).find(style), std::string::npos) << file;
    };
    EXPECT_EQ(ForEach(".t1", check), 35);
    EXPECT_EQ(ForEach(".pfb", check), 35);
}

} // namespace
