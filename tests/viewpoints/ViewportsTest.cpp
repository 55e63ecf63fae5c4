/*
 * Checks the inside and outside tests of 3D viewports, bounded by planes, and of 2D viewports,
 * bounded by a rectangle. The two answers are not opposites: what crosses the border is neither
 * inside nor outside.
 */
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT4x4Matrix.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewport.h"

#include <gtest/gtest.h>

TEST(Viewport3D, TellsWhatLiesWhere)
{
    const float x[] = {1, -1, 0, 0, 0, 0}, y[] = {0, 0, 1, -1, 0, 0}, z[] = {0, 0, 0, 0, 1, -1};
    // With outward normals, x - 10 <= 0 and its five counterparts enclose a cube from -10 to 10.
    const float d[] = {-10, -10, -10, -10, -10, -10};
    QRT3DViewport box(6, x, y, z, d), cut(1, x, y, z, d + 1);
    const auto expect = [&box](float at, float radius, float radiusMM, int inside, int outside) {
        const QRT3DBoundingSphere sphere(QRTMathPointf(at, 0, 0), radius, radiusMM);
        EXPECT_EQ(box.IsInside(sphere, 0.5f), inside) << at << ' ' << radius;
        EXPECT_EQ(box.IsOutside(sphere, 0.5f), outside) << at << ' ' << radius;
    };
    expect(8, 1, 0, 1, 0);
    expect(9.5f, 1, 0, 0, 0);
    expect(11.5f, 1, 0, 0, 1);
    // 4 * 0.5 = 2, so the sphere starts at 9.5 and crosses the plane at 10.
    expect(11.5f, 0, 4, 0, 0); // millimetres on the screen are half as long in the model
    EXPECT_FALSE(box.IsInside(QRT3DBoundingSphere(), 1));
    EXPECT_TRUE(box.IsOutside(QRT3DBoundingSphere(), 1));
    const float point[] = {10, 0, 0};
    EXPECT_TRUE(box.IsInside(point)) << "on a plane";
    // The cube now spans -5 to 15 in x: 13 + 1 fits, while -8 + 1 falls short of -5.
    box *= QRT4x4Matrix(QRTMathVectorf(5, 0, 0));
    expect(13, 1, 0, 1, 0);
    expect(-8, 1, 0, 0, 1);
}

TEST(Viewport2D, TellsWhatLiesWhere)
{
    const QRT2DViewport sheet(10, 0, 5, -5); // in any order
    EXPECT_TRUE(sheet.IsInside(QRT2DBoundingBox(0, 10, -1, 1), 1)) << "up to the edge";
    EXPECT_FALSE(sheet.IsInside(QRT2DBoundingBox(-1, 5, -1, 1), 1));
    EXPECT_FALSE(sheet.IsOutside(QRT2DBoundingBox(10, 12, -1, 1), 1)) << "it touches the edge";
    EXPECT_TRUE(sheet.IsOutside(QRT2DBoundingBox(11, 12, -1, 1), 1));
    // The outcode adds one bit per side passed, 1 for x below 0 and 8 for y above 5.
    EXPECT_EQ(sheet.CSoutcode(-1, 6), 1 | 8) << "left of it, and above";
}
