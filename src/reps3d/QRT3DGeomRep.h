/*
 * Keeps the exactness of a body and a pointer to its identificators, and otherwise answers as a
 * body without elements would. Derived classes override the groups that fit their body: faces,
 * edges, isos, coarser faces or elements by kind. A group belongs together, since a caller takes
 * the count first and then asks by index, so a count without its access function leads to null
 * elements.
 */
#pragma once

#include "geometry/QRTGeomType.h"
#include "reps3d/QRT3DRep.h"
#include "system/QRTResult.h"

// Names are enough here because the header only passes pointers. Code that releases a face or
// hands it on as a QRTGraphicPrimitive needs the full class.
class QRT3DEdgeGP;
class QRT3DFaceGP;
class QRT3DLineGP;
class QRTBodyIdentificators;
class QRTVizVertexBuffer;

/// Base of the reps that show one body of the model. It gives access to faces, edges and points by their kind, and tells how exact
/// they are.
///
/// For kinds that a body doesn't have, functions answer null, 0 or E_FAIL. The rep takes over the elements and looks that it gets,
/// even where it refuses them: then it ends them.
class QRT3DGeomRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DGeomRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    float GeomSag() const { return _sag; }
    float GeomAngle() const { return _angle; }
    float GeomStep() const { return _step; }
    // Negative values become 0, so -0.5 is stored as 0; the same holds for angle and step.
    void SetGeomSag(float sag) { _sag = sag < 0 ? 0 : sag; }
    void SetGeomAngle(float angle) { _angle = angle < 0 ? 0 : angle; }
    void SetGeomStep(float step) { _step = step < 0 ? 0 : step; }
    // Only the pointer is kept and this class never deletes it, so the identificators must stay
    // alive as long as someone may ask for them here.
    void SetBodyIdentificators(const QRTBodyIdentificators* identificators) { _identificators = identificators; }
    /// They belong to whoever set them.
    const QRTBodyIdentificators* GetBodyIdentificators() const { return _identificators; }

    virtual int GeomNumberOfFaces() const { return 0; }
    virtual QRT3DFaceGP* GeomFace(int) const { return nullptr; }
    // On E_FAIL the caller's attributes stay as they were, so look at the result before using
    // them.
    virtual HRESULT GetGeomFaceAttribut(int, QRTGraphicAttributeSet&) const { return E_FAIL; }
    virtual HRESULT SetGeomFaceAttribut(int, const QRTGraphicAttributeSet&) { return E_FAIL; }
    virtual int GeomNumberOfEdges() const { return 0; }
    virtual QRT3DEdgeGP* GeomEdge(int) const { return nullptr; }
    virtual HRESULT GetGeomEdgesAttribut(QRTGraphicAttributeSet&) const { return E_FAIL; }
    virtual HRESULT SetGeomEdgesAttribut(const QRTGraphicAttributeSet&) { return E_FAIL; }
    virtual int GeomNumberOfElt(QRTGeomType) const { return 0; }
    virtual QRTGraphicPrimitive* GeomElt(QRTGeomType, int) const { return nullptr; }
    virtual HRESULT GetGeomEltAttribut(QRTGeomType, int, QRTGraphicAttributeSet&) const { return E_FAIL; }
    // One form sets the look of a whole kind, the other that of a single element. A class that
    // overrides just one of them hides the other from calls through its own type, unless it brings
    // it in with a using declaration.
    virtual HRESULT SetGeomEltAttribut(QRTGeomType, const QRTGraphicAttributeSet&) { return E_FAIL; }
    virtual HRESULT SetGeomEltAttribut(QRTGeomType, int, const QRTGraphicAttributeSet&) { return E_FAIL; }
    virtual int GeomNumberOfIsos() const { return 0; }
    // The answer is an array of lines, with its length in count; here that is null and 0.
    virtual QRT3DLineGP** GeomIso(int i, int* count) const;
    virtual HRESULT GetGeomIsoAttribut(int, QRTGraphicAttributeSet&) const { return E_FAIL; }
    virtual HRESULT SetGeomIsoAttribut(int, const QRTGraphicAttributeSet&) { return E_FAIL; }

    // The base versions of AddGeomFace and AddGeomEdge call this class's own AddGeomElt, not an
    // override. A class that takes such elements must override these functions too.
    virtual HRESULT AddGeomFace(QRT3DFaceGP* face, QRTGraphicAttributeSet* attributes);
    virtual HRESULT AddGeomEdge(QRT3DEdgeGP* edge);
    virtual HRESULT AddGeomIso(QRT3DLineGP** lines, QRTGraphicAttributeSet* attributes, int count);
    virtual HRESULT AddGeomElt(QRTGeomType type, QRTGraphicPrimitive* primitive, QRTGraphicAttributeSet* attributes);
    /// This base refuses the element, and doesn't take it over.
    virtual HRESULT ReplaceGeomElt(QRTGeomType, QRTGraphicPrimitive*, int) { return E_FAIL; }
    virtual QRTVizVertexBuffer* GetVertexBuffer() const { return nullptr; }

    virtual int NumberOfLODs() const { return 0; }
    virtual QRT3DFaceGP* LODFace(int) const { return nullptr; }
    virtual HRESULT GetLODFaceAttribut(int, QRTGraphicAttributeSet&) const { return E_FAIL; }
    virtual HRESULT SetLODFaceAttribut(int, const QRTGraphicAttributeSet&) { return E_FAIL; }
    virtual float LODSag(int) const { return 0; }

    virtual int IsWire() const { return 0; }
    virtual int IsMonoWire() const { return 0; }
    virtual int IsSurfacic() const { return 0; }

    // These answer a pointer where the functions above fill in a copy. Null means there is no look
    // to tell of.
    virtual const QRTGraphicAttributeSet* GeomFaceAttribut(int) const { return nullptr; }
    virtual const QRTGraphicAttributeSet* GeomEdgeAttributes() const { return nullptr; }
    virtual const QRTGraphicAttributeSet* GeomEltAttribut(QRTGeomType) const { return nullptr; }
    virtual const QRTGraphicAttributeSet* GeomEltAttribut(QRTGeomType, int) const { return nullptr; }
    virtual const QRTGraphicAttributeSet* GeomIsoAttribut(int) const { return nullptr; }
    virtual const QRTGraphicAttributeSet* LODFaceAttribut(int) const { return nullptr; }

protected:
    // Protected, so that only derived classes can be made.
    QRT3DGeomRep() = default;
    using QRT3DRep::QRT3DRep;

private:
    const QRTBodyIdentificators* _identificators = nullptr;
    float _sag = 0, _angle = 0, _step = 0;
};
