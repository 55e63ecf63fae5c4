/*
 * Holds what a view of a scene has in common: zoom, place in the window, lists of reps, indicator
 * and display lists. Changes reach subscribers through Modify, which waits while a
 * BeginModification is open and then tells them once. Animations are counted, so that only the
 * outermost start and stop switch the viewer's mode and send events. Rep lists and the viewer are
 * borrowed, whereas the pool is held by reference and the viewport is released only if it is
 * marked as malloced.
 */
#include "viewpoints/QRTViewpoint.h"

#include "basics/GetTimeInMilliseconds.h"
#include "basics/QRTTimeStampedEvent.h"
#include "foundation/QRTRep.h"
#include "foundation/QRTVizBaseAbstractManager.h"
#include "looks/ViewModes.h"
#include "renders/QRTDLPool.h"
#include "renders/QRTPooledDisplayList.h"
#include "settings/QRTVisualizationSettings.h"
#include "system/QRTCallbackManager.h"
#include "system/QRTRef.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRTVPPriority.h"
#include "viewpoints/QRTViewport.h"

#include <algorithm>

namespace {

// Of the view mode, while an animation runs
using enum QRTViewMode::Bit;
constexpr int KeptWhileAnimated = WithoutLines | WithoutPlanes | WithoutPoints;
constexpr int OffWhileAnimated = Edges | Outlines | WithoutHidden;
// Must cover Shading and all of OffWhileAnimated, as the lighter mode changes these. A bit missing
// here could stay as the animation left it.
constexpr int RestoredAfterwards = Shading | Edges | Outlines | Materials | WithoutHidden | HidingFaces | HiddenEdges;

list<QRTRep>& ListOrEmpty(list<QRTRep>* reps)
{
    // Shared by all viewpoints that lack a list, so callers must not add to it.
    static list<QRTRep> empty;
    return reps ? *reps : empty;
}

bool IsEmptyList(const list<QRTRep>* reps)
{
    return !reps || reps->IsEmpty();
}

bool AnimatesInLighterMode()
{
    return QRTGetAnimationEdgeMode() || QRTGetMinimumFPSMode();
}

} // namespace

QRTViewpoint::QRTViewpoint() = default;

// A viewpoint made with a zoom counts as initialised at once, without waiting for its first
// DispatchModified.
QRTViewpoint::QRTViewpoint(float zoom) : _zoom(zoom), _isInitDone(true) {}

QRTViewpoint::QRTViewpoint(const QRTViewpoint& other)
    : QRTEventSubscriber(other), _viewport(other._viewport ? other._viewport->Clone() : nullptr)
{
    CopyView(other);
    // Has to follow CopyView, which brings the priority of the other one. Rep lists, indicator and
    // display lists are not taken over either.
    _priority = 0;
}

// Takes over zoom, bounds and modes but leaves the viewer, the viewport and the place in the
// window as they are. Unlike CopyView, it tells the subscribers.
QRTViewpoint& QRTViewpoint::operator=(const QRTViewpoint& other)
{
    _zoom = other._zoom;
    _minimumZoom = other._minimumZoom;
    _maximumZoom = other._maximumZoom;
    _isInitDone = other._isInitDone;
    _showSpace = other._showSpace;
    _plmViewMode = other._plmViewMode;
    Modify();
    return *this;
}

void QRTViewpoint::CopyView(const QRTViewpoint& source)
{
    _zoom = source._zoom;
    _ratio = source._ratio;
    _minimumZoom = source._minimumZoom;
    _maximumZoom = source._maximumZoom;
    _animationCount = source._animationCount;
    _isInitDone = source._isInitDone;
    _isStretched = source._isStretched;
    _showSpace = source._showSpace;
    _printingState = source._printingState;
    _priority = source._priority;
    _plmViewMode = source._plmViewMode;
    _x = source._x;
    _y = source._y;
    _width = source._width;
    _height = source._height;
    _viewer = source._viewer;
}

QRTViewpoint::~QRTViewpoint()
{
    // Comes first, so that subscribers still find the viewpoint whole.
    DispatchStamped(VIEWPOINT_DESTROYED());
    // A list still being filled joins the filled ones, so that the next call gives it back with
    // them. This must happen before the pool is released, because the lists were taken from it.
    AddFilledDisplayList(_displayListToFill);
    GiveBackDisplayLists();
    if (_pool)
        _pool->Release();
    // A viewport without the mark belongs to someone else and is left alone.
    if (_viewport && _viewport->IsMalloced())
        _viewport->Release();
}

