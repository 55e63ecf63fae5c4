/*
 * Turns outlines into groups of triangles, strips and fans, and streams those groups. Three lists
 * belong together: each group has one entry in types and one in sizes, and its indices follow
 * those of the group before. Fill may also replace the caller's points, so indices fit only the
 * points that it leaves behind. Read accepts nothing that would break these rules.
 */
#include "primitives2d/PolygonGroups.h"

#include "card/QRTDriver.h"
#include "primitives2d/PlanePoints.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <numeric>

namespace QRTInternal {

namespace {

constexpr int Triangles = 4, Fan = 6;

struct FreeArray
{
    void operator()(void* array) const { std::free(array); }
};
template <class T>
using TessellationArray = std::unique_ptr<T[], FreeArray>;

} // namespace

void PolygonGroups::Fill(std::vector<float>& points, std::span<const int> contourSizes, int option)
{
    *this = {};
    const std::size_t bytes = points.size() * sizeof(float);
    if (!bytes)
        return;
    auto* vertices = static_cast<float*>(std::malloc(bytes));
    if (!vertices)
        return;
    // The tessellation gets the address of this pointer and may put another array there, so it
    // works on a copy from malloc, not on the vector's memory.
    std::memcpy(vertices, points.data(), bytes);
    int groupCount = 0;
    int *groupSizes = nullptr, *groupTypes = nullptr, *groupIndices = nullptr;
    std::int64_t counter = 0;
    TesselationOpt(&vertices, static_cast<int>(contourSizes.size()), contourSizes.data(), &groupCount, &groupSizes,
                   &groupTypes, &groupIndices, option, &counter);
    // Ownership is taken only after the call, when the pointers are final; from here every return
    // frees the arrays.
    const TessellationArray<float> ownVertices(vertices);
    const TessellationArray<int> ownSizes(groupSizes), ownTypes(groupTypes), ownIndices(groupIndices);
    // On failure the groups stay empty and the caller's points are unchanged.
    if (groupCount < 1 || !groupSizes || !groupTypes || !groupIndices || counter < 1)
        return;
    sizes.assign(groupSizes, groupSizes + groupCount);
    types.assign(groupTypes, groupTypes + groupCount);
    indices.assign(groupIndices, groupIndices + std::accumulate(sizes.begin(), sizes.end(), std::size_t{0}));
    // The counter is one past the last point, as indices count from 1: 5 means 4 points, or 8
    // floats.
    points.assign(vertices, vertices + 2 * (counter - 1));
}

int PolygonGroups::GetLargestIndex() const
{
    return indices.empty() ? 0 : *std::max_element(indices.begin(), indices.end());
}

// The number of indices isn't written, since Read gets it as the sum of the sizes. The caller must
// give both the same sizesFirst.
void PolygonGroups::Write(QRTStreamer& streamer, bool sizesFirst) const
{
    const int count = static_cast<int>(types.size());
    streamer.WriteInt(count);
    streamer.WriteInt((sizesFirst ? sizes : types).data(), count);
    streamer.WriteInt((sizesFirst ? types : sizes).data(), count);
    streamer.WriteInt(indices.data(), static_cast<int>(indices.size()));
}

bool PolygonGroups::Read(QRTStreamer& streamer, std::size_t pointCount, bool sizesFirst)
{
    *this = {};
    // Each group takes two ints, its size and its type, so the count is checked against both
    // before the lists grow.
    const int count = ReadCount(streamer, 2 * sizeof(int));
    for (std::vector<int>* list : {sizesFirst ? &sizes : &types, sizesFirst ? &types : &sizes}) {
        list->resize(count);
        streamer.ReadInt(list->data(), count);
    }
    std::int64_t indexCount = 0;
    bool isSound = true;
    for (int i = 0; i < count; ++i) {
        // One negative size or unknown type spoils the whole record; the sum is then not used.
        isSound = isSound && sizes[i] >= 0 && Triangles <= types[i] && types[i] <= Fan;
        indexCount += sizes[i];
    }
    if (isSound && streamer.HasBytes(indexCount * static_cast<int>(sizeof(int)))) {
        indices.resize(indexCount);
        streamer.ReadInt(indices.data(), static_cast<int>(indexCount));
        // Index 0 is refused, and pointCount itself is the last one allowed.
        const auto isPoint = [=](int index) { return 0 < index && std::size_t(index) <= pointCount; };
        if (!streamer.IsCorrupted() && std::all_of(indices.begin(), indices.end(), isPoint))
            return true;
    }
    streamer.SetCorrupted();
    *this = {};
    return false;
}

} // namespace QRTInternal
