#pragma once

#include "clipping/sections/QRTVisPolyhedron.h"
#include "system/QRTCollection.h"
#include "system/QRTRef.h"
#include "system/QRTResult.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>

class QRTMathPlane;
class QRTVisClippingGeom;
class QRTVisPentahedron;

enum QRTVisTetrahedronSubdivisionType : std::int32_t {
    QRTNotDivided,
    QRTTwoTetrahedra,
    QRTThreeTetrahedra,
    QRTTetrahedronAndPrism,
    QRTTwoPrisms,
    QRTDividedOtherwise
};

/// A cell of the partition. It has references of its vertices, but none of its neighbours. Face i lies opposite vertex i. Edges 0 to 5
/// join the vertices (0, 1), (0, 2), (0, 3), (1, 2), (1, 3) and (2, 3).
class QRTVisTetrahedron : public QRTVisPolyhedron
{
public:
    using Vertex = QRTVisPolyhedronVertex;

    /// Null: a vertex is missing, or stands twice.
    static QRTVisTetrahedron* Create(Vertex* a, Vertex* b, Vertex* c, Vertex* d);
    static QRTVisTetrahedron* Create(Vertex* const vertices[4]);
    /// 0: a vertex is missing, or two lie in almost the same place.
    static int ComputeValidity(const Vertex* const vertices[4]);
    /// Also sets `edges`: 0 for each one that is too short, or else for the shortest.
    int ComputeValidity(int edges[6]) const;

    // A new cell is valid if its vertices lie apart. A removed cell can't become valid again.
    int IsValid() const { return _state == Valid; }
    int IsRemoved() const { return _state == Removed; }
    void SetValid() { _state = _state == Invalid ? Valid : _state; }
    void SetInvalid() { _state = _state == Valid ? Invalid : _state; }
    void SetInvalidAndRemoved() { _state = Removed; }

    int GetNumberOfVertices() const override { return 4; }
    double GetVolume() const override;
    int BelongToPolyhedron(const Vertex* vertex) const override; ///< 1, 2, 4 or 8 for vertex 0, 1, 2 or 3; 0: no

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
    void ReplacePoint(const Vertex* former, Vertex* next);

    HRESULT GetAdjacentTetrahedron(int face, QRTVisTetrahedron*& neighbour) const; ///< null: the partition ends there
    HRESULT SetAdjacentTetrahedron(int face, QRTVisTetrahedron* neighbour);
    QRTVisTetrahedron* GetAdjacentTetrahedronFromFace(int face) const;
    QRTVisTetrahedron* GetAdjacentTetrahedronFromOppositeVertex(const Vertex* vertex) const;
    void ReplaceAdjacentTetrahedron(const QRTVisTetrahedron* former, QRTVisTetrahedron* next);
    unsigned GetNumberOfNeighbour() const;

    HRESULT SetZoneNum(int zone);
    HRESULT GetZoneNum(int& zone) const; ///< negative: none
    int IsZoneNumDefined() const { return _zone >= 0; }

    // --- While a section divides cells ----------------------------------------------------------------------------------
    // First call InitForSubdivision of all cells, or the other functions fail. Then cut each cell and give it its pieces. At the end
    // ComputeNeighbourForChildren of each cell joins its pieces with those of its neighbours.

    void InitForSubdivision();
    int IsTested() const; ///< -1: InitForSubdivision wasn't called
    void SetTested();
    void UnsetTested();

    enum PlaneCut : std::int32_t {
        CutFailed = -1,
        NotCut,
        ThreeEdges,
        FourEdges,
        TwoEdgesOneVertex,
        OneEdgeTwoVertices,
        LiesInSection,
        BesideSection ///< the plane meets the cell where the section has ended
    };
    /// Cuts the cell by the plane of a section. `edges` are the numbers of the edges that it cuts, counted from 1, `points` the places
    /// where it does, and `onPlane` the vertices that lie on it. Cells that share an edge share its new point, too. Release the points.
    int IntersectWithPlane(const QRTVisClippingGeom* geom, const QRTMathPlane& plane, int geometry, int section,
                           Vertex* points[4], int edges[4], int onPlane[4]);
    /// The same for a cell at the border of the section: it is cut only where its neighbours were. `computed` is 1 if other points had
    /// to be computed.
    int IntersectWithPlaneForLimitrophTetrahedron(const QRTVisClippingGeom* geom, const QRTMathPlane& plane,
                                                  int geometry, int section, Vertex* points[4], int edges[4],
                                                  int onPlane[4], int& computed);

    static constexpr std::uint8_t InsideParent = 255;
    /// Adds a piece of this cell. `faceLinks` tell on which face of the cell each face of the piece lies, or InsideParent. A cell has up
    /// to three pieces, of which two may be prisms.
    HRESULT SetNewSubdivision(QRTVisTetrahedron* piece, const std::uint8_t faceLinks[4]);
    HRESULT SetNewSubdivision(QRTVisPentahedron* piece, const std::uint8_t faceLinks[5]);
    virtual HRESULT GetNewSubdivision(QRTVisPolyhedron* pieces[3]) const;
    QRTVisTetrahedronSubdivisionType GetSubdivisionType() const;
    HRESULT ComputeNeighbourForChildren();

    // --- While zones are found ------------------------------------------------------------------------------------------
    // These tell on which sections each face lies. Call InitForFullZoneComputing first.

    enum FaceState : std::int32_t { FaceUndecided, FaceFree, FaceOnSections };
    void InitForFullZoneComputing();
    void EmptyForFullZoneComputing();
    int IsAdded() const; ///< -1: InitForFullZoneComputing wasn't called
    void SetAdded();
    HRESULT AddGeomAndSectionNumToFace(int face, int geometry, int section);
    HRESULT GetGeomAndSectionNumForFace(int face, QRTRawCollint& geometries, QRTRawCollint& sections) const;
    /// Replaces the sections of the face. Its state isn't FaceUndecided any more.
    HRESULT SetGeomAndSectionNumToFaceAsDone(const Vertex* const vertices[3], const QRTRawCollint& geometries,
                                             const QRTRawCollint& sections);
    void SetGeomAndSectionNumToFaceAsDone(int face, int state);
    void GetGeomAndSectionNumToFaceAsDone(int face, int& state) const;

private:
    enum State : std::uint8_t { Invalid, Valid, Removed };
    struct Subdivision;
    struct FullZone;
    struct Cut;

    explicit QRTVisTetrahedron(Vertex* const vertices[4]);
    ~QRTVisTetrahedron() override;

    int Intersect(Cut& cut, int* computed);
    static int FindShape(Cut& cut);
    bool CutEdge(Cut& cut, int edge) const;
    void Share(int edge, Vertex& point);
    HRESULT AddPiece(QRTVisPolyhedron* piece, std::span<const std::uint8_t> faceLinks, int most);

    std::array<Vertex*, 4> _vertices;
    std::array<QRTVisTetrahedron*, 4> _neighbours{};
    int _zone = -1;
    State _state;
    std::unique_ptr<Subdivision> _subdivision;
    std::unique_ptr<FullZone> _fullZone;
};
