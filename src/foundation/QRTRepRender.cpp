/*
 * Draws the rep lists of viewpoints and decides which reps get through. Each view is a frame:
 * BeginDraw pushes the filters kept for main viewpoints, the lists are drawn, and EndDraw pops
 * those filters again. In multi-thread mode the scene and furtive passes go through
 * DrawInParallel, while dialogs are drawn the same way in both modes. Hidden layers and the filter
 * stack are asked rep by rep, and a separate clipping box answers whether triangles and lines
 * touch it. Filters and materials are counted references, which a copied render takes anew and
 * DropWalk gives back.
 */
#include "foundation/QRTRepRender.h"

#include "clipping/QRTVisFilter.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/l_QRTVisFilter.h"
#include "foundation/SemanticLevel.h"
#include "geometry/QRTBoxClash.h"
#include "looks/Inheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "mathematics/QRTMathDirection.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>

// Frames and filters. The visit of a rep stands in QRTRepRenderVisit.cpp.

namespace {

constexpr int BoxPlanes = 6;
constexpr unsigned SceneList = 0, FurtiveList = 1, DialogList = 2;
// Layer tables have 1024 entries, but an entry from 1000 on hides nothing.
constexpr int LayersThatHide = 1000;

void RefreshAndDraw(QRTRep& rep, QRTRender& render)
{
    // An invalid rep gets its bounding element computed first, so that Draw doesn't work with the
    // outdated one.
    if (rep.IsInvalid())
        rep.ComputeBoundingElement(1);
    rep.Draw(render, 0);
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTRepRender::QRTRepRender(const QRTSupport& support) : QRTRender(support), _references{0}
{
    PrepareClippingBox();
    _support->FillRenderWithFilter(*this);
}

QRTRepRender::QRTRepRender(const QRTRepRender& parent) : QRTRender(parent)
{
    CopyWalk(parent);
}

QRTRepRender& QRTRepRender::operator=(const QRTRepRender& other)
{
    if (this != &other) {
        QRTRender::operator=(other);
        // What this render holds has to go first, because CopyWalk overwrites the pointers without
        // releasing them. For a self-assignment this would drop the very things to be copied,
        // hence the test above.
        DropWalk();
        CopyWalk(other);
    }
    return *this;
}

QRTRepRender::~QRTRepRender()
{
    DropWalk();
}

// Expects a render that holds nothing yet. The walk state is copied as it stands, so the copy can
// go on in the middle of a walk, but the shares and orphaned materials of the parent stay with the
// parent.
void QRTRepRender::CopyWalk(const QRTRepRender& parent)
{
    _main3DHighlightOff = parent._main3DHighlightOff;
    _priority = parent._priority;
    _references = {0};
    _referenceTop = 0;
    _filters = parent._filters;
    // Both renders now use one stack: a filter pushed through either of them shows in the other.
    // If the parent has none yet, each creates its own at its first push.
    if (_filters)
        _filters->AddRef();
    // This call takes the reference for each filter that it appends.
    for (QRTVisFilter* filter : parent._mainViewpointFilters)
        AddFilterForMainViewpoints(filter);
    _repSavedViewMode = parent._repSavedViewMode;
    _viewModeRep = parent._viewModeRep;
    _filterViewModeState = parent._filterViewModeState;
    _filterViewMode = parent._filterViewMode;
    _filterNesting = parent._filterNesting;

    _drawId = parent._drawId;
    _parity = parent._parity;
    _repRenderId = parent._repRenderId;
    _currentRepFatherIndex = parent._currentRepFatherIndex;
    _filtersActive = parent._filtersActive;
    _hasClippingBox = parent._hasClippingBox;
    _clippingBox = parent._clippingBox;
    _hiddenLayers = parent._hiddenLayers;
    _hiddenLayerSet = parent._hiddenLayerSet;

    std::copy(std::begin(parent._materials), std::end(parent._materials), _materials);
    for (QRTGraphicMaterial* material : _materials)
        if (material)
            material->AddReference();
    _materialDepth = parent._materialDepth;
    _materialInheritance = parent._materialInheritance;
    _invalidTextureDepth = parent._invalidTextureDepth;
    _styleDepth = parent._styleDepth;
    _beforeStyle = parent._beforeStyle;
}

void QRTRepRender::DropWalk()
{
    // The loop relies on PopMaterial to lower the depth, also for the deep materials that are only
    // counted.
    while (_materialDepth > 0)
        PopMaterial();
    for (QRTGraphicMaterial* material : _orphanedMaterials) {
        material->SubReference();
        material->Destroy();
    }
    _orphanedMaterials.RemoveAll();
    for (QRTVisFilter* filter : _mainViewpointFilters)
        filter->Release();
    _mainViewpointFilters.RemoveAll();
    if (_filters)
        _filters->Release();
    // With null here a second drop does no harm, and a later PushFilter creates a new stack.
    _filters = nullptr;
}

// --- Frames ----------------------------------------------------------------------------------------------------------

bool QRTRepRender::IsMainViewpoint(const QRTViewpoint& viewpoint) const
{
    // The cast holds only for a 3D viewpoint, so Is3D has to be asked first.
    return viewpoint.Is3D() && static_cast<const QRT3DViewpoint&>(viewpoint).IsMain3DViewpoint();
}

void QRTRepRender::BeginDraw(QRTViewpoint& viewpoint)
{
    QRTRender::BeginDraw(viewpoint);
    // The filters go in after the base has opened the frame, and EndDraw takes them out before the
    // base closes it. The filter list must stay the same in between, or pushes and pops no longer
    // match.
    if (IsMainViewpoint(viewpoint))
        for (QRTVisFilter* filter : _mainViewpointFilters)
            PushFilter(filter);
}

// The list number is dropped here. The frames still pass it, so that a derived render can tell
// scene, furtive and dialog lists apart.
void QRTRepRender::BeginDraw(QRTViewpoint& viewpoint, unsigned)
{
    BeginDraw(viewpoint);
}

void QRTRepRender::EndDraw(QRTViewpoint& viewpoint)
{
    if (IsMainViewpoint(viewpoint))
        for (QRTVisFilter* filter : _mainViewpointFilters)
            PopFilter(filter);
    QRTRender::EndDraw(viewpoint);
}

void QRTRepRender::Draw(list<QRTViewpoint>& viewpoints, int, float)
{
    if (IsMultiThreadMode()) {
        DrawInParallel(viewpoints, false);
        return;
    }
    for (QRTViewpoint* viewpoint : viewpoints)
        DrawViewpoint(viewpoint);
}

void QRTRepRender::DrawFurtive(list<QRTViewpoint>& viewpoints, int, float)
{
    if (IsMultiThreadMode()) {
        DrawInParallel(viewpoints, true);
        return;
    }
    for (QRTViewpoint* viewpoint : viewpoints)
        DrawFurtiveViewpoint(viewpoint);
}

void QRTRepRender::DrawDialog(list<QRTViewpoint>& viewpoints, int, float)
{
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!viewpoint)
            continue;
        showSpace = viewpoint->IsShowSpace();
        BeginDraw(*viewpoint, DialogList);
        DrawList(viewpoint->GetDialogRepList(), true);
        EndDraw(*viewpoint);
    }
}