void QRTViewpoint::DispatchStamped(const char* event)
{
    if (!HasCallbackManager())
        return;
    const auto notification = QRTMake<QRTTimeStampedEvent>();
    // 32 bits of milliseconds span about 49.7 days.
    notification->SetTimeStamp(static_cast<std::uint32_t>(GetTimeInMilliseconds()));
    GetCallbackManager()->DispatchCallbacks(event, notification.Get(), this);
}

// --- Changes ---------------------------------------------------------------------------------------------------------

void QRTViewpoint::Modify()
{
    // Within a modification the change is only noted; EndModification passes it on.
    if (_modificationDepth > 0) {
        _isChanged = true;
        return;
    }
    DispatchModified();
    _isChanged = false;
}

void QRTViewpoint::DispatchModified()
{
    if (HasCallbackManager())
        GetCallbackManager()->DispatchCallbacks(VIEWPOINT_MODIFIED(), nullptr, this);
    // Set even when nobody listens.
    _isInitDone = true;
}

void QRTViewpoint::BeginModification()
{
    ++_modificationDepth;
}

void QRTViewpoint::EndModification(int notify)
{
    // Begin, Begin, Modify, Modify, End, End dispatches once, at the second End. Surplus calls
    // leave the depth at 0.
    _modificationDepth = std::max(_modificationDepth - 1, 0);
    if (!_isChanged || _modificationDepth > 0)
        return;
    // Only the notify of the outermost call counts. With 0 the noted change is dropped, not kept
    // for later.
    if (notify)
        DispatchModified();
    _isChanged = false;
}

int QRTViewpoint::IsInitDone() const
{
    return _isInitDone;
}

// --- Animations ------------------------------------------------------------------------------------------------------

void QRTViewpoint::StartAnimation(void*)
{
    if (!_viewer)
        return;
    // A saved mode of 0 means that none is saved. The test keeps a second start from saving the
    // lighter mode over the real one.
    if (AnimatesInLighterMode() && _animationCount == 0 && !_savedViewMode)
        UseAnimationViewMode();
    _animationCount = std::max(_animationCount, 0);
    if (_animationCount == 0)
        DispatchStamped(VIEWPOINT_ANIMATION_STARTED());
    // Counted after the event, so IsAnimated still answers 0 to those who hear of the start. Two
    // starts send one event and need two stops.
    ++_animationCount;
}

void QRTViewpoint::StopAnimation(void*)
{
    if (!_viewer)
        return;
    _animationCount = std::max(_animationCount - 1, 0);
    if (_animationCount > 0)
        return;
    // The usual mode is back before the subscribers hear of the stop.
    if (AnimatesInLighterMode() && _savedViewMode)
        RestoreViewMode();
    if (HasCallbackManager()) {
        DispatchStamped(VIEWPOINT_ANIMATION_STOPED());
        Modify();
    }
}

void QRTViewpoint::UseAnimationViewMode()
{
    _savedViewMode = _viewer->ViewMode(~0);
    // Read before the mode changes and set again last, so that these bits survive the changes
    // between.
    const int kept = _viewer->ViewMode(KeptWhileAnimated);
    _viewer->SetViewMode(OffWhileAnimated, 0);
    _viewer->SetViewMode(Shading, 1);
    _viewer->SetViewMode(kept, 1);
}

void QRTViewpoint::RestoreViewMode()
{
    // Clears first, since a bit that the animation turned on may be absent from the saved mode.
    _viewer->SetViewMode(RestoredAfterwards, 0);
    _viewer->SetViewMode(_savedViewMode, 1);
    // Lets the next animation save the mode anew.
    _savedViewMode = 0;
}

int QRTViewpoint::IsAnimated() const
{
    // Answers how many animations run, not just 0 or 1.
    return _animationCount;
}

// --- Zoom ------------------------------------------------------------------------------------------------------------

unsigned char QRTViewpoint::Is3D() const
{
    return 0;
}

float QRTViewpoint::GetZoom() const
{
    return _zoom;
}

void QRTViewpoint::StoreZoom(float zoom)
{
    // Neither checks the bounds nor tells the subscribers.
    _zoom = zoom;
}

float QRTViewpoint::GetMinimumZoomBound() const
{
    return _minimumZoom;
}

float QRTViewpoint::GetMaximumZoomBound() const
{
    return _maximumZoom;
}

void QRTViewpoint::SetZoomBounds(float a, float b)
{
    // The bounds may come in either order: 5 and 0.1 are stored as 0.1 and 5. The current zoom is
    // then set once more, with both new bounds in place.
    _minimumZoom = a <= b ? a : b;
    _maximumZoom = a <= b ? b : a;
    SetZoom(GetZoom());
}

void QRTViewpoint::Stretch(int, int, int, int) {}

// --- What is shown ---------------------------------------------------------------------------------------------------

