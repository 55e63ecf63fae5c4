#pragma once

#include "foundation/QRTLeafContent.h"

#include <span>

class QRTGraphicAttributeSet;
class QRTViz3DEdge;
class QRTViz3DFace;
class QRTVizVertexBuffer;

namespace QRTInternal {

/// The pieces that stand for a body in shading. Flat faces need points of their own, with their normal. Small bodies get new points for all faces, so that a look is one piece; large ones share theirs.
class DrawnBody
{
public:
    /// In edit mode each has its own
    struct Face
    {
        QRTViz3DFace* face;
        const QRTGraphicAttributeSet* look;
        QRTVizVertexBuffer* points;
    };
    /// Those of its first face
    struct Edge
    {
        QRTViz3DEdge* edge;
        QRTVizVertexBuffer* points;
    };
    struct Content
    {
        std::span<const Face> faces;
        std::span<const Edge> edges;
        const QRTGraphicAttributeSet* edgeLook;
    };
    explicit DrawnBody(const Content&);
    DrawnBody(const DrawnBody&) = delete;
    DrawnBody& operator=(const DrawnBody&) = delete;
    ~DrawnBody();

    std::span<const QRTLeafPiece>
    GetPieces() const; ///< faces look by look, in the order in which looks appear, then the edges
    bool Refill(
        const Content&); ///< other geometry in the same pieces: who packed them need not be told. False: the looks differ
};

} // namespace QRTInternal
