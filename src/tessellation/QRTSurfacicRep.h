#pragma once

#include "geometry/QRTGeomType.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "reps3d/QRT3DGeomRep.h"
#include "system/QRTResult.h"

#include <atomic>
#include <memory>
#include <vector>

class QRT3DBagRep;
class QRT3DEdgeGP;
class QRT3DFaceGP;
class QRT3DFixedArrowGP;
class QRT3DLineGP;
class QRTGeomGPSet;
class QRTGraphicPrimitive;
struct QRTLeafContent;
class QRTMappingOperator;
class QRTModelIdentificator;
class QRTOutlineBuilder;
class QRTRender;
class QRTRepPath;
class QRTVizVertexBuffer;

namespace QRTInternal {
class DrawnBody;
}

/// A body made of triangles: faces, each with a look of its own, and edges, all with one look. It may also have coarser levels
/// for views from afar, and lines along its surfaces. MakeBody in examples/part makes one of a modeller's faces, or of a mesh.
///
/// All faces usually stand over one vertex buffer, which the body shares with them. Whoever changes a face's geometry asks
/// for edit mode first, also for a new body: then each face has a buffer of its own, and every frame shows what was written
/// there before ResetStorage of the buffer, until SetEditMode(0) joins them again.
///
/// Edges have a plain look at first, which shows them in front of everything: SetGeomEdgesAttribut gives them one of
/// QRTGraphicAttributeSet::LineType. The outlines of a body without edges, such as an O-ring, take it too. Views
/// without hidden lines show nothing else of such a body; of the same faces in a QRT3DCustomRep they show the sharp edges too.
/// Border, sharp and smooth edges that were added without a look are like the body's other edges, or 2 thick where it has none. With
/// HidingFaces, and with Edges alone, they have the colour of the faces: light bodies on white paper need a look for them.
///
///     auto* const body = new QRTSurfacicRep;
///     body->AddGeomFace(face, new QRTGraphicAttributeSet(look));
///     body->AddGeomEdge(edge);
///     body->SetGeomEdgesAttribut(lineLook);
///     body->AddBoundingElement({QRTMathPointf(face->GetSphereCenter()), face->GetSphereRadius(), 0});
///
/// A body shows only after AddBoundingElement told where it is. Call it for each face, in their
/// order: the body makes one sphere of them that fits.
///
/// Elements, looks and levels that are added belong to the body, also when it refuses them. A part that stands in an
/// assembly a thousand times is one body under a thousand bags.
class QRTSurfacicRep : public QRT3DGeomRep
{
    QRTDeclareClass(QRTSurfacicRep, QRT3DGeomRep)
    friend class QRTDmuAccess;

public:
    QRTSurfacicRep();
    explicit QRTSurfacicRep(QRTModelIdentificator&, void* controller = nullptr);
    QRTSurfacicRep(const QRTSurfacicRep&) = delete;
    QRTSurfacicRep& operator=(const QRTSurfacicRep&) = delete;
    ~QRTSurfacicRep() override;
    static QRTSurfacicRep* CreateRep();

    /// Elements are numbered through: faces, edges, then those of each set. Walks, picks, paths and files ask here. Group g
    /// of isoparametric lines has the number GetElementCount() + g.
    struct Element
    {
        enum Kind { Nothing, Face, Edge, OfSet, Iso } kind;
        int i;
        QRTGeomGPSet* set;
    };
    Element FindElement(int number) const;
    int GetElementCount() const;
    QRTGraphicPrimitive* GetGeomElement(int number) override;
    int GetGeomIndex(const QRTGraphicPrimitive*) const override;
    /// In place of the former one, with its look. Edges of a face go along to one that has their points. All others stay with
    /// the former face, and end with the next SetEditMode(0) or in a file, unless their SetBoundingGPs names the new one.
    virtual void SetGeomElement(int number, QRTGraphicPrimitive*);
    int GetGPDimension(int number) const;                                       ///< -1: there is no such element
    virtual const QRTGraphicAttributeSet* GetGraphicAttribut(int number) const; ///< null: there is no such element
    virtual HRESULT GetGraphicAttribut(int number, QRTGraphicAttributeSet&) const;
    virtual HRESULT SetGraphicAttribut(int number, const QRTGraphicAttributeSet&);

