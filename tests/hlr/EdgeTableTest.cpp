/*
 * Checks how triangles are found to share edges, and how points that nearly coincide get one
 * number. The first test builds an EdgeTable from small bodies and compares its borders, meetings
 * and stops with the figures written beside each body. The second asks one PlaceNumbers for points
 * and for slightly moved copies of them. Numbers depend on which places were asked for before, so
 * the order of its calls matters.
 */
#include "outlines/EdgeTable.h"
#include "outlines/PointNumbers.h"

#include <gmock/gmock.h>

#include <limits>
#include <random>
#include <string>
#include <vector>

using QRTInternal::EdgeTable, QRTInternal::PlaceNumbers;

namespace {

struct Body
{
    const char* name;
    std::vector<QRTMathPointf> points;
    std::vector<EdgeTable::Triangle> triangles;
    std::size_t borders, meetings; ///< edges of one triangle, and of two
    // Points that lie within an edge of another triangle and divide it.
    std::vector<std::uint32_t> stops = {};
    bool isClosed = false;
};

} // namespace

TEST(EdgeTable, TellsWhereTrianglesMeet)
{
    // The figures can be checked by counting sides: borders plus twice the meetings equals three
    // for each triangle that has an area, plus one for each stop. With two stops and four
    // triangles that is 4 + 2 * 5 = 3 * 4 + 2. The sliver and the missing triangle count for
    // nothing. The layers lie as near to each other as the faces rounded apart, but their sides
    // run the same way, so they don't meet.
    const Body bodies[] = {
        {"a triangle", {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}}, 3, 0},
        {"a pyramid",
         {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
         {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}},
         0,
         6,
         {},
         true},
        {"faces that were rounded apart",
         {{0, 0, 9}, {9, 0, 9}, {0, 9, 9}, {0, 1e-5f, 9}, {9, 1e-5f, 9}, {0, -9, 9}},
         {{0, 1, 2}, {4, 3, 5}},
         4,
         1},
        {"one has more points on its border",
         {{0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {3, 0, 0}, {6, 0, 0}, {3, -9, 0}},
         {{0, 1, 2}, {1, 4, 5}, {4, 3, 5}, {3, 0, 5}},
         4,
         5,
         {3, 4}},
        {"both have points where the other one has none",
         {{0, 0, 0}, {3, 0, 0}, {6, 0, 0}, {9, 0, 0}, {4, 9, 0}, {4, -9, 0}},
         {{0, 2, 4}, {2, 3, 4}, {1, 0, 5}, {3, 1, 5}},
         4,
         5,
         {1, 2}},
        {"a sliver lies between them",
         {{0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {4, 0, 0}, {0, -9, 0}},
         {{0, 1, 2}, {1, 0, 3}, {3, 0, 4}, {1, 3, 4}},
         4,
         3,
         {3}},
        {"layers",
         {{0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {0, 0, 1e-5f}, {9, 0, 1e-5f}, {0, 9, 1e-5f}},
         {{0, 1, 2}, {3, 4, 5}},
         6,
         0},
        {"a damaged triangle beside a sound one",
         {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}},
         {{0, 1, 2}, {EdgeTable::Missing, EdgeTable::Missing, EdgeTable::Missing}},
         3,
         0},
        {"solids that touch in an edge: each keeps its own two triangles",
         {{0, 0, 0}, {0, 0, 9}, {9, 1, 0}, {9, -1, 0}, {-9, 1, 0}, {-9, -1, 0}},
         {{0, 1, 2}, {1, 0, 3}, {0, 1, 5}, {1, 0, 4}},
         8,
         2},
    };
    for (const Body& body : bodies) {
        const EdgeTable table(body.points, body.triangles);
        const std::size_t borders = std::ranges::count_if(table.GetEdges(), &EdgeTable::Edge::IsBorder);
        // Edges that are not borders are taken for meetings, so these two checks cover the whole
        // table.
        EXPECT_EQ(borders, body.borders) << body.name;
        EXPECT_EQ(table.GetEdges().size() - borders, body.meetings) << body.name;
        EXPECT_EQ(table.IsClosed(), body.isClosed) << body.name;
        std::vector<std::uint32_t> stops;
        for (const EdgeTable::Stop& stop : table.GetStops())
            stops.push_back(stop.point);
        // The order of the stops is left open.
        EXPECT_THAT(stops, testing::UnorderedElementsAreArray(body.stops)) << body.name;
    }
}

TEST(PlaceNumbers, AreThoseOfTheNearestPoints)
{
    constexpr float Tolerance = 0.01f, NotANumber = std::numeric_limits<float>::quiet_NaN();
    constexpr std::uint32_t Count = 1000;
    // Has the default seed, so the engine yields the same sequence in each run.
    std::mt19937 random;
    const auto get = [&random](float most) { return std::uniform_real_distribution<float>(-most, most)(random); };
    PlaceNumbers places(Tolerance);
    for (std::uint32_t i = 0; i < Count; ++i) {
        // Neighbours lie five tolerances apart along x, so a moved copy stays nearer to its own
        // point than to another.
        const QRTMathPointf point(static_cast<float>(i) * 5 * Tolerance, get(1), get(1));
        EXPECT_EQ(places.Find(point), i);
        // Just below the tolerance, so that rounding can't carry a coordinate past it. As all
        // three may move this far, the copy can lie up to about 1.7 tolerances away and still has
        // to be found.
        const float most = 0.99f * Tolerance;
        EXPECT_EQ(places.Find(point + QRTMathVectorf(get(most), get(most), get(most))), i) << "on whichever side";
        // The moved copy must not have replaced the point or taken a number of its own.
        EXPECT_EQ(places.Find(point), i);
    }
    // NaN is not equal even to itself. It gets the next free number once, and the second call has
    // to find that number again.
    EXPECT_EQ(places.Find({NotANumber, 0, 0}), Count);
    EXPECT_EQ(places.Find({NotANumber, 0, 0}), Count) << "damaged bodies have thousands";
}
