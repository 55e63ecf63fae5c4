// Outlines of TrueType and OpenType glyphs:
//  - whole fonts against FreeType's
//  - points, curves and composite glyphs of TrueType
//  - charstring programs and dictionaries of CFF
//  - damaged outlines

#include "ReferenceGlyph.h"
#include "SfntFile.h"
#include "fonts/postscript/CFFFontSet.h"
#include "fonts/postscript/Type2Charstring.h"
#include "fonts/sfnt/GlyfOutline.h"
#include "fonts/sfnt/SfntFace.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <random>

using namespace QRTInternal;

namespace {

using Point = QRTMathPoint2Df;

/// Both come to the same places in the same order. Either may stand still where a point is there twice.
bool IsSamePath(const std::vector<Point>& a, const std::vector<Point>& b, float near)
{
    // Two indices walk along the paths, and each round moves the one or both whose next pair of
    // points is closest. With a = P, P, Q and b = P, Q the first round moves only i, since a[1]
    // still lies on b[0]; the next two rounds move both.
    std::size_t i = 0, k = 0;
    const auto measure = [&](std::size_t i, std::size_t k) {
        // An index past the end counts as very far away, so a path that has reached its last point
        // waits there while the other goes on. The points left over must then stay near that last
        // point.
        return i < a.size() && k < b.size() ? a[i].DistanceTo(b[k]) : 1e9f;
    };
    while (i < a.size() && k < b.size()) {
        if (measure(i, k) >= near)
            return false;
        const float both = measure(i + 1, k + 1), first = measure(i + 1, k), second = measure(i, k + 1);
        // At least one of the two is true whatever the distances are: if a does not move, second
        // is below first, and so b does. Without that the loop could stand still for ever.
        const bool isFirst = both <= second || first <= second, isSecond = both <= first || second < first;
        i += isFirst;
        k += isSecond;
    }
    // Paths with points reach their ends together, so what fails here is one empty path beside one
    // that is not.
    return i == a.size() && k == b.size();
}

// Result for one font: how many glyphs it has, how many of them have points, and the indices of
// those that differ.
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
    // The tolerance is a hundredth of the em, for example 20.48 units at 2048 units per em,
    // because the two sides need not cut their curves at exactly the same places.
    const float near = static_cast<float>(reference->units_per_EM) / 100;
    comparison.glyphs = static_cast<int>(reference->num_glyphs);
    for (int glyph = 0; glyph < comparison.glyphs; ++glyph) {
        const ReferenceGlyph expected(reference, glyph);
        SfntOutline outline;
        QRTGlyphPolylineSet polylines;
        const HRESULT result =
            cff ? LoadCFFOutline(*cff, glyph, outline, polylines) : LoadGlyfOutline(*face, glyph, outline);
        // The CFF loader fills the polylines itself, while a TrueType outline still has to be
        // flattened in a step of its own.
        if (!cff && SUCCEEDED(result))
            FlattenGlyfOutline(outline, polylines);

        // The widths of some missing-character glyphs differ between the tables of one font.
        const bool isAdvanceEqual = outline.advanceWidth == expected.advance || (cff && glyph == 0);
        // Failing is no difference as long as both sides fail. The polylines are then empty here
        // and are still compared, as is the advance width.
        if (SUCCEEDED(result) != expected.isLoaded || !isAdvanceEqual ||
            !IsSamePath(polylines.Points, expected.points, near))
            comparison.different.push_back(glyph);
        // Counted apart from the differences, because two sides that both find nothing would agree
        // on every glyph.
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
            // Takes the 1st, 6th, 11th and so on in the order in which the directory lists them,
            // which is not sorted. Of 21 fonts, five are compared.
            if (fonts++ % 5) // each family has several
                continue;
            const Comparison comparison = CompareFont(library, file.path());
            // The message is put together only when the check fails, and then the list has a first
            // element for front() to return.
            EXPECT_TRUE(comparison.different.empty())
                << file.path() << ": " << comparison.different.size() << " of " << comparison.glyphs
                << " glyphs, the first is " << comparison.different.front();
            EXPECT_GT(comparison.outlines, 100);
        }
        // More than five files found means that at least two were compared, so an almost empty
        // folder cannot pass unnoticed.
        EXPECT_GT(fonts, 5) << folder;
    }
    FT_Done_FreeType(library);
}

