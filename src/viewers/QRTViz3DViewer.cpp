/*
 * Shows a 3D scene, with a 2D sheet beside it, and lets the user move through it. Each viewpoint
 * it follows reports to ViewpointChanged, which lowers the quality during movement, restores it at
 * rest and keeps the scale plane up to date. Standard editors made in Create serve the usual
 * navigation, while StartViewpointManipulation puts a temporary editor in their place until
 * EndManipulate. Wishes such as axis, scale text and navigation style are kept in `Scene`, so they
 * can be set before the window exists and are applied by Create.
 */
#include "viewers/QRTViz3DViewer.h"

#include "input/QRTViewerEvent.h"
#include "looks/ViewModes.h"
#include "mathematics/QRTMathVector.h"
#include "navigation/QRT2DPickViewpointEditor.h"
#include "navigation/QRTBasic3DViewpointEditor.h"
#include "navigation/QRTViewpointIndicator.h"
#include "reps3d/QRT3DScalePlaneRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "viewers/CornerAxis.h"
#include "viewers/ScaleText.h"
#include "viewers/ViewpointAction.h"
#include "viewers/ViewpointChange.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTVRImmersionManager.h"

#include <array>
#include <map>
#include <numbers>
#include <utility>

using namespace QRTInternal;
using Mode3D = QRTBasic3DViewpointEditorMode;

struct QRTViz3DViewer::Scene
{
    // The last two members have a value only while `rep` is set, so test `rep` before reading
    // them.
    struct ScalePlane
    {
        QRT3DScalePlaneRep* rep = nullptr;
        QRTProjectionType projection; // that it was made for
        int isAdded;
    };
    struct Dimmed // while an editor of another kind moves the main viewpoint
    {
        bool isOn = false;
        // This and `fog` hold the user's settings from before the dimming, and have no value until
        // the first one.
        float ambient[3];
        int fog;
    };

    explicit Scene(QRTViz3DViewer* viewer) : immersion(QRTMake<QRTVRImmersionManager>(viewer)) {}

    QRTMathDirectionf north{0, 1, 0};
    const QRTRef<QRTVRImmersionManager> immersion;
    QRTBasic3DViewpointEditor* editor3D = nullptr; // both are its own
    QRT2DViewpointEditor* editor2D = nullptr;
    ViewpointAction action;
    int navigationStyle = 0;

    QRTRef<CornerAxis> axis;
    int isAxisWanted = 1, isAxisPickable = 0;
    QRTRef<ScaleText> scaleText;
    int isScaleWanted = QRTGetDisplayCurrentScale();
    ScalePlane scalePlane;

    // The three callback ids of each viewpoint, kept so that Follow can take them back.
    std::map<const QRTViewpoint*, std::array<int, 3>> subscriptions; // to their changes
    Dimmed dimmed;
    int savedViewMode = 0; // while the 2D view is animated
};

// --- Life --------------------------------------------------------------------------------------------------------------

QRTViz3DViewer::QRTViz3DViewer(const QRTString& name, int width, int height, std::uint32_t style)
    : QRTVizViewer(name, width, height, style), _scene(new Scene(this))
{
    QRTVizViewer::SetMainViewpoint(_main3DViewpoint);
    // Both views are followed from the start, whichever is the main one. `_scene` already exists
    // here, as Follow writes into it.
    Follow(*_main3DViewpoint);
    Follow(*_main2DViewpoint);
}

void QRTViz3DViewer::Follow(QRTViewpoint& viewpoint)
{
    // A viewpoint seen for the first time gets three zeros. For a known one the old subscriptions
    // go first, or each change would be heard twice.
    std::array<int, 3>& subscriptions = _scene->subscriptions[&viewpoint];
    for (const int subscription : subscriptions)
        RemoveCallback(subscription);
    subscriptions = FollowChanges(*this, viewpoint, &QRTViz3DViewer::ViewpointChanged);
}