    // By kind
    int GeomNumberOfFaces() const override;
    QRT3DFaceGP* GeomFace(int) const override;
    int GeomNumberOfEdges() const override;
    QRT3DEdgeGP* GeomEdge(int) const override;
    int GeomNumberOfElt(QRTGeomType) const override;
    QRTGraphicPrimitive* GeomElt(QRTGeomType, int) const override;
    int GeomNumberOfIsos() const override;
    QRT3DLineGP** GeomIso(int, int* count) const override;
    HRESULT AddGeomFace(QRT3DFaceGP*, QRTGraphicAttributeSet*) override;
    HRESULT AddGeomEdge(QRT3DEdgeGP*) override;
    HRESULT AddGeomIso(QRT3DLineGP**, QRTGraphicAttributeSet*, int count) override;
    HRESULT AddGeomElt(QRTGeomType, QRTGraphicPrimitive*, QRTGraphicAttributeSet*) override;
    HRESULT ReplaceGeomElt(QRTGeomType, QRTGraphicPrimitive*, int) override;
    virtual QRTGeomGPSet* GetGeomGPSet() const;
    virtual HRESULT SetGeomGPSet(QRTGeomGPSet*); ///< the former one is yours to end
    int IsSurfacic() const override;

    // Looks. Whether they are hidden says the body alone: its faces and edges come and go with it
    const QRTGraphicAttributeSet* GeomFaceAttribut(int) const override;
    const QRTGraphicAttributeSet* GeomEdgeAttributes() const override;
    const QRTGraphicAttributeSet* GeomEltAttribut(QRTGeomType) const override;
    const QRTGraphicAttributeSet* GeomEltAttribut(QRTGeomType, int) const override;
    const QRTGraphicAttributeSet* GeomIsoAttribut(int) const override;
    const QRTGraphicAttributeSet* DominantAttribute() const;
    /// Of all faces that look otherwise, as the side of one square: what has one look can stand for the body where that can't
    /// be seen.
    float GetSizeOfOtherLooks(const QRTGraphicAttributeSet& look) const;
    HRESULT GetGeomFaceAttribut(int, QRTGraphicAttributeSet&) const override;
    HRESULT SetGeomFaceAttribut(int, const QRTGraphicAttributeSet&) override;
    HRESULT GetGeomEdgesAttribut(QRTGraphicAttributeSet&) const override;
    QRTGraphicAttributeSet GetLineLook(bool areFacesLit) const; ///< of its edges, or of its outlines if it has none
    HRESULT SetGeomEdgesAttribut(const QRTGraphicAttributeSet&) override;
    HRESULT GetGeomEltAttribut(QRTGeomType, int, QRTGraphicAttributeSet&) const override;
    HRESULT SetGeomEltAttribut(QRTGeomType, const QRTGraphicAttributeSet&) override;
    HRESULT SetGeomEltAttribut(QRTGeomType, int, const QRTGraphicAttributeSet&) override;
    /// Of a kind of edges, as far as it follows from the body alone: black, when a view has to choose the colour.
    QRTGraphicAttributeSet GetLookOfSet(QRTGeomType, bool* hasColor = nullptr) const;
    HRESULT GetGeomIsoAttribut(int, QRTGraphicAttributeSet&) const override;
    HRESULT SetGeomIsoAttribut(int, const QRTGraphicAttributeSet&) override;
    QRTGraphicAttributeSet GeomDrawingEdgeAttribute(
        QRTRender&, QRTGeomType,
        const QRTGraphicAttributeSet** dominant = nullptr) const; ///< dominant: kept between the calls of a walk
    static const QRTGraphicAttributeSet& GetBorderEdgeAttributeSet();
    static void SetBorderEdgeAttributeSet(const QRTGraphicAttributeSet&);
    static void SetBorderEdgeMode(int);
    static void setArrowGP(QRT3DFixedArrowGP*); ///< the library ends it

    // Levels, by rising sag
    int NumberOfLODs() const override;
    QRT3DFaceGP* LODFace(int) const override;
    float LODSag(int) const override;
    const QRTGraphicAttributeSet* LODFaceAttribut(int) const override;
    HRESULT GetLODFaceAttribut(int, QRTGraphicAttributeSet&) const override;
    HRESULT SetLODFaceAttribut(int, const QRTGraphicAttributeSet&) override;
    HRESULT AddLOD(QRT3DFaceGP*, QRTGraphicAttributeSet*, float sag);
    void CleanLODs();

