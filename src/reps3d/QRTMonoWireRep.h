#pragma once

#include "reps3d/QRT3DGeomRep.h"

#include <memory>
#include <optional>
#include <vector>

/// A body of wires. Each edge has a look of its own. The faces share one, which SetGeomEltAttribut sets; AddGeomElt needs a look
/// for a face all the same, and ends it.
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

    // The kinds of elements are QRTWireFaces and QRTWireEdges. With a negative index functions do nothing, and answer S_OK
    using QRT3DGeomRep::GeomEltAttribut;
    int IsMonoWire() const override { return 1; }
    HRESULT AddGeomElt(QRTGeomType type, QRTGraphicPrimitive* primitive, QRTGraphicAttributeSet* attributes) override;
    HRESULT ReplaceGeomElt(QRTGeomType type, QRTGraphicPrimitive* primitive, int i) override;
    int GeomNumberOfElt(QRTGeomType type) const override;
    QRTGraphicPrimitive* GeomElt(QRTGeomType type, int i) const override;
    /// The look that the faces share.
    const QRTGraphicAttributeSet* GeomEltAttribut(QRTGeomType type) const override;
    const QRTGraphicAttributeSet* GeomEltAttribut(QRTGeomType type, int i) const override; ///< the look of an edge
    HRESULT GetGeomEltAttribut(QRTGeomType type, int i, QRTGraphicAttributeSet& attributes) const override;
    HRESULT SetGeomEltAttribut(QRTGeomType type, const QRTGraphicAttributeSet& attributes) override;
    HRESULT SetGeomEltAttribut(QRTGeomType type, int i, const QRTGraphicAttributeSet& attributes) override;

    /// How elements of this kind look where the body is drawn as wires.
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