void QRTViewpoint::SetRepLists(list<QRTRep>* reps, list<QRTRep>* furtive, list<QRTRep>* highlighted,
                               list<QRTRep>* dialog)
{
    // Only the pointers are kept, so the lists must outlive their use here. Null is allowed and
    // reads as an empty list.
    _reps = reps;
    _furtiveReps = furtive;
    _highlightedReps = highlighted;
    _dialogReps = dialog;
}

list<QRTRep>& QRTViewpoint::GetRepList() const
{
    return ListOrEmpty(_reps);
}

list<QRTRep>& QRTViewpoint::GetFurtiveRepList() const
{
    return ListOrEmpty(_furtiveReps);
}

list<QRTRep>& QRTViewpoint::GetHighlightRepList() const
{
    return ListOrEmpty(_highlightedReps);
}

list<QRTRep>& QRTViewpoint::GetDialogRepList() const
{
    return ListOrEmpty(_dialogReps);
}

void QRTViewpoint::SetRepList(list<QRTRep>* reps)
{
    _reps = reps;
}

void QRTViewpoint::SetFurtiveRepList(list<QRTRep>* reps)
{
    _furtiveReps = reps;
}

int QRTViewpoint::IsEmpty() const
{
    // Without main reps, a furtive or dialog list counts as content by being there at all.
    // Highlighted reps are not asked.
    if (!_reps)
        return !_furtiveReps && !_dialogReps;
    return _furtiveReps && _reps->IsEmpty() && _furtiveReps->IsEmpty() && IsEmptyList(_dialogReps);
}

void QRTViewpoint::RefreshBoundingElement()
{
    for (QRTRep* rep : GetRepList()) {
        // A null entry ends the walk; reps behind it are not refreshed.
        if (!rep)
            break;
        if (rep->IsInvalid())
            rep->ComputeBoundingElement(1);
    }
}

int QRTViewpoint::IsShowSpace() const
{
    return _showSpace;
}

void QRTViewpoint::SetShowSpace(int show)
{
    _showSpace = show;
}

// --- Where it is shown -----------------------------------------------------------------------------------------------

QRTViewport* QRTViewpoint::GetViewport() const
{
    return _viewport;
}

void QRTViewpoint::SetViewport(QRTViewport* viewport)
{
    // Kept as it is, not cloned. Whether the destructor releases it depends on its IsMalloced.
    _viewport = viewport;
}

QRTVizViewer* QRTViewpoint::GetVizViewer() const
{
    return _viewer;
}

void QRTViewpoint::SetViewer(QRTVizViewer* viewer)
{
    _viewer = viewer;
    // The old place means nothing in another window. Until a new one is set, its zero size makes
    // both mappings leave points unchanged.
    SetGLViewport(0, 0, 0, 0);
}

QRTViewer* QRTViewpoint::GetViewer() const
{
    return _viewer ? _viewer->GetQRTViewer() : nullptr;
}

void QRTViewpoint::GetGLViewport(int& x, int& y, int& width, int& height) const
{
    x = _x;
    y = _y;
    width = _width;
    height = _height;
}

void QRTViewpoint::SetGLViewport(int x, int y, int width, int height)
{
    _x = x;
    _y = y;
    _width = width;
    _height = height;
}

/// The part keeps its shape: it is shown as high as the window, in its middle.
void QRTViewpoint::MapToWholeWindow(float& x, float& y, float width, float height) const
{
    if (width <= 0 || height <= 0 || _width <= 0 || _height <= 0)
        return;
    // The part's y counts from below but the point's from above. In a window of 800 x 600, a part
    // at (100, 300) of 200 x 200 has its top at 600 - 500 = 100.
    const float top = height - (_y + _height);
    const float shownWidth = height * _width / _height;
    // That part is shown 600 wide with 100 free on each side, so its middle (200, 200) maps to
    // (400, 300). Points outside the part are first drawn to its edge.
    x = (std::clamp<float>(x, _x, _x + _width) - _x) * shownWidth / _width + (width - shownWidth) / 2;
    y = (std::clamp<float>(y, top, top + _height) - top) / _height * height;
}

void QRTViewpoint::MapFromWholeWindow(float& x, float& y, float width, float height) const
{
    if (width <= 0 || height <= 0 || _width <= 0 || _height <= 0)
        return;
    const float shownWidth = height * _width / _height;
    // Undoes MapToWholeWindow with one scale for both axes, here 200 / 600: (400, 300) becomes
    // (200, 200) again. Nothing is clamped, so x = 0 in the free strip gives about 67, left of the
    // part.
    x = (x - (width - shownWidth) / 2) * _height / height + _x;
    y = y * _height / height + (height - (_y + _height));
}

