#pragma once

#include "primitives3d/PrimitivePieces.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

namespace QRTInternal {

/// The triangles of a face over the vertices that it uses: bodies share theirs.
struct Mesh
{
    explicit Mesh(QRT3DBoundingGP& face)
    {
        const SurfaceLists lists(face);
        if (!lists.vertices)
            return;
        const bool hasNormals = lists.normals && lists.normalFloats == lists.vertexFloats;
        if (lists.normals && !hasNormals && lists.normalFloats >= 3)
            normals.assign(lists.normals, lists.normals + 3);
        std::unordered_map<unsigned, unsigned> numbers;
        const auto isThere = [&](unsigned place) {
            return std::all_of(lists.vertices + place, lists.vertices + place + 3,
                               [](float number) { return std::isfinite(number); });
        };
        GetTriangleLists(lists).ForEach([&](unsigned a, unsigned b, unsigned c, int) {
            if (!isThere(a) || !isThere(b) || !isThere(c)) // no view shows it
                return false;
            for (const unsigned place : {a, b, c}) {
                const auto [known, isNew] = numbers.try_emplace(place, static_cast<unsigned>(numbers.size()));
                if (isNew) {
                    points.insert(points.end(), lists.vertices + place, lists.vertices + place + 3);
                    if (hasNormals)
                        normals.insert(normals.end(), lists.normals + place, lists.normals + place + 3);
                }
                indices.push_back(known->second);
            }
            return false;
        });
    }

    std::vector<float> points, normals; // one normal for all, or one for each point
    std::vector<unsigned> indices;
};

} // namespace QRTInternal
