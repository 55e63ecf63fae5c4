/*
 * Checks the tessellator that is looked up by name in a library at run time. Fill flattens the
 * contours into one C array, calls the function, checks the form of what comes back and copies it
 * into a Filled, which can tell its area and whether it covers a point. The tests compare these
 * with areas worked out by hand for the odd and the non-zero rule. Others look at degenerate and
 * huge input, many holes, running time and parallel calls.
 */
#include "system/QRTLibraries.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <limits>
#include <numbers>
#include <random>
#include <thread>
#include <vector>

// Filling polygons and letters:
//  - the odd rule for polygons, the non-zero rule for letters, whichever way the contours turn
//  - new vertices where contours cross
//  - data that fills nothing
//  - areas with many holes

namespace {

using Tesselation = void(float** points, std::int32_t contours, const std::int32_t* sizes, std::int32_t* groupCount,
                         std::int32_t** groupSizes, std::int32_t** groupTypes, std::int32_t** indices,
                         std::int64_t* counter, std::int32_t option);

using Contour = std::vector<float>; // x, y pairs
// The values are passed on unchanged as the last argument of the tessellator.
enum { Polygon = 0, Letter = 1, PostScriptLetter = 2 };

// A copy of one result that no longer depends on the C arrays. Three successive entries of
// triangles make one triangle, and they number the points from 1.
struct Filled
{
    std::vector<float> points;
    std::vector<std::int32_t> triangles;
    // One more than the number of points, those added at crossings included.
    std::int64_t counter = 0;

    // Adds up absolute areas, so the turn of a triangle does not matter. Triangles that overlap
    // count twice, and an exact sum thus also speaks against overlaps.
    double GetArea() const
    {
        double area = 0;
        for (std::size_t i = 0; i < triangles.size(); i += 3)
            area += GetArea(&triangles[i]);
        return area;
    }
    bool Covers(float x, float y) const
    {
        for (std::size_t i = 0; i < triangles.size(); i += 3) {
            bool isLeft = false, isRight = false;
            for (int k = 0; k < 3; ++k) {
                const float *a = At(triangles[i + k]), *b = At(triangles[i + (k + 1) % 3]);
                // The sign tells on which side of the edge from a to b the point lies. Inside a
                // triangle it is the same for the three edges, whichever way the triangle turns.
                // Zero counts as right, so the answer for a point exactly on an edge depends on
                // the turn; probes such as (5, 5.1) keep off the diagonals.
                const float side = (b[0] - a[0]) * (y - a[1]) - (b[1] - a[1]) * (x - a[0]);
                (side > 0 ? isLeft : isRight) = true;
            }
            if (isLeft != isRight)
                return true;
        }
        return false;
    }

private:
    // Numbers start at 1 and a point takes two floats: number 1 is at index 0, number 2 at index
    // 2.
    const float* At(std::int32_t number) const { return &points[2 * (number - 1)]; }
    double GetArea(const std::int32_t* triangle) const
    {
        const float *a = At(triangle[0]), *b = At(triangle[1]), *c = At(triangle[2]);
        // The coordinates become double before they are subtracted. With 3e38 and -3e38 the
        // difference of 6e38 would already overflow a float.
        return std::abs((double(b[0]) - a[0]) * (double(c[1]) - a[1]) - (double(b[1]) - a[1]) * (double(c[0]) - a[0])) /
               2;
    }
};

Filled Fill(const std::vector<Contour>& contours, int option)
{
    // The cast is unchecked, so Tesselation has to match the exported function exactly.
    const auto fill = reinterpret_cast<Tesselation*>(QRTGetFunctionAddress("QRTVisTesselation", "Driver_Tesselation"));
    if (!fill) {
        ADD_FAILURE() << "no tessellator";
        return {};
    }
    Contour all;
    std::vector<std::int32_t> sizes;
    for (const Contour& contour : contours) {
        all.insert(all.end(), contour.begin(), contour.end());
        sizes.push_back(static_cast<std::int32_t>(contour.size() / 2));
    }
    // The tessellator gets the address of this pointer and can put a larger array in its place to
    // append vertices. The array therefore comes from malloc and goes back through free. The extra
    // byte keeps the request above zero when there are no points, as malloc(0) may return null.
    float* points = static_cast<float*>(std::malloc(all.size() * sizeof(float) + 1));
    // Skipped for no data, because data() of an empty vector may be null, which memcpy does not
    // allow.
    if (!all.empty())
        std::memcpy(points, all.data(), all.size() * sizeof(float));
    // Starting at -1, a count that the tessellator leaves unset fails the check on the groups
    // below.
    std::int32_t groups = -1, *groupSizes = nullptr, *types = nullptr, *indices = nullptr;
    Filled filled;
    fill(&points, static_cast<std::int32_t>(sizes.size()), sizes.data(), &groups, &groupSizes, &types, &indices,
         &filled.counter, option);

    filled.points.assign(points, points + 2 * (filled.counter - 1));
    // The groups lie one behind the other in a single index array. With sizes 6 and 3, the first
    // takes entries 0 to 5 and the second 6 to 8.
    std::int32_t* next = indices;
    for (int i = 0; i < groups; ++i) {
        EXPECT_EQ(types[i], 4) << "triangles";
        filled.triangles.insert(filled.triangles.end(), next, next + groupSizes[i]);
        next += groupSizes[i];
    }
    // A result without groups has to leave the three arrays null, so an empty result allocates
    // nothing for them.
    EXPECT_TRUE(groups > 0 || (groups == 0 && !groupSizes && !types && !indices));
    for (const std::int32_t index : filled.triangles)
        EXPECT_TRUE(index >= 1 && index < filled.counter);
    std::free(points);
    std::free(groupSizes);
    std::free(types);
    std::free(indices);
    return filled;
}

// Counterclockwise unless isClockwise is set, with y pointing up.
Contour MakeRectangle(float left, float bottom, float right, float top, bool isClockwise = false)
{
    return isClockwise ? Contour{left, bottom, left, top, right, top, right, bottom}
                       : Contour{left, bottom, right, bottom, right, top, left, top};
}

/// A square with holes of 4 x 1, in rows of which every second one is shifted.
std::vector<Contour> MakeGrille(int side)
{
    // The border leaves room for the shifted rows. For side 10 it runs from -2 to 62, and the last
    // hole of a shifted row ends at 54 + 3 + 4 = 61.
    std::vector<Contour> contours = {MakeRectangle(-2, -2, 6.f * side + 2, 6.f * side + 2)};
    for (int row = 0; row < side; ++row)
        for (int i = 0; i < side; ++i) {
            const float x = 6.f * i + row % 2 * 3, y = 6.f * row;
            // Neighbouring holes in a row turn in opposite ways, so a result that depended on the
            // turn would show.
            contours.push_back(MakeRectangle(x, y, x + 4, y + 1, i % 2));
        }
    return contours;
}

} // namespace