void QRTRepRender::DrawList(list<QRTRep>& reps, bool refresh)
{
    using QRTInternal::SemanticLevel;
    // A negative level of this render selects AsItIs; otherwise the level that QRTRep has at the
    // moment is passed on.
    const SemanticLevel level(GetSemanticLevel() < 0 ? SemanticLevel::AsItIs : QRTRep::GetSemanticLevel());
    // Size is read again in each round, so the loop stays within the list even if drawing a rep
    // changes it. Entries must not be null.
    for (int i = 0; i < reps.Size(); ++i) {
        if (refresh)
            RefreshAndDraw(*reps[i], *this);
        else
            reps[i]->Draw(*this, 0);
    }
}

/// The reps of a view, half transparent when the view mode wants to see through the scene.
void QRTRepRender::DrawLists(QRTViewpoint& viewpoint, bool furtive, bool withHighlight)
{
    QRTGraphicAttributeSet glass;
    // Kept for the whole call, so that the inheritance begun here is also ended if _viewMode
    // changes while reps are drawn.
    const bool isGlass = _viewMode & QRTViewMode::SeeThrough;
    if (isGlass) {
        glass.SetColor(QRTGraphicAttributeSet::DirectColor);
        glass.SetColorRGBA(255, 255, 255, 128);
        glass.SetTransparentMode(1);
        InheritAttributes(&glass, QRTInheritance::Alpha);
    }
    list<QRTRep>& reps = furtive ? viewpoint.GetFurtiveRepList() : viewpoint.GetRepList();
    // The shortcuts below work on the children of the bag, so they are allowed only where the list
    // of the view is that very list, compared by address. Furtive lists never qualify.
    QRTRep* const bag =
        _viewpoint3D && !furtive && &reps == _viewpoint3D->GetBag().GetChildren() ? &_viewpoint3D->GetBag() : nullptr;
    std::vector<std::uint32_t> chosen;
    constexpr int LongList = 64;
    // Three ways, tried in order: DrawLeavesOf draws everything if it agrees; else, from 64 reps
    // on, ChooseChildren may name the places to draw; else each rep is visited. A list of 63 goes
    // straight from the first to the last.
    if (bag && DrawLeavesOf(*bag, 0)) {
        // the simple ones all at once, and the others with them
    } else if (bag && reps.Size() >= LongList && ChooseChildren(*bag, chosen)) {
        // The numbers are places among the children of the bag. They fit reps because both are the
        // same list.
        for (const std::uint32_t place : chosen)
            RefreshAndDraw(*reps[static_cast<int>(place)], *this);
    } else {
        DrawList(reps, true);
    }
    // Highlights come after the scene but still inside the glass, and their bounding elements
    // aren't refreshed.
    if (withHighlight)
        DrawList(viewpoint.GetHighlightRepList(), false);
    if (isGlass) {
        glass.SetTransparentMode(0);
        glass.SetColorRGBA(255, 255, 255, 0);
        InheritAttributes(&glass, QRTInheritance::End(QRTInheritance::Alpha));
    }
}

