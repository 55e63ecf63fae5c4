#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace QRTInternal {

/// Triangles over the points of one buffer, three numbers each. Points at one place count as one, whatever their normals.
struct TriangleMesh
{
    std::span<const float> points;
    std::span<const std::uint32_t> indices;
    std::span<const float> textures = {}; ///< coordinates, three for each point. Empty: it has none
};
/// Of the same points; the sag is a bound, the mean is for MakeLods
struct CoarserMesh
{
    std::vector<std::uint32_t> indices;
    float sag, mean;
};

/// For the level-of-detail plug-in. `ratios`: shares of the triangles that go, rising. Fewer levels: no more would go.
std::vector<CoarserMesh> MakeLevels(const TriangleMesh&, std::span<const double> ratios);
/// For the light form in files: fast and rough.
CoarserMesh MakeCoarseLevel(const TriangleMesh&, std::uint32_t mostTriangles);

} // namespace QRTInternal