/// A file in memory with one face.
class MemoryFace
{
public:
    explicit MemoryFace(std::string bytes)
        : _bytes(std::move(bytes)), _file(fmemopen(_bytes.data(), _bytes.size(), "rb")), _face(_file)
    {}
    // Runs before the members are destroyed, so the stream is closed while the bytes it reads
    // still exist.
    ~MemoryFace() { std::fclose(_file); }
    // A copy would close the same stream a second time, and its stream would still read the bytes
    // of the first object.
    MemoryFace(const MemoryFace&) = delete;
    MemoryFace& operator=(const MemoryFace&) = delete;

    operator const SfntFace&() const { return _face; }

private:
    // The order of these three members matters, since they are initialized as declared: the stream
    // reads straight from the buffer of _bytes, and the face reads from the stream.
    std::string _bytes;
    std::FILE* _file;
    SfntFace _face;
};

// Builds the smallest font that the TrueType loader can read, with glyphs numbered as in the list.
// Glyph i gets an advance width of 100 * (i + 1), so a width tells which glyph it came from: 700
// belongs to glyph 6. An empty string makes a blank, because its place and the next one are equal.
std::string MakeFaceOfGlyphs(const std::vector<std::string>& glyphs)
{
    FontWriter places, outlines, metrics;
    for (std::size_t i = 0; i < glyphs.size(); ++i) {
        places.U32(outlines.bytes.size());
        outlines.Text(glyphs[i]);
        metrics.U16s(100 * (static_cast<int>(i) + 1), 0);
    }
    // The places have one entry more than there are glyphs, since the length of a glyph is the
    // distance to the next place. They are written in 32 bits, which the 1 near the end of "head"
    // announces.
    places.U32(outlines.bytes.size());
    return MakeSfnt({{"glyf", outlines},
                     {"head", FontWriter().Zeros(50).U16s(1, 0)},
                     {"hhea", FontWriter().Zeros(34).U16(static_cast<int>(glyphs.size()))},
                     {"hmtx", metrics},
                     {"loca", places},
                     {"maxp", FontWriter().U32(0x10000).U16(static_cast<int>(glyphs.size()))}});
}

struct GlyfPoint
{
    int x, y; // places
    bool isOnCurve = true;
};

// Writes a simple glyph in the plainest form of the format: one flag byte for a point, then all x
// and all y values as 16-bit differences. The flag carries just the on-curve bit, so neither short
// coordinates nor repeated flags occur.
std::string MakeGlyph(const std::vector<std::vector<GlyfPoint>>& contours)
{
    FontWriter glyph, flags, xs, ys;
    glyph.U16(static_cast<int>(contours.size())).Zeros(8);
    // These run on over the contours. Point numbers are counted through the whole glyph, so
    // contours of 7 and 2 points end at 6 and 8, and the first point of a contour is told from the
    // last one of the contour before.
    int count = 0, x = 0, y = 0;
    for (const auto& contour : contours) {
        glyph.U16((count += static_cast<int>(contour.size())) - 1);
        for (const GlyfPoint& point : contour) {
            flags.U8(point.isOnCurve);
            xs.U16(point.x - x);
            ys.U16(point.y - y);
            x = point.x;
            y = point.y;
        }
    }
    return glyph.U16(0).Text(flags).Text(xs).Text(ys);
}

const std::string square = MakeGlyph({{{0, 0}, {10, 0}, {10, 10}, {0, 10}}});

/// The places of all points of a glyph, or nothing when it cannot be loaded.
std::vector<Point> LoadPlaces(const SfntFace& face, int glyph)
{
    SfntOutline outline;
    QRTGlyphPolylineSet polylines;
    // A blank gives an empty list as well, so tests that must tell it from a failure call
    // LoadGlyfOutline themselves.
    if (FAILED(LoadGlyfOutline(face, glyph, outline)))
        return {};
    FlattenGlyfOutline(outline, polylines);
    return polylines.Points;
}

