#pragma once

#include <cstddef>
#include <span>
#include <vector>

class QRTStreamer;

namespace QRTInternal {

/// Outlines filled with triangles (4), strips (5) and fans (6), as the tessellation makes them and files keep them.
/// Indices count from 1. Where outlines cross, filling them adds points.
class PolygonGroups
{
public:
    void Fill(std::vector<float>& points, std::span<const int> contourSizes,
              int option); ///< 0: polygons. Without a tessellation: none
    bool Read(QRTStreamer& streamer, std::size_t pointCount, bool sizesFirst); ///< false: damaged, and empty
    void Write(QRTStreamer& streamer, bool sizesFirst) const;
    int GetLargestIndex() const; ///< 0: none

    std::vector<int> types, sizes, indices;
};

} // namespace QRTInternal
