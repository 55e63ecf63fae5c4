/*
 * Draws one wire and the marks at its two ends, with one look shared by the marks and another for
 * the wire. The setters store primitives and looks and report the change through LookChanged;
 * DrawShading checks the view mode and visibility, asks for refinement, then draws the marks
 * before the wire.
 */
#include "tessellation/QRTVizMonoWireRep.h"

#include "foundation/QRTRender.h"
#include "looks/ViewModes.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "tessellation/ViewRefinement.h"

using namespace QRTInternal;

namespace {

enum Element { FirstPoint, LastPoint, Wire };

} // namespace

QRTVizMonoWireRep::~QRTVizMonoWireRep()
{
    for (QRTVizPrimitive* const primitive : std::initializer_list<QRTVizPrimitive*>{_wire, _first, _last})
        if (primitive)
            primitive->Destroy();
}

void QRTVizMonoWireRep::SetWireEdge(QRTViz3DLine* line, const QRTGraphicAttributeSet& attributes)
{
    // The former wire is not destroyed here, so its owner must be settled before the call.
    _wire = line;
    _wireAttributes = attributes;
    LookChanged();
}

void QRTVizMonoWireRep::SetWirePoints(QRTViz3DMarker* first, QRTViz3DMarker* last,
                                      const QRTGraphicAttributeSet& attributes)
{
    _first = first;
    _last = last;
    _pointAttributes = attributes;
    LookChanged();
}

HRESULT QRTVizMonoWireRep::ActivateRefinement(QRTRender& render, int inside)
{
    return QRTInternal::ActivateRefinement(render, inside, GetBoundingElement(), _mesh0Quality);
}

void QRTVizMonoWireRep::DrawShading(QRTRender& render, int inherited)
{
    // OkToDraw may change this value. It holds for this rep's drawing only, so the inherited one
    // is put back at the end; the early return comes before any change to render.
    int inside = inherited;
    if (render.ViewMode(WithoutLines) || !render.ViewMode(AnyForm) || !OkToDraw(render, &inside))
        return;
    render.SetInside(inside);
    ActivateRefinement(render, inside);
    const bool showsPoints = render.ViewMode(Edges | WithoutHidden) && !render.ViewMode(WithoutFaces);
    // The shared look is tested once, then each mark by its own number, so one can show without
    // the other.
    if (showsPoints && (_first || _last) && render.IsDrawable(_pointAttributes)) {
        if (_first && render.IsDrawable(FirstPoint))
            _first->Draw(render);
        if (_last && render.IsDrawable(LastPoint))
            _last->Draw(render);
    }
    if (_wire && render.IsDrawable(_wireAttributes) && render.IsDrawable(Wire))
        _wire->Draw(render);
    render.SetInside(inherited);
}