void QRTViz3DViewer::Create(CWnd* parent)
{
    QRTVizViewer::Create(parent);
    // The flag must be set before Create: without it there are no standard editors, and the wishes
    // below are not applied here.
    if (!_localTransformation)
        return;
    Scene& scene = *_scene;
    scene.editor3D = new QRTBasic3DViewpointEditor("Default3DViewpointEditor", *_main3DViewpoint, Mode3D::TurnAround);
    QRTVizViewer::SetViewpointEditor(_main3DViewpoint, scene.editor3D);
    constexpr auto Usual = QRT2DViewpointEditor::Standard2D;
    scene.editor2D = GetPickEditor()
                         ? new QRT2DPickViewpointEditor("Default2DViewpointEditor", *_main2DViewpoint, Usual)
                         : new QRT2DViewpointEditor("Default2DViewpointEditor", *_main2DViewpoint, Usual);
    QRTVizViewer::SetViewpointEditor(_main2DViewpoint, scene.editor2D);

    SetViewpointEditor(scene.editor2D);
    SetViewpointEditor(scene.editor3D);

    // Calls made before there was a window or an editor only stored their values. These three
    // apply them now.
    SetNavigationStyle(scene.navigationStyle);
    SetReferenceAxis(scene.isAxisWanted);
    SetCurrentScaleDisplay(scene.isScaleWanted);
}

QRTViz3DViewer::~QRTViz3DViewer()
{
    TellDestroyed();
    Scene& scene = *_scene;
    // The action, the axis and the scale text go while the viewer they were made for is still
    // whole.
    scene.action.End(*this);
    scene.axis = {};
    scene.scaleText = {};
    for (QRTViewpointEditor* const editor :
         {static_cast<QRTViewpointEditor*>(scene.editor3D), static_cast<QRTViewpointEditor*>(scene.editor2D)})
        if (editor) {
            // Cuts the editor's link to the viewer before deletion is asked for, so that it cannot
            // reach a viewer that has ended.
            editor->SetVizViewer(nullptr);
            QRTCommandDeletion(editor); // its notification may be what ends the viewer
        }
    if (scene.scalePlane.rep)
        scene.scalePlane.rep->Destroy();
}

QRTVRImmersionManager* QRTViz3DViewer::GetVRImmersionManager() const
{
    return _scene->immersion.Get();
}

// --- Views -------------------------------------------------------------------------------------------------------------

void QRTViz3DViewer::SetMainViewpoint(QRTViewpoint* viewpoint)
{
    if (!viewpoint || viewpoint == GetMainViewpoint())
        return;
    const QRTRef<QRTVizViewer> self(this); // the host may close the viewer when it is told
    const bool is3D = viewpoint->Is3D();
    // Followed before the switch, so that changes made during it are heard as well.
    if (is3D)
        Follow(*viewpoint);
    QRTVizViewer::SetMainViewpoint(viewpoint);
    // Axis and scale text go along with a new camera. When a sheet becomes the main view, they
    // stay with the camera they had.
    if (is3D) {
        if (_scene->axis)
            _scene->axis->Follow(*GetMain3DViewpoint());
        if (_scene->scaleText)
            _scene->scaleText->Follow(*GetMain3DViewpoint());
    }
    DimForEditor(*viewpoint);
    Draw();
}

/// While something else than a 3D editor moves the main viewpoint, the scene lies in a mist.
void QRTViz3DViewer::DimForEditor(const QRTViewpoint& viewpoint)
{
    Scene::Dimmed& dimmed = _scene->dimmed;
    for (const VP_token* const token : GetViewpointEditionList()) {
        if (token->viewpoint != &viewpoint || !token->editor)
            continue;
        const bool is3D = token->editor->IsAKindOf(QRT3DViewpointEditor::MetaObject());
        // Nothing to do if the scene is already as the editor wants it. Without this test a second
        // dimming would save the dim light of 0.1 as the user's own, and the true one would be
        // lost.
        if (is3D == !dimmed.isOn)
            continue;
        dimmed.isOn = !is3D;
        auto& [red, green, blue] = dimmed.ambient;
        if (dimmed.isOn) {
            GetGlobalAmbientLight(&red, &green, &blue);
            // Read before the fog is changed, since it decides below who owns the fog.
            dimmed.fog = IsFogOn();
            SetGlobalAmbientLight(0.1f, 0.1f, 0.1f);
        } else {
            SetGlobalAmbientLight(red, green, blue);
        }
        // Fog that the user had already turned on is left alone both ways. Otherwise it comes with
        // the dimming and goes with it.
        if (!dimmed.fog)
            SetFogMode(dimmed.isOn);
    }
}

void QRTViz3DViewer::RestoreLastMainViewpoint()
{
    SetMainViewpoint(_lastMainViewpoint ? _lastMainViewpoint : _main3DViewpoint);
}

