#pragma once

#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

namespace QRTInternal {

/// The triangles of a face over the vertices that it uses: bodies share theirs. After these come the vertices that stand at
/// the places that others use, too.
struct Mesh
{
    explicit Mesh(QRT3DBoundingGP& face, std::span<const int> placesOfOthers = {})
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
        const auto add = [&](unsigned place) {
            const auto [known, isNew] = numbers.try_emplace(place, static_cast<unsigned>(numbers.size()));
            if (isNew) {
                points.insert(points.end(), lists.vertices + place, lists.vertices + place + 3);
                if (hasNormals)
                    normals.insert(normals.end(), lists.normals + place, lists.normals + place + 3);
            }
            return known->second;
        };
        GetTriangleLists(lists).ForEach([&](unsigned a, unsigned b, unsigned c, int) {
            if (!isThere(a) || !isThere(b) || !isThere(c)) // no view shows it
                return false;
            for (const unsigned place : {a, b, c})
                indices.push_back(add(place));
            return false;
        });
        for (const int place : placesOfOthers)
            if (!indices.empty() && isThere(static_cast<unsigned>(place)))
                add(static_cast<unsigned>(place));
    }

    /// The other side is the front one then, as behind a mirror.
    void TurnOver()
    {
        for (float& coordinate : normals)
            coordinate = -coordinate;
        for (std::size_t i = 0; i < indices.size(); i += 3)
            std::swap(indices[i + 1], indices[i + 2]);
    }

    std::vector<float> points, normals; // one normal for all, or one for each point
    std::vector<unsigned> indices;
};

/// With copies of these lists. The triangles are places among the points. Flat ones are seen from both sides, also those of
/// solids.
inline QRT3DFaceGP* MakeFace(std::span<const float> points, std::span<const float> normals,
                             std::span<const int> triangles, bool isFlat)
{
    constexpr char CopyArrays = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
    const int pointFloats = static_cast<int>(points.size()), count = static_cast<int>(triangles.size() / 3);
    if (isFlat && normals.size() == 3)
        return new QRT3DPlanarFaceGP(points.data(), pointFloats, normals.data(), triangles.data(), count, nullptr, 0,
                                     nullptr, nullptr, 0, nullptr, nullptr, 0, CopyArrays);
    return new QRT3DFaceGP(points.data(), pointFloats, normals.data(), static_cast<int>(normals.size()),
                           triangles.data(), count, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, CopyArrays);
}

} // namespace QRTInternal
