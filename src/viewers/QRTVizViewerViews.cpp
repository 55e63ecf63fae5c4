/*
 * Ties the viewpoints of a viewer to its window, input devices, indicators, history and
 * animations. Each added viewpoint gets a token with its editor and its callback subscription;
 * making one the main view ends the running animations, looks up that editor and gives it to
 * mouse, keyboard and space device. Changes are stored in a 3D or 2D history, and going back
 * assigns a stored view to the live one. Flights are registered in the state first, then passed to
 * AddAnimation, after which update callbacks and a timer keep the frames coming.
 */
#include "command/QRTApplication.h"
#include "command/QRTRecord.h"
#include "mathematics/QRTMathVector.h"
#include "navigation/QRT2DViewpointEditor.h"
#include "navigation/QRT3DViewpointEditor.h"
#include "renders/QRT3DBoundingElementRender.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTWindowsDrawingArea.h"
#include "support/l_QRTSupport.h"
#include "viewers/QRT2DIndicator.h"
#include "viewers/QRT3DIndicator.h"
#include "viewers/ViewPixels.h"
#include "viewers/ViewerState.h"
#include "viewers/ZoomTarget.h"
#include "viewpoints/QRTVisu2DViewpointAnimation.h"
#include "viewpoints/QRTVisu3DViewpointAnimation.h"
#include "viewpoints/QRTVisuAnimationWeakRef.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

// The viewpoints of a viewer: which are shown, which one the user moves, and how they move by themselves.

namespace {

/// Stands in where a viewer has no main viewpoint. Nothing shows it.
template <class Viewpoint>
Viewpoint* GetDefaultViewpoint()
{
    // One object for each viewpoint type, made on first use, shared by the viewers and not
    // deleted, so the pointer stays valid.
    static Viewpoint* const viewpoint = new Viewpoint;
    return viewpoint;
}

} // namespace

// --- Which are there ---------------------------------------------------------------------------------------------------

QRTViewpoint* QRTVizViewer::GetMainViewpoint() const
{
    return _state->views.main ? _state->views.main : GetDefaultViewpoint<QRT3DViewpoint>();
}

QRT3DViewpoint* QRTVizViewer::GetMain3DViewpoint() const
{
    QRTViewpoint* const main = _state->views.main;
    // Another 3D view that has become the main one takes the place of the viewer's own; while a 2D
    // view is main, the viewer's own 3D view is the answer.
    return main && main->Is3D() ? static_cast<QRT3DViewpoint*>(main) : _main3DViewpoint;
}

QRT2DViewpoint* QRTVizViewer::GetMain2DViewpoint() const
{
    return _main2DViewpoint;
}

QRT2DViewpoint* QRTVizViewer::GetOverlayViewpoint() const
{
    return _state->views.overlay.Get();
}

const ::list<VP_token>& QRTVizViewer::GetViewpointEditionList() const
{
    return _state->views.tokens;
}

void QRTVizViewer::AddViewpoint(QRTViewpoint* viewpoint, QRTViewerPlacement placement)
{
    if (!viewpoint)
        return;
    viewpoint->SetViewer(this);
    if (QRTGraphicWindow* const window = _state->window.Get()) {
        // Asked before the window adds it, since afterwards it is listed in either case. A
        // viewpoint added twice thus costs one window reference, the one that RemoveViewpoint
        // releases.
        const bool isListed = window->GetListOfViewpoint().Contains(viewpoint);
        if (!isListed)
            viewpoint->AddRef(); // the window's
        window->AddViewpoint(viewpoint, placement);
        window->GetLetter()->FollowAnimations(*viewpoint);
    }
    // Each call appends a token with its own reference and subscription, even for a viewpoint that
    // already has one; RemoveViewpoint takes them all back.
    viewpoint->AddRef(); // the token's
    const int subscription =
        AddCallback(viewpoint, QRTViewpoint::VIEWPOINT_MODIFIED(), &QRTVizViewer::ViewpointModified);
    _state->views.tokens.Append(new VP_token{viewpoint, nullptr, subscription});

    // Comes after the token is appended, because SetViewpointEditor writes the editor into the
    // tokens it finds. Other viewpoints start with a null editor until one is set for them.
    if (viewpoint == _main3DViewpoint)
        SetViewpointEditor(viewpoint, _state->views.editor3D);
    else if (viewpoint == _main2DViewpoint)
        SetViewpointEditor(viewpoint, _state->views.editor2D);
    else if (!viewpoint->GetIndicator())
        viewpoint->AttachDefaultIndicator();
}

