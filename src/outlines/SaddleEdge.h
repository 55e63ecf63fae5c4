#pragma once

#include "mathematics/QRTMathVector.h"

#include <array>
#include <optional>

namespace QRTInternal {

/// How a smooth surface bends at the edge between two of its triangles, where it is a saddle: blades are, and the inner sides of
/// bent tubes. There triangles make steps along the outline that the surface doesn't have, right before where it goes on.
///
/// The surface turns away from the eye once on each way along the sight. So an end of the edge lies on the outline where the surface
/// does so beside it, no farther off than the next edges. Elsewhere the edge shows only before what lies deeper than such a step.
struct SaddleEdge
{
    using Pair = std::array<QRTMathVectorf, 2>;

    // The frame of the edge: its way, which is that of first ^ second normal, and aside from it, to the second triangle
    float along, twist; ///< how far the normal turns over half of the edge, along its way and aside
    float across;       ///< how far it turns over the width of a triangle, aside
    float width;        ///< that width, in halves of the edge
    float step;         ///< the deepest one that triangles make
    float leastStep;    ///< enough where faces don't step back

    /// Of an edge that runs that way. Normals point out of the bend, middles are those of the triangles. `atEnds`: the surface's
    /// normals there, or 0 where nobody knows. None: the surface is no saddle there.
    static std::optional<SaddleEdge> Find(const Pair& ends, Pair atEnds, const Pair& normals, const Pair& middles);
    /// Of an edge in a hollow of a solid: the outline runs nowhere near. It or its triangles are so large; `leastSize`: … across it,
    /// in a cavity.
    static SaddleEdge MakeHollow(float size, float leastSize)
    {
        return {0, 0, -1, 1, Deepest * size, Deepest * leastSize};
    }

private:
    static constexpr float Deepest = 2; // edges or widths
};

} // namespace QRTInternal
