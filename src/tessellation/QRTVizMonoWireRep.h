#pragma once

#include "reps3d/QRT3DRep.h"
#include "system/QRTResult.h"

class QRTRender;
class QRTViz3DLine;
class QRTViz3DMarker;

/// A single wire with marks at its ends, which is refined when the eye comes close. Its primitives belong to it, but for
/// those that others took the place of. For paths and picks the marks have the numbers 0 and 1, the wire 2.
class QRTVizMonoWireRep : public QRT3DRep
{
    QRTDeclareClass(QRTVizMonoWireRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRTVizMonoWireRep() = default;
    QRTVizMonoWireRep(const QRTVizMonoWireRep&) = delete;
    QRTVizMonoWireRep& operator=(const QRTVizMonoWireRep&) = delete;
    ~QRTVizMonoWireRep() override;
    static QRTVizMonoWireRep* CreateRep() { return new QRTVizMonoWireRep; }

    QRTViz3DLine* GetWireEdge() const { return _wire; }
    void SetWireEdge(QRTViz3DLine* line, const QRTGraphicAttributeSet& attributes);
    const QRTGraphicAttributeSet& GetWireEdgeAttributes() const { return _wireAttributes; }
    QRTViz3DMarker* GetFirstPoint() const { return _first; }
    QRTViz3DMarker* GetLastPoint() const { return _last; }
    const QRTGraphicAttributeSet& GetWirePointAttributes() const { return _pointAttributes; }
    void SetWirePoints(QRTViz3DMarker* first, QRTViz3DMarker* last, const QRTGraphicAttributeSet& attributes);

    float GetSag() const { return _sag; }
    void SetSag(float sag) { _sag = sag; }
    float GetMesh0Quality() const { return _mesh0Quality; } ///< how far the wire is off its curve; 0: never refined
    void SetMesh0Quality(float quality) { _mesh0Quality = quality; }

    HRESULT ActivateRefinement(QRTRender& render, int inside);
    void DrawShading(QRTRender& render, int inside) override;

private:
    QRTViz3DLine* _wire = nullptr;
    QRTViz3DMarker *_first = nullptr, *_last = nullptr;
    QRTGraphicAttributeSet _wireAttributes, _pointAttributes;
    float _mesh0Quality = 0, _sag = 0;
};
