/*
 * Walks the reps of viewpoints and records their primitives in colours that are numbers chosen by
 * the caller's callbacks. Draw and DrawRepresentation note the root, the rep and its look in
 * members. The operations for primitives then go through IsWanted, which hands these members to
 * the callback and sets the look, and only after its consent does QRTCullingRender record the
 * primitive. So the members must be up to date before a rep's primitives are drawn.
 */
#include "hlr/QRTHardHLRCullingRender.h"

#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTVizPrimitiveSet.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DLine.h"
#include "threads/QRTMutex.h"
#include "viewpoints/QRTViewpoint.h"

#include <mutex>

using namespace QRTInternal;

// The callbacks and the look of lines are copied, but what `data` points to stays the caller's and
// must last as long as this render draws. Without an attribute, lines get the default look.
QRTHardHLRCullingRender::QRTHardHLRCullingRender(const QRTSupport& support, const QRTHRVCallbacks& callbacks,
                                                 int records, const QRTGraphicAttributeSet* attribute, unsigned options)
    : QRTOutlineCullingRender(support),
      _callbacks(callbacks),
      _records(records),
      _options(options),
      _lineLook(attribute ? *attribute : QRTGraphicAttributeSet())
{}

QRTHardHLRCullingRender::~QRTHardHLRCullingRender() = default;

// --- The walk --------------------------------------------------------------------------------------------------------

void QRTHardHLRCullingRender::Draw(list<QRTViewpoint>& viewpoints, int, float)
{
    // Held for the whole walk over all viewpoints, so that no other walk under the same lock comes
    // between.
    const std::lock_guard walk(GetWalkLock());
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!viewpoint)
            continue;
        BeginDraw(*viewpoint, 0);
        for (QRTRep* rep : viewpoint->GetRepList()) {
            if (rep->IsInvalid())
                rep->ComputeBoundingElement(1);
            // Callbacks with seven parameters get this top rep along with the rep below it that
            // holds the primitive.
            _root = rep;
            rep->Draw(*this, 0);
        }
        EndDraw(*viewpoint);
    }
}

/// All reps are shown in the same way, also those with a view mode of their own.
int QRTHardHLRCullingRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    _rep = &rep;
    _isCurve =
        rep.IsAKindOf("QRT3DCurveRep") || rep.IsAKindOf("QRT3DCurvedPipeRep") || rep.IsAKindOf("QRT3DCylinderRep");
    // Cleared first, so that a rep without a dominant attribute doesn't show the look of the one
    // before.
    _ofBody.reset();
    if (rep.IsAKindOf(QRTSurfacicRep::MetaObject()))
        if (const QRTGraphicAttributeSet* const look = static_cast<QRTSurfacicRep&>(rep).DominantAttribute())
            _ofBody = *look;
    EnterOutlines(rep);
    return QRTRepRender::DrawRepresentation(rep, inside, state);
}

int QRTHardHLRCullingRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    _ofBody.reset();
    // LeaveOutlines must come after the base class has ended the rep, as EnterOutlines came before
    // it began; hence the answer is kept meanwhile.
    const int answer = QRTRepRender::EndDrawRepresentation(rep, state);
    LeaveOutlines();
    return answer;
}

/// The outlines of a rep come as one line.
void QRTHardHLRCullingRender::AddInstance(QRTRep* rep)
{
    // While this is set, IsWanted passes no matrix to the callback, and no curve flag either if
    // the rep has a dominant attribute.
    _isOutline = true;
    QRTOutlineCullingRender::AddInstance(rep);
    _isOutline = false;
}

// --- Primitives ------------------------------------------------------------------------------------------------------

/// True: the caller wants it in the picture, and its number is the colour of what is recorded next.
template <class Primitive>
bool QRTHardHLRCullingRender::IsWanted(Primitive& primitive, unsigned type, bool isSurface)
{
    constexpr unsigned LeftOut = 0xFFFFFFFF;
    QRT4x4Matrix matrix = GetProduct();
    const bool isPlaced = _matrixDepth > 0 && !_isOutline;
    // Lines and edges of a body are told with the body's dominant look, while primitives passed
    // with isSurface keep their own.
    QRTGraphicAttributeSet* const told = _ofBody && !isSurface ? &*_ofBody : &_own;
    int* const isCurve = _isOutline && _ofBody ? nullptr : &_isCurve;
    // The callbacks are tried in the order seven, four, six. If none is given the answer is 1, so
    // the primitive is recorded with the number 1. The matrix is a local copy, so a callback that
    // writes to it changes nothing here.
    const unsigned number = _callbacks.Ask(_rep, &primitive, isPlaced ? &matrix : nullptr, told, isCurve, _root);
    // Tested only after the callback was asked: with _records 0 the caller still hears of the
    // primitives, but nothing is recorded. On false the look of the former primitive is still set,
    // so the caller must not record then.
    if (!_records || !_displayList || number == LeftOut)
        return false;
    // Types from SurfaceType on start from the primitive's own look, lower ones from the line look
    // given to the constructor.
    Look look(type >= Look::SurfaceType ? _own.GetLookWord() : _lineLook.GetLookWord(), number);
    look.SetType(type);
    look.SetColor(Look::DirectColor);
    if (_transparencyMode != 1)
        look.SetTransparentMode(0);
    QRTOutlineCullingRender::SetCurrentAttribute(look);
    return true;
}

