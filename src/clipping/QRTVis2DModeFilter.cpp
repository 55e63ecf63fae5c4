/*
 * The filter object is a handle whose plane and mode sit in a letter, and a change to either
 * installs a newly made letter. While a render walks the reps, Push sets the mode and, where other
 * parts are dimmed, the dimmed look; Pop takes both back. In between, leaf reps are drawn into a
 * test render that compares their points with the plane. The verdict is held in the render's 2D
 * mode state, which passes it on to what lies below a rep: 1 is in the plane, -1 elsewhere, 0
 * undecided.
 */
#include "clipping/QRTVis2DModeFilter.h"

#include "clipping/QRTVisFiltersStack.h"
#include "clipping/l_QRTVis2DModeFilter.h"
#include "foundation/QRTRepRender.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "renders/QRTIsInPlaneSupportRender.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "viewpoints/QRT3DViewpoint.h"

using namespace QRTInternal;

// --- The filter ------------------------------------------------------------------------------------------------------

QRTVis2DModeFilter* QRTVis2DModeFilter::Create(const QRTMathPlane& plane, QRTVis2DModeType type)
{
    auto* const filter = new QRTVis2DModeFilter;
    filter->Set(plane, type);
    return filter;
}

void QRTVis2DModeFilter::Set(const QRTMathPlane& plane, QRTVis2DModeType type)
{
    // The maker's own reference is given up once SetLetter holds the letter.
    auto* const letter = new l_QRTVis2DModeFilter(plane, type);
    SetLetter(letter);
    letter->Release();
}

const QRTMathPlane& QRTVis2DModeFilter::GetPlane() const
{
    return static_cast<l_QRTVis2DModeFilter*>(GetLetter())->GetPlane();
}

void QRTVis2DModeFilter::SetPlane(const QRTMathPlane& plane)
{
    Set(plane, Get2DModeType());
}

QRTVis2DModeType QRTVis2DModeFilter::Get2DModeType() const
{
    return static_cast<l_QRTVis2DModeFilter*>(GetLetter())->GetType();
}

void QRTVis2DModeFilter::Set2DModeType(QRTVis2DModeType type)
{
    // GetPlane refers into the present letter, so Set has to build the new letter before SetLetter
    // lets the old one go.
    Set(GetPlane(), type);
}

// --- Its letter ------------------------------------------------------------------------------------------------------

namespace {

/// Here edges are curves like others: they may lie in the plane. Where no faces are shown none count.
class WorkingPlaneRender : public QRTIsInPlaneSupportRender
{
public:
    using QRTIsInPlaneSupportRender::QRTIsInPlaneSupportRender;

    void Draw3DEdge(QRT3DEdgeGP& edge) override
    {
        // The compact edge holds only indices; the next call looks them up in this buffer.
        SetCurrentVertexBuffer(edge.GetVertexBuffer());
        DrawQRTViz3DEdge(edge.GetCompactEdge());
    }
    void DrawQRTViz3DEdge(QRTViz3DEdge* edge) override
    {
        const float* const vertices = _currentVertexBuffer ? _currentVertexBuffer->GetVertices() : nullptr;
        if (!vertices || !edge || !edge->FitsInto(*_currentVertexBuffer))
            return;
        QRTViz3DEdgeIndicesIterator indices(*edge);
        // Indices come as positions in the float array, so they are added to `vertices` without a
        // factor of 3.
        indices.SetVerticesIndicesAsPosInArray(1);
        for (unsigned i = 0; i < indices.GetNbIndices(); ++i)
            Test(vertices + indices.GetIndex(i), 1);
    }
    void Draw3DFace(QRT3DFaceGP&) override { MeetFace(); }
    void Draw3DPlanarFace(QRT3DPlanarFaceGP&) override { MeetFace(); }
    void DrawQRTViz3DFace(QRTViz3DFace*) override { MeetFace(); }

private:
    void MeetFace()
    {
        if (ViewMode(Shading | Wireframe))
            MeetSolid();
    }
};

bool IsGroup(const QRTRep& rep)
{
    // A QRT2DTo3DRep counts as one leaf although it has children, so a single verdict covers all
    // of it.
    return rep.GetChildren() && !rep.IsAKindOf(QRT2DTo3DRep::MetaObject());
}

void Dim(QRTRepRender& render)
{
    render.InheritAttributes(&l_QRTVisFilter::GetDimmedLook(), QRTInheritance::Mode2D);
}

void EndDim(QRTRepRender& render)
{
    render.InheritAttributes(&l_QRTVisFilter::GetDimmedLook(), QRTInheritance::End(QRTInheritance::Mode2D));
}

} // namespace

bool l_QRTVis2DModeFilter::Dims(const QRTRepRender& render) const
{
    return !render.IsAPickingRender() && (_type == QRT2DModeDim || _type == QRT2DModeDimAndPick);
}