TEST(GlyphOutlines, PointsTellWhatStartsAndEndsThere)
{
    const MemoryFace face(MakeFaceOfGlyphs({MakeGlyph(
        {{{0, 0}, {10, 0}, {20, 0}, {20, 10, false}, {20, 20, false}, {10, 20}, {0, 20}}, {{5, 5, false}, {6, 9}}})}));
    SfntOutline outline;
    ASSERT_EQ(LoadGlyfOutline(face, 0, outline), S_OK);
    // Read against the contours above: 0x40 is on the first point of both and 0x80 on the last,
    // 0x10 is on the three control points, and 0x1 and 0x4 are where a run of straight lines
    // begins and ends.
    const std::uint16_t expected[] = {0x41, 0x2, 0x4 | 0x8 | 0x100, 0x10, 0x10, 0x1 | 0x20, 0x4 | 0x80, 0x50, 0x80};
    ASSERT_EQ(outline.points.size(), std::size(expected));
    for (std::size_t i = 0; i < std::size(expected); ++i)
        EXPECT_EQ(outline.points[i].flags, expected[i]) << i;
    EXPECT_EQ(outline.points[3].x, 0) << "counted from the point before";
    EXPECT_EQ(outline.contourSizes, (std::vector<std::uint16_t>{7, 2}));
}

// A curve adds ten points after its start, or eleven where its first joint is repeated. Two
// control points in a row have an implied joint halfway between them, so a run of eight makes
// eight curves: six of ten points and two of eleven, after the one that starts the contour.
TEST(GlyphOutlines, CurvesBecomeTenLinesForEachControlPoint)
{
    std::vector<GlyfPoint> longRun = {{0, 0}};
    for (int i = 0; i < 8; ++i)
        longRun.push_back({10 * i, 10 + i % 2, false});
    // Without a point on the curve, the contour starts halfway between its last and first control
    // points: (0, 10) and (0, 0) give (0, 5).
    const std::vector<GlyfPoint> circle = {{0, 0, false}, {10, 0, false}, {10, 10, false}, {0, 10, false}};
    struct Case
    {
        const char* what;
        std::vector<GlyfPoint> contour;
        std::size_t points; // with the one that closes the contour
        Point start;
    } cases[] = {
        {"lines", {{0, 0}, {10, 0}, {10, 10}}, 4, {0, 0}},
        {"one curve, then a line", {{0, 0}, {10, 0, false}, {10, 10}}, 12, {0, 0}},
        {"a curve back to the start", {{0, 0}, {10, 0}, {10, 10, false}}, 12, {0, 0}},
        {"long runs repeat their last joints", longRun, 1 + 60 + 2 * 11, {0, 0}},
        {"control points alone", circle, 1 + 4 * 11, {0, 5}},
        {"a control point first", {{10, 0, false}, {10, 10}, {0, 0}}, 1 + 11 + 2, {0, 0}},
        {"a single point", {{3, 4}}, 2, {3, 4}},
    };
    for (const Case& c : cases) {
        const MemoryFace face(MakeFaceOfGlyphs({MakeGlyph({c.contour})}));
        const std::vector<Point> points = LoadPlaces(face, 0);
        ASSERT_EQ(points.size(), c.points) << c.what;
        EXPECT_EQ(points.front(), c.start) << c.what;
        EXPECT_EQ(points.back(), c.start) << c.what;
    }
}