void QRTVizViewer::AddForeGroundViewpoint(QRTViewpoint* viewpoint)
{
    AddViewpoint(viewpoint, QRTPlacedInFront);
}

void QRTVizViewer::RemoveViewpoint(QRTViewpoint* viewpoint)
{
    if (!viewpoint)
        return;
    // The references released below may be the last ones, and the viewpoint is still compared
    // afterwards.
    const QRTRef<QRTViewpoint> held(viewpoint);
    State::Views& views = _state->views;
    if (viewpoint == views.main) {
        AbortAllAnimations(1);
        views.main = nullptr;
    }
    if (viewpoint == _lastMainViewpoint)
        _lastMainViewpoint = nullptr;
    // The key is a bare pointer, so the entry must not outlast the viewpoint. The viewer's own 3D
    // view keeps its steps.
    if (viewpoint != _main3DViewpoint)
        views.history3D.erase(viewpoint);
    viewpoint->SetViewer(nullptr);
    if (QRTGraphicWindow* const window = _state->window.Get()) {
        const bool isListed = window->GetListOfViewpoint().Contains(viewpoint);
        window->RemoveViewpoint(viewpoint);
        window->GetLetter()->LeaveAnimations(*viewpoint);
        if (isListed)
            viewpoint->Release();
    }
    bool isMovedByUser = false;
    // The index moves on just where nothing is removed, because the next token slides into the
    // gap: from A, B, B, C both B go, each at position 1.
    for (int i = 0; i < views.tokens.Size();) {
        if (views.tokens[i]->viewpoint != viewpoint) {
            ++i;
            continue;
        }
        const std::unique_ptr<const VP_token> token(views.tokens[i]);
        views.tokens.RemovePosition(i);
        RemoveCallback(token->subscription);
        const auto forget = [&](auto*& editor, const QRTViewpoint* own) {
            if (!token->editor || token->editor != editor || viewpoint == own)
                return;
            editor = nullptr;
            isMovedByUser = true;
        };
        forget(views.editor2D, _main2DViewpoint);
        // Works because views.main is cleared above: otherwise a main 3D view that leaves would
        // count as the own one here and keep its editor current.
        forget(views.editor3D, GetMain3DViewpoint());
        viewpoint->Release();
    }
    if (!isMovedByUser)
        return;
    // The devices go back to the view before: the host may end the editor of the one that has left
    const auto token = std::ranges::find(views.tokens, _lastMainViewpoint, &VP_token::viewpoint);
    // Null if the view before isn't listed, has left itself or has no editor; the devices are then
    // left without one.
    QRTViewpointEditor* const editor = token == views.tokens.end() ? nullptr : (*token)->editor;
    GiveDevices(editor);
}

void QRTVizViewer::ViewpointModified(const char*, void*, QRTNotification*, void*, int)
{
    Draw();
}

// --- The main one ------------------------------------------------------------------------------------------------------

