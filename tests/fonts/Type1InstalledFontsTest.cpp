// The Type 1 fonts that fonts-urw-base35 installs, as another reader sees them.

#include "FontEnvironment.h"
#include "ReferenceGlyph.h"
#include "fonts/postscript/QRTPostScriptGlyph.h"
#include "fonts/postscript/QRTType1Font.h"

#include <gtest/gtest.h>

#include FT_TYPE1_TABLES_H

namespace {

using Point = QRTMathPoint2Df;

/// A contour ends where it began.
using Contours = std::vector<std::vector<Point>>;

// The points of an outline lie in one row, and the sizes tell where a contour ends.
Contours GetContours(const QRTGlyphOutline& outline)
{
    Contours contours;
    auto point = outline.Points.begin();
    for (const int size : outline.ContourSizes) {
        auto& contour = contours.emplace_back();
        for (int i = 0; i < size; ++i, ++point)
            contour.emplace_back(point->x, point->y);
        // Adds the side that closes the contour, which the outline leaves out. A size of 0 is not
        // allowed for, as there would be no first point to repeat.
        contour.push_back(contour.front());
    }
    return contours;
}

// The last contour has no start after it and runs to the end of the points. No closing point is
// added here, so the reference has to bring its contours closed.
Contours GetContours(const ReferenceGlyph& glyph)
{
    Contours contours;
    for (std::size_t i = 0; i < glyph.starts.size(); ++i) {
        const std::size_t end = i + 1 < glyph.starts.size() ? glyph.starts[i + 1] : glyph.points.size();
        contours.emplace_back(glyph.points.begin() + glyph.starts[i], glyph.points.begin() + end);
    }
    return contours;
}

// Measures to the side and not to the endless line through it. From (5, 3) to the side from (0, 0)
// to (10, 0), t is 0.5 and the distance 3; from (14, 3), t is held at 1 and the distance is 5. A
// side without length counts as its first point.
float GetDistance(Point p, Point a, Point b)
{
    const float dx = b.x - a.x, dy = b.y - a.y, square = dx * dx + dy * dy;
    const float t = square > 0 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / square, 0.0f, 1.0f) : 0;
    return p.DistanceTo(Point(a.x + t * dx, a.y + t * dy));
}

/// Whether all points of an outline lie so near the lines of another one. Neighbours mostly lie near the same line.
bool StaysNear(const Contours& points, const Contours& lines, float distance)
{
    // Sides are made within a contour, so none leads from one contour to the next.
    std::vector<std::pair<Point, Point>> sides;
    for (const auto& contour : lines)
        for (std::size_t i = 0; i + 1 < contour.size(); ++i)
            sides.emplace_back(contour[i], contour[i + 1]);
    // Kept from point to point, so that the search begins at the side that matched last, which
    // saves most of the work.
    std::size_t last = 0;
    for (const auto& contour : points)
        for (const Point& point : contour) {
            // Counts the sides tried, as last wraps around and cannot tell when it has been
            // everywhere.
            std::size_t tried = 0;
            for (; tried < sides.size(); ++tried, last = (last + 1) % sides.size())
                if (GetDistance(point, sides[last].first, sides[last].second) < distance)
                    break;
            // Without any sides the first point already fails, while an outline without points
            // passes against anything. This is why callers compare in both directions.
            if (tried == sides.size())
                return false;
        }
    return true;
}

class InstalledType1Fonts : public testing::Test
{
protected:
    InstalledType1Fonts() { FT_Init_FreeType(&_library); }
    ~InstalledType1Fonts() override { FT_Done_FreeType(_library); }

