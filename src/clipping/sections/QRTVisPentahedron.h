#pragma once

#include "clipping/sections/QRTVisPolyhedron.h"
#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <array>
#include <cstdint>

class QRTVisTetrahedron;

/// A prism between two triangles, a piece of a cell that is divided into cells at once. Faces 0 and 4 are the triangles, 1 to 3
/// the sides between edges (0, 1), (1, 2) and (2, 0) that join them.
class QRTVisPentahedron : public QRTVisPolyhedron
{
public:
    using Vertex = QRTVisPolyhedronVertex;

    static QRTVisPentahedron* Create(Vertex* const first[3], Vertex* const second[3]); ///< null: one is missing
    /// 0: they don't lie apart, or the vertices of the one don't stand beside those of the other.
    static int ComputeValidity(const Vertex* const first[3], const Vertex* const second[3]);

    int GetNumberOfVertices() const override { return 6; }
    double GetVolume() const override;
    int BelongToPolyhedron(const Vertex* vertex) const override; ///< 1 to 3 of the first triangle, 4 to 6 of the second

    HRESULT GetPoint(int base, int rank, Vertex*& vertex) const;  ///< both from 1
    HRESULT GetPointsFromFace(int face, Vertex* points[4]) const; ///< in a row; the fourth of a triangle is null
    HRESULT GetFaceFromPoints(const Vertex* const points[4], int& face) const;

    /// Sides are filled by two triangles: the first has the first two points of the face, the second the others.
    HRESULT GetSubdivisionTetrahedraFromFace(int face, Vertex* first[3], QRTVisTetrahedron*& ofFirst, Vertex* second[3],
                                             QRTVisTetrahedron*& ofSecond) const;
    QRTVisTetrahedron* const* GetNewSubdivision() const { return _cells.data(); } ///< eight, some null

    /// Along the diagonals that the cells beside it have already. The links are those with which the parent got the prism.
    HRESULT DivideInTetrahedron(const QRTVisTetrahedron* parent, const std::uint8_t faceLinks[5]);
    /// The ends of the diagonal of each side; a failure leaves it free. Three that run round the prism ask for a point in its
    /// middle.
    HRESULT DivideInTetrahedronWithNeighboursInfo(HRESULT first, HRESULT second, HRESULT third, const Vertex* a1,
                                                  const Vertex* b1, const Vertex* a2, const Vertex* b2,
                                                  const Vertex* a3, const Vertex* b3);

private:
    QRTVisPentahedron(Vertex* const first[3], Vertex* const second[3]);
    ~QRTVisPentahedron() override;

    void SetCells(const std::array<Vertex*, 4>* cells, int count);

    std::array<QRTRef<Vertex>, 6> _vertices; // the first triangle, then the second
    std::array<QRTVisTetrahedron*, 8> _cells{};
};
