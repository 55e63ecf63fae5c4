/*
 * Carries what devices do to manipulators, and finds which manipulator a pick means. A step goes
 * through Take or PlugIn: the viewer's state is set, the manipulator is called with the device's
 * current event, and listeners of VIEWER_UPDATE_MANIPULATOR may be told. Picking asks
 * ChooseManipulator, which prefers the foreground indicator, then manipulators set on rep paths,
 * then those of the reps themselves. During a press another manipulator can be put in waiting, and
 * CheckAutomaticBehavior then hands the running drag over to it. UnreferenceManipulator clears the
 * plain pointers kept to a manipulator that goes away.
 */
#include "picking/QRTPickPathList.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/l_QRTSupport.h"
#include "viewers/QRT2DIndicator.h"
#include "viewers/QRT3DIndicator.h"
#include "viewers/QRTManipulatorUpdate.h"
#include "viewers/QRTVizContextualMenuHandler.h"
#include "viewers/ViewerState.h"

#include <optional>

namespace {

using ManipulatorStep = MInfo (QRTManipulator::*)(QRTNotification*, QRTManipulator*);

/// Whatever ends during a step, the viewer included, lives until the step is over.
class StepUnderWay
{
public:
    StepUnderWay(QRTVizViewer& viewer, QRTManipulator& manipulator) : _viewer(&viewer), _manipulator(&manipulator)
    {
        QRTManipulator::Lock();
    }
    StepUnderWay(const StepUnderWay&) = delete;
    StepUnderWay& operator=(const StepUnderWay&) = delete;
    // The references are members and so are released after this body: the manipulator is still
    // there when it is unlocked.
    ~StepUnderWay() { QRTManipulator::Unlock(_manipulator.Get()); }

    void Tell(QRTDevice* device, QRTManipulatorUpdateType type)
    {
        // The step may have ended the viewer, which the reference keeps in memory but perhaps
        // without anyone left to tell.
        if (!_viewer->HasCallbackManager())
            return;
        QRTManipulatorUpdate update(_manipulator.Get(), device, type);
        _viewer->GetCallbackManager()->DispatchCallbacks(QRTVizViewer::VIEWER_UPDATE_MANIPULATOR(), nullptr, &update);
    }

private:
    const QRTRef<QRTVizViewer> _viewer;
    const QRTRef<QRTManipulator> _manipulator;
};

// The state is set before the step, so that the manipulator already finds the new one, and
// listeners are told after it. An empty state leaves the present one alone; an empty update tells
// nobody.
void Take(ManipulatorStep step, QRTVizViewer& viewer, QRTManipulator* manipulator, QRTDevice* device,
          std::optional<ViewerInteractiveState> state, std::optional<QRTManipulatorUpdateType> update)
{
    if (!manipulator || !device)
        return;
    StepUnderWay underWay(viewer, *manipulator);
    if (state)
        viewer.SetInteractiveState(*state);
    (manipulator->*step)(device->GetCurrentEvent(), nullptr);
    if (update)
        underWay.Tell(device, *update);
}

} // namespace

// --- Steps of manipulators -------------------------------------------------------------------------------------------

void QRTVizViewer::Preactivate(QRTManipulator* manipulator, QRTDevice* device)
{
    Take(&QRTManipulator::Preactivate, *this, manipulator, device, QRTViewerPreactivation, QRTUpdatePreactivate);
}

void QRTVizViewer::MoveOver(QRTManipulator* manipulator, QRTDevice* device)
{
    Take(&QRTManipulator::MoveOver, *this, manipulator, device, {}, QRTUpdateMoveOver);
}

void QRTVizViewer::Move(QRTManipulator* manipulator, QRTDevice* device)
{
    Take(&QRTManipulator::Move, *this, manipulator, device, {}, QRTUpdateMove);
}

void QRTVizViewer::EndPreactivate(QRTManipulator* manipulator, QRTDevice* device)
{
    Take(&QRTManipulator::EndPreactivate, *this, manipulator, device, QRTViewerIdle, QRTUpdateEndPreactivate);
}

void QRTVizViewer::Activate(QRTManipulator* manipulator, QRTDevice* device)
{
    PlugIn(manipulator, device, &QRTManipulator::Activate);
}

void QRTVizViewer::DrillActivate(QRTManipulator* manipulator, QRTDevice* device)
{
    PlugIn(manipulator, device, &QRTManipulator::DrillActivate);
}

