#pragma once

#include "reps3d/QRTVizVertexBufferRep.h"
#include "system/QRTResult.h"

#include <cstdint>

struct QRTLeafContent;
class QRTMappingOperator;
class QRTRender;
class QRTRep;
class QRTSurfacicRep;
class QRTVizPrimitiveSet;
class QRTVizVertexBuffer;

class QRTVizUV3DRep : public QRTVizVertexBufferRep
{
    QRTDeclareClass(QRTVizUV3DRep, QRTVizVertexBufferRep)
    friend class QRTDmuAccess;

public:
    QRTVizUV3DRep() = default;
    QRTVizUV3DRep(QRTVizVertexBuffer* buffer, unsigned setCount, QRTVizPrimitiveSet** sets)
        : QRTVizVertexBufferRep(buffer, setCount, sets)
    {}
    static QRTVizUV3DRep* CreateRep();
    static QRTVizUV3DRep* CreateRep(QRTVizVertexBuffer*, unsigned setCount, QRTVizPrimitiveSet** sets);
    float GetMesh0Quality() const;
    void SetMesh0Quality(float);
    void SetQualities(unsigned count, const float*);
    virtual HRESULT GetIndex(std::uint32_t id, unsigned& index) const;
    void UpdateTextureCoordinates(QRTMappingOperator*) override;
    bool GetLeafContent(QRTLeafContent&) const override; ///< false from when a view wants it finer until none does
protected:
    HRESULT ActivateRefinement(QRTRender&, int inside) override;
    HRESULT Explode() override;
};
QRTRep* QRTMakeUVRep(const QRTSurfacicRep&); ///< the caller's; null: nothing to refine. For the UV coding and for hosts
