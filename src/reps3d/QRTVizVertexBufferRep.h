#pragma once

#include "primitives3d/compact/QRTVizPrimitiveSet.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRT3DRep.h"
#include "system/QRTRef.h"

#include <atomic>
#include <memory>
#include <vector>

class QRT3DFaceGP;
class QRTViz3DEdge;
class QRTViz3DFace;
struct QRTLeafPiece;
namespace QRTInternal {
class DrawnBody;
} // namespace QRTInternal

/// Tessellated geometry that is packed all through: up to 15 sets of faces, edges, points and others over one vertex
/// buffer. It may have coarser faces for small sizes on the screen.
///
/// For paths and picks its primitives are numbered through: the faces, then the edges, the points and the others, each in
/// the order of their sets.
///
///     auto** const sets = new QRTVizPrimitiveSet* [2] {faces, edges};
///     auto* const part = new QRTVizVertexBufferRep(buffer, 2, sets); // the buffer gets a reference, the rest is taken over
///     part->SetBoundingElement(QRT3DBoundingSphere(middle, radius, 0));
///     bag->AddChild(*part);
///
/// It follows the view modes, as bodies do, but points show with QRTViewMode::Edges alone. Who moves vertices calls
/// ResetStorage of the buffer, and SetBoundingElement where the part grows.
class QRTVizVertexBufferRep : public QRT3DRep, private QRTVizVertexBuffer::Listener
{
    QRTDeclareClass(QRTVizVertexBufferRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRTVizVertexBufferRep() = default;
    /// The array of sets becomes the rep's; the buffer gets a reference.
    QRTVizVertexBufferRep(QRTVizVertexBuffer* buffer, unsigned setCount, QRTVizPrimitiveSet** sets);
    QRTVizVertexBufferRep(const QRTVizVertexBufferRep&) = delete;
    QRTVizVertexBufferRep& operator=(const QRTVizVertexBufferRep&) = delete;
    ~QRTVizVertexBufferRep() override;
    static QRTVizVertexBufferRep* CreateRep();
    static QRTVizVertexBufferRep* CreateRep(QRTVizVertexBuffer* buffer, unsigned setCount, QRTVizPrimitiveSet** sets);

    QRTVizVertexBuffer* GetVertexBuffer() const { return _vertexBuffer; }
    unsigned GetNbSets() const { return _setCount; }
    QRTVizPrimitiveSet* GetSet(unsigned i) const { return i < _setCount && _sets ? _sets[i] : nullptr; }
    QRTVizPrimitiveSet* GetSet(QRTVizGeomType type) const;      ///< the first of this kind, or null
    QRTVizPrimitiveSet* FindSet(int number, unsigned& i) const; ///< of the primitive with this number, its i-th
    int GetAllocMode() const { return _ownsPrimitives; }
    void SetAllocMode(int owned); ///< 1: the primitives end with the rep

    float GetSag() const;
    void SetSag(float sag);

    // Coarser faces; null and 0 out of range
    unsigned NumberOfLODs() const;
    QRTViz3DFace* LODFace(unsigned i) const;
    const QRTGraphicAttributeSet* LODAttribute(unsigned i) const;
    float LODSag(unsigned i) const;

    /// The look that stands for the whole rep: of the colour that covers most. Null without faces.
    const QRTGraphicAttributeSet* DominantAttribute() const;
    QRTGraphicAttributeSet GetOutlineLook(bool areFacesLit) const; ///< of one with faces

    void UpdateTextureCoordinates(QRTMappingOperator* mapping) override;
    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    bool GetLeafContent(QRTLeafContent& content) const override;
    std::vector<QRTLeafPiece> GetHeldFaces() const; ///< as they are, also where the view shows finer ones

protected:
    bool GetContentOfSets(QRTLeafContent& content) const; ///< for reps that draw nothing else
    /// Comes before every drawing, for reps that can refine themselves.
    virtual HRESULT ActivateRefinement(QRTRender& render, int inside);
    /// A face as the render shows it, for its outline.
    virtual QRTRef<QRT3DFaceGP> MakeSurface(const QRTRender& render, QRTVizPrimitive& face) const;
    /// Both ends of each side of an edge as the render shows it.
    virtual std::vector<float> GetSides(const QRTRender& render, QRTViz3DEdge& edge) const;
    /// Gives flat faces vertices of their own, so that texture coordinates need not go on across their borders.
    virtual HRESULT Explode();

    /// A buffer with a copy of each of these vertices, and room for texture coordinates. Null: no memory.
    QRTRef<QRTVizVertexBuffer> CopyVertices(const std::vector<unsigned>& sources) const;
    void SetVertexBuffer(QRTVizVertexBuffer* buffer);
    void SetSets(unsigned count, QRTVizPrimitiveSet** sets); ///< in place of the former ones
    void AddLOD(QRTViz3DFace* face, const QRTGraphicAttributeSet& attribute, float sag);
    void SwapGeometry(QRTVizVertexBufferRep& other);
    void TakeLook(const QRT3DRep& source); ///< also its bounds, and what finds the part again
    /// In views that show edges. Those over faces have the colour of edges, all others that of the faces.
    QRTGraphicAttributeSet GetEdgeLook(const QRTVizPrimitiveSet& set, unsigned i, bool areOverFaces,
                                       const QRTGraphicAttributeSet* ofFaces) const;
    bool IsExploded() const { return _isExploded; }
    void SetExploded() { _isExploded = true; }

private:
    struct Levels // of detail; the rep's own sag comes first
    {
        std::vector<QRTViz3DFace*> faces;
        std::vector<QRTGraphicAttributeSet> attributes;
        std::vector<float> sags;
    };
    class Drawing;

    void ContentChanged();
    void VerticesChanged() override;
    QRTInternal::DrawnBody MakeDrawn(bool areFacesLit) const;
    const QRTInternal::DrawnBody& GetDrawn(bool areFacesLit) const;
    const QRTInternal::DrawnBody& GetOutline(bool areFacesLit, bool showsEdges,
                                             bool takesLineType) const; ///< see QRTLeafContent

    static constexpr unsigned MostSets = 15, MostLevels = 255;

    void ClearSets();
    void CheckSets();
    int GetFirstNumber(const QRTVizPrimitiveSet& set) const;

    QRTVizVertexBuffer* _vertexBuffer = nullptr;
    QRTVizPrimitiveSet** _sets = nullptr;
    std::unique_ptr<Levels> _levels;
    mutable const QRTGraphicAttributeSet* _dominantAttribute = nullptr; // in a set; null: not computed yet
    /// Own; see DrawnBody::Get: without light, with lit faces, and the outlines of both.
    mutable std::atomic<QRTInternal::DrawnBody*> _drawn[4] = {};
    std::shared_ptr<QRTInternal::DrawnBody> _shownOutline; // of refined faces; the next frame often has the same
    float _sag = 0;
    std::uint8_t _setCount = 0;
    bool _ownsPrimitives = true;
    bool _isExploded = false;
};
