/*
 * Lets a view leave out groups by their type, and lets a caller filter all groups of one type in a
 * tree.
 */
#include "reps3d/QRT3DSemanticBagRep.h"

#include "foundation/QRTRender.h"
#include "looks/ViewModes.h"

using namespace QRTInternal;

bool QRT3DSemanticBagRep::IsLeftOut(const QRTRender& render) const
{
    return _type == Planes && render.ViewMode(WithoutPlanes);
}

void QRT3DSemanticBagRep::DrawShading(QRTRender& render, int inside)
{
    // DrawPath doesn't test this, so a path through the planes is passed on even in a view without
    // any form.
    const bool isEmptyView = _type == Planes && !render.ViewMode(AnyForm);
    if (!IsLeftOut(render) && !isEmptyView)
        QRT3DBagRep::DrawShading(render, inside);
}

void QRT3DSemanticBagRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    if (!IsLeftOut(render))
        QRT3DBagRep::DrawPath(render, inside, path);
}

HRESULT QRTVisSetSemanticFilter(QRTRep* rep, unsigned char type, unsigned filter)
{
    std::vector<QRTRep*> waiting{rep};
    while (!waiting.empty()) {
        QRTRep* const next = waiting.back();
        waiting.pop_back();
        if (!next)
            continue;
        // Children of a match are visited too, so nested groups are also marked. Only the lowest
        // bit counts: a filter of 2 shows them again.
        if (next->IsAKindOf(QRT3DSemanticBagRep::MetaObject()) &&
            static_cast<const QRT3DSemanticBagRep*>(next)->GetType() == type)
            next->SetFiltered(filter & 1);
        if (const ::list<QRTRep>* const children = next->GetChildren())
            waiting.insert(waiting.end(), children->begin(), children->end());
    }
    return S_OK;
}
