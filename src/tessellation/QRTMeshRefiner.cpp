/*
 * Supplies the defaults of refiners and fitters, and keeps the one instance that the process uses.
 * Options and most operations answer E_NOTIMPL until a subclass overrides them; the refinement
 * into a compact level is built upon the overload that fills an ordinary one. Refiner and fitter
 * share a single slot, so getting one kind can destroy the other.
 */
#include "tessellation/QRTMeshRefiner.h"

#include "looks/QRTGraphicAttributeSet.h"
#include "mathematics/QRTGeometryDynamic.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizRefinementLevel.h"
#include "system/QRTRef.h"
#include "tessellation/QRTRefinementLevel.h"
#include "tessellation/QRTSurfacicRep.h"

#include <memory>

// --- What a refiner may leave out ------------------------------------------------------------------------------------

// clang-format off
HRESULT QRTMeshRefiner::RefineMesh(unsigned, unsigned, const QRTVizRefinementLevel&, QRTRefinementLevel&, float&, void*&, QRTRep*&) { return E_NOTIMPL; }
HRESULT QRTMeshRefiner::RefineMesh(unsigned, unsigned, const QRTRefinementLevel&, QRTRefinementLevel&, float&, void*&, QRTRep*&) { return E_NOTIMPL; }
HRESULT QRTMeshRefiner::ActivateQualityCriterion(int) { return E_NOTIMPL; }
HRESULT QRTMeshRefiner::SelectQualityCriterion(unsigned) { return E_NOTIMPL; }
HRESULT QRTMeshRefiner::SetOutputTraces(int) { return E_NOTIMPL; }
HRESULT QRTMeshRefiner::SetRefOption_MemOptim_NONUniformTess(int) { return E_NOTIMPL; }
HRESULT QRTMeshRefiner::SetRefOption_MemOptim_VizVertexBuffer(int) { return E_NOTIMPL; }
HRESULT QRTMeshRefiner::SetRefOption_UnflipControlPoints(int) { return E_NOTIMPL; }
HRESULT QRTMeshRefiner::ComputeQuality(unsigned, const QRTRefinementLevel&, float&) { return E_NOTIMPL; }
HRESULT QRTMeshRefiner::ComputeQuality(unsigned, const QRTVizRefinementLevel&, float&) { return E_NOTIMPL; }
HRESULT QRTMeshFitter::CreateUVBaseMesh(const QRTRep*, float, int, QRTRep*&) { return E_NOTIMPL; }
HRESULT QRTMeshFitter::SetUVBaseMeshFittingMode(int) { return E_NOTIMPL; }
// clang-format on

/// Joins the refined primitives over one buffer, as a body does.
HRESULT QRTMeshRefiner::RefineMesh(unsigned first, unsigned last, const QRTVizRefinementLevel& coarse,
                                   QRTVizRefinementLevel& fine, float& quality, void*& data, QRTRep*& rep)
{
    // A failure returns before the caller's level is touched.
    QRTRefinementLevel level;
    const HRESULT result = RefineMesh(first, last, coarse, level, quality, data, rep);
    if (FAILED(result))
        return result;

    const auto destroy = [](QRTSurfacicRep* body) { body->Destroy(); };
    const std::unique_ptr<QRTSurfacicRep, decltype(destroy)> body(new QRTSurfacicRep, destroy);
    // QRTRef adds a reference and Detach hands it to the body, so the level keeps its own.
    for (unsigned i = 0; i < level.GetNbFaces(); ++i)
        body->AddGeomFace(QRTRef(level.GetFace(i)).Detach(), new QRTGraphicAttributeSet);
    for (unsigned i = 0; i < level.GetNbEdges(); ++i)
        body->AddGeomEdge(QRTRef(level.GetEdge(i)).Detach());
    body->SetEditMode(0);

    // The body is destroyed on return, so the level gets copies of its compact faces and edges.
    // Those without a compact form are left out.
    fine.SetVertexBuffer(body->GetVertexBuffer());
    for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
        if (auto* const face = body->GeomFace(i)->GetCompactFace())
            fine.AddFace(new QRTViz3DFace(*face));
    for (int i = 0; i < body->GeomNumberOfEdges(); ++i)
        if (auto* const edge = body->GeomEdge(i)->GetCompactEdge())
            fine.AddEdge(new QRTViz3DEdge(*edge));
    return S_OK;
}

// --- The one of the process ------------------------------------------------------------------------------------------

namespace {

// Owns the instance. Pointers from GetRefiner and GetFitter are borrowed and end when it is
// replaced.
std::unique_ptr<QRTMeshRefiner> held;

void Create(QRTGeometryDynamic::Kind kind)
{
    const auto create = QRTGeometryDynamic::Load(kind);
    // The new one is made before the old one is deleted. If none can be made the slot ends up
    // empty, and the next request tries again.
    held.reset(create ? create() : nullptr);
    if (!held)
        return;
    constexpr unsigned UsualCriterion = 3;
    // The results are ignored, since a refiner may leave out any of these options.
    held->ActivateQualityCriterion(1);
    held->SelectQualityCriterion(UsualCriterion);
    held->SetRefOption_MemOptim_NONUniformTess(1);
    held->SetRefOption_UnflipControlPoints(0);
    held->SetOutputTraces(0);
    if (!held->CastToFitter())
        held->SetRefOption_MemOptim_VizVertexBuffer(1);
}

} // namespace

void QRTMeshRefiner::SetRefiner(QRTMeshRefiner* refiner)
{
    // Resetting to the pointer already held would delete it and keep it. Null empties the slot.
    if (refiner != held.get())
        held.reset(refiner);
}

QRTMeshRefiner* QRTMeshRefiner::GetRefiner()
{
    // A fitter is a refiner too, yet it is replaced here, even one set by SetFitter.
    if (!held || held->CastToFitter())
        Create(QRTGeometryDynamic::CreateRefiner);
    return held.get();
}

void QRTMeshFitter::SetFitter(QRTMeshFitter* fitter)
{
    SetRefiner(fitter);
}

QRTMeshFitter* QRTMeshFitter::GetFitter()
{
    if (!held || !held->CastToFitter())
        Create(QRTGeometryDynamic::CreateFitter);
    // Cast once more, because loading may have left the slot empty.
    return held ? held->CastToFitter() : nullptr;
}