void QRTVizViewer::SetMainViewpoint(QRTViewpoint* viewpoint)
{
    if (!viewpoint)
        return;
    const QRTRef<QRTVizViewer> self(this); // the host may close the viewer when it is told
    AbortAllAnimations(1);
    State::Views& views = _state->views;
    if (viewpoint != views.main) {
        _state->mouse.device->BreakOffNavigation();
        // The exchange comes before saving, because SaveChangedViewpoint goes by the view that is
        // main at that moment. Setting the same view again skips this: after A, B, B the last one
        // is still A.
        _lastMainViewpoint = std::exchange(views.main, viewpoint);
        SaveChangedViewpoint(); // the user comes back to what it shows now
    }
    // The size is read anew on each turn, as SetViewpointEditor calls the host, who may change the
    // list. A token without an editor passes null, which leaves the devices without one.
    for (int i = 0; i < views.tokens.Size(); ++i)
        if (views.tokens[i]->viewpoint == viewpoint)
            SetViewpointEditor(views.tokens[i]->editor);

    State::Indicators& indicators = _state->indicators;
    if (!(_state->style & KeepsBackgroundIndicator)) {
        // A default indicator doesn't count as the view's own; such a view shows the current
        // indicator of its kind, which SetIndicator may have replaced.
        const bool hasOwn = viewpoint->GetIndicator() && !viewpoint->IsDefaultIndicatorAttached();
        indicators.background = hasOwn              ? viewpoint->GetIndicator()
                                : viewpoint->Is3D() ? indicators.current3D
                                                    : indicators.current2D;
    }
    DoPickNextTime();
    _state->mouse.device->ElectionManipulator(0);
    GetCallbackManager()->DispatchCallbacks(VIEWER_MAINVIEWPOINT_CHANGED());
}

void QRTVizViewer::RestoreLastMainViewpoint()
{
    // Two calls in a row come back to the same view, since each one swaps the main view and the
    // last. With no last view nothing happens.
    SetMainViewpoint(_lastMainViewpoint);
}

void QRTVizViewer::SetViewpointEditor(QRTViewpoint* viewpoint, QRTViewpointEditor* editor)
{
    for (VP_token* const token : _state->views.tokens)
        if (token->viewpoint == viewpoint)
            token->editor = editor;
}

/// By which the user moves the view from now on; null: not at all.
void QRTVizViewer::GiveDevices(QRTViewpointEditor* editor)
{
    _state->mouse.device->SetViewpointEditor(editor);
    _state->keyboard.device->SetViewpointEditor(editor);
    _state->space.device->SetViewpointEditor(editor);
}

QRTViewpointEditor* QRTVizViewer::SetViewpointEditor(QRTViewpointEditor* editor)
{
    const QRTRef<QRTVizViewer> self(this);
    State::Views& views = _state->views;
    QRTViewpointEditor* former = nullptr;
    // Takes both editors out of use and returns null. The tokens keep theirs, so making a view the
    // main one again brings its editor back.
    if (!editor) {
        views.editor2D = nullptr;
        views.editor3D = nullptr;
    } else {
        if (editor->IsAKindOf(QRT2DViewpointEditor::MetaObject()))
            former = std::exchange(views.editor2D, static_cast<QRT2DViewpointEditor*>(editor));
        else if (editor->IsAKindOf(QRT3DViewpointEditor::MetaObject()))
            former = std::exchange(views.editor3D, static_cast<QRT3DViewpointEditor*>(editor));
        // From the token SetMainViewpoint gets the editor when its viewpoint becomes the main one.
        // An editor of neither kind replaces none above but is still noted here.
        const auto token = std::ranges::find(views.tokens, editor->GetViewpoint(), &VP_token::viewpoint);
        if (token != views.tokens.end())
            (*token)->editor = editor;
    }

    QRTViewerEvent event;
    event.SetVizViewer(this);
    // Ending comes before activating: an editor set again is former and current at once, and in
    // the other order it would be left ended.
    if (former)
        former->EndActivate(&event);
    // The main view decides, not the editor passed in: a 3D editor set while a 2D view is main is
    // stored for later, and the devices get the 2D one again.
    QRTViewpointEditor* const current =
        GetMainViewpoint()->Is3D() ? static_cast<QRTViewpointEditor*>(views.editor3D) : views.editor2D;
    GiveDevices(current);
    if (current)
        current->Activate(&event);
    GetCallbackManager()->DispatchCallbacks(VIEWER_VIEWPOINTEDITOR_SET());
    return former;
}

QRT2DViewpointEditor* QRTVizViewer::Get2DViewpointEditor() const
{
    return _state->views.editor2D;
}

QRT3DViewpointEditor* QRTVizViewer::Get3DViewpointEditor() const
{
    return _state->views.editor3D;
}