/// Views get coarser while they move, and fine again at rest.
void QRTViz3DViewer::ViewpointChanged(const char*, void* from, QRTNotification*, void* data, int)
{
    QRTSupport* const window = GetSupport();
    if (!window)
        return;
    // The sender arrives as a plain pointer to its QRTEventSubscriber part. It has to become that
    // type first, because the viewpoint itself may begin at another address.
    const auto* const viewpoint = static_cast<QRTViewpoint*>(static_cast<QRTEventSubscriber*>(from));
    const ViewpointChange change = GetChange(data);
    // Any camera counts, but of the 2D views only the viewer's own sheet; others change neither
    // quality nor view mode here.
    if (viewpoint->Is3D())
        CameraChanged(*window, change);
    else if (viewpoint == _main2DViewpoint)
        SheetChanged(*window, change);
}

void QRTViz3DViewer::CameraChanged(QRTSupport& window, ViewpointChange change)
{
    if (change == ViewpointChange::Modified) {
        // Off from the start of a movement to its end, so that its single steps are not saved.
        if (_savesOnModify3D)
            SaveChangedViewpoint();
        if (_scene->scalePlane.rep)
            UpdateScalePlane();
        return;
    }
    // Every change other than Started and Modified counts as coming to rest.
    const bool moves = change == ViewpointChange::Started;
    UseQuality(*this, moves);
    if (QRTGetMinimumFPSMode())
        window.UseTimer(moves);
    _savesOnModify3D = !moves;
}

void QRTViz3DViewer::SheetChanged(QRTSupport& window, ViewpointChange change)
{
    if (change == ViewpointChange::Modified) {
        if (_savesOnModify2D)
            SaveChangedViewpoint();
        return;
    }
    const bool moves = change == ViewpointChange::Started;
    UseQuality(*this, moves);
    if (QRTGetMinimumFPSMode())
        window.UseTimer(moves);
    _savesOnModify2D = !moves;
    if (moves) {
        // Read before the simpler mode replaces it. This relies on each start being followed by
        // its stop: after two starts in a row the simpler mode itself would be the saved one.
        _scene->savedViewMode = window.GetViewMode();
        window.SetViewMode(Shading | Edges | Outlines | WithoutHidden | RepsDecide, 0);
    } else {
        window.SetViewMode(_scene->savedViewMode, 1);
    }
}

void QRTViz3DViewer::ReframeOn(const QRT3DBoundingSphere& sphere)
{
    QRTSupport* const window = GetSupport();
    if (!window)
        return;
    // Stays the whole sphere unless the window is clipped; then the view is framed on what
    // clipping leaves of it.
    QRT3DBoundingSphere shown = sphere;
    float *points, *normals, width, height;
    int mode;
    // The pointers and the mode are filled in by this call, and are used only when it reports at
    // least one plane.
    if (const int count = window->IsClipped(&points, &normals, &mode))
        sphere.GetClippedBoundingSphere(shown, points, normals, count);
    window->GetWidthAndHeight(width, height);
    JoinUnseenSteps();
    _main3DViewpoint->Reframe(width, height, window->GetMMInSupportUnit(), window->GetRatioWH(), shown);
}

QRT3DBoundingSphere QRTViz3DViewer::GetGlobalBoundingSphere() const
{
    return _main3DViewpoint->GetBoundingSphere();
}

void QRTViz3DViewer::PreviousViewpoint(QRTCommand*, QRTNotification*, void*)
{
    DisplayPreviousViewpoint();
}

void QRTViz3DViewer::NextViewpoint(QRTCommand*, QRTNotification*, void*)
{
    DisplayNextViewpoint();
}

// --- Navigation --------------------------------------------------------------------------------------------------------

void QRTViz3DViewer::Tell(const char* event)
{
    QRTNotification notification;
    GetCallbackManager()->DispatchCallbacks(event, &notification);
}

