#pragma once

#include "reps3d/QRT3DRep.h"
#include "system/QRTResult.h"

class QRTGraphicAttributeSet;
class QRTRender;
class QRTViz3DLine;
class QRTViz3DMarker;

class QRTVizMonoWireRep : public QRT3DRep
{
    QRTDeclareClass(QRTVizMonoWireRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRTVizMonoWireRep() = default;
    QRTVizMonoWireRep(const QRTVizMonoWireRep&) = delete;
    QRTVizMonoWireRep& operator=(const QRTVizMonoWireRep&) = delete;
    ~QRTVizMonoWireRep() override;
    static QRTVizMonoWireRep* CreateRep();
    QRTViz3DLine* GetWireEdge() const;
    void SetWireEdge(QRTViz3DLine*, const QRTGraphicAttributeSet&);
    const QRTGraphicAttributeSet& GetWireEdgeAttributes() const;
    QRTViz3DMarker* GetFirstPoint() const;
    QRTViz3DMarker* GetLastPoint() const;
    const QRTGraphicAttributeSet& GetWirePointAttributes() const;
    void SetWirePoints(QRTViz3DMarker* first, QRTViz3DMarker* last, const QRTGraphicAttributeSet&);
    float GetSag() const;
    void SetSag(float);
    float GetMesh0Quality() const;
    void SetMesh0Quality(float);
    HRESULT ActivateRefinement(QRTRender&, int inside);
    void DrawShading(QRTRender&, int inside) override;
};