/// The pointed manipulator becomes the one that the devices drive, in place of the former one.
void QRTVizViewer::PlugIn(QRTManipulator* manipulator, QRTDevice* device, ManipulatorStep activate)
{
    if (!manipulator || !device)
        return;
    StepUnderWay underWay(*this, *manipulator);
    QRTKeyboardDevice& keyboard = *_state->keyboard.device;
    // Held, because EndActivate may drop the last other reference to it. Mouse and keyboard must
    // let go together, since they were plugged together.
    if (const QRTRef<QRTManipulator> former(device->GetPlugedManip()); former) {
        former->EndActivate(device->GetCurrentEvent(), nullptr);
        device->SetPlugedManip(nullptr);
        keyboard.SetPlugedManip(nullptr);
    }
    // Asked only now, since ending the former one may have changed what is pointed at. If the
    // device points at something else, nothing is activated and nothing stays plugged.
    if (device->GetPointedManip() == manipulator) {
        SetInteractiveState(QRTViewerActivation);
        device->SetPlugedManip(manipulator);
        keyboard.SetPlugedManip(manipulator);
        (manipulator->*activate)(device->GetCurrentEvent(), nullptr);
        // A manipulator that has been activated is plugged and no longer pointed at;
        // CheckAutomaticBehavior therefore has to point at the next one before it activates it.
        device->SetPointedManip(nullptr);
        keyboard.SetPointedManip(nullptr);
    }
    // Told even if the manipulator was not the pointed one and nothing was activated.
    underWay.Tell(device, QRTUpdateActivate);
}

void QRTVizViewer::BeginManipulate(QRTManipulator* manipulator, QRTDevice* device)
{
    Take(&QRTManipulator::BeginManipulate, *this, manipulator, device, {}, QRTUpdateBeginManipulate);
}

void QRTVizViewer::Manipulate(QRTManipulator* manipulator, QRTDevice* device)
{
    if (!manipulator || !device)
        return;
    // Take holds the viewer only until it returns, but the state is read after that.
    const QRTRef<QRTVizViewer> held(this);
    Take(&QRTManipulator::Manipulate, *this, manipulator, device, QRTViewerManipulation, {});
    if (_state->window)
        _state->window->GetLetter()->StartManipulation(); // it may be drawn coarser from now on
}

void QRTVizViewer::EndManipulate(QRTManipulator* manipulator, QRTDevice* device)
{
    if (!manipulator || !device)
        return;
    if (_state->window) {
        l_QRTSupport& letter = *_state->window->GetLetter();
        // Motion is over before the quality is asked about, and the frame is requested before the
        // manipulator's own step runs.
        letter.StopManipulation();
        if (letter.IsQualityDue() || _state->window->IsEnvironmentActivated("Update"))
            Draw();
    }
    Take(&QRTManipulator::EndManipulate, *this, manipulator, device, QRTViewerIdle, {});
}

void QRTVizViewer::Edit(QRTManipulator* manipulator, QRTDevice* device)
{
    const QRTRef<QRTVizViewer> held(this);
    Take(&QRTManipulator::Edit, *this, manipulator, device, QRTViewerEdition, {});
    // An edition is over when its step returns, so the state goes back at once. Take does nothing
    // without a manipulator or device, and then the state stays too.
    if (manipulator && device)
        SetInteractiveState(QRTViewerIdle);
}

// --- Menus of the host -----------------------------------------------------------------------------------------------

void QRTVizViewer::Context(QRTManipulator* manipulator, QRTDevice* device)
{
    if (!manipulator || !device)
        return;
    StepUnderWay underWay(*this, *manipulator);
    if (_state->hooks.contextualMenu)
        _state->hooks.contextualMenu->HandleContext(manipulator, device);
    underWay.Tell(device, QRTUpdateContext);
}

void QRTVizViewer::EndContext(QRTManipulator* manipulator, QRTDevice* device)
{
    if (!manipulator || !device)
        return;
    // Here only to keep both alive while the menu is handled; unlike in Context, nobody is told.
    const StepUnderWay underWay(*this, *manipulator);
    if (_state->hooks.contextualMenu)
        _state->hooks.contextualMenu->HandleEndContext(manipulator, device);
}

void QRTVizViewer::SendQRTContext(QRTManipulator* manipulator, QRTNotification* event)
{
    if (_state->hooks.contextualMenu)
        _state->hooks.contextualMenu->HandleSendContext(manipulator, event);
}

// --- Whom a pick means -----------------------------------------------------------------------------------------------