TEST(GlyphOutlines, ComponentsKeepTheirPlaces)
{
    // The flag bits of a component. Without Words its two arguments are single bytes, and without
    // Offsets they are point numbers: one in the glyph built so far, then one in the component,
    // which is moved until the two meet.
    enum { Words = 1, Offsets = 2, Scale = 8, More = 0x20, Matrix = 0x80, UseMetrics = 0x200, ScaledOffset = 0x800 };
    // Scales have 14 bits after the binary point, so 0x4000 is 1 and 0x2000 is 0.5.
    const auto half = 0x2000, one = 0x4000;
    const auto makeComposite = [](const FontWriter& components) {
        // A contour count of -1 marks a composite glyph; the eight zeros stand in the place of its
        // bounding box.
        return FontWriter().U16(-1).Zeros(8).Text(components);
    };
    // The components refer to glyphs by their position in this list, 0 to 11, so a new entry
    // belongs at its end. Inserting one earlier would shift the references here and the numbers in
    // the checks below.
    const MemoryFace face(MakeFaceOfGlyphs({
        square,
        makeComposite(FontWriter().U16s(Words | Offsets | More, 0, 100, 0).U16s(Offsets | UseMetrics, 0).U8(-1).U8(5)),
        makeComposite(FontWriter().U16s(Words | Offsets, 1, 1000, 1000)),           // a composite glyph, moved
        makeComposite(FontWriter().U16s(Words | Offsets | Scale, 0, 100, 0, half)), // half as large
        makeComposite(FontWriter().U16s(Words | Offsets | Matrix, 0, 0, 0, 0, one, -one, 0)),
        makeComposite(FontWriter().U16s(Words | Offsets, 5, 0, 0)),                // itself
        std::string(), makeComposite(FontWriter().U16s(Words | Offsets, 6, 0, 0)), // nothing, alone and in a glyph
        makeComposite(FontWriter().U16s(Words | Offsets | More, 6, 0, 0).U16s(Words | Offsets, 0, 30, 0)),
        makeComposite(FontWriter().U16s(Words | Offsets | Scale | ScaledOffset, 0, 100, 0, half)),
        makeComposite(FontWriter().U16s(Words | Offsets | More, 0, 50, 0).U16s(Scale, 0).U8(2).U8(3).U16(half)),
        makeComposite(FontWriter().U16s(Words | Offsets | More, 0, 50, 0).U16s(Words, 0, 4, 0)), // no such point
    }));

    std::vector<Point> points = LoadPlaces(face, 1);
    // Two squares of four points, each with the point that closes it. The second square therefore
    // starts at index 5.
    ASSERT_EQ(points.size(), 10u);
    EXPECT_EQ(points[0], Point(100, 0));
    EXPECT_EQ(points[5], Point(-1, 5));
    SfntOutline outline;
    LoadGlyfOutline(face, 1, outline);
    EXPECT_EQ(outline.componentSizes, (std::vector<std::int32_t>{1, 1}));
    EXPECT_EQ(outline.advanceWidth, 100) << "the second component's";

    points = LoadPlaces(face, 2);
    ASSERT_EQ(points.size(), 10u);
    // The offsets of both levels add up: 100 + 1000 for the first square, and -1 + 1000 and 5 +
    // 1000 for the second one.
    EXPECT_EQ(points[0], Point(1100, 1000));
    EXPECT_EQ(points[5], Point(999, 1005));

    // The corner (10, 10) is halved to (5, 5) and then moved by 100. In glyph 9 the offset is
    // halved as well, which gives 5 + 50 = 55.
    EXPECT_EQ(LoadPlaces(face, 3).at(2), Point(105, 5));
    EXPECT_EQ(LoadPlaces(face, 9).at(2), Point(55, 5)) << "the offset is scaled too";
    EXPECT_EQ(LoadPlaces(face, 4).at(1), Point(0, 10)) << "turned to the left";
    EXPECT_TRUE(LoadPlaces(face, 5).empty()) << "a glyph that contains itself";
    EXPECT_EQ(LoadGlyfOutline(face, 6, outline), S_OK) << "a blank";
    EXPECT_EQ(outline.advanceWidth, 700);
    EXPECT_EQ(LoadGlyfOutline(face, 7, outline), S_OK) << "a no-break space made of a space";
    EXPECT_TRUE(outline.points.empty());
    EXPECT_EQ(LoadPlaces(face, 8).at(0), Point(30, 0)) << "the blank beside it takes nothing away";
    // Point 2 of the first square is at (60, 10), and point 3 of the halved one at (0, 5), so the
    // component moves by (60, 5). Index 8 is its point 3, after the five of the first square.
    EXPECT_EQ(LoadPlaces(face, 10).at(8), Point(60, 10)) << "its upper left corner meets the upper right one there";
    // The square has points 0 to 3, so there is no point 4 to meet. The component is kept, but not
    // moved.
    EXPECT_EQ(LoadPlaces(face, 11).at(5), Point(0, 0));
    EXPECT_EQ(LoadGlyfOutline(face, 99, outline), E_FAIL);
}

