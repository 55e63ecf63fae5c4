#include "system/QRTLibraries.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <numbers>
#include <random>
#include <thread>
#include <vector>

// Filling polygons and letters:
//  - the odd rule for polygons, the non-zero rule for letters, whichever way the contours turn
//  - new vertices where contours cross
//  - data that fills nothing

namespace {

using Tesselation = void(float** points, std::int32_t contours, const std::int32_t* sizes, std::int32_t* groupCount,
                         std::int32_t** groupSizes, std::int32_t** groupTypes, std::int32_t** indices,
                         std::int64_t* counter, std::int32_t option);

using Contour = std::vector<float>; // x, y pairs
enum { Polygon = 0, Letter = 1, PostScriptLetter = 2 };

struct Filled
{
    std::vector<float> points;
    std::vector<std::int32_t> triangles;
    std::int64_t counter = 0;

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
                const float side = (b[0] - a[0]) * (y - a[1]) - (b[1] - a[1]) * (x - a[0]);
                (side > 0 ? isLeft : isRight) = true;
            }
            if (isLeft != isRight)
                return true;
        }
        return false;
    }

private:
    const float* At(std::int32_t number) const { return &points[2 * (number - 1)]; }
    double GetArea(const std::int32_t* triangle) const
    {
        const float *a = At(triangle[0]), *b = At(triangle[1]), *c = At(triangle[2]);
        return std::abs((double(b[0]) - a[0]) * (double(c[1]) - a[1]) - (double(b[1]) - a[1]) * (double(c[0]) - a[0])) /
               2;
    }
};

Filled Fill(const std::vector<Contour>& contours, int option)
{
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
    float* points = static_cast<float*>(std::malloc(all.size() * sizeof(float) + 1));
    if (!all.empty())
        std::memcpy(points, all.data(), all.size() * sizeof(float));
    std::int32_t groups = -1, *groupSizes = nullptr, *types = nullptr, *indices = nullptr;
    Filled filled;
    fill(&points, static_cast<std::int32_t>(sizes.size()), sizes.data(), &groups, &groupSizes, &types, &indices,
         &filled.counter, option);

    filled.points.assign(points, points + 2 * (filled.counter - 1));
    std::int32_t* next = indices;
    for (int i = 0; i < groups; ++i) {
        EXPECT_EQ(types[i], 4) << "triangles";
        filled.triangles.insert(filled.triangles.end(), next, next + groupSizes[i]);
        next += groupSizes[i];
    }
    EXPECT_TRUE(groups > 0 || (groups == 0 && !groupSizes && !types && !indices));
    for (const std::int32_t index : filled.triangles)
        EXPECT_TRUE(index >= 1 && index < filled.counter);
    std::free(points);
    std::free(groupSizes);
    std::free(types);
    std::free(indices);
    return filled;
}

Contour MakeRectangle(float left, float bottom, float right, float top, bool isClockwise = false)
{
    return isClockwise ? Contour{left, bottom, left, top, right, top, right, bottom}
                       : Contour{left, bottom, right, bottom, right, top, left, top};
}

} // namespace

TEST(Tessellation, AHoleInAPolygonStaysEmptyWhicheverWayTheContoursTurn)
{
    for (const bool outer : {false, true})
        for (const bool inner : {false, true}) {
            const Filled filled = Fill({MakeRectangle(0, 0, 10, 10, outer), MakeRectangle(3, 3, 7, 7, inner)}, Polygon);
            EXPECT_DOUBLE_EQ(filled.GetArea(), 84);
            EXPECT_FALSE(filled.Covers(5, 5.1f));
            EXPECT_TRUE(filled.Covers(1, 1.1f));
            EXPECT_EQ(filled.counter, 9) << "vertices + 1";
        }
}

TEST(Tessellation, StrokesOfALetterOverlapAndItsCountersAreEmpty)
{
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
    const Contour bowTie = {0, 0, 10, 10, 10, 0, 0, 10};
    const Filled filled = Fill({bowTie}, Polygon);
    ASSERT_EQ(filled.counter, 6);
    EXPECT_EQ(Contour(filled.points.begin(), filled.points.begin() + 8), bowTie);
    EXPECT_EQ(Contour(filled.points.begin() + 8, filled.points.end()), (Contour{5, 5}));
    EXPECT_DOUBLE_EQ(filled.GetArea(), 50);
}

TEST(Tessellation, AClosedContourIsTheSameAsAnOpenOne)
{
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
            EXPECT_GE(filled.counter, std::int64_t(given) + 1);
        }
}

TEST(Tessellation, HugeAndTangledContoursEnd)
{
    EXPECT_NEAR(Fill({{-3e38f, -3e38f, 3e38f, -3e38f, 3e38f, 3e38f}}, Polygon).GetArea() / 1.8e77, 1, 1e-3);

    Contour star; // 101 corners, every line crosses nearly all others
    for (int i = 0; i < 101; ++i) {
        const double angle = 2 * std::numbers::pi * 50 * i / 101;
        star.insert(star.end(), {float(100 * std::cos(angle)), float(100 * std::sin(angle))});
    }
    const Filled letter = Fill({star}, Letter);
    EXPECT_GT(letter.counter, 102);
    EXPECT_NEAR(letter.GetArea(), std::numbers::pi * 100 * 100 / 3, 2);

    Contour noise;
    std::mt19937 random(1);
    for (int i = 0; i < 20000; ++i)
        noise.push_back(float(random() % 65536));
    EXPECT_TRUE(Fill({noise}, Letter).triangles.empty()) << "given up";
}

TEST(Tessellation, ThreadsFillSideBySide)
{
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([i] {
            for (int k = 0; k < 50; ++k) {
                const float size = float(i + k + 1);
                EXPECT_DOUBLE_EQ(Fill({MakeRectangle(0, 0, size, size), MakeRectangle(-1, -1, 0, 0)}, Letter).GetArea(),
                                 double(size) * size + 1);
            }
        });
}
