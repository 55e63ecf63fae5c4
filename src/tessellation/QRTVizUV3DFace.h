#pragma once

#include "primitives3d/compact/QRTViz3DFace.h"
#include "system/QRTResult.h"

struct QRT3DViewpoint;
class QRT3DViewport;
class QRTRender;
class QRTUVGeometry;
class QRTViz3DEdge;
class QRTVizPrimitive;
class QRTVizUV3DEdge;

class QRTVizUV3DFace : public QRTViz3DFace
{
    friend class QRTDmuAccess;

public:
    using QRTViz3DFace::Draw;
    using QRTViz3DFace::QRTViz3DFace;
    QRTVizUV3DFace() = default;
    QRTVizUV3DFace(const QRTVizUV3DFace&); ///< without the edges
    ~QRTVizUV3DFace() override;
    void SetNumberOfEdges(unsigned);
    void AddEdge(QRTVizUV3DEdge*);
    QRTVizUV3DEdge** GetEdges(unsigned& count) const; ///< not owned
    HRESULT GetBorderEdges(unsigned& count, QRTViz3DEdge**& edges) override;
    unsigned GetRefinementLevel() const;
    void SetRefinementLevel(unsigned); ///< 0 to 7
    int GetId() const override;
    void SetId(unsigned);
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Empty() override;
    void Draw(QRTRender&) override;
    void Draw(QRTRender&, QRT3DViewpoint*, QRT3DViewport*) override;
};

class QRTVizUV3DCanonicalFace : public QRTVizUV3DFace
{
public:
    using QRTVizUV3DFace::QRTVizUV3DFace;
    ~QRTVizUV3DCanonicalFace() override;
    QRTUVGeometry* GetGeometry() const override;
    void SetGeometry(QRTUVGeometry*); ///< one more reference, both ways
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Empty() override;
};
