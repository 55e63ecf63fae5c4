// Whatever a font file holds, reading it ends, and nothing outside of it is touched.

#include "FontEnvironment.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTOpenTypeGlyph.h"
#include "fonts/sfnt/QRTTrueTypeFont.h"
#include "fonts/sfnt/SfntFace.h"

#include <gtest/gtest.h>
#include <iterator>
#include <random>

using namespace QRTInternal;

namespace {

// A file that cannot be opened gives an empty string.
std::string ReadFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// Cuts a font file or alters some of its bytes, most of them where a table begins.
std::string Damage(std::string bytes, std::mt19937& random)
{
    // Gives a number from 0 to count - 1, and 0 for a count of 0, where the remainder would be
    // undefined.
    const auto pick = [&](std::size_t count) { return count ? random() % count : 0; };
    // One file in four is only cut, possibly down to nothing.
    if (pick(4) == 0)
        return bytes.substr(0, pick(bytes.size()));
    // The low byte of the table count in the header of an sfnt file, so the input needs at least
    // six bytes.
    const int tables = static_cast<unsigned char>(bytes[5]);
    for (int i = 1 + pick(8); i > 0; --i) {
        std::size_t begin = pick(8) ? 0 : pick(bytes.size());
        // In three of four rounds the damage starts at a table. The directory begins at byte 12
        // with 16 bytes per table and the offset at byte 8 of each, so for table 2 it is read at
        // 12 + 32 + 8 = 52.
        if (const FontBytes file(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()); pick(4))
            begin = file.U32(12 + 16 * pick(tables) + 8);
        const std::size_t at = begin + pick(pick(2) ? 64 : 2048);
        constexpr unsigned char Values[] = {0, 1, 0x7F, 0x80, 0xFF};
        // An offset damaged in an earlier round may point beyond the end, so the position is
        // tested before the write.
        if (at < bytes.size())
            bytes[at] = static_cast<char>(pick(2) ? Values[pick(std::size(Values))] : random());
    }
    return bytes;
}

/// Asks a font for everything that it reads from its file.
void Ask(QRTFont* font)
{
    QRTFontMetrics metrics;
    QRTFontNames names;
    QRTGlyphHorHeader horizontal;
    QRTGlyphVerHeader vertical;
    QRTFontPostScriptInfo info;
    int value;
    std::vector<int> widths;
    font->GetFontMetrics(metrics);
    font->GetFontNames(names);
    font->GetFontPostscriptInfo(info);
    font->GetPrintFontMetrics(value, value, value, value, value, value, value, widths);
    // The array includes its final zero, which is therefore asked for like the other characters.
    constexpr char16_t Text[] = u"AVATo fi,\u00C4\u4E00\uF041\uFFFF";
    for (const char16_t code : Text) {
        font->GetGlyphHorHeader(code, horizontal);
        font->GetGlyphVerHeader(code, vertical);
    }
    // The two classes offer different calls. The casts rely on the font being one or the other, as
    // the test loads only .otf and .ttf names.
    if (!font->IsAKindOf(QRTOpenTypeFont::MetaObject())) {
        QRT2DGeomTextAttributeSet attributes;
        QRT2DGeomTextPolylineList polylines;
        QRT2DGeomTextTriPrimitiveList triangles;
        font->GetTextPolyLine(QRTUnicodeString(Text, std::size(Text)), attributes, polylines);
        static_cast<QRTTrueTypeFont*>(font)->GetTextPolygon("A\xC3\x84", attributes, triangles);
        return;
    }
    auto* openType = static_cast<QRTOpenTypeFont*>(font);
    // Goes over neighbouring pairs, since kerning depends on two characters; the last pair ends
    // with the final zero.
    for (std::size_t i = 0; i + 1 < std::size(Text); ++i) {
        GPOSInfo first, second;
        openType->GetGPOSInfo(Text[i], Text[i + 1], first, second);
        openType->GetKerningValue(Text[i], Text[i + 1]);
        const QRTGlyphPolylineSet* polylines = nullptr;
        openType->GetGlyph(Text[i])->GetPolylines(polylines);
        const QRTGlyphTriangleSet* triangles = nullptr;
        openType->GetGlyph(Text[i])->GetTriangles(triangles);
    }
}

TEST(DamagedFonts, AreReadToAnEnd)
{
    FontEnvironment environment{{"QRTVisTesselation", "1"}};
    // Empty files that make both names known, so that their paths can be changed later.
    environment.AddFile("OpenType/damaged.otf", "");
    environment.AddFile("TrueType/damaged.ttf", "");
    std::vector<std::string> paths;
    // Takes every third entry of the list, as long as it is an installed TrueType or OpenType
    // font.
    for (int i = 0; i < QRTFont::sGetFontCount(); ++i)
        if (const auto& font = QRTFont::sEnvFontGenInfo[i]; font.FilePath.find("/usr/share") == 0 && i % 3 == 0)
            if (font.Extension == "ttf" || font.Extension == "otf")
                paths.push_back(font.FilePath);
    ASSERT_GT(paths.size(), 15u);

    // The fixed seed repeats the same damage in each run with the same fonts.
    std::mt19937 random(20);
    int loaded = 0;
    testing::internal::CaptureStderr(); // each damaged file is reported
    for (const std::string& path : paths) {
        const std::string bytes = ReadFile(path);
        for (int i = 0; i < 3; ++i) {
            const std::string damaged = environment.AddFile("damaged", Damage(bytes, random));
            // The same damaged bytes go through both classes of font.
            for (const char* name : {"damaged.otf", "damaged.ttf"}) {
                // Without this the font from the round before could be returned instead of the new
                // file.
                QRTFont::sUnloadFont(name);
                QRTFont::sChangeFontPath(name, damaged.c_str());
                // A refused file is a valid outcome; only a font that loads is asked further.
                if (QRTFont* font = QRTFont::sGetFont(name)) {
                    Ask(font);
                    ++loaded;
                }
            }
        }
    }
    testing::internal::GetCapturedStderr();
    // If nearly all files were refused at once, the test would show little about the reading.
    EXPECT_GT(loaded, 30);
}

} // namespace