std::string MakeIndex(const std::vector<std::string>& entries)
{
    FontWriter index;
    index.U16(static_cast<int>(entries.size()));
    // An empty index is its count alone, two bytes without an offset size or offsets. StringsSize
    // in MakeCFF relies on that.
    if (entries.empty())
        return index;
    // Offsets count from the byte before the data, so the first one is 1. There is one more than
    // there are entries, to tell where the last one ends: "Test" has the offsets 1 and 5.
    int offset = 1;
    index.U8(2).U16(offset);
    for (const std::string& entry : entries)
        index.U16(offset += static_cast<int>(entry.size()));
    for (const std::string& entry : entries)
        index.Text(entry);
    return index;
}

/// An operand as a dictionary writes it, always in five bytes.
std::string MakeOperand(int value)
{
    // The fixed length lets a table compute where its parts lie before the offsets themselves are
    // known.
    return FontWriter().U8(29).U32(value);
}

/// A table of one font with the given glyphs; default width 500, nominal width 600.
std::string MakeCFF(const std::vector<std::string>& programs, const std::vector<std::string>& localSubroutines = {},
                    const std::vector<std::string>& globalSubroutines = {})
{
    const std::string header = FontWriter().U8(1).U8(0).U8(4).U8(2), names = MakeIndex({"Test"}),
                      globals = MakeIndex(globalSubroutines), charStrings = MakeIndex(programs);
    // The index around the top dictionary takes 2 + 1 + 4 bytes, the place of the charstrings 5 +
    // 1, and the size and place of the private dictionary 10 + 1. These sums must follow any
    // change to the entries in top, or the places computed from them miss their parts.
    constexpr int TopDictSize = 2 + 1 + 4 + 5 + 1 + 10 + 1, StringsSize = 2;
    const int charStringsAt =
        static_cast<int>(header.size() + names.size() + TopDictSize + StringsSize + globals.size());
    const int privateAt = charStringsAt + static_cast<int>(charStrings.size());
    // Three entries of 5 + 1 bytes make 18, which is both the size of this dictionary and the
    // distance from its start to the local subroutines right behind it.
    const std::string shared = MakeOperand(500) + FontWriter().U8(20).bytes + MakeOperand(600) +
                               FontWriter().U8(21).bytes + MakeOperand(18) + FontWriter().U8(19).bytes;
    const std::string top = MakeOperand(charStringsAt) + FontWriter().U8(17).bytes + MakeOperand(18) +
                            MakeOperand(privateAt) + FontWriter().U8(18).bytes;
    return header + names + MakeIndex({top}) + MakeIndex({}) + globals + charStrings + shared +
           MakeIndex(localSubroutines);
}

/// A program of small numbers and, as negative ones below -1000, operations.
constexpr int Op(int operation)
{
    return -1000 - operation;
}
std::string MakeProgram(std::initializer_list<int> words)
{
    FontWriter program;
    // Numbers are written as 28 and two bytes whatever their size. They have to stay above -1000,
    // because from there downwards a word is taken as an operation: -1005 becomes the byte 5.
    for (const int word : words)
        word <= -1000 ? program.U8(-1000 - word) : program.U8(28).U16(word);
    return program;
}