QRTManipulator* QRTVizViewer::ChooseManipulator(QRTPickPathList& hits, QRTPickPath& found)
{
    // The result and the viewer's current path are written together, so they agree after a choice.
    // If nothing is chosen, both stay as they were.
    const auto choose = [&](const QRTPickPath& path, QRTManipulator* manipulator) {
        for (QRTPickPath* const kept : {&found, &GetCurrentPath()}) {
            *kept = path;
            kept->SetManipulatedRep();
        }
        return manipulator;
    };
    // It wins over every hit, whatever lies under the pointer, and goes with an empty path.
    if (_state->indicators.foreground)
        return choose(QRTPickPath(), _state->indicators.foreground);
    // Hits are tried in their order and the first that leads to a manipulator decides. An empty
    // path stands for the background; without a background indicator the search just goes on.
    for (QRTPickPath* const hit : *hits.GetPickPathList()) {
        if (!hit)
            break;
        if (hit->Size() == 0) { // nothing but the background
            if (_state->indicators.background)
                return choose(QRTPickPath(), _state->indicators.background);
        } else if (QRTManipulator* const manipulator = FindManipulator(*hit)) {
            return choose(*hit, manipulator);
        }
    }
    return nullptr;
}

/// The one of a way that the path goes first, then that of the topmost rep which has one. The path's cursor stays on the
/// rep that it manipulates.
QRTManipulator* QRTVizViewer::FindManipulator(QRTPickPath& path)
{
    auto& elements = _state->interaction.onRepPaths;
    // The index moves on only past an element that is kept. When the second of three is erased,
    // the third takes index 1 and is looked at next.
    for (std::size_t i = 0; i < elements.size();) {
        auto* const element = static_cast<QRTVizBasePathElementRep*>(elements[i].GiveRep());
        if (!element || !element->GetRepPath().IsValid()) {
            // The manipulator in waiting came from this element, so it must not outlive it.
            if (element && IsActivating(*element))
                RemoveManipulatorToActive();
            elements.erase(elements.begin() + std::ptrdiff_t(i));
            continue;
        }
        ++i;
        if (element->GetManip() && path.Contains(element->GetRepPath())) {
            const QRTRep* const manipulated = path.GetManipulatedRep();
            path.InitToTopRep();
            // Walks down from the top until the cursor is on the manipulated rep. If there is
            // none, the null at the end of the path stops the loop.
            while (path.NextChildRep() != manipulated) {
            }
            return element->GetManip();
        }
    }

    constexpr QRTVizSemanticLevel EveryRep = -1;
    // The level is shared by all reps, so it is put back once the search is over.
    const QRTVizSemanticLevel level = QRTRep::GetSemanticLevel();
    QRTRep::SetSemanticLevel(EveryRep);
    QRTManipulator* manipulator = nullptr;
    path.InitToTopRep();
    // Once a manipulator is found the condition yields null without another step, so the cursor
    // rests on the rep that gave it, which SetManipulatedRep below depends on.
    while (const QRTRep* const rep = manipulator ? nullptr : path.NextChildRep())
        manipulator = rep->GetManip();
    QRTRep::SetSemanticLevel(level);
    path.SetManipulatedRep();
    return manipulator;
}

/// The user is pressing a button on what lies on that way.
bool QRTVizViewer::IsActivating(const QRTVizBasePathElementRep& element)
{
    return GetCurrentViewer() == this && GetInteractiveState() == QRTViewerActivation &&
           GetCurrentPath().Contains(element.GetRepPath());
}

void QRTVizViewer::AddManipOnRepPath(QRTVizBasePathElementRep* element)
{
    if (!element)
        return;
    auto& elements = _state->interaction.onRepPaths;
    // An element that is already known is not added twice, but its manipulator can still be put in
    // waiting below.
    if (std::none_of(elements.begin(), elements.end(), [&](const QRTRep_WR& known) { return known == element; }))
        elements.emplace_back(element);
    if (IsActivating(*element))
        SetManipulatorToActive(element->GetManip());
}

void QRTVizViewer::RemoveManipOnRepPath(QRTVizBasePathElementRep* element)
{
    if (!element)
        return;
    // Tested while the element's path can still be compared with the current one, before the
    // element is forgotten.
    if (IsActivating(*element))
        RemoveManipulatorToActive();
    std::erase_if(_state->interaction.onRepPaths, [&](const QRTRep_WR& known) { return known == element; });
}

// --- A drag that goes on with another manipulator --------------------------------------------------------------------

void QRTVizViewer::SetManipulatorToActive(QRTManipulator* manipulator)
{
    _state->interaction.toActivate = manipulator;
    // Remembered so that RemoveManipulatorToActive can give it back; outside a press there is
    // nothing to give back.
    if (GetInteractiveState() == QRTViewerActivation)
        _state->interaction.savedPointed = GetMouseDevice()->GetPointedManip();
}