template <class Surface>
bool QRTHardHLRCullingRender::IsSurfaceWanted(Surface& surface)
{
    // The mesh is added for outlines even if the callback would refuse the surface. With Outlines
    // but not Shading, the callback isn't asked and the surface itself isn't recorded.
    if (_viewMode & Outlines)
        AddMesh(surface);
    return _viewMode & Shading && IsWanted(surface, _own.GetType(), true);
}

void QRTHardHLRCullingRender::Draw3DMarker(QRT3DMarkerGP& marker)
{
    // Without either option the callback never hears of markers. If both are set,
    // QRTHRVMarkersInFront wins: options 2 give LineType, 4 and 6 give PlainType.
    if (_options & (QRTHRVMarkersInDepth | QRTHRVMarkersInFront) &&
        IsWanted(marker, _options & QRTHRVMarkersInFront ? Look::PlainType : Look::LineType))
        QRTCullingRender::Draw3DMarker(marker);
}

void QRTHardHLRCullingRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    if (IsSurfaceWanted(cylinder))
        QRTCullingRender::Draw3DCylinder(cylinder, 0);
}

void QRTHardHLRCullingRender::Draw3DEdges(QRT3DEdgeGP** edges, int count, int)
{
    // Runs from the last edge to the first, and does nothing for a count of 0 or less. Each edge
    // is offered singly, so each can get its own number.
    while (count-- > 0)
        Draw3DEdge(*edges[count]);
}

void QRTHardHLRCullingRender::DrawPrimitiveSet(QRTVizPrimitiveSet* set)
{
    // A null set ends the loop before it is read, and empty places in a set are skipped. Draw
    // leads back to the operations of this render, so the callback decides on each primitive, not
    // on the set.
    for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i)
        if (QRTVizPrimitive* const primitive = set->GetPrimitive(i))
            primitive->Draw(*this);
}

// clang-format off
#define QRTOffer(Operation, Class, isWanted) \
    void QRTHardHLRCullingRender::Operation(Class primitive) { if (isWanted) QRTCullingRender::Operation(primitive); }
// The condition runs first because IsWanted also sets the look with which the base class then
// records. Lines and edges are offered in any view mode, faces only with Shading. The compact
// faces don't pass through IsSurfaceWanted, so they add no mesh for outlines here.
QRTOffer(Draw3DFace,         QRT3DFaceGP&,       IsSurfaceWanted(primitive))
QRTOffer(Draw3DPlanarFace,   QRT3DPlanarFaceGP&, IsSurfaceWanted(primitive))
QRTOffer(Draw3DCurvedPipe,   QRT3DCurvedPipeGP&, IsSurfaceWanted(primitive))
QRTOffer(Draw3DLine,         QRT3DLineGP&,       IsWanted(primitive, GetLineType()))
QRTOffer(Draw3DEdge,         QRT3DEdgeGP&,       IsWanted(primitive, _own.GetType()))
QRTOffer(DrawQRTViz3DFace,   QRTViz3DFace*,      _viewMode & Shading && IsWanted(*primitive, _own.GetType(), true))
QRTOffer(DrawQRTVizUV3DFace, QRTVizUV3DFace*,    _viewMode & Shading && IsWanted(*primitive, _own.GetType()))
QRTOffer(DrawQRTViz3DLine,   QRTViz3DLine*,      IsWanted(*primitive, GetLineType()))
QRTOffer(DrawQRTVizUV3DLine, QRTVizUV3DLine*,    IsWanted(*primitive, GetLineType()))
QRTOffer(DrawQRTViz3DEdge,   QRTViz3DEdge*,      IsWanted(*primitive, _own.GetType()))
QRTOffer(DrawQRTVizUV3DEdge, QRTVizUV3DEdge*,    IsWanted(*primitive, _own.GetType()))
#undef QRTOffer
    // clang-format on