// --- Indicators --------------------------------------------------------------------------------------------------------

void QRTVizViewer::MakeIndicators()
{
    State::Indicators& indicators = _state->indicators;
    auto* const own2D =
        new QRT2DIndicator(this, "Indicator2D", *_main2DViewpoint, QRTIndicateTranslation, QRTIndicateTranslation);
    own2D->SetMultiSelBehavior(0);
    auto* const own3D = new QRT3DIndicator(this, "Indicator3D", *_main3DViewpoint);
    own3D->SetMultiSelBehavior(0);
    // The current ones may be replaced by SetIndicator; the own ones stay as the default and are
    // what EndIndicators destroys.
    indicators.own2D = indicators.current2D = own2D;
    indicators.own3D = indicators.current3D = own3D;
}

void QRTVizViewer::EndIndicators()
{
    State::Indicators& indicators = _state->indicators;
    for (QRTIndicator* const own : {indicators.own2D, indicators.own3D}) {
        own->SetFather(QRTCommandSelector::GetCommandSelectorInstance()); // it may wait for its end
        own->Destroy();
    }
    indicators = {};
}

/// An indicator that serves 2D or 3D views becomes the current one of its kind; it also takes the background where the
/// main view has none of its own.
QRTIndicator* QRTVizViewer::SetIndicator(QRTIndicator* indicator, QRTViewerPlacement placement)
{
    State::Indicators& indicators = _state->indicators;
    if (placement != QRTPlacedBehind)
        return std::exchange(indicators.foreground, indicator);
    if (!indicator)
        return std::exchange(indicators.background, nullptr);

    const bool is3D = indicator->IsAKindOf(QRT3DIndicator::MetaObject());
    if (!is3D && !indicator->IsAKindOf(QRT2DIndicator::MetaObject()))
        return indicators.background;
    const QRTViewpoint* const main = GetMainViewpoint();
    // For a 3D indicator this is the main view itself whenever a 3D view is main, so the tokens
    // matter for a 2D main view other than the viewer's own, which must carry a default indicator.
    const QRTViewpoint* const own = is3D ? static_cast<QRTViewpoint*>(GetMain3DViewpoint()) : _main2DViewpoint;
    const auto usesDefault = [&](const VP_token* token) {
        return token->viewpoint == main && main->Is3D() == is3D && main->IsDefaultIndicatorAttached();
    };
    if (main == own || std::ranges::any_of(_state->views.tokens, usesDefault))
        indicators.background = indicator;
    // Returns the former one of this kind, which needn't be the former background. A 3D indicator
    // set while a 2D view is main waits here until a 3D view becomes main.
    return std::exchange(is3D ? indicators.current3D : indicators.current2D, indicator);
}

QRTIndicator* QRTVizViewer::SetBackgroundIndicator(QRTIndicator* indicator)
{
    return SetIndicator(indicator, QRTPlacedBehind);
}

QRTIndicator* QRTVizViewer::SetForegroundIndicator(QRTIndicator* indicator)
{
    return SetIndicator(indicator, QRTPlacedInFront);
}

QRTIndicator* QRTVizViewer::GetBackgroundIndicator() const
{
    return _state->indicators.background;
}

QRTIndicator* QRTVizViewer::GetForegroundIndicator() const
{
    return _state->indicators.foreground;
}

QRTIndicator* QRTVizViewer::GetDefaultBackgroundIndicator() const
{
    return GetMainViewpoint() != _main2DViewpoint ? _state->indicators.own3D : _state->indicators.own2D;
}

// --- History -----------------------------------------------------------------------------------------------------------

namespace {

/// Shows a former view; that is no new step of the history.
template <class Viewpoint>
void Restore(Viewpoint& viewpoint, const Viewpoint& former, int& savesOnModify)
{
    savesOnModify = 0;
    viewpoint = former;
    savesOnModify = 1;
}

} // namespace

bool QRTVizViewer::Remembers3D() const
{
    return GetMainViewpoint() == GetMain3DViewpoint();
}

