/*
 * Builds a viewer around a State that holds its window, devices, views and hooks, and takes it
 * apart again. The constructor makes the devices and the window before the views, and Create later
 * attaches the window to its parent and plugs the devices in. The end runs the other way:
 * subscribers are told first, then the views go, and last the viewer leaves the Session, which all
 * viewers of the process share. Many of the other methods pass a call on to the window, and have
 * an answer ready for a viewer that has none.
 */
#include "card/QRTDriver.h"
#include "command/QRTRecord.h"
#include "frames/QRTVisualizationScheduler.h"
#include "looks/QRTColorMap.h"
#include "looks/ViewModes.h"
#include "picking/QRTVizPickOptions.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "settings/QRTVizDisplayContext.h"
#include "system/QRTEnvironment.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTVizContextualMenuHandler.h"
#include "viewers/QRTVizStatusBarHandler.h"
#include "viewers/ViewerList.h"
#include "viewers/ViewerState.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRTVPPriority.h"

#include <utility>

// How a viewer is made and ends, and what it owns. What it shows stands in QRTVizViewerContent.cpp, the views and their
// animations in QRTVizViewerViews.cpp, how it draws in QRTVizViewerDrawing.cpp, its looks in
// QRTVizViewerLooks.cpp, and
// what the user does with manipulators in QRTVizViewerInteraction.cpp.

namespace {

// What the viewers of the process have in common: the list of them, which one is current, which is
// selected, and the quality while something moves. The pointers don't own; the destructor of a
// viewer takes it out of all three places.
struct Session
{
    list<QRTVizViewer> viewers;
    QRTVizViewer *current = nullptr, *selected = nullptr;
    float dynamicSag = 0;
    // NotRead until someone asks for the quality or sets it.
    int dynamicPixels = NotRead;

    static constexpr int NotRead = -1;

