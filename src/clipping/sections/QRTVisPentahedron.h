#pragma once

#include "clipping/sections/QRTVisPolyhedron.h"
#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <array>
#include <cstdint>

class QRTVisTetrahedron;

/// A prism between two triangles. It is a piece of a cell that a section has cut, and is itself divided into cells at once. Faces 0
/// and 4 are the triangles. Faces 1 to 3 are the sides, along the edges (0, 1), (1, 2) and (2, 0) of the triangles.
class QRTVisPentahedron : public QRTVisPolyhedron
{
public:
    using Vertex = QRTVisPolyhedronVertex;

    static QRTVisPentahedron* Create(Vertex* const first[3], Vertex* const second[3]); ///< null: a vertex is missing
    /// Answers 0 when the two triangles touch, or when their vertices don't stand opposite each other in the same order.
    static int ComputeValidity(const Vertex* const first[3], const Vertex* const second[3]);

    int GetNumberOfVertices() const override { return 6; }
    double GetVolume() const override;
    /// 1 to 3: in the first triangle, 4 to 6: in the second, 0: no.
    int BelongToPolyhedron(const Vertex* vertex) const override;

    /// `base` is the triangle, 1 or 2; `rank` the vertex in it, 1 to 3.
    HRESULT GetPoint(int base, int rank, Vertex*& vertex) const;
    /// In their order round the face; the fourth of a triangle is null.
    HRESULT GetPointsFromFace(int face, Vertex* points[4]) const;
    HRESULT GetFaceFromPoints(const Vertex* const points[4], int& face) const;

    /// A side has four corners, so two cells lie on it, each with a triangle. The first triangle has the first two points of the face,
    /// the second one the other two.
    HRESULT GetSubdivisionTetrahedraFromFace(int face, Vertex* first[3], QRTVisTetrahedron*& ofFirst, Vertex* second[3],
                                             QRTVisTetrahedron*& ofSecond) const;
    /// An array of eight cells; places that aren't used are null.
    QRTVisTetrahedron* const* GetNewSubdivision() const { return _cells.data(); }

    /// Divides the prism into cells. Each side is divided along the diagonal that the cells beyond it have already. `faceLinks` are those
    /// with which the parent got the prism in SetNewSubdivision.
    HRESULT DivideInTetrahedron(const QRTVisTetrahedron* parent, const std::uint8_t faceLinks[5]);
    /// Divides the prism when the diagonals of its three sides are known: a1 and b1 are the ends of the first one, and so on. Where the
    /// result of a side is a failure, it has no diagonal yet. If the three run round the prism, a point is added in its middle.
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