void QRTVizViewer::SaveViewpoint()
{
    // Each 3D view has steps of its own, in an entry made on first use; on the 2D side there is
    // one history, of the viewer's own 2D view.
    if (Remembers3D())
        _state->views.history3D[GetMain3DViewpoint()].Save(*GetMain3DViewpoint());
    else
        _state->views.history2D.Save(*_main2DViewpoint);
}

/// Nobody tells of pictures that the host draws at once.
void QRTVizViewer::NoteDirectPictures() const
{
    const unsigned count = _state->window ? _state->window->GetLetter()->CountDirectPictures() : 0;
    // However many pictures came since the last call, they count as one: from 4 to 7 gives one
    // note, and 7 again gives none.
    if (std::exchange(_state->views.directPictures, count) != count)
        _state->views.NotePicture();
}

/// Many changes show nothing new: a scene is framed again, near and far follow it. And nobody wants to go back to a view
/// from before the first part was there.
void QRTVizViewer::SaveChangedViewpoint()
{
    State::Views& views = _state->views;
    const auto* const flight = _state->animations.GetFlight(Remembers3D());
    if (flight && flight->IsPassingBy())
        return;
    if (Remembers3D() && views.history3D[GetMain3DViewpoint()].TakeTarget(*GetMain3DViewpoint()))
        return;
    // Both must hold: the history doesn't show this view already, and there is something to see in
    // it, so an empty scene leaves no step.
    const bool showsNews =
        Remembers3D() ? !views.history3D[GetMain3DViewpoint()].IsShown(*GetMain3DViewpoint()) &&
                            !GetMain3DViewpoint()->GetBoundingSphere().IsEmpty()
                      : !views.history2D.IsShown(*_main2DViewpoint) && !_main2DViewpoint->GetBoundingBox().IsEmpty();
    if (!showsNews)
        return;
    // Pictures drawn so far belong to the steps before, so they are counted before the new one is
    // saved. NoteUnseen then marks it as not yet seen, and JoinUnseenSteps may drop it.
    NoteDirectPictures();
    SaveViewpoint();
    if (Remembers3D())
        views.history3D[GetMain3DViewpoint()].NoteUnseen(*GetMain3DViewpoint());
    else
        views.history2D.NoteUnseen(*_main2DViewpoint);
}

/// Who turns the view and then frames the scene takes one step, when no picture shows what is between.
void QRTVizViewer::JoinUnseenSteps()
{
    // A direct picture since the last step must be counted first, or a step that has been seen
    // would be dropped. After a turn and a Reframe with no picture between, going back leads to
    // the view before the turn.
    NoteDirectPictures();
    if (Remembers3D())
        _state->views.history3D[GetMain3DViewpoint()].ForgetUnseen();
    else
        _state->views.history2D.ForgetUnseen();
}

int QRTVizViewer::IsPreviousViewpoint() const
{
    NoteDirectPictures();
    const auto* const flight = _state->animations.GetFlight(Remembers3D());
    const bool isComing = flight && flight->IsOnItsWay();
    return Remembers3D() ? _state->views.history3D[GetMain3DViewpoint()].HasPrevious(isComing)
                         : _state->views.history2D.HasPrevious(isComing);
}

int QRTVizViewer::IsNextViewpoint() const
{
    return Remembers3D() ? _state->views.history3D[GetMain3DViewpoint()].HasNext() : _state->views.history2D.HasNext();
}

/// Who goes back from a flight comes to where it began, and forth again to where it led.
void QRTVizViewer::DisplayPreviousViewpoint()
{
    const QRTRef<QRTVizViewer> self(this); // who hears that the flight ends may close it
    auto* const flight = _state->animations.GetFlight(Remembers3D());
    // For a flight from A to B the cut makes the next step the last one, so the view stands at B
    // before the history is asked. GoBack then leads to A, and DisplayNextViewpoint to B.
    if (flight && flight->IsOnItsWay()) {
        flight->CutShort();
        flight->Step();
        flight->Destroy();
    }
    if (!IsPreviousViewpoint())
        return;
    if (Remembers3D())
        Restore(*GetMain3DViewpoint(), _state->views.history3D[GetMain3DViewpoint()].GoBack(), _savesOnModify3D);
    else
        Restore(*_main2DViewpoint, _state->views.history2D.GoBack(), _savesOnModify2D);
}