void QRTRepRender::DrawViewpoint(QRTViewpoint* viewpoint)
{
    if (!viewpoint || !_support)
        return;
    showSpace = viewpoint->IsShowSpace();
    BeginDraw(*viewpoint, SceneList);
    // Highlights are left out only when the switch is on and this is a main viewpoint; other views
    // keep theirs.
    DrawLists(*viewpoint, false, !(_main3DHighlightOff && IsMainViewpoint(*viewpoint)));
    EndDraw(*viewpoint);
}

void QRTRepRender::DrawFurtiveViewpoint(QRTViewpoint* viewpoint)
{
    if (!viewpoint || !_support)
        return;
    // The furtive state covers the whole frame, BeginDraw and EndDraw included. It ends at 0, not
    // at what it was before.
    SetFurtive(1);
    showSpace = viewpoint->IsShowSpace();
    BeginDraw(*viewpoint, FurtiveList);
    DrawLists(*viewpoint, true, false);
    EndDraw(*viewpoint);
    SetFurtive(0);
}

/// Several renders share the scene: this one draws its part of each view's reps.
void QRTRepRender::DrawInParallel(list<QRTViewpoint>& viewpoints, bool furtive)
{
    // A draw id of 0 means that this render has no part in a shared walk, so it draws nothing.
    if (_drawId == 0)
        return;
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!viewpoint)
            continue;
        if (furtive)
            SetFurtive(1);
        showSpace = viewpoint->IsShowSpace();
        BeginDraw(*viewpoint, furtive ? FurtiveList : SceneList);
        // The index starts again for each view, so nothing is carried over from the view before.
        _currentRepFatherIndex = 0;
        DrawLists(*viewpoint, furtive, !furtive);
        EndDraw(*viewpoint);
        if (furtive)
            SetFurtive(0);
    }
}

