/*
 * Brings foreign geometry onto a page in two ways. The plate goes out through WriteMesh as an STL
 * file and comes back through ReadMesh, while MakePin builds a solid in types of its own, which
 * Convert copies into the faces and edges that MakeBody takes. ShowYourModel hangs both bodies
 * below one bag, the pin four times through bags with a matrix each, then shows and saves the
 * page.
 */
#include "page.h"
#include "part/mesh.h"
#include "part/solids.h"
#include "reps3d/QRT3DBagRep.h"
#include "tessellation/QRTSurfacicRep.h"

#include <cmath>
#include <fstream>
#include <numbers>

namespace {

// What a modeller may have: yours is another one.
struct YourPoint
{
    double x, y, z;
};
struct YourFace
{
    std::vector<YourPoint> points, normals;
    std::vector<int> triangles;
};
struct YourSolid
{
    std::vector<YourFace> faces;
    std::vector<std::vector<YourPoint>> edges;
};

/// A pin with a round side and two ends.
YourSolid MakePin(double radius, double length)
{
    constexpr int Steps = 48;
    YourSolid pin{std::vector<YourFace>(3), {{}, {}}};
    for (int i = 0; i <= Steps; ++i) {
        // The remainder gives step 48 the angle of step 0, so the ring closes on exactly the same
        // point and not on one that rounding has shifted.
        const double angle = i % Steps * 2 * std::numbers::pi / Steps, x = std::cos(angle), y = std::sin(angle);
        for (const int end : {0, 1}) {
            const YourPoint point{radius * x, radius * y, end * length};
            pin.faces[0].points.push_back(point);
            pin.faces[0].normals.push_back({x, y, 0});
            pin.faces[1 + end].points.push_back(point);
            pin.faces[1 + end].normals.push_back({0, 0, 2. * end - 1});
            pin.edges[end].push_back(point);
        }
        if (i == 0)
            continue;
        const auto add = [](YourFace& face, std::initializer_list<int> triangles) {
            face.triangles.insert(face.triangles.end(), triangles);
        };
        // A step adds a bottom and then a top point to the side, so step i owns 2 * i and 2 * i +
        // 1. At i = 1 the triangles are 0, 2, 3 and 0, 3, 1.
        add(pin.faces[0], {2 * i - 2, 2 * i, 2 * i + 1, 2 * i - 2, 2 * i + 1, 2 * i - 1});
        // Both ends are fans from point 0. The bottom one runs the other way round, since it is
        // seen from below.
        add(pin.faces[1], {0, i, i - 1});
        add(pin.faces[2], {0, i - 1, i});
    }
    return pin;
}

// [modeller]
QRTSurfacicRep* Convert(const YourSolid& solid, Color color)
{
    const auto toFloats = [](const YourPoint& p) {
        return QRTMathPointf(static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z));
    };
    std::vector<Face> faces;
    for (const YourFace& yours : solid.faces) {
        Face& face = faces.emplace_back();
        for (const YourPoint& point : yours.points)
            face.points.push_back(toFloats(point));
        for (const YourPoint& normal : yours.normals) // out of the solid
            face.normals.emplace_back(toFloats(normal));
        face.triangles = yours.triangles; // three points each, counter-clockwise as seen from outside
    }
    std::vector<Edge> edges;
    for (const auto& yours : solid.edges) {
        Edge& edge = edges.emplace_back();
        for (const YourPoint& point : yours)
            edge.push_back(toFloats(point));
    }
    return MakeBody(faces, edges, color);
}
// [end]

void WriteMesh(const std::string& path, const Triangles& triangles)
{
    // Closes when the function returns, so the file is complete before ReadMesh opens it.
    std::ofstream file(path);
    file << "solid bracket\n";
    // ReadMesh takes the points from the vertex lines alone, so the zero normal has no effect.
    // Without the last endfacet it would take the file for cut off and return nothing.
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        if (i % 3 == 0)
            file << "facet normal 0 0 0\nouter loop\n";
        file << "vertex " << triangles[i].x << ' ' << triangles[i].y << ' ' << triangles[i].z << '\n';
        if (i % 3 == 2)
            file << "endloop\nendfacet\n";
    }
}

} // namespace

void ShowYourModel(Page& page)
{
    const std::string path = page.GetPath("plate.stl");
    WriteMesh(path, Extrude({{-60, -40}, {60, -40}, {60, 40}, {-60, 40}}, 8,
                            {MakeCircle(8, {-40, 0}), MakeCircle(8, {0, 0}), MakeCircle(8, {40, 0})}));
    // [mesh]
    QRTSurfacicRep* const plate = MakeBody(ReadMesh(path), {205, 170, 80});
    // [end]
    QRTSurfacicRep* const pin = Convert(MakePin(8, 50), {90, 140, 190});

    // [assembly]
    auto* const assembly = new QRT3DBagRep;
    assembly->AddChild(*plate);
    for (const float x : {-40.f, 0.f, 40.f}) {
        auto* const placed = new QRT3DBagRep;
        placed->SetMatrix(QRT4x4Matrix(QRTMathVectorf(x, 0, -15)));
        placed->AddChild(*pin);                                       // one body, three times
        placed->SetGeometricModelId(1000 + static_cast<unsigned>(x)); // finds it again, also in a scene file
        placed->SetLayerNumber(7);
        assembly->AddChild(*placed);
    }
    // [end]
    // [turn]
    constexpr float QuarterTurn = std::numbers::pi_v<float> / 2;
    auto* const across = new QRT3DBagRep;
    const QRTMathVectorf aboutY(0, -QuarterTurn, 0); // from z to x
    // The upright pins end at -15 + 50 = 35, and the radius of 8 puts this axis at 43, so the pin
    // lies on the middle one.
    across->SetMatrix(QRT4x4Matrix(QRTMathVectorf(-25, 0, 43), aboutY, QRTMathPointf(0, 0, 0)));
    across->AddChild(*pin);
    assembly->AddChild(*across);
    // [end]
    page.Show(assembly, 1.3f);
    page.Save("your-model.png");
}