float QRTViewpoint::GetRatioWH() const
{
    return _ratio;
}

void QRTViewpoint::SetRatioWH(float ratio)
{
    _ratio = ratio;
}

int QRTViewpoint::IsStretched() const
{
    return _isStretched;
}

void QRTViewpoint::SetStretched(int stretched)
{
    _isStretched = stretched;
}

int QRTViewpoint::GetPrintingState() const
{
    return _printingState;
}

void QRTViewpoint::SetPrintingState(int state)
{
    _printingState = state;
}

int QRTViewpoint::GetPriority() const
{
    return _priority;
}

void QRTViewpoint::SetPriority(QRTVPPriority priority)
{
    // Stores the converted number, which is what GetPriority answers, not the enumerator.
    _priority = ConvertPriority(priority);
}

int QRTViewpoint::GetPLMViewMode() const
{
    return _plmViewMode;
}

void QRTViewpoint::SetPLMViewMode(int mode)
{
    _plmViewMode = mode;
}

int QRTViewpoint::IsMalloced() const
{
    return _ownsItself;
}

void QRTViewpoint::IsMalloced(int owned)
{
    _ownsItself = owned;
}

// --- Indicator -------------------------------------------------------------------------------------------------------

void QRTViewpoint::AttachIndicator(QRTIndicator* indicator)
{
    _indicator = indicator;
    _hasDefaultIndicator = false;
}

void QRTViewpoint::AttachDefaultIndicator()
{
    // With the default attached GetIndicator answers null, so callers tell it from no indicator by
    // IsDefaultIndicatorAttached.
    _indicator = nullptr;
    _hasDefaultIndicator = true;
}

void QRTViewpoint::ResetIndicator()
{
    _indicator = nullptr;
    _hasDefaultIndicator = false;
}

QRTIndicator* QRTViewpoint::GetIndicator() const
{
    return _indicator;
}

int QRTViewpoint::IsDefaultIndicatorAttached() const
{
    return _hasDefaultIndicator;
}

void QRTViewpoint::UnreferenceViewpointFromManager()
{
    if (QRTVizBaseAbstractManager* const manager = sGetVizBaseManager())
        manager->UnreferenceViewpoint(this);
}

// --- Display lists ---------------------------------------------------------------------------------------------------

QRTDLPool* QRTViewpoint::GetDisplayListPool()
{
    // Made at first need. No AddRef follows, since the viewpoint keeps the reference from the
    // creation and drops it in its destructor.
    if (!_pool)
        _pool = new QRTDLPool;
    return _pool;
}

void QRTViewpoint::SetDisplayListPool(QRTDLPool* pool)
{
    // Comes before the Release, or setting the same pool again could destroy it. After null, the
    // next request makes a new pool.
    if (pool)
        pool->AddRef();
    if (_pool)
        _pool->Release();
    _pool = pool;
}

QRTPooledDisplayList* QRTViewpoint::GetPooledDisplayList()
{
    return GetDisplayListPool()->Take(true, 0);
}

QRTPooledDisplayList* QRTViewpoint::GetPooledDisplayList3D(unsigned channel)
{
    return GetDisplayListPool()->Take(true, channel);
}

QRTPooledDisplayList* QRTViewpoint::GetPooledDisplayList2D(unsigned channel)
{
    // The reduced kind is chosen only if this call makes the pool; one that exists is used as it
    // is.
    if (!_pool)
        _pool = new QRTDLPool(QRTReducedDisplayList);
    return _pool->Take(true, channel);
}

QRTPooledDisplayList* QRTViewpoint::GetDisplayListToFill() const
{
    return _displayListToFill;
}

void QRTViewpoint::SetDisplayListToFill(QRTPooledDisplayList* displayList)
{
    // Does not add the former list to the filled ones; that takes a call of AddFilledDisplayList.
    _displayListToFill = displayList;
}

const list<QRTPooledDisplayList>& QRTViewpoint::GetFilledDisplayList() const
{
    return _filledDisplayLists;
}

void QRTViewpoint::AddFilledDisplayList(QRTPooledDisplayList* displayList)
{
    // Each list may stand here once, or GiveBackDisplayLists would give it back twice.
    _filledDisplayLists.AppendIfAbsent(displayList);
}

void QRTViewpoint::ResetFilledDisplayListList()
{
    // Forgets the lists without giving them back.
    _filledDisplayLists.RemoveAll();
}

void QRTViewpoint::GiveBackDisplayLists()
{
    for (QRTPooledDisplayList* displayList : _filledDisplayLists)
        QRTPooledDisplayList::GiveBack(displayList);
    // Emptied at once, so that a second call has nothing to give back again.
    ResetFilledDisplayListList();
}
