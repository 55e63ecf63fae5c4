#pragma once

#include "clipping/sections/QRTVisPolyhedron.h"
#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <array>

/// A cell of the partition. It holds its vertices, not its neighbours. Face i lies opposite vertex i.
class QRTVisTetrahedron : public QRTVisPolyhedron
{
public:
    using Vertex = QRTVisPolyhedronVertex;

    /// Null: a vertex is missing, or stands twice.
    static QRTVisTetrahedron* Create(Vertex* a, Vertex* b, Vertex* c, Vertex* d);
    static QRTVisTetrahedron* Create(Vertex* const vertices[4]);
    static int ComputeValidity(const Vertex* const vertices[4]); ///< 0: one is missing, or two hardly lie apart
    int IsValid() const { return ComputeValidity(_vertices.data()); }

    int GetNumberOfVertices() const override { return 4; }
    double GetVolume() const override;
    int BelongToPolyhedron(const Vertex* vertex) const override; ///< 1, 2, 4 or 8

    Vertex* GetVertex(int i, HRESULT& result) const;
    Vertex* const* GetVertices() const { return _vertices.data(); }
    HRESULT GetOthersVertices(int face, Vertex* others[3]) const;
    HRESULT GetOthersVertices(const Vertex* vertex, Vertex* others[3]) const;
    HRESULT GetFaceNumFromVertices(const Vertex* a, const Vertex* b, const Vertex* c, int& face) const; ///< -1: none
    HRESULT GetFaceNumFromVertices(const Vertex* const vertices[3], int& face) const
    {
        return GetFaceNumFromVertices(vertices[0], vertices[1], vertices[2], face);
    }
    int IsAdjacentToVertex(const Vertex* vertex) const { return BelongToPolyhedron(vertex) != 0; }
    int IsAdjacentToEdge(const Vertex* from, const Vertex* to) const;

    HRESULT GetAdjacentTetrahedron(int face, QRTVisTetrahedron*& neighbour) const; ///< null: the partition ends there
    HRESULT SetAdjacentTetrahedron(int face, QRTVisTetrahedron* neighbour);
    QRTVisTetrahedron* GetAdjacentTetrahedronFromFace(int face) const;
    QRTVisTetrahedron* GetAdjacentTetrahedronFromOppositeVertex(const Vertex* vertex) const;
    unsigned GetNumberOfNeighbour() const;

    HRESULT SetZoneNum(int zone);
    HRESULT GetZoneNum(int& zone) const; ///< negative: none
    int IsZoneNumDefined() const { return _zone >= 0; }

private:
    explicit QRTVisTetrahedron(Vertex* const vertices[4]);
    ~QRTVisTetrahedron() override;

    std::array<Vertex*, 4> _vertices;
    std::array<QRTVisTetrahedron*, 4> _neighbours{};
    int _zone = -1;
};