void QRTViz3DViewer::SetNavigationStyle(int style)
{
    // Stored even when it is out of range or there is no editor yet, and GetNavigationStyle
    // returns it as it was given.
    _scene->navigationStyle = style;
    if (!_scene->editor3D)
        return;
    const struct
    {
        Mode3D mode;
        const char* event;
    } styles[] = {
        {Mode3D::TurnAround, NAVIGATION_TURN_AROUND_ACTIVATED()},
        {Mode3D::Walk, NAVIGATION_WALK_ACTIVATED()},
        {Mode3D::Fly, NAVIGATION_FLY_ACTIVATED()},
    };
    // A listener to the event below may let go of the viewer, which still has to draw afterwards.
    const QRTRef<QRTVizViewer> self(this);
    // The style is the index into the table: 0 turns around, 1 walks, 2 flies. A style of 3
    // changes no mode and sends no event, but the view is still drawn.
    if (0 <= style && style < static_cast<int>(std::size(styles))) {
        _scene->editor3D->SetMode(styles[style].mode);
        Tell(styles[style].event);
    }
    Draw();
}

int QRTViz3DViewer::GetNavigationStyle() const
{
    return _scene->navigationStyle;
}

void QRTViz3DViewer::SetDefault2DViewpointEditor(QRT2DViewpointEditor* editor)
{
    // The viewer takes over the new editor and will delete it in its turn. The former one is
    // deleted here, unless it is the same.
    QRT2DViewpointEditor* const former = std::exchange(_scene->editor2D, editor);
    if (!former || former == editor)
        return;
    // Asked before the new editor is registered, because that may change the answer. Only an
    // editor that was in use is replaced as the current one.
    const bool isCurrent = Get2DViewpointEditor() == former;
    QRTVizViewer::SetViewpointEditor(_main2DViewpoint, editor);
    if (isCurrent)
        SetViewpointEditor(editor);
    former->SetVizViewer(nullptr);
    QRTCommandDeletion(former);
}

void QRTViz3DViewer::SetGround(const QRTMathDirectionf& vertical, const QRTMathDirectionf& north)
{
    _scene->north = north;
    // Kept for the whole change: once its horizon is unlocked, GetWalker would no longer find this
    // editor, and nothing would lock it again.
    QRT3DViewpointEditor* const walker = GetWalker();
    if (walker)
        walker->UnlockHorizontal();
    _main3DViewpoint->SetVertical(vertical);
    _main3DViewpoint->SetGravityDirection(vertical);
    // Locked again only after the viewpoint has its new vertical and gravity, so that the lock
    // does not keep the old ones.
    if (walker)
        walker->LockHorizontal();
    Tell(NAVIGATION_GROUND_CHANGE());
}

QRTMathDirectionf QRTViz3DViewer::GetVertical() const
{
    const QRT3DViewpointEditor* const walker = GetWalker();
    // With a locked horizon the editor's remembered gravity counts, not the viewpoint's.
    return walker ? walker->GetLastGravity() : _main3DViewpoint->GetGravityDirection();
}

/// The editor that has locked the horizon, and remembers the ground.
QRT3DViewpointEditor* QRTViz3DViewer::GetWalker() const
{
    QRTViewpointEditor* const action = _scene->action.GetEditor();
    // A running 3D action goes before the current 3D editor. If its horizon is not locked the
    // result is null, even if the other editor has locked its own.
    QRT3DViewpointEditor* const editor = action && action->IsAKindOf(QRT3DViewpointEditor::MetaObject())
                                             ? static_cast<QRT3DViewpointEditor*>(action)
                                             : Get3DViewpointEditor();
    return editor && editor->IsHorizontalLocked() ? editor : nullptr;
}

const QRTMathDirectionf& QRTViz3DViewer::GetNorth() const
{
    return _scene->north;
}

void QRTViz3DViewer::ChangeFlySpeed(int change)
{
    // The two factors multiply to 1, so one step up and one down give the old speed back. Two
    // steps up double it: 10 becomes about 14.1, then 20. A change of 0 or less slows down.
    constexpr float Faster = std::numbers::sqrt2_v<float>, Slower = Faster / 2;
    if (QRTBasic3DViewpointEditor* const editor = _scene->editor3D)
        editor->ChangeSpeed(editor->GetSpeed() * (change >= 1 ? Faster : Slower));
}

void QRTViz3DViewer::StartViewpointManipulation(ViewpointManipulationType type)
{
    const QRTRef<QRTVizViewer> held(this);
    StopViewpointManipulation();
    // Has to come after the stop above, which may itself lock the horizon again for walking.
    // StopViewpointManipulation restores the lock once the action is over.
    if (_scene->editor3D)
        _scene->editor3D->UnlockHorizontal(); // one of them locks it
    QRTViewpoint& main = *GetMainViewpoint();
    QRTViewpointEditor* const editor = main.Is3D() ? MakeActionEditor(static_cast<QRT3DViewpoint&>(main), type)
                                                   : MakeActionEditor(static_cast<QRT2DViewpoint&>(main), type);
    QRTViewpointIndicator* const indicator = _scene->action.Start(*this, main, editor);
    // The end of the user's manipulation leads to EndManipulate, so an action serves once and then
    // goes away by itself.
    Analyse(indicator, QRTManipulator::GetQRTEndManipulate(), &QRTViz3DViewer::EndManipulate);
}

