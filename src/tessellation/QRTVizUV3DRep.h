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

/// A body that can be refined, with the curves and surfaces that the other one's elements tell. The caller's; null: it has
/// nothing to refine, or elements that would be lost, as texts and isoparametric lines.
QRTRep* QRTMakeUVRep(const QRTSurfacicRep& body);

/// A body that keeps curves and surfaces beside its triangles: whoever draws or picks it from near cuts them finer.
///
/// An edge that a path highlights alone has the colour of highlighted parts, and faces hide it; that of a QRTSurfacicRep is
/// red, and shows through them. Points show with QRTViewMode::Edges alone, whatever WithoutPoints says.
///
/// Its primitives keep the numbers that SetGeometricModelId gave to the elements of the other body. Scene files of
/// QRTWriteVrx and QRTWriteXML have it without them. This is that of the face or edge that was clicked,
/// with compact/QRTVizPrimitive.h:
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

    /// The greatest distance of any side from its curve or surface: nothing is refined from where it is not seen.
    float GetMesh0Quality() const { return _qualities[0]; }
    void SetMesh0Quality(float quality) { _qualities[0] = quality; }
    void SetQualities(unsigned count, const float* qualities); ///< two at most

    /// The place of a primitive among the faces, then the edges, then the others. E_FAIL: none has this number.
    virtual HRESULT GetIndex(std::uint32_t id, unsigned& index) const;

    void UpdateTextureCoordinates(QRTMappingOperator* mapping) override; ///< face by face

protected:
    HRESULT ActivateRefinement(QRTRender& render, int inside) override;
    QRTRef<QRT3DFaceGP> MakeSurface(const QRTRender& render, QRTVizPrimitive& face) const override;
    std::vector<float> GetSides(const QRTRender& render, QRTViz3DEdge& edge) const override;
    HRESULT Explode() override; ///< gives each face vertices of its own; S_FALSE: it has none

private:
    void JoinFaces();
    void KeepSidesOffBorders();

    float _qualities[2] = {std::numeric_limits<float>::max(), 0};
};