TEST(Tessellation, AHoleInAPolygonStaysEmptyWhicheverWayTheContoursTurn)
{
    for (const bool outer : {false, true})
        for (const bool inner : {false, true}) {
            // The outer square has 100, the hole 16, which leaves 84. The eight corners give a
            // counter of 9, so no vertex may be added here.
            const Filled filled = Fill({MakeRectangle(0, 0, 10, 10, outer), MakeRectangle(3, 3, 7, 7, inner)}, Polygon);
            EXPECT_DOUBLE_EQ(filled.GetArea(), 84);
            EXPECT_FALSE(filled.Covers(5, 5.1f));
            EXPECT_TRUE(filled.Covers(1, 1.1f));
            EXPECT_EQ(filled.counter, 9) << "vertices + 1";
        }
}

TEST(Tessellation, StrokesOfALetterOverlapAndItsCountersAreEmpty)
{
    // Two bars of 20 that share a square of 4. The non-zero rule fills their union, 20 + 20 - 4 =
    // 36; the odd rule leaves the shared square empty as well, which gives 32.
    const std::vector<Contour> cross = {MakeRectangle(4, 0, 6, 10), MakeRectangle(0, 4, 10, 6)};
    for (const int option : {Letter, PostScriptLetter}) {
        const Filled filled = Fill(cross, option);
        EXPECT_NEAR(filled.GetArea(), 36, 1e-5);
        EXPECT_TRUE(filled.Covers(5, 5.1f));
    }
    EXPECT_NEAR(Fill(cross, Polygon).GetArea(), 32, 1e-5) << "a polygon has a hole where its contours overlap";
    EXPECT_DOUBLE_EQ(Fill({MakeRectangle(0, 0, 10, 10), MakeRectangle(3, 3, 7, 7, true)}, Letter).GetArea(), 84);
}