QRTViewpointEditor* QRTViz3DViewer::MakeActionEditor(QRT3DViewpoint& camera, ViewpointManipulationType type)
{
    // The type is the index into this table, so the order here must match the values of the
    // enumeration. Types outside 0 to 8 rotate.
    constexpr Mode3D Modes[] = {Mode3D::Rotate,   Mode3D::AxisRotate, Mode3D::ViewpointDefinition,
                                Mode3D::Pan,      Mode3D::Zoom,       Mode3D::Tilt,
                                Mode3D::ZoomArea, Mode3D::DirectFly,  Mode3D::DirectWalk};
    const bool isKnown = 0 <= type && type < static_cast<int>(std::size(Modes));
    auto* const editor = new QRTBasic3DViewpointEditor("ViewpointAction", camera, isKnown ? Modes[type] : Modes[0]);
    // The editor is activated by hand, with an event that tells it which viewer it works for.
    QRTViewerEvent event;
    event.SetVizViewer(this);
    editor->Activate(&event);
    // Takes over the speed of the standard editor, the one that ChangeFlySpeed sets, so that a
    // temporary flight or walk is as fast as the usual one.
    if (_scene->editor3D)
        editor->ChangeSpeed(_scene->editor3D->GetSpeed());
    return editor;
}

QRTViewpointEditor* QRTViz3DViewer::MakeActionEditor(QRT2DViewpoint& sheet, ViewpointManipulationType type)
{
    // A sheet has no use for the turning and flying types; they get the standard behaviour.
    const auto mode = type == Pan        ? QRT2DViewpointEditor::Pan2D
                      : type == Zoom     ? QRT2DViewpointEditor::Zoom2D
                      : type == ZoomArea ? QRT2DViewpointEditor::ZoomArea2D
                                         : QRT2DViewpointEditor::Standard2D;
    return new QRT2DViewpointEditor("ViewpointAction", sheet, mode);
}

void QRTViz3DViewer::StopViewpointManipulation()
{
    const QRTRef<QRTVizViewer> held(this);
    _scene->action.Stop(*this);
    QRTBasic3DViewpointEditor* const editor = _scene->editor3D;
    // Gives a walking editor its locked horizon back, which StartViewpointManipulation took away.
    // This waits until no action is left, and an editor that is already locked keeps the ground it
    // has.
    if (!_scene->action.GetEditor() && editor && editor->GetMode() == Mode3D::Walk && !editor->IsHorizontalLocked())
        editor->LockHorizontal();
}

QRTViewpointEditor* QRTViz3DViewer::GetManipulatedViewpointEditor() const
{
    return _scene->action.GetEditor();
}

void QRTViz3DViewer::EndManipulate(QRTCommand*, QRTNotification*, void*)
{
    // The action is gone before the listeners hear of it, so one of them can start another from
    // the event.
    StopViewpointManipulation();
    Tell(NAVIGATION_VIEWPOINT_ACTION_ENDED());
}

// --- What it shows of itself -------------------------------------------------------------------------------------------

void QRTViz3DViewer::SetReferenceAxis(int on)
{
    // The wish is kept even if there is no window to show an axis in, and IsReferenceAxis reports
    // the wish, not the axis.
    _scene->isAxisWanted = on;
    if (!on || !GetSupport()) {
        _scene->axis = {};
    } else if (!_scene->axis) {
        _scene->axis = QRTMake<CornerAxis>(*this, *GetMain3DViewpoint());
        // A new axis knows nothing of an earlier SetAxisPickable, so the stored value is applied
        // to it.
        SetAxisPickable(_scene->isAxisPickable);
    }
}

int QRTViz3DViewer::IsReferenceAxis() const
{
    return _scene->isAxisWanted;
}

void QRTViz3DViewer::SetAxisPickable(int on)
{
    _scene->isAxisPickable = on;
    if (_scene->axis)
        _scene->axis->SetPickable(on);
}

