#pragma once

#include "reps3d/QRT3DGeomRep.h"

#include <memory>
#include <optional>
#include <vector>

/// A wire body: edges with a look each, and faces that share one, which SetGeomEltAttribut gives. AddGeomElt needs a look for a
/// face too, and ends it.
class QRTMonoWireRep : public QRT3DGeomRep
{
    QRTDeclareClass(QRTMonoWireRep, QRT3DGeomRep)
    friend class QRTDmuAccess;

public:
    QRTMonoWireRep() = default;
    explicit QRTMonoWireRep(QRTModelIdentificator& identificator, void* controller = nullptr)
        : QRT3DGeomRep(identificator, controller)
    {}
    QRTMonoWireRep(const QRTMonoWireRep&) = delete;
    QRTMonoWireRep& operator=(const QRTMonoWireRep&) = delete;
    ~QRTMonoWireRep() override;
    static QRTMonoWireRep* CreateRep() { return new QRTMonoWireRep; }

    // Elements are QRTWireFaces and QRTWireEdges. A negative place is S_OK and changes nothing
    using QRT3DGeomRep::GeomEltAttribut;
    int IsMonoWire() const override { return 1; }
    HRESULT AddGeomElt(QRTGeomType type, QRTGraphicPrimitive* primitive, QRTGraphicAttributeSet* attributes) override;
    HRESULT ReplaceGeomElt(QRTGeomType type, QRTGraphicPrimitive* primitive, int i) override;
    int GeomNumberOfElt(QRTGeomType type) const override;
    QRTGraphicPrimitive* GeomElt(QRTGeomType type, int i) const override;
    const QRTGraphicAttributeSet* GeomEltAttribut(QRTGeomType type) const override;        ///< the one that faces share
    const QRTGraphicAttributeSet* GeomEltAttribut(QRTGeomType type, int i) const override; ///< that of an edge
    HRESULT GetGeomEltAttribut(QRTGeomType type, int i, QRTGraphicAttributeSet& attributes) const override;
    HRESULT SetGeomEltAttribut(QRTGeomType type, const QRTGraphicAttributeSet& attributes) override;
    HRESULT SetGeomEltAttribut(QRTGeomType type, int i, const QRTGraphicAttributeSet& attributes) override;

    /// How elements of the body look where it is drawn as a wire.
    QRTGraphicAttributeSet GeomDrawingEdgeAttribute(QRTRender& render, QRTGeomType type) const;

    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;

private:
    struct Edge
    {
        QRTGraphicPrimitive* primitive;
        std::unique_ptr<QRTGraphicAttributeSet> attributes;
    };

    QRTGraphicAttributeSet GetFaceAttributes() const { return _faceAttributes.value_or(QRTGraphicAttributeSet()); }
    bool HasDetailInSight(QRTRender& render) const;
    void DrawElementOfPath(QRTRender& render, int i, bool isFurtive) const;

    std::vector<QRTGraphicPrimitive*> _faces;
    std::vector<Edge> _edges;
    std::optional<QRTGraphicAttributeSet> _faceAttributes;
};