TEST(Tessellation, NewVerticesStandBehindTheGivenPoints)
{
    // The two diagonals cross at (5, 5) and leave two triangles of 25 each. Four given points and
    // one new one make the counter 6.
    const Contour bowTie = {0, 0, 10, 10, 10, 0, 0, 10};
    const Filled filled = Fill({bowTie}, Polygon);
    // Has to stop the test on failure, as the ranges below rely on ten floats being there.
    ASSERT_EQ(filled.counter, 6);
    EXPECT_EQ(Contour(filled.points.begin(), filled.points.begin() + 8), bowTie);
    EXPECT_EQ(Contour(filled.points.begin() + 8, filled.points.end()), (Contour{5, 5}));
    EXPECT_DOUBLE_EQ(filled.GetArea(), 50);
}

TEST(Tessellation, AClosedContourIsTheSameAsAnOpenOne)
{
    // The repeated first corner stays among the points, so the counter is 5 + 1, but the square
    // still takes just two triangles.
    const Filled filled = Fill({{0, 0, 10, 0, 10, 10, 0, 10, 0, 0}}, Polygon);
    EXPECT_DOUBLE_EQ(filled.GetArea(), 100);
    EXPECT_EQ(filled.counter, 6);
    EXPECT_EQ(filled.triangles.size(), 6u);
}

TEST(Tessellation, WhatHasNoAreaFillsNothing)
{
    constexpr float Nan = std::numeric_limits<float>::quiet_NaN(), Infinity = std::numeric_limits<float>::infinity();
    struct Case
    {
        const char* what;
        std::vector<Contour> contours;
    } cases[] = {
        {"nothing", {}},
        {"empty contours", {{}, {}}},
        {"one point", {{1, 2}}},
        {"equal points", {{1, 2, 1, 2, 1, 2, 1, 2}}},
        {"a line there and back", {{0, 0, 5, 5, 10, 10, 5, 5}}},
        {"not a number", {{0, 0, Nan, 0, 10, 10}}},
        {"infinite", {{0, 0, Infinity, 0, 10, 10}}},
    };
    for (const Case& c : cases)
        for (const int option : {Polygon, Letter}) {
            SCOPED_TRACE(c.what);
            const Filled filled = Fill(c.contours, option);
            std::size_t given = 0;
            for (const Contour& contour : c.contours)
                given += contour.size() / 2;
            EXPECT_TRUE(filled.triangles.empty());
            // Only a lower bound: the given points are kept even when nothing is filled, and
            // further ones may have been added.
            EXPECT_GE(filled.counter, std::int64_t(given) + 1);
        }
}

TEST(Tessellation, HugeAndTangledContoursEnd)
{
    // A right triangle with two sides of 6e38, so its area is 6e38 * 6e38 / 2 = 1.8e77. The ratio
    // is compared because an absolute tolerance would mean little at this size.
    EXPECT_NEAR(Fill({{-3e38f, -3e38f, 3e38f, -3e38f, 3e38f, 3e38f}}, Polygon).GetArea() / 1.8e77, 1, 1e-3);

    Contour star; // 101 corners, every line crosses nearly all others
    for (int i = 0; i < 101; ++i) {
        // Each step goes 50/101 of a turn, almost to the opposite side, so the lines pass close to
        // the centre.
        const double angle = 2 * std::numbers::pi * 50 * i / 101;
        star.insert(star.end(), {float(100 * std::cos(angle)), float(100 * std::sin(angle))});
    }
    const Filled letter = Fill({star}, Letter);
    EXPECT_GT(letter.counter, 102);
    // Under the non-zero rule the star is filled out to its outline, whose notches lie at about a
    // third of the radius: sin(pi / 202) / sin(3 * pi / 202). With many narrow spikes the area
    // comes close to pi * 100 * 100 / 3.
    EXPECT_NEAR(letter.GetArea(), std::numbers::pi * 100 * 100 / 3, 2);

    Contour noise;
    // The fixed seed gives the same 10000 points in each run.
    std::mt19937 random(1);
    for (int i = 0; i < 20000; ++i)
        noise.push_back(float(random() % 65536));
    EXPECT_TRUE(Fill({noise}, Letter).triangles.empty()) << "given up";
}

