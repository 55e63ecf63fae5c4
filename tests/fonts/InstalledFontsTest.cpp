// The fonts that fonts-dejavu and fonts-urw-base35 install, as other readers see them.

#include "FontEnvironment.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTTrueTypeFont.h"
#include "fonts/sfnt/SfntFace.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <gtest/gtest.h>
#include <hb.h>
#include <memory>

#include <ft2build.h>
#include FT_ADVANCES_H
#include FT_FREETYPE_H
#include FT_SFNT_NAMES_H
#include FT_TRUETYPE_IDS_H
#include FT_TRUETYPE_TABLES_H

using namespace QRTInternal;

namespace {

// Runs each test with a FontEnvironment and a FreeType library of its own. `ForEach` opens a font
// with FreeType and hands that face to the test's check, which looks up the same font through
// QRTFont and compares the two readings. FreeType serves as the reference here, so expected values
// are read from the font files instead of being written into the tests.
class InstalledFonts : public testing::Test
{
protected:
    InstalledFonts() { FT_Init_FreeType(&_library); }
    ~InstalledFonts() override { FT_Done_FreeType(_library); }

    /// Calls `check(index, name, face)` for each registered font of the packages whose name ends like that.
    template <class Check>
    int ForEach(const std::string& extension, Check check)
    {
        // Counts the fonts that FreeType opened and `check` was called for. The tests compare this
        // number with a minimum or an exact count, because a run that found no font would
        // otherwise pass without checking anything.
        int count = 0;
        for (int i = 0; i < QRTFont::sGetFontCount(); ++i) {
            const EnvFontGeneralInformationType& font = QRTFont::sEnvFontGenInfo[i];
            const bool isOurs = font.FilePath.find("dejavu") != std::string::npos ||
                                font.FilePath.find("urw-base35") != std::string::npos;
            FT_Face face;
            // The order matters: FT_New_Face runs only for a font that passed both filters. If it
            // fails there is no face to release, so `continue` skips FT_Done_Face and the count as
            // well.
            if (!isOurs || !font.FileName.ends_with(extension) ||
                FT_New_Face(_library, font.FilePath.c_str(), 0, &face) != 0)
                continue;
            // An ASSERT inside `check` leaves only that call. The face is still released, the font
            // still counts, and the loop goes on with the next font.
            check(i, font.FileName, face);
            FT_Done_Face(face);
            ++count;
        }
        return count;
    }

    // Returns the first name with this identifier that is stored for Windows in US English, or an
    // empty string if the face has none.
    static std::string GetName(FT_Face face, int identifier)
    {
        for (unsigned i = 0; i < FT_Get_Sfnt_Name_Count(face); ++i) {
            FT_SfntName name;
            if (FT_Get_Sfnt_Name(face, i, &name) == 0 && name.name_id == identifier &&
                name.platform_id == TT_PLATFORM_MICROSOFT && name.language_id == TT_MS_LANGID_ENGLISH_UNITED_STATES) {
                std::string text;
                // Windows names are UTF-16 with the high byte first, so the low bytes sit at the
                // odd places: 00 41 00 62 gives "Ab". The high byte is dropped, which keeps the
                // text right only for characters up to U+00FF.
                for (unsigned c = 1; c < name.string_len; c += 2)
                    text += static_cast<char>(name.string[c]);
                return text;
            }
        }
        return {};
    }

