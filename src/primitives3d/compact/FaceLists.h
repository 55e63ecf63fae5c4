#pragma once

#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTViz3DFace.h"

/// How much a face holds.
struct QRTViz3DFace::Size
{
    std::uint32_t triangleCount = 0;
    std::uint32_t stripCount = 0, stripIndexCount = 0;
    std::uint32_t fanCount = 0, fanIndexCount = 0;
    bool withNormal = false;
    std::uint32_t indexType = QRTInternal::Index32;

    std::uint64_t GetIndexCount() const { return std::uint64_t{3} * triangleCount + stripIndexCount + fanIndexCount; }
    std::uint64_t GetBufferSize() const; ///< of the block
};

/// Where the parts of a face stand in its block; null and 0 for what is absent.
struct QRTViz3DFace::Lists
{
    float* normal = nullptr;
    std::uint32_t triangleCount = 0, stripCount = 0, fanCount = 0;
    std::uint32_t* placeOfFans = nullptr; // in bytes
    std::uint32_t *stripLengths = nullptr, *fanLengths = nullptr;
    void *triangles = nullptr, *strips = nullptr, *fans = nullptr;
    void* indices = nullptr; // all of them, in this order
    std::uint32_t indexType = QRTInternal::Index32;

    Size GetSize() const;
    QRTInternal::PackedIndices GetIndices() const { return {indices, indexType, GetSize().GetIndexCount()}; }
};