TEST(GlyphOutlines, CharstringsDraw)
{
    enum {
        RLineTo = 5,
        HLineTo = 6,
        RRCurveTo = 8,
        CallSubr = 10,
        EndChar = 14,
        RMoveTo = 21,
        HMoveTo = 22,
        VStemHM = 23
    };
    enum { HStemHM = 18, HintMask = 19, CallGSubr = 29, Escape = 12, HFlex = 34 };
    // Serves as both the local and the global subroutine 0. With so few subroutines a call adds
    // 107 to its operand, so -107 calls it, while 5 asks for number 112.
    const std::string line = MakeProgram({10, 10, Op(RLineTo), Op(11)});
    // A width in a program is a difference to the nominal 600: 100 gives 700 and -600 gives 0.
    // With -601 the sum is negative and the default 500 is used, as when there is no width.
    struct Case
    {
        const char* what;
        std::string program;
        int advance;
        std::size_t outlinePoints, polylinePoints;
        Point last; // before the contour closes
    } cases[] = {
        {"a width alone", MakeProgram({100, Op(EndChar)}), 700, 0, 0, {}},
        {"no width", MakeProgram({Op(EndChar)}), 500, 0, 0, {}},
        {"no width at all, as of an accent", MakeProgram({-600, Op(EndChar)}), 0, 0, 0, {}},
        {"a width below nothing", MakeProgram({-601, Op(EndChar)}), 500, 0, 0, {}},
        {"a program that does not say its end", MakeProgram({0, Op(HMoveTo), 9, Op(HLineTo)}), 500, 3, 3, {9, 0}},
        {"a width before a move",
         MakeProgram({-100, 1, 2, Op(RMoveTo), 5, Op(HLineTo), Op(EndChar)}),
         500,
         3,
         3,
         {6, 2}},
        {"lines before a move", MakeProgram({1, 1, Op(RLineTo), Op(EndChar)}), 500, 0, 0, {}},
        {"a curve",
         MakeProgram({0, Op(HMoveTo), 0, 10, 10, 0, 0, -10, Op(RRCurveTo), Op(EndChar)}),
         500,
         5,
         13,
         {10, 0}},
        {"a curve with an operand too many",
         MakeProgram({0, Op(HMoveTo), 9, 0, 10, 10, 0, 0, -10, Op(RRCurveTo), Op(EndChar)}),
         500,
         2,
         2,
         {0, 0}},
        {"a flex",
         MakeProgram({0, Op(HMoveTo), 5, 5, 1, 5, 5, 5, 5, Op(Escape), Op(HFlex), Op(EndChar)}),
         500,
         8,
         24,
         {30, 0}},
        {"subroutines",
         MakeProgram({0, Op(HMoveTo), -107, Op(CallSubr), -107, Op(CallGSubr), Op(EndChar)}),
         500,
         4,
         4,
         {20, 20}},
        {"a subroutine that is not there",
         MakeProgram({0, Op(HMoveTo), 5, Op(CallSubr), Op(EndChar)}),
         500,
         2,
         2,
         {0, 0}},
        {"masks are skipped", // nine stems take two bytes, which would be numbers
         MakeProgram({1,           1,       1, 1,           1,          1, 1, 1, 1, 1,
                      Op(HStemHM), 1,       1, 1,           1,          1, 1, 1, 1, Op(HintMask),
                      Op(139),     Op(139), 7, Op(HMoveTo), Op(EndChar)}),
         500,
         2,
         2,
         {7, 0}},
    };
    for (const Case& c : cases) {
        const std::string table = MakeCFF({c.program}, {line}, {line});
        const auto fonts = CFFFontSet::Read({reinterpret_cast<const std::uint8_t*>(table.data()), table.size()});
        ASSERT_NE(fonts, nullptr) << c.what;
        SfntOutline outline;
        QRTGlyphPolylineSet polylines;
        // Loading succeeds in all these cases, also where an operation cannot be carried out; what
        // was drawn before it remains.
        EXPECT_EQ(LoadCFFOutline(*fonts, 0, outline, polylines), S_OK) << c.what;
        EXPECT_EQ(outline.advanceWidth, c.advance) << c.what;
        EXPECT_EQ(outline.points.size(), c.outlinePoints) << c.what;
        ASSERT_EQ(polylines.Points.size(), c.polylinePoints) << c.what;
        if (c.polylinePoints) {
            // The last point repeats the first one of the contour, so the one before it is where
            // the program stopped drawing.
            EXPECT_EQ(polylines.Points[c.polylinePoints - 2], c.last) << c.what;
            EXPECT_EQ(polylines.Points.back(), polylines.Points.front()) << c.what;
        }
    }
}

