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

/// A body in little memory: up to 15 sets of faces, edges, points and others, which share one vertex buffer. It may have coarser
/// faces for views from afar.
///
/// Clicks and paths name its primitives by a number. The faces come first, then the edges, the points and the others, each in the
/// order of their sets.
///
///     auto** const sets = new QRTVizPrimitiveSet* [2] {faces, edges};
///     auto* const part = new QRTVizVertexBufferRep(buffer, 2, sets); // the buffer gets a reference, the rest is taken over
///     part->SetBoundingElement(QRT3DBoundingSphere(middle, radius, 0));
///     bag->AddChild(*part);
///
/// View modes show it as they show other bodies, but points are seen only with QRTViewMode::Edges. After you have moved vertices,
/// call ResetStorage of the buffer, and SetBoundingElement if the part has grown.
class QRTVizVertexBufferRep : public QRT3DRep, private QRTVizVertexBuffer::Listener
{
    QRTDeclareClass(QRTVizVertexBufferRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRTVizVertexBufferRep() = default;
    /// Takes over the array of sets, and holds the buffer.
    QRTVizVertexBufferRep(QRTVizVertexBuffer* buffer, unsigned setCount, QRTVizPrimitiveSet** sets);
    QRTVizVertexBufferRep(const QRTVizVertexBufferRep&) = delete;
    QRTVizVertexBufferRep& operator=(const QRTVizVertexBufferRep&) = delete;
    ~QRTVizVertexBufferRep() override;
    static QRTVizVertexBufferRep* CreateRep();
    static QRTVizVertexBufferRep* CreateRep(QRTVizVertexBuffer* buffer, unsigned setCount, QRTVizPrimitiveSet** sets);

    QRTVizVertexBuffer* GetVertexBuffer() const { return _vertexBuffer; }
    unsigned GetNbSets() const { return _setCount; }
    QRTVizPrimitiveSet* GetSet(unsigned i) const { return i < _setCount && _sets ? _sets[i] : nullptr; }
    QRTVizPrimitiveSet* GetSet(QRTVizGeomType type) const; ///< the first set of this kind; null: there is none
    /// The set of the primitive with this number, which is the i-th there.
    QRTVizPrimitiveSet* FindSet(int number, unsigned& i) const;
    int GetAllocMode() const { return _ownsPrimitives; }
    void SetAllocMode(int owned); ///< 1: the rep owns its primitives

    float GetSag() const;
    void SetSag(float sag);

    // The coarser faces. Levels that don't exist answer null and 0
    unsigned NumberOfLODs() const;
    QRTViz3DFace* LODFace(unsigned i) const;
    const QRTGraphicAttributeSet* LODAttribute(unsigned i) const;
    float LODSag(unsigned i) const;

    /// The look whose colour covers most of the rep. Null: it has no faces.
    const QRTGraphicAttributeSet* DominantAttribute() const;
    QRTGraphicAttributeSet GetOutlineLook(bool areFacesLit) const; ///< how the outline of its faces looks

    void UpdateTextureCoordinates(QRTMappingOperator* mapping) override;
    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    bool GetLeafContent(QRTLeafContent& content) const override;
    std::vector<QRTLeafPiece> GetHeldFaces() const; ///< the faces that it has, even where the view shows finer ones

protected:
    bool GetContentOfSets(QRTLeafContent& content) const; ///< for derived reps that draw nothing but their sets
    /// Called before each drawing, so that derived reps can refine themselves.
    virtual HRESULT ActivateRefinement(QRTRender& render, int inside);
    /// Makes a face as the render shows it, to find its outline.
    virtual QRTRef<QRT3DFaceGP> MakeSurface(const QRTRender& render, QRTVizPrimitive& face) const;
    /// The two ends of each segment of an edge, as the render shows it.
    virtual std::vector<float> GetSides(const QRTRender& render, QRTViz3DEdge& edge) const;
    /// Gives flat faces vertices of their own, so that each can have its own texture coordinates at a border.
    virtual HRESULT Explode();

    /// Makes a buffer with copies of these vertices, and with room for texture coordinates. Null: there is no memory.
    QRTRef<QRTVizVertexBuffer> CopyVertices(const std::vector<unsigned>& sources) const;
    void SetVertexBuffer(QRTVizVertexBuffer* buffer);
    void SetSets(unsigned count, QRTVizPrimitiveSet** sets); ///< replaces the former sets
    void AddLOD(QRTViz3DFace* face, const QRTGraphicAttributeSet& attribute, float sag);
    void SwapGeometry(QRTVizVertexBufferRep& other);
    /// Takes the look of another rep, its bounds, and the numbers by which hosts find the part.
    void TakeLook(const QRT3DRep& source);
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
