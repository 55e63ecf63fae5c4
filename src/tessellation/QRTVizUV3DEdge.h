#pragma once

#include "primitives3d/compact/QRTViz3DEdge.h"
#include "system/QRTResult.h"

struct QRT3DViewpoint;
class QRT3DViewport;
class QRTRender;
class QRTViz3DFace;
class QRTVizPrimitive;
class QRTVizUV3DFace;

/// An edge between two faces, with the numbers that its points have in each.
class QRTVizUV3DEdge : public QRTViz3DEdge
{
    friend class QRTDmuAccess;

public:
    using QRTViz3DEdge::Allocate;
    using QRTViz3DEdge::Draw;
    using QRTViz3DEdge::QRTViz3DEdge;
    QRTVizUV3DEdge() = default;
    QRTVizUV3DEdge(const QRTVizUV3DEdge&); ///< without the second list
    ~QRTVizUV3DEdge() override;
    HRESULT SetAdjacentFaces(QRTVizUV3DFace*, QRTVizUV3DFace*);
    HRESULT GetAdjacentFaces(QRTViz3DFace*& first, QRTViz3DFace*& second) override;
    QRTVizUV3DFace* GetFace1() const;
    void SetFace1(QRTVizUV3DFace*);
    QRTVizUV3DFace* GetFace2() const;
    void SetFace2(QRTVizUV3DFace*);
    void GetIndicesInFace(const QRTVizUV3DFace*, const void*& indices, unsigned& count,
                          unsigned& indexType); ///< null, 0, 0: not its face
    const void* GetIndicesInFace2() const;
    HRESULT ChangeIndicesInFace2(const void* indices, unsigned indexType);
    HRESULT ChangeIndices(const void* indices, unsigned count, unsigned indexType) override;
    HRESULT ConvertIndicesTo(unsigned indexType, int check) override;
    unsigned Allocate(unsigned count, void*& indices, void*& inSecondFace, unsigned indexType,
                      unsigned char packed) override;
    unsigned GetRefinementLevel() const;
    virtual int HasExplicitTangents() const;
    virtual int IsCanonical() const;
    int GetId() const override;
    void SetId(unsigned);
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Empty() override;
    void Unpack() override;
    void Draw(QRTRender&) override;
    void Draw(QRTRender&, QRT3DViewpoint*, QRT3DViewport*) override;

protected:
    unsigned GetMaxIndex() const override;
};
