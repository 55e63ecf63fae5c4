#pragma once

#include "geometry/QRTGeomType.h"

class QRT3DEdgeGP;
class QRT3DFaceGP;
class QRTGraphicPrimitive;
class QRTVizVertexBuffer;

/// One level of a body that another library refined, as stored primitives. QRTVizRefinementLevel is the packed form.
class QRTRefinementLevel
{
public:
    QRTRefinementLevel();
    QRTRefinementLevel(const QRTRefinementLevel&);
    QRTRefinementLevel& operator=(const QRTRefinementLevel&);
    virtual ~QRTRefinementLevel();
    void SetVertexBuffer(QRTVizVertexBuffer*);
    QRTVizVertexBuffer* GetVertexBuffer() const;
    void Clear();
    void AddFace(QRT3DFaceGP*);
    void AddEdge(QRT3DEdgeGP*);
    void AddPrimitive(QRTGeomType, QRTGraphicPrimitive*); ///< each counted
    unsigned GetNbFaces() const;
    unsigned GetNbEdges() const;
    unsigned GetNbPrimitives(QRTGeomType) const;
    QRT3DFaceGP* GetFace(unsigned) const;
    QRT3DEdgeGP* GetEdge(unsigned) const;
    QRTGraphicPrimitive* GetPrimitive(QRTGeomType, unsigned) const;
};