    FontEnvironment _environment;

private:
    FT_Library _library = nullptr;
};

TEST_F(InstalledFonts, AreListedWithTheirNamesAndStyles)
{
    const auto check = [](int index, const std::string& file, FT_Face face) {
        QRTString longName, shortName, family, style, fullName, postScriptName;
        // No expected value below is -1, so an output that the call leaves unset fails its
        // comparison.
        int bold = -1, italic = -1, proportional = -1;
        float angle = 0;
        QRTFont::sGetFontOtherGeneralInformation(index, longName, shortName, bold, italic, family, proportional, angle,
                                                 style, fullName, postScriptName);
        EXPECT_STREQ(longName, GetName(face, TT_NAME_ID_FONT_FAMILY).c_str()) << file;
        EXPECT_STREQ(fullName, GetName(face, TT_NAME_ID_FULL_NAME).c_str()) << file;
        EXPECT_STREQ(postScriptName, FT_Get_Postscript_Name(face)) << file;
        // The `!` turns FreeType's flag into exactly 0 or 1, which is what `proportional` is
        // compared with.
        EXPECT_EQ(proportional, !FT_IS_FIXED_WIDTH(face)) << file;
        const auto* windows = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
        // A weight class of 600 or more counts as bold: 600 expects 1, 500 expects 0.
        EXPECT_EQ(bold, windows->usWeightClass >= 600) << file;
        EXPECT_EQ(italic, (face->style_flags & FT_STYLE_FLAG_ITALIC) != 0) << file;
    };
    // The number of .ttf fonts may grow, so only a minimum is asked for; the .otf fonts must be
    // exactly 35.
    EXPECT_GE(ForEach(".ttf", check), 21);
    EXPECT_EQ(ForEach(".otf", check), 35);
}

TEST_F(InstalledFonts, HaveTheirMetrics)
{
    const auto check = [](int /*index*/, const std::string& file, FT_Face face) {
        QRTFont* font = QRTFont::sGetFont(file.c_str(), QRTFont::sGetVisuFontCurrentVersion());
        ASSERT_NE(font, nullptr) << file;
        const auto* windows = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
        QRTFontMetrics metrics;
        EXPECT_EQ(font->GetFontMetrics(metrics), S_OK) << file;
        EXPECT_EQ(metrics.Ascent, windows->usWinAscent) << file;
        EXPECT_EQ(metrics.Descent, windows->usWinDescent) << file;
        // The em's ascent is what the descent leaves of the em: with 1000 units per em and a
        // descent of 250 it is 750. It need not equal Ascent, which comes from the table directly.
        EXPECT_EQ(metrics.EmAscent, face->units_per_EM - windows->usWinDescent) << file;
        EXPECT_EQ(metrics.WeightClass, windows->usWeightClass) << file;
        // This has to be an ASSERT, since the loop below asks FreeType for as many glyphs as
        // QRTFont reports.
        ASSERT_EQ(metrics.GetGlyphCount(), face->num_glyphs) << file;
        for (int glyph = 0; glyph < metrics.GetGlyphCount(); ++glyph) {
            FT_Fixed advance = -1;
            // FT_LOAD_NO_SCALE yields the advance in font units, the measure that GlyphWidths
            // uses. If the call fails, `advance` may keep its -1 and the comparison reports it.
            FT_Get_Advance(face, glyph, FT_LOAD_NO_SCALE, &advance);
            ASSERT_EQ(metrics.GlyphWidths[glyph], advance) << file << " glyph " << glyph;
        }

        // Counts the codes for which both readers disagree, not just absent glyphs. One
        // expectation after the loop replaces 65,503 separate ones for a font.
        int missing = 0;
        // FT_Get_Char_Index reads whichever map is selected, so the Unicode one has to be chosen
        // before the loop.
        FT_Select_Charmap(face, FT_ENCODING_UNICODE);
        for (int code = 0x20; code < 0xFFFF; ++code) {
            // Starts at 0 for each code because GetGlyphIndex can succeed without writing a
            // result. 0 is also FreeType's answer for a character without a glyph, so such a case
            // counts as agreement.
            int glyph = 0;
            font->GetFace()->GetGlyphIndex(static_cast<char16_t>(code), glyph);
            missing += glyph != static_cast<int>(FT_Get_Char_Index(face, code));
        }
        EXPECT_EQ(missing, 0) << file;
        if (FT_Get_Char_Index(face, 'A') &&
            file.ends_with(".ttf")) { // the height of "A" is what a text's height counts
            FT_Load_Char(face, 'A', FT_LOAD_NO_SCALE);
            // With FT_LOAD_NO_SCALE the height is in font units as well; a difference of one unit
            // is accepted.
            EXPECT_NEAR(font->GetUnits(), face->glyph->metrics.height, 1) << file;
        }
    };
    EXPECT_GE(ForEach(".ttf", check), 21);
    EXPECT_EQ(ForEach(".otf", check), 35);
}

// Checks the readers that take an open file and fetch a single table from it. They run one after
// another on the same stream, so none may rely on the position where the previous one stopped.
TEST_F(InstalledFonts, AreReadTableByTableToo)
{
    const auto check = [](int index, const std::string& name, FT_Face face) {
        // The pointer closes the stream when the check ends, by whichever way it is left.
        const std::unique_ptr<std::FILE, int (*)(std::FILE*)> open(
            std::fopen(QRTFont::sEnvFontGenInfo[index].FilePath.c_str(), "rb"), std::fclose);
        std::FILE* const file = open.get();

        QRTUnicodeString family, subfamily, unique, fullName, postScriptName;
        EXPECT_EQ(QRTTrueTypeFont::ReadNameTable(file, family, subfamily, unique, fullName, postScriptName), S_OK);
        EXPECT_EQ(family, QRTUnicodeString(GetName(face, TT_NAME_ID_FONT_FAMILY).c_str())) << name;
        EXPECT_EQ(postScriptName, QRTUnicodeString(FT_Get_Postscript_Name(face))) << name;

        const auto* windows = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
        int weight = 0, width = 0;
        std::uint32_t ranges[4] = {};
        EXPECT_EQ(QRTTrueTypeFont::ReadOS2Table(file, weight, width, ranges), S_OK);
        EXPECT_EQ(weight, windows->usWeightClass) << name;
        EXPECT_EQ(width, windows->usWidthClass) << name;
        EXPECT_EQ(ranges[3], windows->ulUnicodeRange4) << name;

        int angle = 0, underline = 0, thickness = 0, isFixed = -1;
        EXPECT_EQ(QRTTrueTypeFont::ReadPostTable(file, angle, underline, thickness, isFixed), S_OK);
        EXPECT_EQ(underline, static_cast<TT_Postscript*>(FT_Get_Sfnt_Table(face, FT_SFNT_POST))->underlinePosition);
        // Both sides are reduced to true or false, because a font may mark fixed pitch with a
        // number other than 1.
        EXPECT_EQ(isFixed != 0, FT_IS_FIXED_WIDTH(face) != 0) << name;

        // This font is default-constructed and gets the stream with each call, so the values must
        // come from `file`.
        QRTTrueTypeFont font;
        TTFMetricsStruct metrics;
        font.GetFontMetrics(file, metrics);
        EXPECT_EQ(metrics.Height, windows->usWinAscent + windows->usWinDescent) << name;
        int top = 0, bottom = 0, advance = 0, left = -1;
        // A "g" reaches below the baseline, which makes `bottom` negative: a top of 1100 and a
        // bottom of -400 give the height 1500. A letter standing on the baseline would not show a
        // wrong sign.
        EXPECT_EQ(font.GetCharBoundingBox(file, u'g', top, bottom, advance, left), S_OK);
        FT_Load_Char(face, 'g', FT_LOAD_NO_SCALE);
        EXPECT_EQ(top, face->glyph->metrics.horiBearingY) << name;
        EXPECT_EQ(top - bottom, face->glyph->metrics.height) << name;
        EXPECT_EQ(advance, face->glyph->metrics.horiAdvance) << name;
        EXPECT_EQ(left, 0) << name;
    };
    EXPECT_GE(ForEach(".ttf", check), 21);
    // One variable can take all four outputs, as only the result for a null file matters.
    int unused = 0;
    EXPECT_EQ(QRTTrueTypeFont::ReadPostTable(nullptr, unused, unused, unused, unused), E_FAIL);
}

TEST_F(InstalledFonts, TellWhatPrintersNeed)
{
    const auto check = [](int /*index*/, const std::string& file, FT_Face face) {
        QRTFont* font = QRTFont::sGetFont(file.c_str(), QRTFont::sGetVisuFontCurrentVersion());
        ASSERT_NE(font, nullptr) << file;

        const auto* lines = static_cast<TT_HoriHeader*>(FT_Get_Sfnt_Table(face, FT_SFNT_HHEA));
        QRTFontHorHeader header;
        EXPECT_EQ(font->GetFontHorHeader(header), S_OK) << file;
        // The table stores this width as an unsigned 16-bit number. The cast compares it in that
        // range, so a width above 32767 does not fail for its sign.
        EXPECT_EQ(static_cast<std::uint16_t>(header.AdvanceWidthMax), lines->advance_Width_Max) << file;
        EXPECT_EQ(header.MinLeftSideBearing, lines->min_Left_Side_Bearing) << file;
        EXPECT_EQ(header.MinRightSideBearing, lines->min_Right_Side_Bearing) << file;
        EXPECT_EQ(header.XMaxExtent, lines->xMax_Extent) << file;

        const auto* windows = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
        QRTFontPanose panose;
        EXPECT_EQ(font->GetFontPanoseInfo(panose), S_OK) << file;
        EXPECT_TRUE(std::equal(panose.Classes, panose.Classes + 10, windows->panose)) << file;

        const auto* post = static_cast<TT_Postscript*>(FT_Get_Sfnt_Table(face, FT_SFNT_POST));
        QRTFontPostScriptInfo info;
        EXPECT_EQ(font->GetFontPostscriptInfo(info), S_OK) << file;
        // FreeType gives the angle in 1/65536 of a degree, and the expected value is rounded down,
        // not towards zero: -622592 is -9.5 degrees and becomes -10.
        EXPECT_EQ(info.ItalicAngle, std::floor(post->italicAngle / 65536.0)) << file;
        EXPECT_EQ(info.UnderlinePosition, post->underlinePosition) << file;
        EXPECT_EQ(info.UnderlineThickness, post->underlineThickness) << file;

        int ascent, descent, emAscent, stemWidth, first, last, count;
        std::vector<int> widths;
        EXPECT_EQ(font->GetPrintFontMetrics(ascent, descent, emAscent, stemWidth, first, last, count, widths), S_OK);
        // The widths start at code 0 and run to the font's last character, which is why there is
        // one more than that character's code and why `widths[code]` needs no offset below.
        EXPECT_EQ(count, windows->usLastCharIndex + 1) << file;
        FT_Select_Charmap(face, FT_ENCODING_UNICODE);
        // The loop also visits the zero that ends the literal; it is skipped if the font has no
        // glyph for it.
        for (const char16_t code : u"Ag1.\u00E9") {
            const unsigned glyph = FT_Get_Char_Index(face, code);
            // Codes past `last` have no entry in `widths`, so this test has to come before the
            // access.
            if (!glyph || code > last)
                continue;
            FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE);
            const FT_Glyph_Metrics& metrics = face->glyph->metrics;
            EXPECT_EQ(widths[code], metrics.horiAdvance) << file << " " << int{code};
            QRTGlyphHorHeader letter;
            const bool hasBoxes = font->GetFace()->HasTable("glyf"); // else only advance and bearing are known
            // E_FAIL does not mean that `letter` is empty: the advance is checked below in both
            // cases, and only the values that need a box depend on `hasBoxes`.
            EXPECT_EQ(font->GetGlyphHorHeader(code, letter), hasBoxes ? S_OK : E_FAIL) << file;
            EXPECT_EQ(letter.AdvanceWidth, metrics.horiAdvance) << file << " " << int{code};
            if (hasBoxes) {
                EXPECT_NEAR(letter.LeftSideBearing, metrics.horiBearingX, 1) << file << " " << int{code};
                EXPECT_NEAR(letter.Extent, metrics.horiBearingX + metrics.width, 1) << file << " " << int{code};
                // Uses the letter's own Extent, so the one unit allowed above does not carry over.
                // An advance of 600 and an extent of 550 leave 50.
                EXPECT_EQ(letter.RightSideBearing, metrics.horiAdvance - letter.Extent) << file << " " << int{code};
            }
        }
    };
    EXPECT_GE(ForEach(".ttf", check), 21);
    EXPECT_EQ(ForEach(".otf", check), 35);
}

