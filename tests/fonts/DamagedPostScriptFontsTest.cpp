// Whatever the files of a PostScript font hold, reading them ends, and nothing outside of them is touched.

#include "FontEnvironment.h"
#include "PostScriptFile.h"
#include "fonts/QRTGlyphOutline.h"
#include "fonts/QRTOutlineFont.h"
#include "fonts/postscript/Type1File.h"

#include <functional>
#include <gtest/gtest.h>
#include <iterator>
#include <random>

using namespace QRTInternal;

namespace {

// A file that cannot be opened gives an empty string, as the iterator over a failed stream is at
// its end from the start.
std::string ReadFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The seed is fixed and one object serves the whole test, so a run repeats exactly. It also means
// that another kind, round or call to Pick changes the damage in everything after it.
class Damage
{
public:
    /// Cuts the text or alters some of it: bytes, or the digits of a number.
    std::string operator()(std::string text)
    {
        // One text in six is cut to a length below its own, so at least one byte goes; an empty
        // text stays empty.
        if (Pick(6) == 0)
            return text.substr(0, Pick(text.size()));
        for (std::size_t i = 1 + Pick(6); i > 0 && !text.empty(); --i) {
            // Half the picks stay within the first 4000 bytes, so the start of a long file is hit
            // far more often than its size alone would allow.
            std::size_t at = Pick(Pick(2) ? std::min<std::size_t>(text.size(), 4000) : text.size());
            // Without a digit further on the search gives npos, which the minimum turns into the
            // last byte; the loop's condition has ruled out an empty text.
            if (Pick(2))
                at = std::min(text.find_first_of("0123456789", at), text.size() - 1);
            constexpr char Values[] = {'9', '-', ' ', '\0', '\n', '\xFF', '\x0A'};
            text[at] = Pick(3) ? Values[Pick(std::size(Values))] : static_cast<char>(Pick(256));
        }
        return text;
    }

private:
    // Zero must not reach the modulo, and it does come here when the text is empty.
    std::size_t Pick(std::size_t count) { return count ? _random() % count : 0; }

