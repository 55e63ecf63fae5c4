// Glyphs as texts use them: polylines and triangles of TrueType, OpenType and PostScript glyphs, made once.

#include "FontEnvironment.h"
#include "SfntFile.h"
#include "fonts/GlyphFilling.h"
#include "fonts/QRTGlyphPathAccumulator.h"
#include "fonts/QRTOutlineGlyph.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTOpenTypeGlyph.h"
#include "fonts/sfnt/QRTTrueTypeFont.h"
#include "fonts/sfnt/QRTTrueTypeGlyph.h"
#include "system/QRTLibraries.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace QRTInternal;

namespace {

using Point = QRTMathPoint2Df;

/// The tessellator that needs no graphics driver, which can be told to number a vertex wrongly. It is entered before the
/// first test, and chosen for all of them, because the library keeps the one that it finds.
class Tessellator : public testing::Environment
{
public:
    void SetUp() override
    {
        // Must come before the entry point is replaced: looked up afterwards, it would be Fill
        // itself, which would then call itself without end.
        _real = reinterpret_cast<Function*>(QRTGetFunctionAddress("QRTVisTesselation", "Driver_Tesselation"));
        ASSERT_NE(_real, nullptr);
        setenv("QRTVisTesselation", "1", 1);
        QRTSetEntryPoint("QRTVisTesselation", "Driver_Tesselation", reinterpret_cast<void*>(&Fill));
    }
    // Zero, which is no valid index as these count from 1, leaves the result as it is.
    static inline int wrongIndex = 0; ///< takes the place of the first one

private:
    using Function = void(float**, std::int32_t, const std::int32_t*, std::int32_t*, std::int32_t**, std::int32_t**,
                          std::int32_t**, std::int64_t*, std::int32_t);
    static void Fill(float** points, std::int32_t contours, const std::int32_t* sizes, std::int32_t* groupCount,
                     std::int32_t** groupSizes, std::int32_t** groupTypes, std::int32_t** indices,
                     std::int64_t* counter, std::int32_t option)
    {
        _real(points, contours, sizes, groupCount, groupSizes, groupTypes, indices, counter, option);
        // Without a group there is no first index that could be overwritten.
        if (wrongIndex && *groupCount)
            **indices = wrongIndex;
    }
    static inline Function* _real = nullptr;
};

// Registered while globals are initialized, before the tests run. The test framework takes
// ownership and deletes the object.
const testing::Environment* const tessellator = testing::AddGlobalTestEnvironment(new Tessellator);

// Sums the signed areas under the edges. Holes run the other way round and so subtract themselves,
// and the absolute value at the end makes the direction of the outer contours irrelevant.
double GetArea(const QRT2DGeomTextPolylineList& polylines)
{
    double area = 0;
    const Point* point = polylines.Points.data();
    for (const std::uint32_t size : polylines.ContourSizes) {
        // A contour repeats its first point at its end, so its edges are the pairs of neighbours
        // and none has to be added to close it.
        for (std::uint32_t i = 0; i + 1 < size; ++i)
            area += (double(point[i].x) * point[i + 1].y - double(point[i + 1].x) * point[i].y) / 2;
        point += size;
    }
    return std::abs(area);
}

double GetArea(const QRT2DGeomTextTriPrimitiveList& triangles)
{
    double area = 0;
    for (std::size_t i = 0; i + 2 < triangles.Indices.size(); i += 3) {
        // Indices count from 1. A wrong one makes at() throw, where plain indexing would read past
        // the vertices.
        const Point a = triangles.Vertices.at(triangles.Indices[i] - 1),
                    b = triangles.Vertices.at(triangles.Indices[i + 1] - 1),
                    c = triangles.Vertices.at(triangles.Indices[i + 2] - 1);
        // Taken as positive for each triangle, so the direction does not matter, but triangles
        // that overlap count twice and show up as too large an area.
        area += std::abs((double(b.x) - a.x) * (double(c.y) - a.y) - (double(b.y) - a.y) * (double(c.x) - a.x)) / 2;
    }
    return area;
}

TEST(Glyphs, TrianglesFillWhatThePolylinesSurround)
{
    const FontEnvironment environment;
    for (const char* name : {"DejaVuSans.ttf", "NimbusSans-Regular.otf"}) {
        auto* font = static_cast<QRTOpenTypeFont*>(QRTFont::sGetFont(name, 18000));
        ASSERT_NE(font, nullptr) << name;
        for (const char16_t code : u"Bo8i\u00C5%") {
            // The loop runs over the array of the literal, which includes the null character at
            // its end.
            if (!code)
                continue;
            QRTOpenTypeGlyph& glyph = *font->GetGlyph(code);
            const QRTGlyphPolylineSet* polylines;
            const QRTGlyphTriangleSet* triangles;
            ASSERT_EQ(glyph.GetPolylines(polylines), S_OK);
            ASSERT_EQ(glyph.GetTriangles(triangles), S_OK) << name << int(code);
            EXPECT_NEAR(GetArea(*triangles) / GetArea(*polylines), 1, 1e-4) << name << int(code);
            EXPECT_EQ(glyph.GetContourCount(), polylines->GetContourCount());

            const std::size_t size = triangles->Indices.size();
            // Asking again must not append the triangles a second time, which would double the
            // number of indices.
            ASSERT_EQ(glyph.GetTriangles(triangles), S_OK);
            EXPECT_EQ(triangles->Indices.size(), size) << "made once";
        }
    }
}

TEST(Glyphs, AVertexPastTheLastOneIsWhereTwoMeet)
{
    const FontEnvironment environment;
    const std::vector<Point> apart = {{0, 0}, {10, 0}, {10, 10}, {0, 10}},
                             meeting = {{0, 0}, {10, 0}, {10, 10}, {10, 10}};
    const std::int32_t size = 4;
    QRT2DGeomTextTriPrimitiveList triangles;
    // Nine lies past the four vertices. With four separate points nothing tells which vertex is
    // meant, so filling fails and leaves the list empty. Where points 3 and 4 coincide, the index
    // is replaced by 3, the earlier of the two.
    Tessellator::wrongIndex = 9;
    EXPECT_FALSE(FillGlyph(apart, {&size, 1}, FillSfntGlyph, triangles));
    EXPECT_EQ(triangles.GetPrimitiveCount(), 0);
    EXPECT_TRUE(FillGlyph(meeting, {&size, 1}, FillSfntGlyph, triangles));
    EXPECT_EQ(triangles.Indices.front(), 3u);
    // The value is shared by all tests of the program. The checks above are expectations, not
    // assertions, so that this line is reached even when one fails.
    Tessellator::wrongIndex = 0;
}

TEST(Glyphs, ABlankHasNoTrianglesAndAMissingCharacterHasALook)
{
    const FontEnvironment environment;
    auto* font = static_cast<QRTOpenTypeFont*>(QRTFont::sGetFont("DejaVuSans.ttf", 18000));
    const QRTGlyphPolylineSet* polylines;
    const QRTGlyphTriangleSet* triangles;
    EXPECT_EQ(font->GetGlyph(u' ')->GetTriangles(triangles), S_OK);
    EXPECT_EQ(triangles->GetPrimitiveCount(), 0);
    EXPECT_EQ(font->GetGlyph(u' ')->GetPolylines(polylines), S_OK);
    EXPECT_EQ(polylines->GetContourCount(), 0);
    EXPECT_GT(font->GetGlyph(u' ')->GetAdvanceWidth(), 0);

    // A character without a glyph is told by the index -1, not by missing polylines: it still gets
    // contours that can be drawn.
    EXPECT_EQ(font->GetGlyph(0xFFF0)->GetGlyphIndex(), -1);
    EXPECT_EQ(font->GetGlyph(0xFFF0)->GetPolylines(polylines), S_OK);
    EXPECT_GT(polylines->GetContourCount(), 0);
}

TEST(Glyphs, TellTheirMetricsAndComponents)
{
    const FontEnvironment environment;
    auto* font = static_cast<QRTOpenTypeFont*>(QRTFont::sGetFont("DejaVuSans.ttf", 18000));
    int first[3], second[3];
    ASSERT_EQ(font->GetGlyphMetrics(u'A', first, second), S_OK);
    EXPECT_EQ(first[1], font->GetUnits());
    EXPECT_EQ(second[0], 0);
    // Both arrays are needed; with one of them null the call fails.
    EXPECT_EQ(font->GetGlyph(u'A')->GetMetrics(first, nullptr), E_FAIL);

    int isComposite, count;
    QRTRawCollint contours;
    font->GetGlyphCompositeInfo(u'\u00C4', isComposite, count, contours);
    EXPECT_EQ(isComposite, 1);
    // A composite glyph reports one contour count for each component. A simple one counts as a
    // single component, here with three contours: the outline of the B and its two holes.
    EXPECT_EQ(count, contours.Size());
    font->GetGlyphCompositeInfo(u'B', isComposite, count, contours);
    EXPECT_EQ(isComposite, 0);
    EXPECT_EQ(count, 1);
    // This collection is indexed from 1, so this is its first and only element.
    EXPECT_EQ(contours[1], 3);

    for (const char* name : {"DejaVuSans.ttf", "NimbusSans-Regular.otf"}) {
        font = static_cast<QRTOpenTypeFont*>(QRTFont::sGetFont(name, 18000));
        int top, bottom, advance, reserved;
        ASSERT_EQ(font->GetGlyph(u'H')->GetVerticalExtent(top, bottom, advance, reserved), S_OK);
        // The extent is that of the font, from 0 to its units, and not the height of the letter.
        EXPECT_EQ(top, font->GetUnits());
        EXPECT_EQ(bottom, 0);
        EXPECT_EQ(advance, font->GetGlyph(u'H')->GetAdvanceWidth());
    }
}

TEST(Glyphs, OfTrueTypeFontsComeFromTheFile)
{
    FontEnvironment environment;
    environment.AddFile("TrueType/squares.ttf", MakeFont({}));
    environment.Forget();
    auto* font = static_cast<QRTTrueTypeFont*>(QRTFont::sGetFont("squares.ttf"));
    const QRTGlyphPolylineSet* polylines;
    ASSERT_EQ(font->GetGlyph(u'A')->GetPolylines(polylines), S_OK);
    EXPECT_EQ(polylines->Points, (std::vector<Point>{{0, 0}, {0, 700}, {700, 700}, {700, 0}, {0, 0}}));
    // The outline has the four corners alone; the fifth point of the polylines is the one that
    // closes the contour.
    EXPECT_EQ(font->GetGlyph(u'A')->GetOutline().Size(), 4);
}

// PostScript glyphs ------------------------------------------------------------------------------------------------

using OutlinePoints = std::vector<QRTGlyphOutline::Point>;

TEST(GlyphPath, FlattensCurvesToATolerance)
{
    QRTGlyphPathAccumulator path;
    path.MoveTo({1000, 0});
    const Point quarter[] = {{1000, 552}, {552, 1000}, {0, 1000}};
    path.AddSegment(QRTGlyphPathAccumulator::Cubic, quarter);
    // The curve is halved until its pieces lie close enough to their chords. For this quarter
    // circle the distance is about 293, then 76, 19, 4.8, 1.2 and 0.3. A tolerance of 50 is met by
    // 4 pieces, 10 by 8 and 1 by 32, with one point more than pieces.
    EXPECT_EQ(path.Flatten(50)->Points, (OutlinePoints{{1000, 0}, {921, 389}, {707, 707}, {389, 921}, {0, 1000}}));
    EXPECT_EQ(path.Flatten(10)->Points.size(), 9u);
    EXPECT_EQ(path.Flatten(1)->Points.size(), 33u);
    EXPECT_LT(path.Flatten(0.3)->Points.size(), 4000u) << "finer than the grid, it ends all the same";
    EXPECT_LT(path.Flatten(0)->Points.size(), 4000u);

    // The middle of the curve, (150, 150), lies on the chord from (0, 0) to (300, 300), so a test
    // of the middle alone would take the curve for a straight line. A quarter of the way along it
    // is about 40 units off, which is more than 20 but less than 60.
    QRTGlyphPathAccumulator letter; // the spine of an S, whose middle lies on its chord
    letter.MoveTo({0, 0});
    const Point spine[] = {{0, 200}, {300, 100}, {300, 300}};
    letter.AddSegment(QRTGlyphPathAccumulator::Cubic, spine);
    EXPECT_EQ(letter.Flatten(20)->Points, (OutlinePoints{{0, 0}, {46, 103}, {150, 150}, {253, 196}, {300, 300}}));
    EXPECT_EQ(letter.Flatten(60)->Points.size(), 2u);
}

TEST(GlyphPath, RepeatsNoPoint)
{
    QRTGlyphPathAccumulator path;
    const auto line = [&](float x, float y) {
        const Point end(x, y);
        path.AddSegment(QRTGlyphPathAccumulator::Line, &end);
    };
    // A segment before the first move has no start and is dropped.
    line(5, 5); // nowhere yet
    path.MoveTo({0, 0});
    // Points are compared after their fractions are cut off, so (100.4, 0.9) is (100, 0) once
    // more. The last line returns to the start and adds nothing, which leaves four points.
    for (const auto& [x, y] :
         {std::pair{100.f, 0.f}, {100.f, 0.f}, {100.4f, 0.9f}, {100.f, 100.f}, {0.f, 100.f}, {0.f, 0.f}})
        line(x, y);
    path.MoveTo({7, 7});
    const auto outline = path.Flatten(1);
    EXPECT_EQ(outline->Points, (OutlinePoints{{0, 0}, {100, 0}, {100, 100}, {0, 100}, {7, 7}}));
    EXPECT_EQ(outline->ContourSizes, (std::vector<std::int32_t>{4, 1}));

    // Moves to the same place still take up room, or this loop would not end. What is added once
    // the path is full must not push it past its limit.
    while (!path.IsFull())
        path.MoveTo({1, 1});
    path.MoveTo({1, 1});
    line(2, 2);
    EXPECT_LE(path.Flatten(1)->Points.size(), QRTGlyphPathAccumulator::MaxPoints);
}

/// A square around the origin.
void AddSquare(QRTGlyphOutline& outline, int x, int y, int half, bool isOuter)
{
    // Outer squares run counterclockwise and holes clockwise, which is how the two are told apart.
    // The additional point gives them different sizes as well, so contours that are reordered
    // without their sizes are noticed.
    const auto at = [&](int dx, int dy) {
        outline.Points.push_back({static_cast<std::int16_t>(x + dx * half), static_cast<std::int16_t>(y + dy * half)});
    };
    at(-1, -1);
    isOuter ? at(0, -1) : at(-1, 1); // corners and a point on a side
    isOuter ? at(1, -1) : at(1, 1);
    isOuter ? at(1, 1) : at(1, -1);
    if (isOuter)
        at(-1, 1);
    outline.ContourSizes.push_back(isOuter ? 5 : 4);
}

TEST(GlyphOutline, HolesFollowTheInnermostContourAroundThem)
{
    QRTGlyphOutline outline;
    AddSquare(outline, 0, 0, 100, true);
    AddSquare(outline, 500, 0, 50, true);
    AddSquare(outline, 0, 0, 80, false);
    AddSquare(outline, 0, 0, 60, true);
    AddSquare(outline, 0, 0, 40, false);
    AddSquare(outline, 500, 0, 20, false);
    AddSquare(outline, 900, 0, 10, false); // around nothing
    outline.ComputeOrientations();
    EXPECT_EQ(outline.IsOuter, (std::vector<bool>{true, true, false, true, false, false, false}));
    EXPECT_TRUE(outline.IsPointInsideContour({0, 0}, 0));
    EXPECT_TRUE(outline.IsPointInsideContour({100, 3}, 0)) << "on its side";
    EXPECT_FALSE(outline.IsPointInsideContour({101, 3}, 0));
    // A contour number past the end contains no point.
    EXPECT_FALSE(outline.IsPointInsideContour({0, 0}, 99));

    outline.GroupHolesWithOuters();
    std::vector<int> halves;
    const QRTGlyphOutline::Point* point = outline.Points.data();
    for (const int size : outline.ContourSizes) {
        // In both kinds of square the last point but one is the upper right corner and the first
        // is the lower left, so half their distance in x identifies the square.
        halves.push_back((point[size - 2].x - point[0].x) / 2);
        point += size;
    }
    // The hole of 40 lies inside the squares of 100 and of 60, and follows the smaller one. The
    // hole with nothing around it comes last.
    EXPECT_EQ(halves, (std::vector<int>{100, 80, 50, 20, 60, 40, 10}));

    int box[4];
    outline.ComputeBoundingBox(box);
    // The order is top, bottom, right, left. The right side comes from the lone hole: 900 + 10.
    EXPECT_EQ(std::vector<int>(box, box + 4), (std::vector<int>{100, -100, 910, -100}));
    QRTGlyphOutline().ComputeBoundingBox(box);
    EXPECT_EQ(std::vector<int>(box, box + 4), (std::vector<int>{0, 0, 0, 0}));
}

TEST(GlyphOutline, GoesIntoTextLists)
{
    const FontEnvironment environment;
    QRTGlyphOutline outline;
    AddSquare(outline, 0, 0, 10, true);
    AddSquare(outline, 0, 0, 5, false);
    const auto triangles = outline.Triangulate();
    ASSERT_NE(triangles, nullptr);

    const float offset[] = {1000, 0}, matrix[] = {2, 0, 0, 1};
    QRT2DGeomTextPolylineList polylines;
    outline.AppendPolylines(offset, matrix, polylines);
    // Each contour gains the point that closes it: 5 + 1 and 4 + 1.
    EXPECT_EQ(polylines.ContourSizes, (std::vector<std::uint32_t>{6, 5}));
    EXPECT_EQ(polylines.Points[0], Point(980, -10));
    EXPECT_EQ(polylines.Points[5], polylines.Points[0]);

    QRT2DGeomTextTriPrimitiveList list;
    for (int i = 0; i < 2; ++i)
        triangles->AppendTriangles(offset, matrix, list);
    EXPECT_EQ(list.Vertices.size(), 18u);
    // One ring has 20 * 20 - 10 * 10 = 300 units. The matrix doubles its width and it is appended
    // twice, which makes 1200.
    EXPECT_DOUBLE_EQ(GetArea(list), 2 * 2 * (400 - 100)) << "each glyph over its own vertices";
}

} // namespace