    // Geometry
    QRTVizVertexBuffer* GetVertexBuffer() const override;
    void SetVertexBuffer(QRTVizVertexBuffer*); ///< null while each face has its own
    float* GetVertices() const;
    float* GetNormals() const;
    int GetNumberOfVertices() const;
    int GetNumberOfNormals() const; ///< counts floats: three for each normal
    /// Whether each face has a buffer of its own. Those of a new body do, yet what is written there shows only after SetEditMode(1).
    /// SetEditMode(0) makes vertices that are equal then one, for good, and numbers them anew: read them again before you write. Where
    /// some may meet for a while, as in folded cloth, stay in edit mode.
    int EditMode() const;
    HRESULT SetEditMode(int on);
    bool IsEdited() const { return _isEdited; } ///< its faces don't know how far they reach
    void GroupFaces(float** vertices, int* vertexFloats, float** normals, int* normalFloats, int** triangles,
                    int* triangleCount, int** strips, int* stripCount, int** stripLengths, int** fans, int* fanCount,
                    int** fanLengths, float** textures) const;
    void UpdateTextureCoordinates(QRTMappingOperator*) override;
    int IsUVMeshToCompute() override;
    QRTOutlineBuilder* GetOutlineBuilder() override;
    void AddBoundingElement(const QRT3DBoundingSphere& bounds) override;
    void ComputeBoundingElement(int space) override;

    void DrawShading(QRTRender&, int inside) override;
    void DrawPath(QRTRender&, int inside, QRTRepPath&) override;
    bool GetLeafContent(QRTLeafContent&) const override;

private:
    using Look = std::unique_ptr<QRTGraphicAttributeSet>;
    struct FaceOfBody
    {
        QRT3DFaceGP* face;
        Look look;
    };
    struct IsoGroup
    {
        QRT3DLineGP** lines;
        int count;
        Look look;
    };
    struct Level
    {
        QRT3DFaceGP* face;
        Look look;
        float sag;
    };
    struct EdgeOfFace
    {
        const void* face;
        QRT3DEdgeGP* edge;
    };
    const std::vector<EdgeOfFace>& GetEdgesOfFaces() const;
    class Drawing;

    void ReplaceFace(int i, QRT3DFaceGP* face);
    HRESULT ExplodeGeometry();
    HRESULT StripGeometry();
    template <class Use>
    void ForEachEdge(Use use) const; ///< use(number, edge): those of the sets too
    bool HasTransparentFace() const;
    void GeometryChanged();
    void LookChanged(); ///< of the elements
    struct EdgeLooks;
    EdgeLooks GetEdgeLooks(bool areFacesLit, bool areAlike) const;
    /// Each is made when a view shows it.
    enum class DrawnPart : std::uint8_t { FacesWithEdges, Edges, EdgesAlike, Outline, Count };
    QRTInternal::DrawnBody MakeDrawn(DrawnPart part) const;
    const QRTInternal::DrawnBody& GetDrawn(DrawnPart part) const;
    const QRTInternal::DrawnBody& GetOutline(const QRTGraphicAttributeSet& look, bool showsEdges,
                                             bool takesLineType) const; ///< see QRTLeafContent

    std::vector<FaceOfBody> _faces;
    std::vector<QRT3DEdgeGP*> _edges;
    QRTGraphicAttributeSet _edgesLook;
    std::vector<IsoGroup> _isos;
    std::vector<Level> _levels;
    QRTGeomGPSet* _sets = nullptr;
    std::unique_ptr<QRTOutlineBuilder> _outlineBuilder;
    mutable std::atomic<QRTInternal::DrawnBody*> _drawn[static_cast<std::size_t>(DrawnPart::Count)] =
        {};                                      // own; see DrawnBody::Get
    QRTVizVertexBuffer* _vertexBuffer = nullptr; // counted
    mutable std::atomic<int> _dominantFace = -1; // whose look stands for the body; -1: not computed yet
    mutable std::atomic<int> _hasGlass = -1;     // whether one sees through a face; the same
    mutable std::atomic<const std::vector<EdgeOfFace>*> _edgesOfFaces =
        nullptr;            // own, by the faces; null: nobody asked
    bool _isEdited = false; // somebody writes into the buffers of its faces
};

/// Fills a bag with a cube of tubes, to measure how many triangles a machine draws. `parts`: 4 the discs at their ends, 2
/// their sides. With strips each has up to so many triangles, else they stand alone.
HRESULT QRTTestTrianglesPerfo(QRT3DBagRep* bag, int capResolution, int stripLength, int tubeResolution,
                              int tubeStripLength, int gridSize, int parts, int useStrips);