QRTManipulator* QRTVizViewer::GetManipulatorToActive() const
{
    return _state->interaction.toActivate;
}

void QRTVizViewer::RemoveManipulatorToActive()
{
    _state->interaction.toActivate = nullptr;
    QRTManipulator* const saved = std::exchange(_state->interaction.savedPointed, nullptr);
    // Given back only while the press lasts and the mouse points at nothing, so that a newer
    // choice is not overwritten.
    if (saved && GetInteractiveState() == QRTViewerActivation && !GetMouseDevice()->GetPointedManip())
        GetMouseDevice()->SetPointedManip(saved);
}

void QRTVizViewer::CheckAutomaticBehavior()
{
    // The request is used up here even if the conditions below turn it down, so it cannot come
    // back in a later drag.
    const QRTRef<QRTManipulator> next(std::exchange(_state->interaction.toActivate, nullptr));
    _state->interaction.savedPointed = nullptr;
    QRTMouseDevice* const mouse = GetMouseDevice();
    const QRTRef<QRTManipulator> former(mouse->GetPlugedManip());
    // The drag is handed over only if another manipulator waits, the press is still on and the
    // former one is in the middle of manipulating.
    if (!next || !former || former == next || GetInteractiveState() != QRTViewerActivation ||
        former->GetInteractiveState() != QRTManipManipulating)
        return;
    const QRTRef<QRTVizViewer> held(this);
    EndManipulate(former.Get(), mouse);
    // Activate accepts only the pointed manipulator. The former one is still plugged at this
    // point, and its activation is ended there.
    mouse->SetPointedManip(next.Get());
    Preactivate(next.Get(), mouse);
    // The next one goes through the same steps as if the user had pressed on it, so it needs no
    // special case for taking over a drag.
    Activate(next.Get(), mouse);
    BeginManipulate(next.Get(), mouse);
}

// To be called before a manipulator goes: the fields cleared here are plain pointers that would
// otherwise dangle. The current 2D and 3D indicators fall back to the viewer's own, and the
// background one to the default.
void QRTVizViewer::UnreferenceManipulator(QRTManipulator* manipulator)
{
    for (QRTDevice* const device :
         {static_cast<QRTDevice*>(GetMouseDevice()), static_cast<QRTDevice*>(GetKeyboardDevice())}) {
        if (device->GetPlugedManip() == manipulator) {
            // It was being driven, perhaps in mid drag, so the window must not stay in its state
            // of motion.
            if (_state->window)
                _state->window->GetLetter()->StopManipulation();
            device->SetPlugedManip(nullptr);
            device->SetLockState({});
        }
        if (device->GetPointedManip() == manipulator)
            device->SetPointedManip(nullptr);
    }
    GetMouseDevice()->ForgetDraggedOver(manipulator);
    State::Interaction& interaction = _state->interaction;
    for (QRTManipulator** const kept : {&interaction.toActivate, &interaction.savedPointed})
        if (*kept == manipulator)
            *kept = nullptr;

    State::Indicators& indicators = _state->indicators;
    if (indicators.foreground == manipulator)
        indicators.foreground = nullptr;
    if (indicators.current2D == manipulator)
        indicators.current2D = indicators.own2D;
    if (indicators.current3D == manipulator)
        indicators.current3D = indicators.own3D;
    if (indicators.background == manipulator)
        indicators.background = GetDefaultBackgroundIndicator();
}

void QRTVizViewer::ReceiveKeyEvent(QRTKeyboardEvent& event)
{
    // Keys go to the mouse device, not to the keyboard device.
    _state->mouse.device->ReceiveKeyEvent(event);
}

ViewerInteractiveState QRTVizViewer::GetInteractiveState() const
{
    return _state->interaction.state;
}

void QRTVizViewer::SetInteractiveState(ViewerInteractiveState state)
{
    _state->interaction.state = state;
}

void QRTVizViewer::EnableAltDrillSelector(int on)
{
    // Only the lowest bit counts: 3 switches it on, 2 switches it off.
    _state->interaction.looksBehind = on & 1;
}

int QRTVizViewer::GetAltDrillSelectorFlag() const
{
    return _state->interaction.looksBehind;
}

void QRTVizViewer::SetSaveIndicatorCursor(int cursor)
{
    _state->interaction.savedCursor = cursor;
}

int QRTVizViewer::GetSaveIndicatorCursor() const
{
    return _state->interaction.savedCursor;
}

int QRTVizViewer::GetSpaceFocus() const
{
    return _state->interaction.spaceFocus;
}

void QRTVizViewer::SetSpaceFocus(int focus)
{
    _state->interaction.spaceFocus = focus;
}