int QRTViz3DViewer::IsAxisPickable() const
{
    return _scene->isAxisPickable;
}

void QRTViz3DViewer::SetCurrentScaleDisplay(int on)
{
    // Kept for Create in the same way as the axis. Turning on a text that is already there only
    // refreshes it.
    _scene->isScaleWanted = on;
    if (!on || !GetSupport())
        _scene->scaleText = {};
    else if (_scene->scaleText)
        _scene->scaleText->Refresh();
    else
        _scene->scaleText = QRTMake<ScaleText>(*this, *GetMain3DViewpoint());
}

void QRTViz3DViewer::RefreshCurrentScaleTextRep()
{
    if (_scene->scaleText)
        _scene->scaleText->Refresh();
}

void QRTViz3DViewer::ActivateScalePlane(int on, float scale, float planeSizeX, float planeSizeY, int add,
                                        float linesSpaceX, float linesSpaceY)
{
    Scene::ScalePlane& plane = _scene->scalePlane;
    // The slot is emptied before the old plane is removed, so that a camera change heard meanwhile
    // finds no plane to update.
    if (QRT3DScalePlaneRep* const former = std::exchange(plane.rep, nullptr)) {
        RemoveRep(former);
        former->Destroy();
    }
    if (on) {
        auto* const rep = new QRT3DScalePlaneRep(scale, planeSizeX, planeSizeY, linesSpaceX, linesSpaceY);
        plane.projection = _main3DViewpoint->GetProjectionType();
        // Only a parallel view has one scale for the whole picture, so only there is the plane
        // fitted to it and the scale text refreshed.
        if (plane.projection == QRTParallelProjection) {
            rep->ComputeScaleInCylindric(this);
            RefreshCurrentScaleTextRep();
        }
        plane.isAdded = add;
        // Stored once its scale is computed, so that CameraChanged cannot come upon a plane that
        // is half prepared.
        plane.rep = rep;
        if (add)
            AddRep(rep);
    }
    Draw();
}

int QRTViz3DViewer::IsScalePlaneActivated() const
{
    return _scene->scalePlane.rep != nullptr;
}

/// The camera has changed: a parallel view keeps the scale, and one of the other kind wants another plane.
void QRTViz3DViewer::UpdateScalePlane()
{
    const Scene::ScalePlane& plane = _scene->scalePlane;
    const QRTProjectionType projection = _main3DViewpoint->GetProjectionType();
    if (projection != plane.projection) {
        // Copied out first, as ActivateScalePlane destroys the plane they are read from before it
        // makes the new one.
        float scale, planeSizeX, planeSizeY, linesSpaceX, linesSpaceY;
        plane.rep->GetScaleFactor(scale);
        plane.rep->GetPlaneSize(planeSizeX, planeSizeY);
        plane.rep->GetLinesSpace(linesSpaceX, linesSpaceY);
        ActivateScalePlane(1, scale, planeSizeX, planeSizeY, plane.isAdded, linesSpaceX, linesSpaceY);
    } else if (projection == QRTParallelProjection) {
        plane.rep->ComputeScaleInCylindric(this);
    }
}

// --- Of the window -----------------------------------------------------------------------------------------------------

void QRTViz3DViewer::SetFogMode(int on)
{
    // Without a window the call has no effect and is not remembered, unlike the wishes for axis
    // and scale text. The same holds for clipping and culling below.
    if (QRTSupport* const window = GetSupport())
        window->SetFogMode(on);
}

int QRTViz3DViewer::IsFogOn() const
{
    return GetSupport() ? GetSupport()->IsFogOn() : 0;
}

void QRTViz3DViewer::AddClippingPlane(int count, const float* points, const float* normals, int mode)
{
    if (QRTSupport* const window = GetSupport())
        window->AddClippingPlane(count, points, normals, mode);
}

void QRTViz3DViewer::RemoveClippingPlane()
{
    if (QRTSupport* const window = GetSupport())
        window->RemoveClippingPlane();
}

void QRTViz3DViewer::AddCullingBox(int count, const float* points, const float* normals)
{
    if (QRTSupport* const window = GetSupport())
        window->SetBoxPointAndNormal(count, points, normals);
}

void QRTViz3DViewer::RemoveCullingBox()
{
    // The box is taken away by setting one of no planes, for which no points or normals are
    // needed.
    AddCullingBox(0, nullptr, nullptr);
}
