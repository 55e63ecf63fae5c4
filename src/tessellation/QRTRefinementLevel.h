#pragma once

#include "geometry/QRTGeomType.h"
#include "system/QRTRef.h"

#include <array>
#include <vector>

class QRT3DEdgeGP;
class QRT3DFaceGP;
class QRTGraphicPrimitive;
class QRTVizVertexBuffer;

/// One level of a body that another library refined, as stored primitives. QRTVizRefinementLevel is the packed form.
class QRTRefinementLevel
{
public:
    QRTRefinementLevel();
    QRTRefinementLevel(const QRTRefinementLevel& other); ///< with the buffer, the faces and the edges alone
    QRTRefinementLevel& operator=(const QRTRefinementLevel& other);
    virtual ~QRTRefinementLevel();

    void SetVertexBuffer(QRTVizVertexBuffer* buffer);
    QRTVizVertexBuffer* GetVertexBuffer() const;
    void Clear();

    // Each gets one more reference. Null primitives and kinds that do not exist are ignored.
    void AddFace(QRT3DFaceGP* face);
    void AddEdge(QRT3DEdgeGP* edge);
    void AddPrimitive(QRTGeomType type, QRTGraphicPrimitive* primitive);

    unsigned GetNbFaces() const { return static_cast<unsigned>(_faces.size()); }
    unsigned GetNbEdges() const { return static_cast<unsigned>(_edges.size()); }
    unsigned GetNbPrimitives(QRTGeomType type) const;
    QRT3DFaceGP* GetFace(unsigned i) const; ///< null out of range, as the next two
    QRT3DEdgeGP* GetEdge(unsigned i) const;
    QRTGraphicPrimitive* GetPrimitive(QRTGeomType type, unsigned i) const;

private:
    static constexpr int KindCount = QRTGeomFaces + 1;
    static bool IsKind(QRTGeomType type) { return type >= 0 && type < KindCount; }

    QRTRef<QRTVizVertexBuffer> _buffer;
    std::vector<QRTRef<QRT3DFaceGP>> _faces;
    std::vector<QRTRef<QRT3DEdgeGP>> _edges;
    std::array<std::vector<QRTRef<QRTGraphicPrimitive>>, KindCount> _primitives;
};