    // Calls check for the listed fonts whose file name has this ending and returns their number. A
    // font that FreeType cannot open is left out of it, so a caller sees the loss in the count.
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
            // The face is closed here, so check must not keep it.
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
        constexpr float Hundredth = 10; // of the em
        int count = 0;
        font->ForEachGlyphEntry([&](char16_t code, QRTGlyphEntry& entry) {
            // An entry may have metrics but no glyph, and then there is nothing to compare.
            if (!entry.Glyph)
                return;
            // The outline has to be built before it is read, since the result of GetOutline is
            // used unchecked below.
            font->TessGlyphList(1, &code);
            const auto& glyph = static_cast<const QRTPostScriptGlyph&>(*entry.Glyph);
            // The two readers are matched by glyph name, as their codes may differ.
            const ReferenceGlyph reference(face, FT_Get_Name_Index(face, glyph.GetName().c_str()));
            const Contours ours = GetContours(*glyph.GetOutline(QRTOutlineGlyph::DefaultQuality));
            const Contours theirs = GetContours(reference);
            // One direction finds lines that we draw too much, the other those that we miss.
            EXPECT_TRUE(StaysNear(ours, theirs, Hundredth)) << file << " " << glyph.GetName();
            EXPECT_TRUE(StaysNear(theirs, ours, Hundredth)) << file << " " << glyph.GetName();
            const QRTGlyphTriangles* triangles = glyph.GetTriangles(QRTOutlineGlyph::DefaultQuality);
            // A blank such as the space has no contours and must have no triangles, and anything
            // with contours must have some.
            EXPECT_EQ(triangles && !triangles->Indices.empty(), !ours.empty()) << file << " " << glyph.GetName();
            EXPECT_EQ(entry.Right, reference.advance) << file << " " << glyph.GetName();
            ++count;
        });
        return count;
    }

    // Made before the list of fonts is first asked for, so that the setting holds from the start.
    FontEnvironment _environment{{"QRTVisTesselation", "1"}};

private:
    FT_Library _library = nullptr;
};

TEST_F(InstalledType1Fonts, HaveTheirOutlines)
{
    constexpr int Step = 7; // one of each seven shows what all have
    int fonts = 0, glyphs = 0;
    const auto check = [&](int, const std::string& file, FT_Face face) {
        // Counts every font but compares those at 0, 7, 14, 21 and 28, which are the 35 / 7 = 5
        // that the lower limit of 3500 glyphs is based on.
        if (fonts++ % Step == 0)
            glyphs += CompareGlyphs(file, face);
    };
    EXPECT_EQ(ForEach(".t1", check), 35);
    EXPECT_GT(glyphs, 35 / Step * 700);
}

/// Dingbats have no Unicode names, so such a font is reached by its own codes only.
TEST_F(InstalledType1Fonts, CanBeReachedByTheirOwnCodes)
{
    // Lives until the end of the test, as both fonts below are looked up under this setting.
    const FontEnvironment environment{{"QRT_NYONLY_VIS_FONT_POSTSCRIPT_SPECIFIC_ENCODING_DISPLAY", ""}};
    int glyphs = 0;
    EXPECT_EQ(
        ForEach("D050000L.t1", [&](int, const std::string& file, FT_Face face) { glyphs = CompareGlyphs(file, face); }),
        1);
    EXPECT_GT(glyphs, 200);
    const QRTFont* symbols = QRTFont::sGetFont("StandardSymbolsPS.t1");
    ASSERT_NE(symbols, nullptr);
    // The font's own codes come in addition to the characters, so both ways must lead to the same
    // glyph.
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
        // Starts at -1, which is neither yes nor no, so a value left unset fails.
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
        // Other heavy weights do not count, as the name has to be exactly "Bold".
        EXPECT_EQ(bold, std::string(info.weight) == "Bold") << file;
        for (const char* style : {"Bold", "Italic", "Oblique", "Regular"})
            EXPECT_EQ(std::string(longName).find(style), std::string::npos) << file;
    };
    // The same 35 fonts are expected in both forms of file, with the same checks of their names.
    EXPECT_EQ(ForEach(".t1", check), 35);
    EXPECT_EQ(ForEach(".pfb", check), 35);
}

} // namespace