// --- Filters ---------------------------------------------------------------------------------------------------------

bool QRTRepRender::HasFilters() const
{
    return _filters && _filtersActive && !_filters->GetLetters().IsEmpty();
}

// HasFilters comes first because the stack may still be null.
bool QRTRepRender::HasFiltersConcerning(const QRTRep& bag) const
{
    return HasFilters() && std::ranges::any_of(_filters->GetLetters(), [&](const l_QRTVisFilter* letter) {
               return letter->Concerns(bag, *this);
           });
}

// Returns 1 for a rep that is not to be drawn. The layer table counts even without filters or
// while they are switched off. A layer below 0 or from 1000 on skips the table and is left to the
// filters.
int QRTRepRender::FilterRepresentation(QRTRep& rep)
{
    const int layer = rep.GetLayerNumber();
    if (0 <= layer && layer < LayersThatHide && _hiddenLayers[layer])
        return 1;
    if (!HasFilters())
        return 0;
    if (_filters->IsFiltered(rep, *this))
        return 1;
    // Reached only by reps that got through, since a rejected one has already returned.
    _filters->FilterRepresentation(rep, *this);
    return 0;
}

// Unlike HasFilters this doesn't ask whether the stack has letters, so a rep whose filters were
// popped meanwhile still reaches the stack.
void QRTRepRender::EndFilterRepresentation(QRTRep& rep)
{
    if (_filters && _filtersActive)
        _filters->EndFilterRepresentation(rep, *this);
}

void QRTRepRender::PushFilter(QRTVisFilter* filter)
{
    if (!filter)
        return;
    if (!_filters)
        _filters = QRTVisFiltersStack::Create();
    // The filter itself decides what changes: it gets the render for switches such as clipping
    // planes, and the stack for its letters.
    filter->Push(*this, *_filters);
}

void QRTRepRender::PopFilter(QRTVisFilter* filter)
{
    if (filter && _filters)
        filter->Pop(*this, *_filters);
}

// The filter is held until DropWalk and works from the next BeginDraw of a main viewpoint. Add it
// outside such a frame, or EndDraw pops a filter that was never pushed. A null or repeated filter
// is ignored.
void QRTRepRender::AddFilterForMainViewpoints(QRTVisFilter* filter)
{
    if (!filter || _mainViewpointFilters.Contains(filter))
        return;
    filter->AddRef();
    _mainViewpointFilters.Append(filter);
}

void QRTRepRender::SetLayersFilter(const unsigned char table[1024])
{
    // The parameter is a mere pointer, so the caller must provide the full table.
    // FilterRepresentation reads this copy while GetHiddenLayers gives the set, so both are filled
    // together. An entry at 1003 gets into the copy but not into the set.
    std::copy_n(table, _hiddenLayers.size(), _hiddenLayers.begin());
    for (std::size_t i = 0; i < LayersThatHide; ++i)
        _hiddenLayerSet[i] = table[i] != 0;
}

// A plain render ignores these switches; a derived one overrides those that it can carry out.
void QRTRepRender::SetFilterRepViewMode(int) {}
void QRTRepRender::UnSetFilterRepViewMode() {}
void QRTRepRender::AddClippingPlanes(const float*) {}
void QRTRepRender::RemoveClippingPlanes(const float*) {}
void QRTRepRender::AddClippingSections(l_QRTVisClippingSectionsFilter*) {}
void QRTRepRender::RemoveClippingSections(l_QRTVisClippingSectionsFilter*) {}

// --- The clipping box ------------------------------------------------------------------------------------------------