void QRTVizViewer::DisplayNextViewpoint()
{
    if (!IsNextViewpoint())
        return;
    if (Remembers3D())
        Restore(*GetMain3DViewpoint(), _state->views.history3D[GetMain3DViewpoint()].GoForth(), _savesOnModify3D);
    else
        Restore(*_main2DViewpoint, _state->views.history2D.GoForth(), _savesOnModify2D);
}

// --- Moves in one step -------------------------------------------------------------------------------------------------

void QRTVizViewer::Reframe()
{
    QRTGraphicWindow* const window = _state->window.Get();
    if (!window)
        return;
    JoinUnseenSteps();
    float width, height;
    window->GetWidthAndHeight(width, height);
    const float pixelsPerMillimetre = window->GetMMInSupportUnit(), ratio = window->GetRatioWH();
    QRTViewpoint* const main = GetMainViewpoint();
    if (!main->Is3D()) {
        main->Reframe(width, height, pixelsPerMillimetre, ratio);
        return;
    }
    int x, y, viewWidth, viewHeight;
    main->GetGLViewport(x, y, viewWidth, viewHeight);
    // A view that covers part of the window is framed to its own area, such as 500 by 400 in a
    // window of 1000 by 800. A viewport without an extent leaves the size of the window.
    if (viewWidth > 0 && viewHeight > 0) {
        width = viewWidth;
        height = viewHeight;
    }
    auto& camera = static_cast<QRT3DViewpoint&>(*main);
    camera.Reframe(width, height, pixelsPerMillimetre, ratio, GetShownSphere(camera));
}

/// Round what can be seen of the scene: the groups that reach into the clipping box, if there are any, and what lies on the
/// right side of the planes.
QRT3DBoundingSphere QRTVizViewer::GetShownSphere(QRT3DViewpoint& camera) const
{
    constexpr int WholeBox = 6;
    QRTGraphicWindow& window = *_state->window;
    float *points, *normals;
    int mode;
    const int planeCount = window.IsClipped(&points, &normals, &mode);
    // With all six planes the view is drawn into a render that measures the groups; with fewer, or
    // when nothing finite is found, the sphere comes from the camera.
    if (window.GetBoxNbPlane() == WholeBox) {
        list<QRTViewpoint> viewpoints;
        viewpoints.Append(&camera);
        QRT3DBoundingElementRender render(window);
        render.Draw(viewpoints, 0, 0.5f);
        window.ResetDL(viewpoints);
        if (QRT3DBoundingSphere groups = render.GetBoundingElement(); groups.HasFinitePart()) {
            groups.GetClippedBoundingSphere(groups, points, normals, planeCount);
            return groups;
        }
    }
    return camera.GetSphereToFrame(points, normals, planeCount);
}

void QRTVizViewer::ZoomIn()
{
    ZoomBy(1 / std::numbers::sqrt2_v<float>);
}

void QRTVizViewer::ZoomOut()
{
    ZoomBy(std::numbers::sqrt2_v<float>);
}

/// What the camera looks at stays where it is.
void QRTVizViewer::ZoomBy(float distance)
{
    QRTViewpoint* const main = GetMainViewpoint();
    if (!main->Is3D()) {
        main->SetZoom(main->GetZoom() / distance);
        return;
    }
    auto& camera = static_cast<QRT3DViewpoint&>(*main);
    // Negative when coming closer: a focus distance of 100 and a factor of 0.707 give about -29.3.
    const float step = camera.GetFocusDistance() * (distance - 1);
    camera.BeginModification();
    if (distance < 1)
        QRTInternal::BringTargetUnder(*this, camera, QRTInternal::GetPixel(*this, camera, camera.GetTarget()));
    // Read anew, as BringTargetUnder may have changed it. The focus distance shrinks by what the
    // camera moves ahead, 100 being 70.7 plus 29.3, so the target stays put; between the two calls
    // it is off, hence the bracket of BeginModification and EndModification.
    camera.SetFocus(camera.GetFocusDistance() + step);
    camera.Move(camera.GetSightDirection() * -step);
    camera.EndModification(1);
}

