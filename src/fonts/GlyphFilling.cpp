/*
 * Turns glyph contours into indexed triangle primitives: FillGlyph hands them to an external
 * tessellator and copies its arrays, while FillBetweenStrokes builds plain triangles for pen
 * strokes that double back. Both clear the result first and count vertex indices from 1, not 0.
 * FillGlyph leaves the result empty when it fails.
 */
#include "fonts/GlyphFilling.h"

#include "card/QRTDriver.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <numeric>

namespace QRTInternal {

namespace {

// The blocks come from malloc or from the tessellator and go back by free, not by delete.
struct Free
{
    void operator()(void* block) const { std::free(block); }
};
template <class T>
using Block = std::unique_ptr<T[], Free>;

/// Some tessellators name a merged vertex by a number past the last one. It then stands for the first two vertices that
/// lie in one place.
bool RepairIndices(QRT2DGeomTextTriPrimitiveList& triangles)
{
    constexpr double SamePlace = 0.0001;
    const std::vector<QRTMathPoint2Df>& vertices = triangles.Vertices;
    // With 5 vertices, index 5 is the last valid one and 6 is outside.
    const auto isOutside = [&](std::uint32_t index) { return index > vertices.size(); };
    if (std::ranges::find(triangles.Indices, 0u) != triangles.Indices.end())
        return false;
    if (std::ranges::none_of(triangles.Indices, isOutside))
        return true;
    for (std::size_t i = 0; i < vertices.size(); ++i)
        for (std::size_t k = i + 1; k < vertices.size(); ++k)
            if (std::abs(vertices[i].x - vertices[k].x) < SamePlace &&
                std::abs(vertices[i].y - vertices[k].y) < SamePlace) {
                // All outside indices get the same vertex: if the first and fourth coincide, i is
                // 0 and each becomes 1. Without such a pair the triangles are given up.
                std::ranges::replace_if(triangles.Indices, isOutside, static_cast<std::uint32_t>(i + 1));
                return true;
            }
    return false;
}

} // namespace

bool FillGlyph(std::span<const QRTMathPoint2Df> points, std::span<const std::int32_t> contourSizes, int option,
               QRT2DGeomTextTriPrimitiveList& triangles)
{
    constexpr std::size_t MostPoints = 10000; // of a letter; only damaged fonts have more, and filling takes too long
    triangles.Clear();
    if (points.size() > MostPoints)
        return false;
    // The extra byte keeps the request above zero, for which malloc may return null, so null here
    // means a lack of memory.
    float* places = static_cast<float*>(std::malloc(points.size_bytes() + 1));
    if (!places)
        return false;
    std::memcpy(places, points.data(), points.size_bytes());

    int groupCount = 0, *groupSizes = nullptr, *groupKinds = nullptr, *indices = nullptr;
    std::int64_t counter = 0;
    TesselationOpt(&places, static_cast<int>(contourSizes.size()), contourSizes.data(), &groupCount, &groupSizes,
                   &groupKinds, &indices, option, &counter);
    // Ownership starts after the call, because the tessellator gets the address of `places` and
    // may put another block there.
    const Block<float> placesOwner(places);
    const Block<int> sizesOwner(groupSizes), kindsOwner(groupKinds), indicesOwner(indices);
    // The counter stands one past the last vertex: 8 means 7 vertices, and 1 means none.
    if (groupCount <= 0 || counter <= 1)
        return false;

    triangles.PrimitiveKinds.assign(groupKinds, groupKinds + groupCount);
    triangles.PrimitiveSizes.assign(groupSizes, groupSizes + groupCount);
    // The sizes count indices, so groups of 3 and 5 take 8 from the array.
    const std::size_t size = std::accumulate(groupSizes, groupSizes + groupCount, std::size_t{0});
    triangles.Indices.assign(indices, indices + size);
    const auto* vertices = reinterpret_cast<const QRTMathPoint2Df*>(places);
    triangles.Vertices.assign(vertices, vertices + counter - 1);
    if (size > 0 && RepairIndices(triangles))
        return true;
    triangles.Clear();
    return false;
}

void FillBetweenStrokes(const QRT2DGeomTextPolylineList& strokes, QRT2DGeomTextTriPrimitiveList& triangles)
{
    constexpr float Back = 0.978f; // the cosine of 12 degrees
    constexpr std::uint32_t Triangles = 4;
    triangles.Clear();
    const QRTMathPoint2Df* point = strokes.Points.data();
    for (const std::uint32_t size : strokes.ContourSizes) {
        const auto turnsBack = [&](std::uint32_t i) {
            if (i == 0 || i + 1 >= size)
                return false;
            const QRTMathVector2Df there = point[i - 1] - point[i], back = point[i + 1] - point[i];
            // Both vectors start at the point, so a small angle between them means a return: from
            // (0,0) over (10,0) to (0,1) the product is 100, above 0.978 * 10 * 10.05 = 98.3. A
            // repeated point has length 0 and fails the strict comparison.
            return there * back > Back * there.Length() * back.Length();
        };
        // Two neighbouring points must both turn back, so four points in a tight zigzag give two
        // triangles and a single sharp corner none. Writing i + 1 < size avoids the wrap of size -
        // 1 for an empty contour.
        for (std::uint32_t i = 1; i + 1 < size; ++i)
            if (turnsBack(i) && (turnsBack(i - 1) || turnsBack(i + 1))) // once: the corner of a 3
                triangles.Vertices.insert(triangles.Vertices.end(), {point[i - 1], point[i], point[i + 1]});
        point += size;
    }
    if (triangles.Vertices.empty())
        return;
    triangles.Indices.resize(triangles.Vertices.size());
    // No vertex is shared, so the indices simply run 1, 2, 3 and on; two triangles make one
    // primitive of size 6.
    std::iota(triangles.Indices.begin(), triangles.Indices.end(), 1u);
    triangles.PrimitiveKinds = {Triangles};
    triangles.PrimitiveSizes = {static_cast<std::uint32_t>(triangles.Indices.size())};
}

} // namespace QRTInternal