TEST(Tessellation, ManyHolesStayEmptyWhateverLiesBetweenThem)
{
    constexpr int Side = 10;
    // The border of 64 x 64 less a hundred holes of 4 gives 3696. The cases state their area
    // relative to this.
    constexpr double Area = 64 * 64 - Side * Side * 4;
    // One contour is added to the grille per case, and area is what the odd rule leaves. The comb
    // is 10 x 3 less two notches of 2, hence 26. The hole that crosses another empties 4 outside
    // it and fills the 2 they share. The one across the border takes 1 inside and adds 1 outside,
    // which cancels out.
    struct Case
    {
        const char* what;
        Contour added;
        double area;
    } cases[] = {
        {"nothing", {}, Area},
        {"an island in a hole", MakeRectangle(1, 0.25f, 3, 0.75f), Area + 1},
        {"a closed contour", {10, 2, 12, 2, 12, 4, 10, 4, 10, 2}, Area - 4},
        {"points on one line", {10, 2, 11, 2, 12, 2, 12, 3, 12, 4, 10, 4, 10, 3}, Area - 4},
        {"a comb", {10, 2, 20, 2, 20, 5, 18, 5, 17, 3, 16, 5, 14, 5, 13, 3, 12, 5, 10, 5}, Area - 26},
        {"another area", MakeRectangle(100, 0, 110, 10), Area + 100},
        {"a hole that touches one at a corner", MakeRectangle(4, 1, 5, 2), Area - 1},
        {"a hole that stands on one", MakeRectangle(1, 1, 3, 2), Area - 2},
        {"a hole that crosses one", MakeRectangle(1, -1, 3, 2), Area - 4 + 2},
        {"a hole that crosses the border", MakeRectangle(-3, 2, -1, 3), Area},
        {"a line", {10, 2, 12, 4}, Area},
    };
    for (const Case& c : cases)
        for (const bool isUpright : {false, true}) {
            // Upright swaps x and y of each contour, so the rows become columns and every contour
            // turns the other way. The areas stay the same.
            std::vector<Contour> contours = MakeGrille(Side);
            contours.push_back(c.added);
            if (isUpright)
                for (Contour& contour : contours)
                    for (std::size_t i = 0; i < contour.size(); i += 2)
                        std::swap(contour[i], contour[i + 1]);
            const Filled filled = Fill(contours, Polygon);
            EXPECT_NEAR(filled.GetArea(), c.area, 1e-3) << c.what;
            // Row 4 is not shifted and spans y from 24 to 25. Its holes from 24 to 28 and from 36
            // to 40 hold the two probes.
            for (const float x : {27.5f, 39.5f})
                EXPECT_FALSE(isUpright ? filled.Covers(24.4f, x) : filled.Covers(x, 24.4f)) << c.what;
        }
}

TEST(Tessellation, TimeGrowsWithTheNumberOfHolesInStaggeredRows)
{
    // Takes the least processor time of three runs, the one least disturbed by other work.
    const auto measure = [](int side) {
        const std::vector<Contour> contours = MakeGrille(side);
        std::clock_t least = std::numeric_limits<std::clock_t>::max();
        for (int i = 0; i < 3; ++i) {
            const std::clock_t start = std::clock();
            Fill(contours, Polygon);
            least = std::min(least, std::clock() - start);
        }
        return static_cast<double>(least);
    };
    constexpr int Side = 25, Times = 4;
    // Sides of 25 and 100 give 625 and 10000 holes, 16 times as many. The bound allows 80 times
    // the time, while quadratic growth would need about 256.
    EXPECT_LT(measure(Times * Side), 5 * Times * Times * measure(Side)); // of so many times the holes
}

TEST(Tessellation, ThreadsFillSideBySide)
{
    // The destructor of jthread joins, so the threads have finished before the test ends.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([i] {
            for (int k = 0; k < 50; ++k) {
                const float size = float(i + k + 1);
                // The squares touch only at the origin, so their areas add up: size * size + 1.
                // Threads work on different sizes at the same moment, and a mix-up of shared data
                // would change the sum.
                EXPECT_DOUBLE_EQ(Fill({MakeRectangle(0, 0, size, size), MakeRectangle(-1, -1, 0, 0)}, Letter).GetArea(),
                                 double(size) * size + 1);
            }
        });
}