// --- Moves that take time ----------------------------------------------------------------------------------------------

namespace {

/// Ends what an animation still has to do.
void Finish(QRTRef<QRTVisuAnimationWeakRef>& reference)
{
    // The reference is weak: where the animation is already gone there is no component, and just
    // the reference is left to clear.
    if (QRTVisuAnimation* const animation = reference ? reference->GetComponent() : nullptr) {
        animation->CutShort();
        animation->Destroy();
    }
    reference = {};
}

float GetAnimationTime()
{
    constexpr float Seconds = 0.8f;
    return QRTGetViewpointAnimationMode() ? Seconds : 0;
}

} // namespace

int QRTVizViewer::AnimateViewpoint(const QRT3DViewpoint& target)
{
    const QRTRef<QRTVizViewer> self(this); // who hears that the animation starts may end it
    QRTRef<QRTVisuAnimationWeakRef>& reference = _state->animations.ofCamera;
    auto* const animation = new QRTVisu3DViewpointAnimation(GetAnimationTime(), GetMain3DViewpoint(), &target);
    Finish(reference); // not before: the camera never rests where it takes another way
    // Must be stored before AddAnimation, which knows a flight by comparing with this member.
    reference = QRTRef<QRTVisuAnimationWeakRef>::Take(animation->GetWeakRef());
    AddAnimation(reference.Get());
    return QRTRecord::IsRecorded();
}

const QRT3DViewpoint& QRTVizViewer::GetAnimationTarget() const
{
    const auto* const animation = static_cast<QRTVisu3DViewpointAnimation*>(_state->animations.GetFlight(true));
    // Once the flight has arrived, the camera itself is the answer, so the caller gets where the
    // view is or will be.
    const QRT3DViewpoint* const target = animation && animation->IsOnItsWay() ? animation->GetTarget() : nullptr;
    return target ? *target : *GetMain3DViewpoint();
}

int QRTVizViewer::AnimateViewpoint(const QRT2DViewpoint& target)
{
    const QRTRef<QRTVizViewer> self(this);
    QRTRef<QRTVisuAnimationWeakRef>& reference = _state->animations.ofSheet;
    // Done before the test for 3D, so a running flight of the sheet ends even when no new one can
    // start.
    Finish(reference);
    const QRTRef<QRTViewpoint> main(GetMainViewpoint());
    if (main->Is3D())
        return 0;
    if (main->IsAnimated())
        main->StopAnimation(nullptr);
    auto* const animation =
        new QRTVisu2DViewpointAnimation(GetAnimationTime(), static_cast<QRT2DViewpoint*>(main.Get()), &target);
    reference = QRTRef<QRTVisuAnimationWeakRef>::Take(animation->GetWeakRef());
    AddAnimation(reference.Get());
    return 0;
}

int QRTVizViewer::AnimateViewpoint(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c)
{
    QRTViewpoint* const main = GetMainViewpoint();
    // The order of the points picks the side: a (0,0,0), b (1,0,0), c (0,1,0) give a normal along
    // +z, so the camera looks along -z with y up. Points on one line give a null normal and no
    // flight.
    const QRTMathVectorf normal = (b - a) ^ (c - a), up = c - a;
    if (!main->Is3D() || normal == QRTMathVectorf())
        return 0;
    const auto& camera = static_cast<const QRT3DViewpoint&>(*main);
    // A length of 10 gives a distance of 10 at 45 degrees and about 17.3 at 30.
    const float distance = up.Length() / std::tan(camera.GetAngle() * std::numbers::pi_v<float> / 180);
    const QRTMathDirectionf backwards(normal);
    QRT3DViewpoint target;
    const QRTMathPointf eye = QRTMathPointf() + backwards * distance;
    target.Set(eye, -backwards, QRTMathDirectionf(up));
    target.SetFocus((a - eye) * -backwards);
    target.SetAngle(camera.GetAngle());
    target.SetProjectionType(camera.GetProjectionType());
    return AnimateViewpoint(target);
}