    static Session& Get()
    {
        // Made at the first use and not deleted, so that a viewer which ends during the shutdown
        // of the process still finds it.
        static Session& session = *new Session;
        return session;
    }
};

// Left wins over right and top over bottom if a style has both; with neither, the view is centred
// in that direction. The sum of the two parts must be a value of Anchor, so the enumerators have
// to stay laid out for it.
QRT2DViewpoint::Anchor GetAnchor(std::uint32_t style)
{
    const int across = style & QRTVizViewer::AnchorLeft    ? QRT2DViewpoint::Left
                       : style & QRTVizViewer::AnchorRight ? QRT2DViewpoint::Right
                                                           : QRT2DViewpoint::Center;
    const int upright = style & QRTVizViewer::AnchorTop      ? QRT2DViewpoint::Top
                        : style & QRTVizViewer::AnchorBottom ? QRT2DViewpoint::Bottom
                                                             : QRT2DViewpoint::Middle;
    return static_cast<QRT2DViewpoint::Anchor>(across + upright);
}

// Zero gives 1 instead of a division by zero; 4 gives 0.25.
float OneOver(float value)
{
    return value != 0 ? 1 / value : 1;
}

/// A unit of the overlay is a pixel, from the lower left corner of whatever it is drawn into.
constexpr struct OverlayFit : QRTInternal::WindowFit
{
    void Place(QRTViewpoint& view, float width, float height, float) const override
    {
        // The origin goes to the middle of the area: 800 by 600 pixels give (400, 300).
        static_cast<QRT2DViewpoint&>(view).SetOrigin({0.5f * width, 0.5f * height});
    }
} overlayFit;

/// An indicator still has it until a later turn of the loop: the scene, which may end before, doesn't wait for that, nor does
/// the memory of its frames.
template <class Viewpoint>
void LetGo(Viewpoint*& viewpoint)
{
    // The caller's pointer is null before the release, which may destroy the view. It must not be
    // null on entry.
    Viewpoint* const former = std::exchange(viewpoint, nullptr);
    constexpr unsigned OfIndicator = 1;
    // Release answers how many references remain. At 0 the view is gone and must not be touched;
    // above 1 somebody else still uses it, and it keeps its content.
    if (former->Release() != OfIndicator)
        return;
    former->GetBag().Empty();
    former->GetBagFurtive().Empty();
    former->SetDisplayListPool(nullptr);
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTVizViewer::QRTVizViewer(const QRTString& name, int width, int height, std::uint32_t style)
    : QRTCommand(nullptr, name), _state(new State(style))
{
    Session::Get().viewers.Append(this);
    State& state = *_state;
    state.keyboard.Make(this);
    // The mouse takes the keyboard's device, so the keyboard has to be made first.
    state.mouse.Make(this, state.keyboard.device.Get());
    state.space.Make(this);
    state.window = QRTRef<QRTGraphicWindow>::Take(createGraphicWindow(width, height));

    MakeViewpoints(width, height);
    MakeIndicators();
    SetLightSourceReps(QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfEye, QRTMathPointf(),
                                                      QRTMathDirectionf(-1, 1, 1), 180),
                       nullptr);
    TakeSettings();
}

void QRTVizViewer::MakeViewpoints(int width, int height)
{
    _main3DViewpoint = new QRT3DViewpoint;
    _main3DViewpoint->SetMain3DViewpoint(1);
    _main2DViewpoint = new QRT2DViewpoint;
    _main2DViewpoint->BeginModification();
    _main2DViewpoint->SetAnchor(GetAnchor(_state->style));
    _main2DViewpoint->EndModification(0);
    AddViewpoint(_main3DViewpoint, QRTPlacedInFront);
    AddViewpoint(_main2DViewpoint, QRTPlacedInFront);

    // The overlay gets the zoom at which a unit is a pixel, and is placed by hand for the size
    // that was asked for.
    const auto overlay = QRTMake<QRT2DViewpoint>(QRTMathPoint2Df(), GetPixelZoom());
    overlayFit.Place(*overlay, static_cast<float>(width), static_cast<float>(height), 1);
    overlay->SetWindowFit(&overlayFit);
    // The view takes the inverse of the window's ratio: 1.25 there becomes 0.8 here.
    if (const QRTSupport* const window = GetSupport())
        overlay->SetRatioWH(OneOver(window->GetRatioWH()));
    overlay->SetPriority(QRTVPPriorityFront);
    AddViewpoint(overlay.Get(), QRTPlacedInFront);
    // The state's reference keeps the overlay for GetOverlayViewpoint and Resize after the local
    // one ends.
    _state->views.overlay = overlay;
}

float QRTVizViewer::GetPixelZoom() const
{
    // The zoom is the number of units in a millimetre: pixels of 0.25 mm give 4. Without a window
    // the size counts as 1, and so does the zoom.
    return OneOver(GetMMInSupportUnit());
}

void QRTVizViewer::TakeSettings()
{
    State& state = *_state;
    unsigned colour[3];
    QRTGetBackgroundRGB(&colour[0], &colour[1], &colour[2]);
    // From 0 to 255 into 0 to 1: 51 becomes 0.2.
    for (int i = 0; i < 3; ++i)
        state.background.savedColour[i] = static_cast<float>(colour[i]) / 255;

    SetStaticQuality(QRTGetStaticLOD(), QRTGetStaticCull());
    // Comes from the session and not straight from the settings, so a quality that was set for the
    // session also holds for viewers made later.
    GetSessionDynamicQuality(state.looks.inMotion.sag, state.looks.inMotion.pixels);
    SetViewMode(QRTInternal::Outlines, 0);
    SetViewMode(QRTInternal::HiddenEdges, QRTGetHiddenEdgeMode());
    SetAntiAliasingMode(QRTGetAntiAliasingMode());
    SetTransparencyMode(QRTGetTransparencyMode());
    SetOcclusionMode(QRTGetOcclusionCullingMode());
    // It is enough that the variable exists, whatever its value. While a record is in use it is
    // ignored, so the picture doesn't depend on the environment there.
    if (QRTGetEnv("QRTVisBandBackground") && !QRTRecord::IsRecorded())
        SetGradientStyle(2);
    SetGraduatedBackground(QRTGetColorBackgroundMode());
}

void QRTVizViewer::Create(CWnd* parent)
{
    QRTGraphicWindow* const window = _state->window.Get();
    if (!window)
        return;
    // Subscribed before the window is created, so that an update sent during the creation already
    // arrives.
    AddCallback(window, QRTGraphicWindow::GRAPHICWINDOW_UPDATE(), &QRTVizViewer::InterpretUpdate);
    window->Create(parent);
    window->InitViewpoints();
    window->AddDevice(_state->mouse.device.Get());
    window->AddDevice(_state->keyboard.device.Get());
    window->AddDevice(_state->space.device.Get());
    SetViewpointEditor(nullptr);
}

/// Each kind of viewer calls it first when it ends, while all of it still answers.
void QRTVizViewer::TellDestroyed()
{
    // The first call does the work and later ones return, so the destructor may call it again
    // after a derived class has.
    if (std::exchange(_state->hasToldEnd, true))
        return;
    AbortAllAnimations(1);
    // Subscribers are called while the editors and the overlay still exist: a selection trap, for
    // instance, undraws its outline from the overlay in answer to this. The editors are therefore
    // let go afterwards.
    GetCallbackManager()->DispatchCallbacks(VIEWER_DESTROYED());
    _state->views.editor2D = nullptr;
    _state->views.editor3D = nullptr;
    GiveDevices(nullptr);
}

QRTVizViewer::~QRTVizViewer()
{
    State& state = *_state;
    // Does nothing if the derived class has already told; otherwise this is the last chance,
    // before the views go.
    TellDestroyed();
    LeaveManipulators();
    EndLights();
    EndBackground();
    RemoveViewpoint(_main2DViewpoint);
    RemoveViewpoint(_main3DViewpoint);
    RemoveViewpoint(state.views.overlay.Get());
    EndIndicators();
    // RemoveViewpoint has to take the token off the list, or the loop wouldn't end. That is why it
    // takes the first one again and again instead of counting up.
    while (!state.views.tokens.IsEmpty()) // the host's viewpoints
        RemoveViewpoint(state.views.tokens[0]->viewpoint);
    // Both views have left the viewer by now, so what remains is the viewer's own reference and
    // those of others.
    LetGo(_main2DViewpoint);
    LetGo(_main3DViewpoint);

    Session& session = Session::Get();
    session.viewers.RemoveItem(this);
    // Runs while _state still exists, because SetCurrentViewer tells the devices of the former
    // viewer, which is this one.
    if (session.current == this)
        SetCurrentViewer(nullptr);
    if (session.selected == this)
        session.selected = nullptr;
    // Comes after the viewer has left the list, so that it isn't asked to draw itself.
    LetOthersDraw();
}

/// Those that its devices hold or point at know it.
void QRTVizViewer::LeaveManipulators()
{
    const QRTDevice* const devices[] = {GetMouseDevice(), GetKeyboardDevice(), GetSpaceDevice()};
    // A manipulator that is both held and pointed at is told twice, so DereferenceViewer has to
    // bear a repeated call.
    for (const QRTDevice* const device : devices)
        for (QRTManipulator* const manipulator : {device->GetPlugedManip(), device->GetPointedManip()})
            if (manipulator)
                manipulator->DereferenceViewer(this);
    // The mouse alone has a third one, over which something is being dragged.
    if (QRTManipulator* const draggedOver = GetMouseDevice()->GetDraggedOverManipulator())
        draggedOver->DereferenceViewer(this);
}

/// What one viewer leaves behind may still wait for a frame of another.
void QRTVizViewer::LetOthersDraw()
{
    // With a record the others draw at once and in the order of the list, without the scheduler.
    if (QRTRecord::IsRecorded()) {
        for (QRTVizViewer* const other : QRTInternal::GetViewers())
            other->Draw();
        return;
    }
    // One job for each viewer that is left: with three on the list, DoDrawJob runs three times.
    // The number is taken once, so viewers that come or go meanwhile don't change it.
    if (_state->window)
        for (int i = Session::Get().viewers.Size(); i > 0; --i)
            QRTVisualizationScheduler::GetInstance()->DoDrawJob();
}

// --- The viewers of the process ------------------------------------------------------------------------------------------

const list<QRTVizViewer>& QRTInternal::GetViewers()
{
    return Session::Get().viewers;
}

QRTVizViewer* QRTVizViewer::GetCurrentViewer()
{
    return Session::Get().current;
}

void QRTVizViewer::SetCurrentViewer(QRTVizViewer* viewer)
{
    QRTVizViewer*& current = Session::Get().current;
    // The devices of the former viewer hear of it when another one, or none, takes its place.
    // Setting the same viewer again leaves them alone.
    if (QRTVizViewer* const former = current; former && former != viewer) {
        former->_state->keyboard.device->OnCurrentViewerChange();
        former->_state->mouse.device->OnCurrentViewerChange();
        former->_state->space.device->OnCurrentViewerChange();
    }
    current = viewer;
    // The function looks up the current viewer when it is called, so no pointer to a viewer is
    // kept that could outlive it. Without a current viewer the answer is null.
    QRTVizDisplayContext::AskForCurrent([] {
        const QRTVizViewer* const asked = GetCurrentViewer();
        return asked ? asked->GetDisplayContext() : nullptr;
    });
}

QRTVizViewer* QRTVizViewer::GetSelectedViewer()
{
    return Session::Get().selected;
}

void QRTVizViewer::SetSelectedViewer(QRTVizViewer* viewer)
{
    Session::Get().selected = viewer;
}

void QRTVizViewer::InitViewerClassList()
{
    // Begins a walk that GetNextClassElement continues. The position is kept in the shared list,
    // so two walks can't run at the same time, one inside the other.
    Session::Get().viewers.Start();
}

QRTVizViewer* QRTVizViewer::GetNextClassElement()
{
    return Session::Get().viewers.Next();
}

void QRTVizViewer::GetSessionDynamicQuality(float& sag, int& pixels)
{
    Session& session = Session::Get();
    // The settings are read at the first request, unless SetSessionDynamicQuality has given values
    // before.
    if (session.dynamicPixels == Session::NotRead)
        SetSessionDynamicQuality(QRTGetDynamicLOD(), QRTGetDynamicCull());
    sag = session.dynamicSag;
    pixels = session.dynamicPixels;
}

void QRTVizViewer::SetSessionDynamicQuality(float sag, int pixels)
{
    // Viewers that exist keep what TakeSettings copied into their looks. A pixel value equal to
    // NotRead would make the next request read both values from the settings again.
    Session::Get().dynamicSag = sag;
    Session::Get().dynamicPixels = pixels;
}

// --- What it owns --------------------------------------------------------------------------------------------------------

QRTSupport* QRTVizViewer::GetSupport() const
{
    // Null if the viewer has no window, so callers test it.
    return _state->window.Get();
}

QRTMouseDevice* QRTVizViewer::GetMouseDevice() const
{
    return _state->mouse.device.Get();
}

QRTKeyboardDevice* QRTVizViewer::GetKeyboardDevice() const
{
    return _state->keyboard.device.Get();
}

QRTSpaceDevice* QRTVizViewer::GetSpaceDevice() const
{
    return _state->space.device.Get();
}

QRTViewerEvent* QRTVizViewer::GetMouseVEvent() const
{
    return _state->mouse.viewerEvent.Get();
}

QRTKeyboardEvent* QRTVizViewer::GetKeyboardEvent() const
{
    return _state->keyboard.event.Get();
}

QRTViewerEvent* QRTVizViewer::GetSpaceVEvent() const
{
    return _state->space.viewerEvent.Get();
}

::stack* QRTVizViewer::GetDelayedStack()
{
    return &_state->delayed;
}

std::uint32_t QRTVizViewer::GetViewerStyle() const
{
    return _state->style;
}

QRTColorMap* QRTVizViewer::GetQRTColormap()
{
    // Shared by all viewers without a window, made at the first call and not deleted. What is
    // changed in it through one of them shows in the others.
    static auto* const usual = new QRTColorMap;
    return _state->window ? _state->window->GetQRTColorMap() : usual;
}

QRTPickPath& QRTVizViewer::GetCurrentPath()
{
    return _state->interaction.currentPath;
}

QRTVizPickOptions& QRTVizViewer::GetPickingOptions()
{
    // Stands in where there is no window, so that the reference is valid in either case; viewers
    // without a window share these options.
    static auto* const usual = new QRTVizPickOptions;
    return _state->window ? _state->window->GetPickingOptions() : *usual;
}

void QRTVizViewer::SetLocalTransformation(int on)
{
    _localTransformation = on;
}

void QRTVizViewer::ReloadModifier()
{
    // Brings the stored mouse event up to date with the modifier that the device class keeps for
    // all mice.
    _state->mouse.event->modifiers = QRTMouseDevice::_sModifier;
}

// --- Pixels and model ----------------------------------------------------------------------------------------------------

void QRTVizViewer::GetGraphicSize(float* width, float* height) const
{
    // Stays 0 by 0 without a window. Either pointer may be null if the caller wants just the other
    // size.
    float size[2] = {};
    if (_state->window)
        _state->window->GetWidthAndHeight(size[0], size[1]);
    if (width)
        *width = size[0];
    if (height)
        *height = size[1];
}

float QRTVizViewer::GetMMInSupportUnit() const
{
    return _state->window ? _state->window->GetMMInSupportUnit() : 1;
}

void QRTVizViewer::GetMousePosition(int* x, int* y) const
{
    // Both or nothing: if one pointer is null, or there is no window, neither value is written.
    if (_state->window && x && y)
        _state->window->GetMousePosition(x, y);
}

void QRTVizViewer::ComputeModelFromDeviceEvent(QRTMathPointf& nearPoint, QRTMathPointf& farPoint,
                                               QRTViewpoint& viewpoint, QRTDeviceEvent& event) const
{
    // Any other device has no position, so both points stay as the caller passed them. The cast
    // below relies on this test.
    if (!event.IsAKindOf(QRTMouseEvent::MetaObject()))
        return;
    const QRTMathPoint2Df& pixel = static_cast<const QRTMouseEvent&>(event).position;
    GetViewpointCoordinatesFromPixel(nearPoint, farPoint, viewpoint, pixel.x, pixel.y);
}

void QRTVizViewer::GetViewpointCoordinatesFromPixel(QRTMathPointf& nearPoint, QRTMathPointf& farPoint,
                                                    const QRTViewpoint& viewpoint, float x, float y) const
{
    const QRTGraphicWindow* const window = _state->window.Get();
    // The points stay unchanged here too, and nothing is reported, so a caller that may lack a
    // window should give them values first.
    if (!window)
        return;
    float width, height;
    window->GetWidthAndHeight(width, height);
    viewpoint.ComputeModelFromPixel(x, y, nearPoint, farPoint, width, height, window->GetMMInSupportUnit(),
                                    window->GetRatioWH());
}

// --- The window ----------------------------------------------------------------------------------------------------------

void QRTVizViewer::ChangeFocusMagnifier(int x, int y, int width, int height)
{
    if (_state->window)
        _state->window->ChangeFocusMagnifier(x, y, width, height);
}

void QRTVizViewer::Resize(float width, float height)
{
    const QRTRef<QRTVizViewer> self(this); // the host may close the viewer when it is told
    if (_state->window)
        _state->window->ResizeWindow(width, height);
    // Placed for the size that was asked for, without waiting for the next frame.
    overlayFit.Place(*_state->views.overlay, width, height, 1);
    // The background may have no view, hence the test.
    for (QRT2DViewpoint* const inPixels : {_state->views.overlay.Get(), _state->background.viewpoint.Get()})
        if (inPixels)
            inPixels->SetZoom(GetPixelZoom()); // the window may be on another screen now
}

QRTPixelImage* QRTVizViewer::GrabPixelImage(int x, int y, int width, int height, QRTPixelImage* into)
{
    if (!_state->window)
        return nullptr;
    // Draws first, so that the grabbed pixels show the present state and not an older frame.
    static_cast<QRTSupport&>(*_state->window).Draw();
    return _state->window->GrabPixelImage(x, y, width, height, into, 0);
}

QRTPixelImage* QRTVizViewer::GrabPixelImage()
{
    constexpr int LeftOut = 2;
    float width, height;
    GetGraphicSize(&width, &height);
    // Starts above the rows that are left out and is shorter by as many: a window of 800 by 600
    // gives 800 by 598 from y = 2. Without a window the height would be negative, but the other
    // overload returns null before it uses it.
    return GrabPixelImage(0, LeftOut, static_cast<int>(width), static_cast<int>(height) - LeftOut, nullptr);
}

void* QRTVizViewer::ReadFrameBuffer(int buffer)
{
    return _state->window ? _state->window->ReadFrameBuffer(buffer, 0) : nullptr;
}

void* QRTVizViewer::ReadZBuffer(int buffer)
{
    return _state->window ? _state->window->ReadZBuffer(buffer) : nullptr;
}

// --- The host's hooks ----------------------------------------------------------------------------------------------------

void QRTVizViewer::SetCursorHandler(QRTVizCursor* handler)
{
    _state->hooks.cursor = handler;
}

QRTVizCursor::QRTVizStyle QRTVizViewer::SetCursor(QRTVizCursor::QRTVizStyle style)
{
    // Without a handler the requested style comes back, as nobody can tell of another one.
    return _state->hooks.cursor ? _state->hooks.cursor->ChangeCursor(style) : style;
}

void QRTVizViewer::SetStatusBarHandler(QRTVizStatusBarHandler* handler)
{
    _state->hooks.statusBar = handler;
}

void QRTVizViewer::SetStatusBarTemporaryText(QRTUnicodeString text)
{
    if (_state->hooks.statusBar)
        _state->hooks.statusBar->SetStatusBarText(text);
}

void QRTVizViewer::SetContextualMenuHandler(QRTVizContextualMenuHandler* handler)
{
    _state->hooks.contextualMenu = handler;
}

QRTViewer* QRTVizViewer::GetQRTViewer() const
{
    return _state->hooks.viewer;
}

void QRTVizViewer::SetQRTViewer(QRTViewer* viewer)
{
    // The viewer events of the three devices carry the same pointer, so it must be changed here
    // for all of them, or handlers would see different viewers depending on the device.
    _state->hooks.viewer = viewer;
    _state->mouse.viewerEvent->SetViewer(viewer);
    _state->keyboard.viewerEvent->SetViewer(viewer);
    _state->space.viewerEvent->SetViewer(viewer);
}