void QRTRepRender::PrepareClippingBox()
{
    // Without exactly six planes there is no parallelepiped. The flag then stays false and the box
    // checks below answer 0.
    if (_support->GetBoxNbPlane() != BoxPlanes)
        return;
    QRTMathPointf* points;
    QRTMathDirectionf* normals;
    _support->GetBoxPointAndNormal(&points, &normals);
    CheckParallelepipedBox(points->Data(), normals->Data(), QRTBoxClash::RectangularAndEven);
}

int QRTRepRender::CheckParallelepipedBox(const float* corner, const float* vectors, int mode)
{
    constexpr float Tolerance = 0.001f;
    ClippingBox& box = _clippingBox;
    // The flag tells whether the box may be read. After a failed check its numbers mean nothing,
    // so each user tests the flag first.
    _hasClippingBox = QRTBoxClash::CheckParallelepiped(corner, vectors, 0, box.center, box.axes, box.half, nullptr,
                                                       mode, Tolerance, Tolerance);
    return _hasClippingBox;
}

int QRTRepRender::IsOutside(float x, float y, float z) const
{
    const float point[] = {x, y, z};
    const QRT3DViewport* const viewport = Get3DViewport();
    // Without a 3D viewport no point is outside, so IsDrawable answers 1.
    return viewport && viewport->IsOutside(point, 0);
}

int QRTRepRender::IsDrawable(float x, float y, float z)
{
    return !IsOutside(x, y, z);
}

namespace {

/// The box stands in the scene. Elements lie in the frame that the render is in, unless the caller names another one.
class PlaceOfElement
{
public:
    PlaceOfElement(const QRTRepRender& render, const QRT4x4Matrix* given) : _given(given)
    {
        if (!given)
            render.GetCurrentMatrix(_ofRender);
    }
    // The pointer may lead into this object. As a temporary in a call it lives until the call has
    // returned, so the callee can use the matrix but must not keep it.
    operator const QRT4x4Matrix*() const { return _given ? _given : &_ofRender; }

private:
    const QRT4x4Matrix* _given;
    // Filled only when the caller gave no matrix.
    QRT4x4Matrix _ofRender;
};

} // namespace

int QRTRepRender::CheckTriangleVersusBox(const float* nine, const QRT4x4Matrix* matrix, float tolerance)
{
    const ClippingBox& box = _clippingBox;
    // Without a box the right side isn't evaluated, so no matrix is fetched. The && also turns the
    // result of the check into 0 or 1, as in the three checks below.
    return _hasClippingBox && QRTBoxClash::CheckSingleTriangle(box.center, box.axes, box.half, nine,
                                                               PlaceOfElement(*this, matrix), tolerance);
}

int QRTRepRender::CheckTriangleStripVersusBox(const float* vertices, int length, const void* indices, int indexType,
                                              const QRT4x4Matrix* matrix, float tolerance)
{
    const ClippingBox& box = _clippingBox;
    return _hasClippingBox && QRTBoxClash::CheckTriangleStrip(box.center, box.axes, box.half, vertices, length, indices,
                                                              indexType, PlaceOfElement(*this, matrix), tolerance);
}

int QRTRepRender::CheckTriangleFanVersusBox(const float* vertices, int length, const void* indices, int indexType,
                                            const QRT4x4Matrix* matrix, float tolerance)
{
    const ClippingBox& box = _clippingBox;
    return _hasClippingBox && QRTBoxClash::CheckTriangleFan(box.center, box.axes, box.half, vertices, length, indices,
                                                            indexType, PlaceOfElement(*this, matrix), tolerance);
}

int QRTRepRender::CheckPolylineVersusBox(const float* points, int count, int closed, const void* indices, int indexType,
                                         int step, const QRT4x4Matrix* matrix, float tolerance)
{
    const ClippingBox& box = _clippingBox;
    // CheckPolyline wants to know whether the line is open, hence the negated flag.
    return _hasClippingBox &&
           QRTBoxClash::CheckPolyline(box.center, box.axes, box.half, points, count, !closed, indices, indexType, step,
                                      PlaceOfElement(*this, matrix), tolerance);
}