/// A font whose glyphs are numbered and share three dictionaries. The second one has nothing to share.
TEST(GlyphOutlines, GlyphsUseTheirDictionaries)
{
    enum { CallSubr = 10, EndChar = 14, HMoveTo = 22, HLineTo = 6, Return = 11 };
    enum { CharStrings = 17, Private = 18, Subrs = 19, Width = 20, Matrix = 7, Numbered = 30, Dicts = 36, Select = 37 };
    const auto makeEntry = [](int value, int operation) {
        return MakeOperand(value) + FontWriter().U8(operation).bytes;
    };
    const auto makeLongEntry = [&](int value, int operation) {
        return makeEntry(value, 12) + static_cast<char>(operation);
    };
    // Two entries of six bytes make 12, the distance to the subroutines. As these lie behind the
    // dictionary, the size given for it below is 12 as well.
    const auto makePrivate = [&](int width, int line) { // 12 bytes, then its subroutine
        return makeEntry(width, Width) + makeEntry(12, Subrs) +
               MakeIndex({MakeProgram({line, Op(HLineTo), Op(Return)})});
    };
    // The selection lists the first glyph of each range with its dictionary, and ends with the
    // number of glyphs: 0 uses dictionary 0, 1 uses 1, and both 2 and 3 use 2.
    const std::string
        program = MakeProgram({0, Op(HMoveTo), -107, Op(CallSubr), Op(EndChar)}),
        programs = MakeIndex({program, program, program, program}), first = makePrivate(100, 10),
        third = makePrivate(300, 30),
        selection = FontWriter().U8(3).U16(3).U16(0).U8(0).U16(1).U8(1).U16(2).U8(2).U16(4),
        matrix = FontWriter().U8(30).U8(0x1A).U8(0x5F).U8(28).U16(-300).Text("\x8B\x8B\x8B\x8B\x0C").U8(Matrix);
    std::string table;
    // The top dictionary holds places that depend on its own length. Since operands have a fixed
    // size, the first pass yields a table as long as the final one, though with wrong places, and
    // start is right for the second pass.
    for (int pass = 0, start = 0; pass < 2; ++pass) { // the first one finds out where things are
        const int selectionAt = start + static_cast<int>(programs.size()),
                  firstAt = selectionAt + static_cast<int>(selection.size()),
                  thirdAt = firstAt + static_cast<int>(first.size()),
                  dictsAt = thirdAt + static_cast<int>(third.size());
        const std::string top = makeLongEntry(0, Numbered) + matrix + makeEntry(start, CharStrings) +
                                makeLongEntry(dictsAt, Dicts) + makeLongEntry(selectionAt, Select);
        table = FontWriter().U8(1).U8(0).U8(4).U8(2).bytes + MakeIndex({"Test"}) + MakeIndex({top}) +
                MakeIndex({"", "Some fonts have an empty string"}) + MakeIndex({});
        start = static_cast<int>(table.size());
        // The middle dictionary gets a private part of size 0 at place 0, so its glyph has neither
        // a width nor a subroutine to call.
        table += programs + selection + first + third +
                 MakeIndex({MakeOperand(12) + makeEntry(firstAt, Private), MakeOperand(0) + makeEntry(0, Private),
                            MakeOperand(12) + makeEntry(thirdAt, Private)});
    }
    const auto fonts = CFFFontSet::Read({reinterpret_cast<const std::uint8_t*>(table.data()), table.size()});
    ASSERT_NE(fonts, nullptr);
    EXPECT_TRUE(fonts->IsCIDKeyed());
    EXPECT_EQ(fonts->GetFont().FontMatrix, (std::array<float, 6>{1.5f, -300}));
    // The programs are all the same, so the differences come from the dictionaries alone: the
    // default width, and the length of the line that subroutine 0 draws.
    const std::pair<int, Point> expected[] = {{100, {10, 0}}, {0, {0, 0}}, {300, {30, 0}}, {300, {30, 0}}};
    for (int glyph = 0; glyph < 4; ++glyph) {
        SfntOutline outline;
        QRTGlyphPolylineSet polylines;
        ASSERT_EQ(LoadCFFOutline(*fonts, glyph, outline, polylines), S_OK);
        EXPECT_EQ(outline.advanceWidth, expected[glyph].first) << glyph;
        EXPECT_EQ(polylines.Points.at(polylines.Points.size() - 2), expected[glyph].second) << glyph;
    }
}

