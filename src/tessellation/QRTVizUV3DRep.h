#pragma once

#include "reps3d/QRTVizVertexBufferRep.h"
#include "system/QRTResult.h"

#include <cstdint>
#include <limits>
#include <vector>

class QRTMappingOperator;
class QRTRender;
class QRTRep;
class QRTSurfacicRep;
class QRTVizPrimitiveSet;
class QRTVizUV3DRep;
class QRTVizVertexBuffer;

namespace QRTInternal {
/// Also of one without curves. Null: it has no points, or elements beside faces, edges, lines and points.
QRTVizUV3DRep* MakeUVRep(const QRTSurfacicRep& body);
} // namespace QRTInternal

/// Makes a body that stays smooth from everywhere, from the exact curves and surfaces that the elements of this one have. It
/// belongs to the caller. Null: there is nothing to refine, or elements would be lost, such as texts and isoparametric lines.
QRTRep* QRTMakeUVRep(const QRTSurfacicRep& body);

/// A body that stays smooth from everywhere. It knows its curves and surfaces, and views from nearby get more triangles.
///
/// A single edge that a path highlights has the colour of highlighted parts, and faces hide it. For a QRTSurfacicRep it is red, and
/// seen through faces. Points are seen with QRTViewMode::Edges, also together with WithoutPoints.
///
/// Its primitives have the numbers that SetGeometricModelId gave to the elements of the other body. QRTWriteVrx and QRTWriteXML
/// don't save them. So one gets the number of the face or edge that was clicked (include compact/QRTVizPrimitive.h):
///
///     unsigned i;
///     const QRTVizPrimitiveSet* const set = body->FindSet(hit->GetCurrentSubElement(), i);
///     const int number = set ? set->GetPrimitive(i)->GetId() : 0;
class QRTVizUV3DRep : public QRTVizVertexBufferRep
{
    QRTDeclareClass(QRTVizUV3DRep, QRTVizVertexBufferRep)
    friend class QRTDmuAccess;
    friend QRTVizUV3DRep* QRTInternal::MakeUVRep(const QRTSurfacicRep&);

public:
    QRTVizUV3DRep() = default;
    QRTVizUV3DRep(QRTVizVertexBuffer* buffer, unsigned setCount, QRTVizPrimitiveSet** sets)
        : QRTVizVertexBufferRep(buffer, setCount, sets)
    {
        JoinFaces();
    }
    static QRTVizUV3DRep* CreateRep() { return new QRTVizUV3DRep; }
    static QRTVizUV3DRep* CreateRep(QRTVizVertexBuffer* buffer, unsigned setCount, QRTVizPrimitiveSet** sets)
    {
        return new QRTVizUV3DRep(buffer, setCount, sets);
    }

    /// How far the triangles lie beside the true surface at most. Where this is too little to be seen, nothing is refined.
    float GetMesh0Quality() const { return _qualities[0]; }
    void SetMesh0Quality(float quality) { _qualities[0] = quality; }
    void SetQualities(unsigned count, const float* qualities); ///< takes one or two of them

    /// Finds the primitive with this number. `index` counts the faces first, then the edges, then the others. E_FAIL: none has this
    /// number.
    virtual HRESULT GetIndex(std::uint32_t id, unsigned& index) const;

    void UpdateTextureCoordinates(QRTMappingOperator* mapping) override; ///< lays the texture on each face by itself

protected:
    HRESULT ActivateRefinement(QRTRender& render, int inside) override;
    QRTRef<QRT3DFaceGP> MakeSurface(const QRTRender& render, QRTVizPrimitive& face) const override;
    std::vector<float> GetSides(const QRTRender& render, QRTViz3DEdge& edge) const override;
    HRESULT Explode() override; ///< gives each face vertices of its own; S_FALSE: there are no faces

private:
    void JoinFaces();
    void KeepSidesOffBorders();

    float _qualities[2] = {std::numeric_limits<float>::max(), 0};
};