    std::mt19937 _random{7};
};

/// A font whose parts are damaged before they are encrypted; afterwards only garbage would follow.
std::string DamageType1(const std::string& header, const std::string& programs, Damage& damage, int round)
{
    // Every fourth round damages the header and leaves the programs whole, the others do the
    // reverse, so that a broken header does not keep the damaged programs from being read.
    return (round % 4 ? header : damage(header)) + "currentfile eexec\n" +
           Encrypt(round % 4 ? damage(programs) : programs, 55665);
}

TEST(DamagedPostScriptFonts, AreReadToAnEnd)
{
    // In a Type 1 program a byte from 32 to 246 stands for itself less 139, so Number + 30 is 30.
    // The letter ends with a call of subroutine 2, which calls subroutine 1 twice, so damage can
    // also hit nested calls.
    constexpr int Number = 139;
    const Program letter = {Number,     Number + 100, 13,     Number + 3, 22, Number + 30, 6,  Number + 9, Number + 9,
                            Number + 9, Number + 9,   Number, Number,     8,  Number + 2,  10, 9,          14};
    Type1Text text;
    text.subroutines = {{11}, {Number + 5, 6, 11}, {Number + 1, 10, Number + 1, 10, 11}};
    text.glyphs = {{"underscore", letter}, {"A", letter}, {"grave", letter}, {"B", letter}};
    CIDText cid;
    cid.subroutines = {{{Number + 5, 6, 11}}};
    cid.glyphs = {{0, letter}, {0, letter}};
    const std::string map = "/CIDSystemInfo 3 dict dup begin\n/Registry (Adobe) def\n/Ordering (Sample1) def\n"
                            "/Supplement 1 def\nend def\n1 begincodespacerange\n<00> <ff>\nendcodespacerange\n"
                            "1 begincidrange\n<41> <5f> 0\n<0000> <ffff> 0\nendcidrange\nendcmap\n";
    const std::string metrics =
        MakeMetricFile("C 65 ; WX 500 ; N A ; B 0 0 50 70 ;\nC 95 ; WX 500 ; N 1 ; B 0 0 5 5 ;\n");
    const std::string segments = ReadFile("/usr/share/fonts/X11/Type1/NimbusSans-Regular.pfb");
    Type1File real = ReadType1File("/usr/share/fonts/type1/urw-base35/C059-Roman.t1");
    real.Decrypt();

    Damage damage;
    struct Kind
    {
        const char* name;
        int count;
        std::function<std::string(int)> make;
        int loaded = 0;
    } kinds[] = {
        {"a.pfb", 5, [&](int round) { return round ? damage(segments) : segments; }},
        {"b.t1", 10, [&](int round) { return DamageType1(real.header, real.programs, damage, round); }},
        {"c.t1", 200, [&](int round) { return DamageType1(text.header, text.MakePlainPrograms(), damage, round); }},
        {"d.t1", 200,
         [&](int) { // its programs alone
             // The glyph programs are altered before the font is put together, so the text around
             // them stays well formed and the damage gets as far as the code that runs them.
             Type1Text damaged = text;
             for (auto& [name, program] : damaged.glyphs) {
                 const std::string bytes = damage(std::string(program.begin(), program.end()));
                 program.assign(bytes.begin(), bytes.end());
             }
             return damaged.MakeBinary();
         }},
        {"e.cid", 200, [&](int round) { return round ? damage(cid.Make()) : cid.Make(); }},
    };
    FontEnvironment environment{{"QRTVisTesselation", "1"}};
    // The names have to be there when the registry is built; the contents follow in each round.
    for (const Kind& kind : kinds)
        environment.AddFile(std::string("PostScript/") + kind.name, "");
    environment.AddFile("PostScript/a.cmap", map);

    testing::internal::CaptureStderr(); // each damaged file is reported
    for (Kind& kind : kinds)
        for (int round = 0; round < kind.count; ++round) {
            environment.AddFile(std::string("PostScript/") + kind.name, kind.make(round));
            environment.AddFile(std::string("PostScript/") + kind.name[0] + ".afm",
                                round % 4 ? metrics : damage(metrics));
            // This happens in rounds 63, 127 and 191 of the long kinds. Each time the damage
            // starts from the whole map, and the result stays in place until the next one.
            if (round % 64 == 63) { // the map is read with the registry
                environment.AddFile("PostScript/a.cmap", damage(map));
                FontEnvironment::Forget();
            }
            // Without this the font loaded in an earlier round would be handed out again and the
            // new file not read.
            QRTFont::sUnloadFont(kind.name);
            auto* font = static_cast<QRTOutlineFont*>(QRTFont::sGetFont(kind.name));
            if (!font)
                continue;
            ++kind.loaded;
            constexpr char16_t Codes[] = u"ABCabcO&@_\u00C0\u4E00\uFFFF";
            // The size counts the closing zero too, so 14 codes are asked for, among them 0 and
            // 0xFFFF.
            font->InitTextShow(Codes, std::size(Codes));
            font->LoadAndPrepareToTessGlyphList(std::size(Codes), Codes);
            font->TessGlyphList(std::size(Codes), Codes);
            QRTFontMetrics values;
            font->GetFontMetrics(values);
        }
    testing::internal::GetCapturedStderr();
    // Damage must not keep too many files from loading, or the rounds would test little: more than
    // 20 of 200 and more than 1 of 10 have to load, while for a.pfb one is enough.
    for (const Kind& kind : kinds)
        EXPECT_GT(kind.loaded, kind.count / 10 * (kind.name[0] != 'a')) << kind.name;
}

/// Each of these held the process for minutes.
TEST(DamagedPostScriptFonts, HostileOutlinesEndSoon)
{
    constexpr int Zero = 139, Few = 1500;
    // After 255 come four bytes of a signed number, here 2130706432 and its negative.
    const std::vector<std::uint8_t> farAway = {255, 0x7F, 0, 0, 0}, farBack = {255, 0x81, 0, 0, 0};
    Program curves = {Zero, Zero + 100, 13, Zero, Zero, 21};
    for (int i = 0; i < Few; ++i) {
        for (int number = 0; number < 6; ++number) {
            // The signs swap from curve to curve, so each second curve leads back to where the one
            // before it began.
            const auto& way = (i + number) % 2 ? farAway : farBack;
            curves.insert(curves.end(), way.begin(), way.end());
        }
        curves.push_back(8);
    }
    curves.push_back(14);
    Type1Text text;
    text.glyphs = {{"underscore", curves}, {"A", curves}};
    FontEnvironment environment{{"QRTVisTesselation", "1"}};
    environment.AddFile("PostScript/far.t1", text.MakeBinary());
    environment.AddFile("PostScript/far.afm", MakeMetricFile(""));
    auto* font = static_cast<QRTOutlineFont*>(QRTFont::sGetFont("far.t1"));
    ASSERT_NE(font, nullptr);
    font->InitTextShow(u"A", 1);
    font->TessGlyphList(1, u"A");

    QRTGlyphOutline holes;
    for (std::int16_t i = 0; i < 8000; ++i) { // in each other, every second one turns the other way
        // It runs from 16000 down to 8001, so each triangle lies within the one before and the
        // corners fit 16 bits. That makes 31,996,000 pairs of an outer and an inner contour.
        const std::int16_t far = 16000 - i;
        const QRTGlyphOutline::Point corners[] = {{0, far}, {static_cast<std::int16_t>(-far), 0}, {far, 0}};
        holes.Points.insert(holes.Points.end(), corners, corners + 3);
        if (i % 2)
            std::swap(holes.Points.back(), holes.Points[holes.Points.size() - 2]);
        holes.ContourSizes.push_back(3);
    }
    holes.ComputeOrientations();
    holes.GroupHolesWithOuters();
    EXPECT_EQ(holes.GetContourCount(), 8000);
    holes.Triangulate();
}

} // namespace
