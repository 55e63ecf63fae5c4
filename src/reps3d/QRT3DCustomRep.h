#pragma once

#include "reps3d/PartList.h"
#include "reps3d/QRT3DRep.h"

#include <atomic>

namespace QRTInternal {
class DrawnBody;
}

/// Holds primitives of any kind, each with a look of its own: marks, lines, texts. Tell where it is
/// by SetBoundingElement, since it doesn't measure its primitives. Without that, views can't be
/// framed round it, and may cut off what lies farther away than all other parts.
///
///     auto* const axis = new QRT3DCustomRep(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Polyline), look);
///     axis->SetBoundingElement(QRT3DBoundingSphere(middle, radius, 0)); // and the millimetres of what keeps its size
///     bag->AddChild(*axis);
///
/// For marks, lines and helpers: they look alike in most view modes. Parts whose faces and edges come and go with the view
/// mode are a QRTSurfacicRep, or packed a QRTVizVertexBufferRep. A class that overrides DrawShading also overrides
/// GetLeafContent, and answers false: else views draw the primitives without a visit.
class QRT3DCustomRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DCustomRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DCustomRep();
    QRT3DCustomRep(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes);
    QRT3DCustomRep(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes,
                   QRTModelIdentificator& identificator, void* controller);
    QRT3DCustomRep(const QRT3DCustomRep&) = delete;
    QRT3DCustomRep& operator=(const QRT3DCustomRep&) = delete;
    ~QRT3DCustomRep() override; ///< it ends its primitives too
    static QRT3DCustomRep* CreateRep();
    static QRT3DCustomRep* CreateRep(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes);

    void SetGraphicMaterial(QRTGraphicMaterial* material) override;
    void SetPickMode(unsigned notPickable) override; ///< its primitives get the same mode
    void UpdateTextureCoordinates(QRTMappingOperator* mapping) override;
    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside,
                  QRTRepPath& path) override; ///< of the parts that the path names, or all
    QRTGraphicPrimitive* GetGeomElement(int i) override { return GetGP(i); }
    bool GetLeafContent(QRTLeafContent& content) const override;

    // Out of the list the first one's attributes are answered, or the usual ones
    virtual const QRTGraphicAttributeSet& GetAttribut(int i) const;
    virtual void GetAttribut(int i, QRTGraphicAttributeSet& attributes) const { attributes = GetAttribut(i); }
    virtual void SetAttribut(int i, const QRTGraphicAttributeSet& attributes);
    virtual void AddGP(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes); ///< the rep ends it
    virtual void RemoveGP(QRTGraphicPrimitive* primitive); ///< from now on it is yours
    virtual void Modify(QRTGraphicPrimitive* former, QRTGraphicPrimitive* primitive,
                        QRTGraphicAttributeSet* attributes); ///< the former one is yours; null keeps the look
    virtual int GetGPSize() const { return _parts.Size(); }
    virtual QRTGraphicPrimitive* GetGP(int i) const; ///< null: there is none of that number
    bool HasLines() const;                           ///< without them drawings show its sharp edges
    QRTGraphicAttributeSet GetOutlineLook() const;   ///< in drawings: the colour of its lines, or else of its surfaces

protected:
    virtual bool IsWanted(int i, QRTRender& render) const; ///< in this naming context
    bool HasDetailInSight(QRTRender& render) const;        ///< cut to a box: a part of it lies there
    void DrawAll(QRTRender& render, bool asEdges);

private:
    void DrawPart(int i, QRTRender& render);
    void DrawOutline(QRTRender& render, bool hides, bool withHidden);
    void DrawOutlines(QRTRender& render);
    void DrawHiddenLines(QRTRender& render);
    void DrawPartOfPath(int i, QRTRender& render, const QRTRepPath& path);
    void DrawOutlineOfPath(QRTRender& render, const QRTRepPath& path);
    bool IsOutlineKept(const QRTRender& render) const;
    const QRTInternal::DrawnBody& GetOutline() const;
    void PartsChanged();

    QRTInternal::PartList _parts;
    mutable std::atomic<QRTInternal::DrawnBody*> _outline = nullptr; // own; see DrawnBody::Get
};