void QRTVizViewer::AddAnimation(QRTVisuAnimationWeakRef* reference)
{
    QRTGraphicWindow* const window = _state->window.Get();
    if (!window || !reference)
        return;
    const QRTRef<QRTVizViewer> self(this);
    const QRTRef<QRTVisuAnimationWeakRef> held(reference);
    const State::Animations& known = _state->animations;
    const bool isFlight = reference == known.ofCamera.Get() || reference == known.ofSheet.Get();
    QRTWindowsDrawingArea* const area = window->GetDrawingArea();
    const bool isOnDesktop = area && area->GetPtrClientDC();
    // What is recorded doesn't depend on the clock, and elsewhere no frames come by themselves
    if (QRTRecord::IsRecorded() || (isFlight && !isOnDesktop)) {
        if (QRTVisuAnimation* const animation = reference->GetComponent()) {
            animation->CutShortImmediately();
            animation->Destroy();
        }
        return;
    }
    window->AddAnimation(reference);
    if (QRTVisuAnimation* const animation = reference->GetComponent()) {
        constexpr float LongestLead = 0.05f; // a slow picture before, as the first one is, doesn't take the way away
        // A last update of 0.3 seconds is cut to 0.05, one of 0.02 counts in full.
        animation->FirstValuation(std::min(GetLastUpdateDuration(), LongestLead));
        if (animation->IsSleeping())
            AlarmClockForAnimations();
        else
            Draw();
    }
    // One subscription serves all animations; 0 means there is none yet.
    int& subscription = _state->animations.subscription;
    if (!subscription)
        subscription = AddCallback(this, VIEWER_UPDATE(), &QRTVizViewer::CheckAnimationsCB);
}

void QRTVizViewer::AbortAllAnimations(unsigned char flag)
{
    State::Animations& animations = _state->animations;
    RemoveCallback(std::exchange(animations.subscription, 0));
    QRTApplication::MainApplication()->RemoveTimeOut(std::exchange(animations.timeOut, 0));
    if (QRTGraphicWindow* const window = _state->window.Get())
        window->AbortAllAnimations(flag);
}

float QRTVizViewer::AlarmClockForAnimations()
{
    QRTGraphicWindow* const window = _state->window.Get();
    // A positive value is the time to sleep, 0.25 becoming a timer of 250 milliseconds. Zero means
    // that a frame is due now, which CheckAnimationsCB and WakeUpAnimations ask for; below zero
    // CheckAnimationsCB gives up its subscription.
    const float seconds = window ? window->AlarmClockForAnimations() : 0;
    int& timeOut = _state->animations.timeOut;
    QRTApplication* const application = QRTApplication::MainApplication();
    // At most one timer runs. It holds a bare pointer to the viewer, so it has to be removed
    // before the viewer goes, as AbortAllAnimations does.
    application->RemoveTimeOut(std::exchange(timeOut, 0));
    if (seconds > 0)
        timeOut = application->AddTimeOut(static_cast<int>(seconds * 1000), &WakeUpAnimations, this);
    return seconds;
}

/// After each frame.
void QRTVizViewer::CheckAnimationsCB(const char*, void*, QRTNotification*, void*, int)
{
    // Draw brings another update, which comes back here, until the answer is a sleep or an end.
    const float seconds = AlarmClockForAnimations();
    if (seconds < 0)
        RemoveCallback(std::exchange(_state->animations.subscription, 0));
    else if (seconds == 0)
        Draw();
}

void QRTVizViewer::WakeUpAnimations(void* viewer)
{
    auto* const self = static_cast<QRTVizViewer*>(viewer);
    // The timer has fired, so its number is dropped first; otherwise AlarmClockForAnimations would
    // remove it again.
    self->_state->animations.timeOut = 0;
    if (self->AlarmClockForAnimations() == 0)
        self->Draw();
}
