/*
 * Walks along the part of an edge that borders a face and hands each side to a callback.
 * ForEachSide turns the edge's indices in the face into pairs of vertex numbers. ForEachRim builds
 * on it and adds the direction at both ends, from the edge's tangents if there is one for each
 * point and from the straight chord otherwise.
 */
#pragma once

#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

namespace QRTInternal {

/// The sides of the face's triangles that an edge covers: their vertices, and the place of the first one in the edge.
template <class Use>
void ForEachSide(QRTVizUV3DEdge& edge, const QRTVizUV3DFace& face, Use use)
{
    const void* indices;
    unsigned count, indexType;
    edge.GetIndicesInFace(&face, indices, count, indexType);
    const PackedIndices list(const_cast<void*>(indices), indexType, count);
    // Indices of an unpacked edge count floats, so they are divided by the floats of one vertex.
    const std::uint32_t step = edge.IsPacked() ? 1 : FloatsOfVertex;
    // Adding to i instead of subtracting from `count` keeps an empty list from wrapping.
    for (std::size_t i = 0; i + 1 < count; ++i)
        use(list.Get(i) / step, list.Get(i + 1) / step, i);
}

/// Also how they run. An edge without tangents is drawn from point to point.
template <class Use>
void ForEachRim(QRTVizUV3DEdge& edge, const QRTVizUV3DFace& face, QRTVizVertexBuffer& buffer,
                std::vector<float>& workRoom, Use use)
{
    const std::size_t size = edge.GetSize();
    unsigned tangentCount = 0, isNew = 0;
    workRoom.resize(Dimension * size);
    float* tangents = workRoom.data();
    const bool isCurve =
        SUCCEEDED(edge.ComputeTangents(tangents, tangentCount, isNew, &buffer, 0)) && tangentCount == size;
    // If ComputeTangents put an array of its own in `tangents`, this frees it on return, even if
    // the call failed.
    const std::unique_ptr<float[]> made(isNew ? tangents : nullptr);
    ForEachSide(edge, face, [&](std::uint32_t a, std::uint32_t b, std::size_t i) {
        if (std::max(a, b) >= buffer.GetNumberOfVertices())
            return;
        if (isCurve) {
            use(QRTVizUV3DFace::Rim{
                {a, b}, {QRTMathVectorf(tangents + Dimension * i), QRTMathVectorf(tangents + Dimension * (i + 1))}});
            return;
        }
        const float* const points = buffer.GetVertices();
        QRTMathVectorf chord = QRTMathPointf(points + Dimension * b) - QRTMathPointf(points + Dimension * a);
        chord.Normalize();
        use(QRTVizUV3DFace::Rim{{a, b}, {chord, chord}});
    });
}

} // namespace QRTInternal
