// A page of text as outlines, beside another reader that loads the same glyphs without hints.

#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTOpenTypeGlyph.h"

#include <benchmark/benchmark.h>
#include <string>

#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

constexpr const char* Fonts[] = {"DejaVuSans.ttf", "DejaVuSerif-Italic.ttf", "NimbusRoman-Regular.otf",
                                 "C059-Bold.otf"};

// Built on the first call and kept, so the reference stays valid and later calls cost next to
// nothing. Whole texts are appended until there are at least 3000 characters, so the page is
// somewhat longer; use its size and not 3000.
const std::u16string& GetPage()
{
    static const std::u16string page = [] {
        const std::u16string lines = u"The quick brown fox jumps over the lazy dog; 12.5 mm at 45 degrees, R 7.25. "
                                     u"All dimensions apply before coating. Break sharp edges 0.2 x 45 deg. "
                                     u"VIEW A-A (SCALE 2:1) \"Typical\" Ra 3.2, torque to 25 N m & mark with paint. ";
        std::u16string text;
        while (text.size() < 3000)
            text += lines;
        return text;
    }();
    return page;
}

// The cast is unchecked and relies on the files in Fonts being OpenType ones. A null font stays
// null, which callers test for.
QRTOpenTypeFont* GetFont(const char* name)
{
    return static_cast<QRTOpenTypeFont*>(QRTFont::sGetFont(name, QRTFont::sGetVisuFontCurrentVersion()));
}

// Sets the text on one line without breaks, with the pen moved by advance widths. A glyph whose
// outlines can't be had adds no points but still moves the pen, so its neighbours keep their
// places.
void AppendOutlines(QRTOpenTypeFont& font, const std::u16string& text, bool isKerned, QRT2DGeomTextPolylineList& list)
{
    int pen = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        QRTOpenTypeGlyph& glyph = *font.GetGlyph(text[i]);
        const QRTGlyphPolylineSet* outlines = nullptr;
        if (SUCCEEDED(glyph.GetPolylines(outlines)))
            list.Append(*outlines, {static_cast<float>(pen), 0});
        pen += glyph.GetAdvanceWidth();
        GPOSInfo first, second;
        // The last character has no neighbour and is left out. The pair is looked up in GPOS
        // first, and the kerning value is used when that fails.
        if (isKerned && i + 1 < text.size())
            pen += SUCCEEDED(font.GetGPOSInfo(text[i], text[i + 1], first, second))
                       ? first.XAdjust
                       : font.GetKerningValue(text[i], text[i + 1]);
    }
}

/// `kerned`: with the adjustments between neighbours, which the other reader does not look for.
void PageToOutlines(benchmark::State& state)
{
    QRTOpenTypeFont* font = GetFont(Fonts[state.range(0)]);
    if (!font)
        return state.SkipWithError("no such font");
    // One list serves all passes: clear keeps the storage, so later passes don't pay for its
    // growth.
    QRT2DGeomTextPolylineList list;
    for (auto _ : state) {
        list.ContourSizes.clear();
        list.Points.clear();
        AppendOutlines(*font, GetPage(), state.range(1), list);
        benchmark::DoNotOptimize(list.Points.data());
    }
    state.SetLabel(Fonts[state.range(0)]);
    // Counts characters, so the rates of both readers can be compared.
    state.SetItemsProcessed(state.iterations() * GetPage().size());
}
BENCHMARK(PageToOutlines)
    ->ArgsProduct({{0, 1, 2, 3}, {0, 1}})
    ->ArgNames({"font", "kerned"})
    ->Unit(benchmark::kMicrosecond);

/// The same with a font that nobody used yet.
void FirstPageToOutlines(benchmark::State& state)
{
    // Just checks that the font can be had; the loop makes its own font from the index.
    if (!GetFont(Fonts[state.range(0)]))
        return state.SkipWithError("no such font");
    const int index = QRTFont::sFindFontIndex(Fonts[state.range(0)]);
    QRT2DGeomTextPolylineList list;
    for (auto _ : state) {
        // A new font on each pass has no glyphs from the last one, so reading them is timed, as is
        // the font's end.
        QRTOpenTypeFont font(index);
        list.ContourSizes.clear();
        list.Points.clear();
        AppendOutlines(font, GetPage(), false, list);
        benchmark::DoNotOptimize(list.Points.data());
    }
    state.SetLabel(Fonts[state.range(0)]);
}
BENCHMARK(FirstPageToOutlines)->DenseRange(0, 3)->Unit(benchmark::kMicrosecond);

// Opens the file that the library found under the same name, so both readers read the same one. If
// it can't be opened, LoadPage counts 0 points and reports nothing.
class OtherReader
{
public:
    explicit OtherReader(const char* name)
    {
        const int index = QRTFont::sFindFontIndex(name);
        FT_Init_FreeType(&_library);
        // The index is tested first, since a negative one must not reach the table of fonts.
        _isOpen = index >= 0 && FT_New_Face(_library, QRTFont::sEnvFontGenInfo[index].FilePath.c_str(), 0, &_face) == 0;
    }
    // Ends the face as well, because FreeType closes a library's faces along with it.
    ~OtherReader() { FT_Done_FreeType(_library); }

    // Adds up the outline points so that the loading has a result to keep. Without scaling, they
    // stay in font units.
    long LoadPage()
    {
        long points = 0;
        for (const char16_t code : GetPage())
            if (_isOpen && FT_Load_Char(_face, code, FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING) == 0)
                points += _face->glyph->outline.n_points;
        return points;
    }

private:
    FT_Library _library = nullptr;
    FT_Face _face = nullptr;
    bool _isOpen = false;
};

void OtherReaderLoadsPage(benchmark::State& state)
{
    // Opened before the loop, so just the loading of glyphs is timed.
    OtherReader reader(Fonts[state.range(0)]);
    for (auto _ : state)
        benchmark::DoNotOptimize(reader.LoadPage());
    state.SetLabel(Fonts[state.range(0)]);
    state.SetItemsProcessed(state.iterations() * GetPage().size());
}
BENCHMARK(OtherReaderLoadsPage)->DenseRange(0, 3)->Unit(benchmark::kMicrosecond);

void OtherReaderLoadsFirstPage(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(OtherReader(Fonts[state.range(0)]).LoadPage());
    state.SetLabel(Fonts[state.range(0)]);
}
BENCHMARK(OtherReaderLoadsFirstPage)->DenseRange(0, 3)->Unit(benchmark::kMicrosecond);

} // namespace
