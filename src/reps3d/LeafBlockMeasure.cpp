/*
 * Sums up what holds for all leaves of a block, so that a question about the whole needs no walk
 * over them. SetKinds joins the properties of the shared contents and then calls FindStreams,
 * which narrows the streams to those of leaves that are present. Measure finds bounds for the
 * spheres, four at a time, and IsWithinBounds tells whether a changed leaf still fits into them.
 */
#include "reps3d/LeafBlockMeasure.h"

#include "geometry/QRT3DBoundingSphere.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>

namespace QRTInternal {

bool IsSimple(const QRT3DBoundingSphere& sphere)
{
    return sphere.HasFinitePart() && !sphere.HasInfinitePart() && sphere.GetRadiusMM() == 0;
}

void SetKinds(QRTLeafBlock& block, std::shared_ptr<QRTLeafBlock::Kinds> kinds)
{
    // Atomic, so that blocks made on several threads at once never get the same number.
    static std::atomic<std::uint64_t> last = 0;
    QRTLeafBlock::Kinds& all = *kinds;
    // Kinds copied from another block bring its sums along, and what is joined below could only
    // add to them.
    all.streams = all.thicknesses = 0;
    all.mostPieces = 0;
    all.hasMarkers = all.hasLevels = false;
    for (const std::shared_ptr<const QRTLeafBlock::Content>& content : all.sharedContents) {
        all.streams |= content->streams;
        all.thicknesses |= content->thicknesses;
        all.hasMarkers |= content->hasMarkers;
        all.hasLevels |= content->levels != nullptr;
        all.mostPieces = std::max(all.mostPieces, static_cast<std::uint32_t>(content->pieces.size()));
    }
    block.areAlike =
        std::ranges::all_of(all.sharedContents, [&](const auto& content) { return content->streams == all.streams; });
    block.thicknesses |= all.thicknesses;
    block.number = all.number = ++last;
    block.kinds = std::move(kinds);
    FindStreams(block);
}

void FindStreams(QRTLeafBlock& block)
{
    block.streams = 0;
    // Ends as soon as all streams of the kinds are found, since no further leaf can add one.
    for (std::uint32_t leaf = block.count; leaf-- > 0 && block.streams != block.kinds->streams;)
        if (!block.IsAbsent(leaf))
            block.streams |= block.GetContent(leaf).streams;
}

/// A sphere round the box round all leaves.
void Measure(QRTLeafBlock& block)
{
    using Row = QRTFourSpheres::Row;
    constexpr float Far = QRTLeafBounds::Large;
    constexpr Row None = {Far, Far, Far, Far};
    const auto least = [](Row a, Row b) { return a < b ? a : b; };
    Row low[3] = {None, None, None}, high[3] = {-None, -None, -None}, smallest = None, largest{};
    for (const QRTFourSpheres& four : block.spheres.GetFours()) {
        // A radius below 0 marks an absent leaf, which must not count as the smallest.
        smallest = least(smallest, four.radius < 0 ? None : four.radius);
        // The greater of two, by way of the lesser of their negatives.
        largest = -least(-largest, -four.radius);
        const Row places[] = {four.x, four.y, four.z};
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = least(low[axis], places[axis] - four.radius);
            high[axis] = -least(-high[axis], -(places[axis] + four.radius));
        }
    }
    const auto ofLanes = [](Row row) { return std::min(std::min(row[0], row[1]), std::min(row[2], row[3])); };
    float center[3];
    // The second term is the negative of the highest value: from 2 to 10 gives (2 - -10) / 2 = 6.
    for (int axis = 0; axis < 3; ++axis)
        center[axis] = (ofLanes(low[axis]) - ofLanes(-high[axis])) / 2;
    QRTLeafBounds& bounds = block.bounds;
    bounds = {QRTMathPointf(center), 0, ofLanes(smallest), -ofLanes(-largest)};
    for (const QRTFourSpheres& four : block.spheres.GetFours()) {
        const Row x = four.x - center[0], y = four.y - center[1], z = four.z - center[2];
        const Row squared = x * x + y * y + z * z;
        // The farthest point of a sphere lies its radius beyond its centre. This is often less
        // than the corner of the box would give.
        for (int lane = 0; lane < 4; ++lane)
            bounds.outerRadius = std::max(bounds.outerRadius, std::sqrt(squared[lane]) + four.radius[lane]);
    }
}

bool IsWithinBounds(const QRTLeafBlock& block, std::uint32_t leaf)
{
    const float radius = block.spheres.GetRadius(leaf);
    const QRTLeafBounds& all = block.bounds;
    // Absent leaves fit into any bounds. The others must keep to the range of sizes as well as to
    // the outer sphere.
    return radius < 0 || (radius >= all.smallestRadius && radius <= all.largestRadius &&
                          all.center.DistanceTo(block.spheres.GetCenter(leaf)) + radius <= all.outerRadius);
}

} // namespace QRTInternal