bool l_QRTVis2DModeFilter::Removes(const QRTRepRender& render) const
{
    // Never true together with Dims for the same render. QRT2DModeDimAndPick, for example, dims
    // when drawing and removes when picking.
    return _type == QRT2DModeRemove ||
           (render.IsAPickingRender() && (_type == QRT2DModePick || _type == QRT2DModeDimAndPick));
}

void l_QRTVis2DModeFilter::Push(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    // Pop has the same test; without it, Pop would take a letter off the stack that this filter
    // never pushed.
    if (_type == QRT2DModeOff)
        return;
    render.Set2DMode(_type);
    PushWithPlace(render, stack);
    if (Dims(render))
        Dim(render);
}

void l_QRTVis2DModeFilter::Pop(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    if (_type == QRT2DModeOff)
        return;
    render.Set2DMode(QRT2DModeOff);
    if (Dims(render))
        EndDim(render);
    stack.PopLetter();
}

/// A rep without children draws itself for a render that only compares with the plane.
l_QRTVis2DModeFilter::Place l_QRTVis2DModeFilter::Find(QRTRep& rep, const QRTRepRender& render) const
{
    if (IsGroup(rep))
        return Place::ChildrenDecide;
    QRT4x4Matrix toFilter, fromFilter;
    if (!GetToFilter(render, toFilter))
        render.GetCurrentMatrix(toFilter);
    // The plane is carried into the rep's frame, so the rep's points can be compared as they are.
    // If the rep is shifted by 4 along z, a plane through z = 10 is tested at z = 6.
    toFilter.GetInvertedMatrix(fromFilter);

    WorkingPlaneRender test(render);
    if (test.ViewMode(QRTViewMode::WithoutHidden)) { // there reps would only enter themselves in a list
        test.SetViewMode(QRTViewMode::WithoutHidden, 0);
        test.SetViewMode(QRTViewMode::Edges, 1);
    }
    test.SetPlane(fromFilter * QRTMathDirectionf(_plane.GetNormal()), fromFilter * QRTMathPointf(_plane.GetOrigin()));
    if (QRT3DViewpoint* const viewpoint = render.Get3DViewpoint())
        test.BeginDraw(*viewpoint);
    rep.DrawShading(test, 1);
    // Zero is the result that means in the plane; any other value counts as elsewhere.
    return test.IsOnPlane() == 0 ? Place::InPlane : Place::Elsewhere;
}

int l_QRTVis2DModeFilter::IsFiltered(QRTRep& rep, QRTRepRender& render)
{
    constexpr int Accepted = 1;
    // The costly test draw comes last, and is skipped below a rep that was already accepted.
    // Groups are never filtered here, since Find leaves them to their children.
    return Removes(render) && render.Get2DModeState() != Accepted && Find(rep, render) == Place::Elsewhere;
}

/// Each state that is set here is taken back when the walk leaves the rep.
void l_QRTVis2DModeFilter::FilterRepresentation(QRTRep& rep, QRTRepRender& render)
{
    if (!Dims(render)) {
        // State 1 lets IsFiltered accept whatever is walked below this leaf without testing it
        // again.
        if (!IsGroup(rep) && Removes(render))
            render.Set2DModeState(1);
        return;
    }
    // A rep above has decided already. The lock only adds a level, so that the Unlock2DMode on
    // leaving this rep has something to undo.
    if (render.Get2DModeState() != 0) {
        render.Lock2DMode();
        return;
    }
    switch (Find(rep, render)) {
    case Place::InPlane:
        render.Set2DModeState(1);
        EndDim(render);
        break;
    case Place::Elsewhere:
        // The dimmed look from Push stays on, so leaving this rep needs no change of look.
        render.Set2DModeState(-1);
        break;
    // The state stays 0, so each child gets its own test and EndFilterRepresentation has nothing
    // to undo.
    case Place::ChildrenDecide:
        break;
    }
}

void l_QRTVis2DModeFilter::EndFilterRepresentation(QRTRep& rep, QRTRepRender& render)
{
    if (!Dims(render)) {
        if (!IsGroup(rep) && Removes(render))
            render.Unlock2DMode();
        return;
    }
    const int state = render.Get2DModeState();
    if (state == 0)
        return;
    render.Unlock2DMode();
    // Dimming resumes only at the rep that ended it. With A in the plane and B below it, leaving B
    // still shows state 1; leaving A shows 0, and the dimmed look returns.
    if (state == 1 && render.Get2DModeState() == 0)
        Dim(render);
}

HRESULT l_QRTVis2DModeFilter::Publish(QRTVisPublisher& publisher)
{
    return PublishName(publisher, "QRTVis2DModeFilter");
}

bool l_QRTVis2DModeFilter::Concerns(const QRTRep&, const QRTRepRender& render) const
{
    return Removes(render) || Dims(render);
}
