#pragma once

#include "primitives3d/compact/QRTVizPrimitiveSet.h"

#include <array>
#include <vector>

class QRTViz3DEdge;
class QRTViz3DFace;
class QRTVizVertexBuffer;

/// One level of refinement of a tessellated surface: a vertex buffer with its faces, edges and other primitives. Whoever
/// adds primitives goes on owning them, until Clear is asked to end them.
class QRTVizRefinementLevel
{
    friend class QRTDmuAccess;

public:
    QRTVizRefinementLevel() = default;
    QRTVizRefinementLevel(const QRTVizRefinementLevel& other); ///< with the buffer, the faces and the edges alone
    QRTVizRefinementLevel& operator=(const QRTVizRefinementLevel& other);
    virtual ~QRTVizRefinementLevel();

    void SetVertexBuffer(QRTVizVertexBuffer* buffer); ///< adds a reference, also to the one that is held already
    QRTVizVertexBuffer* GetVertexBuffer() const { return _vertexBuffer; }

    // Null primitives and kinds that do not exist are ignored.
    void AddFace(QRTViz3DFace* face);
    void AddEdge(QRTViz3DEdge* edge);
    void AddPrimitive(QRTVizGeomType type, QRTVizPrimitive* primitive);

    unsigned GetNbFaces() const { return GetNbPrimitives(QRTVizFaces); }
    unsigned GetNbEdges() const { return GetNbPrimitives(QRTVizEdges); }
    unsigned GetNbPrimitives(QRTVizGeomType type) const;
    QRTViz3DFace* GetFace(unsigned i) const; ///< null out of range, as the next two
    QRTViz3DEdge* GetEdge(unsigned i) const;
    QRTVizPrimitive* GetPrimitive(QRTVizGeomType type, unsigned i) const;

    void Clear(int destroy); ///< forgets the buffer, the faces and the edges; the other primitives stay

private:
    using Primitives = std::vector<QRTVizPrimitive*>;

    QRTVizVertexBuffer* _vertexBuffer = nullptr;
    std::array<Primitives, QRTVizNoGeomType> _primitives;
};
