/*
 * Builds a body round the z axis from a round face, two flat caps and, if wanted, the two rims
 * between them. One walk round the axis collects the points and triangles of all three faces and
 * the indices of the rims. The round face is made first because the rims count in its vertices, in
 * floats and not in points. Vertices are joined at the very end, and the body then belongs to the
 * caller.
 */
#pragma once

#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVisMeasurableGP.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

inline constexpr float Radius = 10, Height = 20;

/// A closed cylinder in few sides, whose faces and edges say what they are if asked to. At a seam each face has two vertices in
/// one place. Below `lowest`, in parts of the radius, it is cut off flat. Caps needn't know the
/// edges, and may have been rounded apart from the round face.
inline QRTSurfacicRep* MakeCylinder(int sideCount, bool isMeasurable, bool hasSeam = false, bool hasEdges = true,
                                    float lowest = -1, bool isEdgeOfCaps = true, float rounding = 0)
{
    constexpr char Copies = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
    auto* const body = QRTSurfacicRep::CreateRep();
    std::vector<float> points, normals, caps[2];
    std::vector<int> triangles, rims[2], capTriangles[2];
    // With a seam, one more column stands where the first does: 8 sides have 9 columns, and the
    // modulo below gives the last exactly the coordinates of the first.
    const int columnCount = sideCount + hasSeam;
    for (int i = 0; i < columnCount; ++i) {
        const double angle = 2 * std::numbers::pi * (i % sideCount) / sideCount;
        const float x = static_cast<float>(std::cos(angle)), y = static_cast<float>(std::sin(angle));
        for (const float z : {0.0f, Height}) {
            // Moves points below the cut up to it but leaves their normals round. With `lowest` at
            // -0.5, a y of -0.8 ends at -5 instead of -8; -1 cuts nothing.
            const float point[] = {Radius * x, Radius * std::max(y, lowest), z};
            points.insert(points.end(), point, point + 3);
            normals.insert(normals.end(), {x, y, 0});
            caps[z > 0].insert(caps[z > 0].end(), {point[0], point[1], z + rounding});
        }
        // A column is two points or six floats, bottom first. With 8 sides and no seam the last
        // `b` returns to 0; with a seam it is 48, the column that repeats the first.
        const int a = 6 * i, b = 6 * ((i + 1) % columnCount);
        rims[0].push_back(a);
        rims[1].push_back(a + 3);
        if (i < sideCount)
            triangles.insert(triangles.end(), {a, b, b + 3, a, b + 3, a + 3});
        if (hasSeam && i < sideCount) { // round the middle
            // 3 * columnCount is the middle point, which is added to the caps after this loop. The
            // bottom runs the other way round so that it faces down.
            capTriangles[0].insert(capTriangles[0].end(), {3 * columnCount, 3 * (i + 1), 3 * i});
            capTriangles[1].insert(capTriangles[1].end(), {3 * columnCount, 3 * i, 3 * (i + 1)});
        } else if (!hasSeam && i >= 2) {
            // A fan from the first point, which needs a third point before it can begin.
            capTriangles[0].insert(capTriangles[0].end(), {0, 3 * i, 3 * (i - 1)});
            capTriangles[1].insert(capTriangles[1].end(), {0, 3 * (i - 1), 3 * i});
        }
    }
    const int floats = static_cast<int>(points.size());
    auto* const round = new QRT3DFaceGP(points.data(), floats, normals.data(), floats, triangles.data(), 2 * sideCount,
                                        nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, Copies);
    if (isMeasurable)
        QRTVisMeasurableGP(round).SetCylinder({}, {0, 0, 1}, Radius);
    body->AddGeomFace(round, new QRTGraphicAttributeSet);
    for (const int top : {0, 1}) {
        const float normal[] = {0, 0, top ? 1.0f : -1.0f};
        if (hasSeam)
            caps[top].insert(caps[top].end(), {0, 0, top * Height});
        auto* const cap =
            new QRT3DPlanarFaceGP(caps[top].data(), static_cast<int>(caps[top].size()), normal,
                                  capTriangles[top].data(), static_cast<int>(capTriangles[top].size() / 3), nullptr, 0,
                                  nullptr, nullptr, 0, nullptr, nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
        body->AddGeomFace(cap, new QRTGraphicAttributeSet);
        // Closes the rim by repeating its start. A seam has that column already, so both ways give
        // sideCount + 1 indices.
        if (!hasSeam)
            rims[top].push_back(rims[top].front());
        if (!hasEdges)
            continue;
        auto* const rim = new QRT3DEdgeGP(round, isEdgeOfCaps ? cap : round, rims[top].data(), sideCount + 1);
        if (isMeasurable)
            QRTVisMeasurableGP(rim).SetCircle({0, 0, top * Height}, {0, 0, 1}, Radius);
        body->AddGeomEdge(rim);
    }
    // The farthest that a flat side lies inside the true circle: 0.76 for 8 sides.
    body->SetGeomSag(Radius * static_cast<float>(1 - std::cos(std::numbers::pi / sideCount)));
    body->SetEditMode(0);
    return body;
}