/// A page of text.
constexpr const char Page[] =
    "To Whom It May Concern: AVATAR, WAVES and Vowels. \"Typography\" 1.745 kg; F. T. Yours, LTAY! "
    "The quick brown fox jumps over the lazy dog. Voyage to Tokyo, P. Wagner; Fjord, Kv, r.v. (Type, 'Wy', Yet). "
    "ABCDEFGHIJKLMNOPQRSTUVWXYZ abcdefghijklmnopqrstuvwxyz 0123456789 AT AV AW AY FA LT LV LW LY PA TA TO Ta Te To Tr "
    "Tu Tw Ty VA Va Ve Vi Vo Vr Vu Vy WA Wa We Wi Wo Wr Wu Wy YA Ya Ye Yi Yo Yp Yq Yu Yv av aw ay ev ew ey ov ow oy rv "
    "f' r, r. v, v. w, w. y, y. 11 17 71 74 Dimensions: R12.5 x 45 deg, \xC3\x98 20 H7, \xC3\x84ra, \xC3\x89tat.";

// Takes each two neighbouring characters of Page and compares the kerning QRTOpenTypeFont reports
// with what HarfBuzz applies to the same pair.
TEST_F(InstalledFonts, AreKernedAsByTheShaper)
{
    int pairs = 0, kerned = 0;
    const auto check = [&](int /*index*/, const std::string& file, FT_Face /*face*/) {
        // static_cast checks nothing, so sGetFont has to return a QRTOpenTypeFont for both file
        // extensions.
        auto* font = static_cast<QRTOpenTypeFont*>(QRTFont::sGetFont(file.c_str(), 21000));
        hb_blob_t* bytes = hb_blob_create_from_file(font->GetPath().c_str());
        hb_face_t* face = hb_face_create(bytes, 0);
        hb_font_t* shaper = hb_font_create(face); // measures in font units
        const QRTUnicodeString text = Page;

        // Shapes two characters and returns the advance of the first glyph, which is where kerning
        // shows in text running left to right. Ligatures are switched off, since a joined glyph
        // would leave no pair to measure.
        const auto measure = [&](const char16_t* codes, const char* features) {
            hb_buffer_t* buffer = hb_buffer_create();
            hb_buffer_add_utf16(buffer, reinterpret_cast<const std::uint16_t*>(codes), 2, 0, 2);
            hb_buffer_guess_segment_properties(buffer);
            hb_feature_t list[2];
            hb_feature_from_string("-liga", -1, &list[0]);
            hb_feature_from_string(features, -1, &list[1]);
            hb_shape(shaper, buffer, list, 2);
            unsigned count;
            const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
            // The positions belong to the buffer, so the advance is copied before the buffer is
            // destroyed.
            const int advance = positions[0].x_advance;
            hb_buffer_destroy(buffer);
            return advance;
        };
        for (int i = 0; i + 1 < text.GetLengthInChar(); ++i) {
            const char16_t pair[] = {text[i], text[i + 1]};
            // The glyph's own width cancels out: 1100 with kerning and 1250 without give -150.
            const int expected = measure(pair, "kern") - measure(pair, "-kern");
            GPOSInfo first, second;
            // The older kerning values are asked only if GetGPOSInfo fails, so a pair that it
            // handles is not kerned twice.
            const int kerning = SUCCEEDED(font->GetGPOSInfo(pair[0], pair[1], first, second))
                                    ? first.XAdjust
                                    : font->GetKerningValue(pair[0], pair[1]);
            EXPECT_EQ(kerning, expected) << file << ": " << QRTUnicodeString(pair, 2).ConvertToString().ConvertToChar();
            ++pairs;
            kerned += kerning != 0;
        }
        // The three create calls each returned a reference, and each of these needs its own
        // release for every font.
        hb_font_destroy(shaper);
        hb_face_destroy(face);
        hb_blob_destroy(bytes);
    };
    ForEach(".ttf", check);
    ForEach(".otf", check);
    EXPECT_GT(pairs, 10000);
    // Without this, fonts and shaper could agree on 0 for all pairs and the test would still pass.
    EXPECT_GT(kerned, 1000);
}

} // namespace
