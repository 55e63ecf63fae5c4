#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "outlines/EdgeTable.h"
#include "outlines/QRTOutlineBuilder.h"
#include "outlines/SaddleEdge.h"
#include "threads/Unwritten.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>

class QRT3DBoundingGP;

namespace QRTInternal {

/// The edges of a body that its outline may show from somewhere, and what the surface does there: whether it bends or ends, and how
/// large it is round the edge.
class EdgeForms
{
public:
    struct Edge
    {
        std::uint32_t number; // the builder's
        const QRTMathPointf* ends[2];
        EdgeKind kind;
        QRTMathVectorf first, second; // of a sharp edge the first one belongs to the narrower triangle
        float radius;                 // where the surface is round. 0: elsewhere
        float width;                  // of the narrower triangle
        bool isTurned;                // the triangles turn against these normals
        bool partsFaces;
        bool isOfTube = false;
        bool hasSaddle = false;
        float bentRadius = 0;                   // of the bent tube that it runs across. 0: elsewhere
        std::optional<QRTMathVectorf> sag = {}; // towards the middle of the circle that it is a chord of

        QRTMathVectorf GetWay() const { return *ends[1] - *ends[0]; }
        bool IsSharp() const { return kind == EdgeKind::Sharp; }
        /// How far the wall of a hole lies behind its triangles, on the side with this normal.
        float GetHollow(const QRTMathVectorf& normal) const { return sag ? std::max(*sag * normal, 0.f) : 0; }
    };

    explicit EdgeForms(std::span<QRT3DBoundingGP* const> surfaces);

    std::span<const Edge> GetEdges() const { return _edges; }
    const SaddleEdge& GetSaddle(std::size_t edge) const { return _saddles[edge]; } ///< of one that has a saddle
    bool StandsOut(const Edge& edge) const { return edge.isTurned == _builder.TurnsInwards(); }

private:
    QRTOutlineBuilder _builder;
    Unwritten<Edge> _edges;
    Unwritten<SaddleEdge> _saddles; // of those that have one
};

} // namespace QRTInternal
