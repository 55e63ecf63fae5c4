#include "part/solids.h"

#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

/// Right only where the triangles close the solid, and all face outwards.
double GetVolume(const Triangles& triangles)
{
    double volume = 0;
    for (std::size_t i = 0; i < triangles.size(); i += 3) {
        const QRTMathVectorf a(triangles[i]), b(triangles[i + 1]), c(triangles[i + 2]);
        volume += (a ^ b) * c / 6;
    }
    return volume;
}

std::vector<Outline> MakeHoles(int columns, int rows)
{
    std::vector<Outline> holes; // of two square millimetres each
    for (int x = 1; x <= columns; ++x)
        for (int y = 1; y <= rows; ++y)
            holes.push_back(
                {{4.f * x - 1, 4.f * y}, {4.f * x, 4.f * y + 1}, {4.f * x + 1, 4.f * y}, {4.f * x, 4.f * y - 1}});
    return holes;
}

} // namespace

TEST(Solids, HaveAFaceForEachSurfaceAndAnEdgeWhereTwoMeet)
{
    const Outline square{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}, angle{{0, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 4}, {0, 4}};
    const double disc = 36 * std::sin(M_PI / 36); // the area of a circle of 72 steps, by its squared radius
    const struct
    {
        const char* what;
        Triangles triangles;
        double volume;
        int faces, edges;
    } cases[] = {
        {"a ring", Turn({{3, 0}, {5, 0}, {5, 2}, {3, 2}}), disc * 16 * 2, 4, 4},
        {"a shaft, clockwise", Turn({{0, 0}, {0, 2}, {5, 2}, {5, 0}}), disc * 25 * 2, 3, 2},
        {"an angle", Extrude(angle, 3), 7 * 3, 8, 18},
        {"a perforated sheet", Extrude({{0, 0}, {40, 0}, {40, 30}, {0, 30}}, 2, MakeHoles(9, 6)), (1200 - 54 * 2) * 2.0,
         6 + 54 * 4, 12 + 54 * 12},
        {"a tube with a bend", Sweep(MakeCircle(1), {{0, 0, 0}, {0, 0, 9}, {9, 0, 9}}, {MakeCircle(0.5f)}),
         24 * std::sin(M_PI / 24) * 0.75 * 18, 4, 8},
        {"a frame", Sweep(square, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {0, 0, 0}}), 4 * 36, 10, 24},
    };
    for (const auto& [what, triangles, volume, faces, edges] : cases) {
        EXPECT_NEAR(GetVolume(triangles), volume, 1e-3 * volume) << what;
        QRTSurfacicRep* const body = MakeBody(triangles, {200, 130, 60});
        EXPECT_EQ(body->GeomNumberOfFaces(), faces) << what;
        EXPECT_EQ(body->GeomNumberOfEdges(), edges) << what;
        body->Destroy();
    }
}