TEST(GlyphOutlines, EndlessCharstringsFail)
{
    enum { CallSubr = 10 };
    // Subroutine 0 consists of seven calls of itself. Going back to the caller at some depth would
    // not be enough, as the remaining calls would multiply on the way back.
    const std::string call = MakeProgram({-107, Op(CallSubr)}), calls = call + call + call + call + call + call + call;
    // This one would end by itself, but its last subroutine would run 7 to the power of 9 times,
    // about 40 million.
    std::vector<std::string> ladder; // each calls the next one seven times
    for (int i = 0; i < 9; ++i) {
        const std::string next = MakeProgram({i + 1 - 107, Op(CallSubr)});
        ladder.push_back(next + next + next + next + next + next + next);
    }
    ladder.push_back(MakeProgram({1, 1, Op(5)}));
    for (const auto& subroutines : {std::vector{calls}, ladder}) {
        const std::string table = MakeCFF({call}, subroutines);
        const auto fonts = CFFFontSet::Read({reinterpret_cast<const std::uint8_t*>(table.data()), table.size()});
        SfntOutline outline;
        QRTGlyphPolylineSet polylines;
        EXPECT_EQ(LoadCFFOutline(*fonts, 0, outline, polylines), E_FAIL);
    }
}

std::string ReadFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(GlyphOutlines, DamagedOnesEnd)
{
    // The fixed seed gives the same damage in each run on the same font files, so a failure can be
    // repeated.
    std::mt19937 random(5);
    int loaded = 0;
    for (const char* path : {"/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf",
                             "/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf"}) {
        const std::string sound = ReadFile(path);
        for (int i = 0; i < 40; ++i) {
            std::string bytes = sound;
            // The directory has 12 bytes and 16 more for each table; byte 5 is the low byte of
            // their number. Damage starts behind it, so the tables are still found and their
            // contents reach the loaders.
            const std::size_t directory = 12 + 16 * static_cast<unsigned char>(bytes[5]);
            if (i % 4 == 0)
                bytes.resize(directory + random() % (bytes.size() - directory));
            // The number of changed bytes doubles from 1 up to 2048 and then starts again, which
            // covers slight damage as well as heavy. A byte may be hit twice.
            for (int changes = 1 << i % 12; changes > 0; --changes)
                bytes[directory + random() % (bytes.size() - directory)] = static_cast<char>(random());
            const MemoryFace memory(bytes);
            const SfntFace& face = memory;
            const auto cff = CFFFontSet::Read(face.GetTable("CFF"));
            // The number is fixed rather than read from the font, since damage may have changed
            // what the font says about it.
            for (int glyph = 0; glyph < 800; ++glyph) {
                SfntOutline outline;
                QRTGlyphPolylineSet polylines;
                loaded +=
                    cff ? SUCCEEDED(LoadCFFOutline(*cff, glyph, outline, polylines)) : !LoadPlaces(face, glyph).empty();
            }
        }
    }
    // The test is mainly that all loads come to an end. This bound, out of 64000 attempts, shows
    // that many glyphs got past the first checks.
    EXPECT_GT(loaded, 1000);
}

} // namespace
