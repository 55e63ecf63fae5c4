/*
 * Turns the mouse events of a window into steps of manipulators and of the viewpoint editor. With
 * no button held, a motion picks and elects the manipulator under the cursor, _pointed; the left
 * button activates it and drags _driven, and the middle one navigates. A second button or a key
 * changes _mouse.combination and drives the gesture in progress again. Calls to the viewer, the
 * editor and a manipulator can lead back here or clear members, so state is set before them and
 * pointers are tested again after them.
 */
#include "viewers/QRTMouseDevice.h"

#include "command/QRTApplication.h"
#include "command/QRTNotifierTransaction.h"
#include "command/QRTRecord.h"
#include "foundation/WorkSlice.h"
#include "input/QRTDeviceKey.h"
#include "input/QRTDoubleClick.h"
#include "input/QRTKeyboardEvent.h"
#include "input/QRTMotionEvent.h"
#include "input/QRTPressEvent.h"
#include "input/QRTReleaseEvent.h"
#include "input/QRTViewerEvent.h"
#include "input/QRTWheelEvent.h"
#include "navigation/QRTViewpointEditor.h"
#include "settings/QRTVisualizationSettings.h"
#include "system/QRTEnvironment.h"
#include "system/QRTRef.h"
#include "viewers/QRTDrillStartNotif.h"
#include "viewers/QRTIndicator.h"
#include "viewers/QRTKeyboardDevice.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/QRTVue.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <utility>

namespace {

using enum QRTButtonEvent::MouseButton;

constexpr DeviceUseState Unused{0}, InUse{1};
// Arrow flags last for one event: they are cleared whenever the next mouse event or key comes in.
constexpr std::uint32_t Arrows = QRTMouseEvent::LeftArrow | QRTMouseEvent::RightArrow;

/// What a second button adds to the combination; 0: it begins something of its own.
std::uint32_t GetCombination(int held, int second)
{
    // Left, middle and right combine, extra buttons don't. With the left held, the middle is the
    // first other and the right the second; with the middle or right held, the left is the first.
    const auto counts = [](int button) { return button >= LeftButton && button <= RightButton; };
    if (!counts(held) || !counts(second) || held == second)
        return 0;
    const int firstOther = held == LeftButton ? MiddleButton : LeftButton;
    return second == firstOther ? QRTMouseEvent::FirstOtherButton : QRTMouseEvent::SecondOtherButton;
}

// Left squared to spare the root, so limits are squares too: 3 pixels across and 4 down give 25,
// which is more than Tremble.
float GetSquaredDistance(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b)
{
    const float dx = a.x - b.x, dy = a.y - b.y;
    return dx * dx + dy * dy;
}

/// 4 pixels: a hand that holds the mouse still, or presses a button.
constexpr float Tremble = 16;

bool IsSensitivitySwitched()
{
    // Asked once; a later change of the environment has no effect. It is on unless the variable is
    // set.
    static const bool isOn = !QRTGetEnv("MouseSensibilityOn");
    return isOn;
}

bool HasEqualContent(const QRTPickPath& a, const QRTPickPath& b)
{
    // Comparing the sizes first also keeps the index of the loop within both paths.
    if (a.Size() != b.Size() || a.HasSubElement() != b.HasSubElement() ||
        a.GetCurrentSubElement() != b.GetCurrentSubElement())
        return false;
    for (int i = 0; i < a.Size(); ++i)
        if (a[i] != b[i])
            return false;
    return true;
}

} // namespace

// One value for all mouse devices. FollowModifiers takes from it which modifiers are really held.
int QRTMouseDevice::_sModifier = 0;

// Prefers the mouse event inside the viewer event. _mouse then refers to it, and what is written
// there is seen by those who get the viewer event; otherwise the device's own one serves.
QRTMouseEvent& QRTMouseDevice::GetMouseEvent(const QRTViewerEvent* event, QRTMouseEvent& own)
{
    QRTDeviceEvent* const input = event ? event->GetDeviceEvent() : nullptr;
    return input && input->IsAKindOf(QRTMouseEvent::MetaObject()) ? *static_cast<QRTMouseEvent*>(input) : own;
}

QRTMouseDevice::QRTMouseDevice(QRTVizViewer* viewer, QRTViewerEvent* event, QRTKeyboardDevice* keyboard)
    : QRTDevice(viewer, event),
      _mouse(GetMouseEvent(event, _own)),
      _keyboard(keyboard),
      _isRecorded(QRTRecord::IsRecorded())
{
    _mouse.combination = 0;
    if (event) {
        // The event points at members of this device from now on, so the destructor has to take
        // both pointers back.
        event->SetPickPath(&_pointedPath);
        event->SetPickPathUnder(&_pathUnder);
    }
    if (keyboard)
        AddCallback(keyboard, QRTKeyboardDevice::GENERAL_MODIFIERS_MODIFIED(),
                    &QRTMouseDevice::GeneralModifiersModified);
}

QRTMouseDevice::~QRTMouseDevice()
{
    // The timer holds a plain pointer to this device and would call it after its end.
    QRTApplication::MainApplication()->RemoveTimeOut(_preparation);
    if (!_event)
        return;
    _event->SetPickPath(nullptr);
    _event->SetPickPathUnder(nullptr);
}

int QRTMouseDevice::InterpretDeviceEvent(QRTNotification* event, void*)
{
    if (!event)
        return 0;
    const QRTRef<QRTVizViewer> viewer(_viewer);
    _mouse.combination &= ~Arrows;
    // Events that arrive during a busy phase are dropped, not kept for later.
    if (_isBusy)
        return 0;
    if (event->IsAKindOf(QRTTimeStampedEvent::MetaObject()))
        _mouse.SetTimeStamp(static_cast<const QRTTimeStampedEvent*>(event)->GetTimeStamp());

    if (event->IsAKindOf(QRTDoubleClick::MetaObject())) {
        // A double click is asked for before a press and becomes one by its button part, so that
        // OnPress can take it.
        QRTPressEvent second;
        static_cast<QRTButtonEvent&>(second) = *static_cast<const QRTDoubleClick*>(event);
        OnDoubleClick(second);
    } else if (event->IsAKindOf(QRTPressEvent::MetaObject()))
        OnPress(*static_cast<const QRTPressEvent*>(event));
    else if (event->IsAKindOf(QRTMotionEvent::MetaObject()))
        OnMove(*static_cast<const QRTMotionEvent*>(event));
    else if (event->IsAKindOf(QRTReleaseEvent::MetaObject()))
        OnRelease(*static_cast<const QRTReleaseEvent*>(event));
    else if (event->IsAKindOf(QRTWheelEvent::MetaObject()))
        OnWheel(static_cast<const QRTWheelEvent*>(event)->delta);
    return 0;
}

// --- Buttons -----------------------------------------------------------------------------------------------------------

void QRTMouseDevice::OnDoubleClick(const QRTPressEvent& second)
{
    // While another button is held, or with the middle one, a quick second click is an ordinary
    // press. Only a left one of its own edits, and it needs a driven manipulator.
    if (GetCombination(_button, second.button) || second.button == MiddleButton) {
        QRTPressEvent press = second;
        // Negative places skip both distance checks in OnPress, so the last known position stays.
        press.x = press.y = -1; // anywhere
        OnPress(press);
    } else if (second.button == LeftButton && _driven && _viewer)
        _viewer->Edit(_driven, this);
}

void QRTMouseDevice::OnPress(const QRTPressEvent& press)
{
    // A press has whole pixels while motions may have fractions. Cut off, a rest at 10.7 and a
    // press at 10 are the same place.
    const QRTMathPoint2Df last = {std::trunc(_mouse.position.x), std::trunc(_mouse.position.y)};
    const QRTMathPoint2Df place = {static_cast<float>(press.x), static_cast<float>(press.y)};
    // Drops a press that is too far from where the mouse was last seen. From 10 across, a press at
    // 14 gives 16 and passes, one at 15 gives 25 and is dropped.
    if (!_isRecorded && press.x >= 0 && press.y >= 0 && GetSquaredDistance(place, last) > Tremble)
        return;
    // A second button joins the gesture in progress. The first one remains _button and decides
    // what is driven.
    if (const std::uint32_t other = GetCombination(_button, press.button)) {
        _mouse.combination |= other;
        Drive();
        return;
    }
    // Its release got lost, or a button that combines with none takes over.
    if (_button == LeftButton)
        EndDrag();
    else if (_button == MiddleButton)
        EndNavigation(false);

    if (!_isRecorded && press.x >= 0 && press.y >= 0 && GetSquaredDistance(place, last) > 0) {
        _mouse.position = place; // the way there was too short to follow
        // OnMove notes this even for motions too short to follow, so it fits the new place.
        _mouse.inViewport = _restInViewport;
    }
    // The press has its own place, so a move left over from an earlier drag must not be made up
    // for.
    _hasMissedMove = false;
    SetPressedButton(press.button);
    switch (press.button) {
    case LeftButton:
        PressLeft();
        break;
    case MiddleButton:
        PressMiddle();
        break;
    case FirstExtraButton:
        PressFourth();
        break;
    default:
        break;
    }
}

void QRTMouseDevice::PressLeft()
{
    if (!_viewer)
        return;
    _viewer->DoPickNextTime();
    // What was elected while hovering may be outdated. With nothing elected and nothing driven, an
    // election is tried now.
    if (_pointed)
        CheckPointed();
    else if (!_driven)
        ElectionManipulator(0);
    // While this is set, StartDrill just notes the wish. It is carried out at the end of this
    // method, when the activation and the start of the drag are complete.
    _isActivating = true;
    if (_pointed && _viewer)
        _viewer->Activate(_pointed, this);
    _isActivating = false;
    if (_button == LeftButton && _viewer) { // a dialog that the activation opened may have seen its release
        SetUseState(InUse);
        if (_driven) {
            // Set before the call, so that a key arriving within it goes to the driven
            // manipulator. The drag begins with the press itself and doesn't wait for a motion.
            _state = QRTMouseManipulates;
            _viewer->BeginManipulate(_driven, this);
        }
        _viewer->CheckAutomaticBehavior();
    }
    if (std::exchange(_drillsSoon, false))
        StartDrill();
}

/// While the mouse rests, what lies under it may be hidden or move away, or the hand trembles onto the part beside it. What
/// was reached by key stays.
void QRTMouseDevice::CheckPointed()
{
    // A recorded session keeps what it had elected too, without a new pick.
    if (_stick != 1 || _isRecorded)
        return;
    const QRTRef<QRTVizViewer> viewer(_viewer);
    QRTPickPathList hits;
    viewer->IncrementPick(_mouse.position.x, _mouse.position.y, hits, 0);
    QRTPickPath path;
    // Another manipulator, or the same one by another path, needs a full election, which uses
    // these hits instead of picking again.
    if (viewer->ChooseManipulator(hits, path) != _pointed || !HasEqualContent(path, _pointedPath))
        ElectionManipulator(&hits, 0);
    else
        _pointedPath = path; // it is met elsewhere
    // The election may have told the viewer not to pick; the activation wants a fresh one.
    viewer->DoPickNextTime();
}

void QRTMouseDevice::PressMiddle()
{
    SetUseState(InUse);
    if (!_editor)
        return;
    _state = QRTMouseNavigates;
    _editor->BeginManipulate(&_mouse);
}

/// Plays the middle button, with a click of a second one at its beginning.
void QRTMouseDevice::PressFourth()
{
    // Counts as the middle button from here on, so motions navigate and combinations work as with
    // it. OnRelease therefore accepts either button as its end.
    _button = MiddleButton;
    if (!_editor)
        return;
    PressMiddle();
    // The first pass presses the second button, the next lets it go. The editor is tested in each,
    // as a step may end it.
    for (const std::uint32_t combination : {QRTMouseEvent::FirstOtherButton, 0u}) {
        _mouse.combination = combination;
        if (_editor)
            _editor->Manipulate(&_mouse);
    }
}

void QRTMouseDevice::OnRelease(const QRTReleaseEvent& release)
{
    // Letting go of the second button keeps the gesture. With the middle held and the left
    // clicked, the flag goes on and off while _button stays the middle one.
    if (const std::uint32_t other = GetCombination(_button, release.button)) {
        _mouse.combination &= ~other;
        Drive();
        return;
    }
    if (release.button == LeftButton)
        EndDrag();
    else if (release.button == MiddleButton || release.button == FirstExtraButton)
        EndNavigation(!release.keepsManipulator);
    else
        _button = NoButton;
}

void QRTMouseDevice::Drive()
{
    if (_button == LeftButton)
        DriveManipulator();
    else if (_button == MiddleButton && _editor)
        _editor->Manipulate(&_mouse);
}

void QRTMouseDevice::DriveManipulator()
{
    _hasMissedMove = false;
    if (!_driven || !_viewer)
        return;
    // The viewer would otherwise work with the hits of an earlier place.
    _viewer->DoPickNextTime();
    _viewer->Manipulate(_driven, this);
}

void QRTMouseDevice::EndDrag()
{
    if (_hasMissedMove) // it ends where the mouse is
        DriveManipulator();
    // Everything is reset before the manipulator hears of the end, so a dialog opened by its
    // father finds no button held here.
    _mouse.combination = 0;
    _button = NoButton;
    _state = QRTMouseIdle;
    SetUseState(Unused);
    if (_driven && _viewer)
        _viewer->EndManipulate(_driven, this);
    PointAnew();
}

// Callers pass false for elects when something else takes over, such as a new press or a motion
// that goes on by itself.
void QRTMouseDevice::EndNavigation(bool elects)
{
    SetUseState(Unused);
    // Without a navigation only the button and the combination are reset. The right button or a
    // release that comes too late ends here.
    const bool navigated = std::exchange(_button, NoButton) == MiddleButton;
    const bool wasCombined = std::exchange(_mouse.combination, 0) != 0;
    if (!navigated || !_editor)
        return;
    // The second button was still down: the editor first gets a step without it, so its mode ends
    // before the navigation does.
    if (wasCombined)
        _editor->Manipulate(&_mouse);
    _state = QRTMouseIdle;
    if (_editor)
        _editor->EndManipulate(&_mouse);
    // The view has moved, so former hits no longer fit the cursor.
    if (_viewer)
        _viewer->DoPickNextTime();
    if (elects)
        ElectionManipulator(0);
}

// Unlike EndNavigation it neither sends the editor an EndManipulate nor elects anew.
void QRTMouseDevice::BreakOffNavigation()
{
    if (_state != QRTMouseNavigates)
        return;
    _state = QRTMouseIdle;
    _button = NoButton;
    _mouse.combination = 0;
    SetUseState(Unused);
    if (_editor)
        _editor->BreakOff();
}

void QRTMouseDevice::PointAnew()
{
    // The end of the drag left the manipulator idle while the cursor may still be on it. It is
    // hovered again directly, without a pick.
    if (_pointed) {
        if (_event)
            _pointed->Preactivate(_event, nullptr);
        return;
    }
    if (_viewer)
        _viewer->DoPickNextTime();
    ElectionManipulator(0);
}

// --- Motion ------------------------------------------------------------------------------------------------------------

bool QRTMouseDevice::IsFarEnough(const QRTMotionEvent& motion)
{
    if (motion.isReplayed)
        return true;
    const bool isIdle = _state == QRTMouseIdle;
    if (isIdle) {
        // Makes the first motion of the next drag pass the larger limit, so that a click with a
        // trembling hand doesn't drag.
        _isFirstMove = true;
        // The last hover was put off, so the next motion counts however short it is.
        if (_hasMissedHover)
            return true;
    }
    const bool isSteady = _isRecorded && IsSensitivitySwitched();
    const bool isFine =
        isIdle ? !_isRecorded && QRTGetAccuratePickingMode() : !_isFirstMove || QRTGetAccuratePickingMode();
    // The limit is 1 or 4 pixels. Without accurate picking a drag ignores a first motion of 3
    // pixels, since 9 is below 16; once one of 4 has passed, single pixels count.
    if (GetSquaredDistance(motion.position, _mouse.position) < (isFine && !isSteady ? 1 : Tremble))
        return false;
    if (!isIdle)
        _isFirstMove = false;
    return true;
}

/// Keys that were pressed or let go while another window had the keyboard.
void QRTMouseDevice::FollowModifiers()
{
    constexpr std::uint32_t Followed = QRTDeviceEvent::Shift | QRTDeviceEvent::Control;
    QRTDeviceEvent* const input = _event ? _event->GetDeviceEvent() : nullptr;
    const std::uint32_t held = static_cast<std::uint32_t>(_sModifier) & Followed;
    // Nothing to do where the two modifiers already agree, which spares the manipulator a needless
    // step for each motion.
    if (QRTRecord::RecordMod() == 2 || !input || (input->modifiers & Followed) == held)
        return;
    // Replaces Shift and Control alone; other modifier bits stay.
    const auto follow = [held](QRTDeviceEvent& event) { event.modifiers = (event.modifiers & ~Followed) | held; };
    follow(*input);
    const QRTViewerEvent* const keys = _keyboard ? _keyboard->GetCurrentEvent() : nullptr;
    // The keyboard device builds on its own event with the next key, and would bring the old
    // modifiers back.
    if (keys && keys->GetDeviceEvent())
        follow(*keys->GetDeviceEvent());
    // No key was pressed here, so no callback will come; the device calls its own handler.
    GeneralModifiersModified(nullptr, nullptr, input, nullptr, 0);
}

void QRTMouseDevice::OnMove(const QRTMotionEvent& motion)
{
    if (motion.hasLeft) {
        Leave();
        return;
    }
    QRTVue::SetInteractiveState(QRTVueIdle);
    FollowModifiers();
    _restInViewport = motion.inViewport;
    // The first motion after the mouse came back counts without a look at the distance, since the
    // position is that from before it left.
    if (!std::exchange(_isOutside, false) && !IsFarEnough(motion))
        return;
    _mouse.position = motion.position;
    _mouse.inViewport = motion.inViewport;

    if (_button != NoButton && motion.buttons == 0) { // its release got lost
        if (_button == MiddleButton)
            EndNavigation(false);
        else
            EndDrag();
    }
    // Remembered, so that the next motion elects even if the mouse hardly moves.
    _hasMissedHover = _button == NoButton && (!motion.mayElect || motion.arrivedWhileDrawing);
    if (_button != NoButton)
        MoveHeld(motion);
    else if (!_hasMissedHover)
        Hover();
}

/// Nothing is under the cursor then.
void QRTMouseDevice::Leave()
{
    QRTApplication::MainApplication()->RemoveTimeOut(std::exchange(_preparation, 0));
    // A drag or navigation goes on outside the window.
    if (_button != NoButton || !_viewer)
        return;
    _isOutside = true;
    if (!_pointed || _pointed->GetInteractiveState() == QRTManipInContext)
        return;
    _pathUnder = QRTPickPath();
    // Forgotten before the call, so that a handler doesn't find it still elected.
    _viewer->EndPreactivate(std::exchange(_pointed, nullptr), this);
}

/// What a first pick has to prepare in a large part is prepared little by little, so that no picture waits for it. Then what
/// lies under the cursor is known a little later.
void QRTMouseDevice::Hover()
{
    constexpr std::chrono::milliseconds Unnoticed(20);
    QRTApplication* const application = QRTApplication::MainApplication();
    // At most one timer is pending. A new motion replaces it, as the old place no longer matters.
    application->RemoveTimeOut(std::exchange(_preparation, 0));
    if (!_viewer)
        return;
    _viewer->DoPickNextTime();
    if (QRTRecord::RecordMod()) { // each event is answered by itself there
        ElectionManipulator(0);
        return;
    }
    QRTPickPathList hits;
    bool isPrepared;
    {
        // Its scope holds the pick alone, so that the steps of the election aren't cut short by
        // the 20 milliseconds.
        const QRTInternal::WorkSlice slice(Unnoticed);
        _viewer->IncrementPick(_mouse.position.x, _mouse.position.y, hits, 0);
        isPrepared = !slice.IsWorkLeft();
    }
    // Incomplete hits are not used. The timer leads to Hover again, with the then current
    // position, until no work is left.
    if (isPrepared)
        ElectionManipulator(&hits, 0);
    else
        _preparation = application->AddTimeOut(1, &GoOnHovering, this);
}

void QRTMouseDevice::GoOnHovering(void* device)
{
    auto& self = *static_cast<QRTMouseDevice*>(device);
    const QRTRef<QRTVizViewer> viewer(self._viewer);
    self._preparation = 0;
    // Asks again later as long as the view is moving. With a button held, the gesture picks for
    // itself.
    if (viewer && viewer->GetMain3DViewpoint()->IsAnimated())
        self.HoverSoon();
    else if (self._button == NoButton)
        self.Hover();
}

/// The view moves under the cursor: what lies there is known once it rests.
void QRTMouseDevice::HoverSoon()
{
    constexpr int Milliseconds = 50;
    QRTApplication* const application = QRTApplication::MainApplication();
    application->RemoveTimeOut(std::exchange(_preparation, 0));
    // A recording has no timer, as its answers must not depend on time.
    if (!QRTRecord::RecordMod())
        _preparation = application->AddTimeOut(Milliseconds, &GoOnHovering, this);
}

void QRTMouseDevice::MoveHeld(const QRTMotionEvent& motion)
{
    // A button without a gesture of its own moves nothing.
    if (IsUsed() != InUse)
        return;
    // What follows the mouse waits for the picture, but for one alone: a host that moves something asks for the next one at once.
    // Outlines of traps want each point.
    if (_button == LeftButton && motion.arrivedWhileDrawing && !_hasMissedMove && _driven &&
        !_driven->IsAKindOf(QRTIndicator::MetaObject()))
        _hasMissedMove = true;
    else
        Drive();
}

// --- What lies under the cursor ------------------------------------------------------------------------------------------

/// Without the empty path that stands for the background.
int QRTMouseDevice::CountHits() const
{
    const ::list<QRTPickPath>& hits = *const_cast<QRTPickPathList&>(_hits).GetPickPathList();
    const auto isObject = [](const QRTPickPath* path) { return path && path->Size() > 0; };
    return static_cast<int>(std::count_if(hits.begin(), hits.end(), isObject));
}

/// Picks where that is due, and takes the hit that stands for the cursor: the first one, or one beside the last.
void QRTMouseDevice::Step(int mode)
{
    if (_viewer) {
        // A new pick replaces the hits, so a place that was reached by key in the old ones means
        // nothing any more.
        if (_viewer->IsThereAPickingNextTime())
            _stick = 1;
        _viewer->IncrementPick(_mouse.position.x, _mouse.position.y, _hits, mode);
    }
    // Counts from 1 and stays within the objects: at the last of 3, one more step gives 3 again.
    // Without hits it is 1, and the path becomes empty.
    _stick = std::clamp(_stick + mode, 1, std::max(1, CountHits()));
    const ::list<QRTPickPath>& hits = *_hits.GetPickPathList();
    const QRTPickPath* const hit = _stick <= hits.Size() ? hits[_stick - 1] : nullptr;
    _pathUnder = hit ? *hit : QRTPickPath();
}

/// The manipulator of what stands for the cursor, or of what lies behind.
QRTManipulator* QRTMouseDevice::Choose(int mode)
{
    Step(mode);
    if (_stick == 1)
        return _viewer->ChooseManipulator(_hits, _pointedPath);
    QRTPickPathList fromThere;
    const ::list<QRTPickPath>& hits = *_hits.GetPickPathList();
    // Leaves out what lies before the chosen hit: at 2 of 3 hits, the second and third remain.
    for (int i = _stick - 1; i < hits.Size(); ++i) {
        // The path belongs to _hits as well, and the second list needs a reference of its own.
        hits[i]->AddRef();
        fromThere += *hits[i];
    }
    return _viewer->ChooseManipulator(fromThere, _pointedPath);
}

void QRTMouseDevice::ElectionManipulator(int mode)
{
    // An open context menu keeps its manipulator, wherever the cursor goes.
    if (!_viewer || (_pointed && _pointed->GetInteractiveState() == QRTManipInContext))
        return;
    const QRTRef<QRTVizViewer> viewer(_viewer);
    QRTManipulator* const former = _pointed;
    // A copy, because Choose overwrites _pointedPath and the comparison below needs the old one.
    const QRTPickPath formerPath = _pointedPath;
    if (mode == 0)
        _stick = 1;
    _pointed = Choose(mode);
    if (_pointed && _pointed == former) {
        // The same object means a plain move; another path to the same manipulator is told as
        // moving over.
        if (HasEqualContent(_pointedPath, formerPath))
            _viewer->Move(_pointed, this);
        else
            _viewer->MoveOver(_pointed, this);
        return;
    }
    // The former one ends before the new one begins, so that its arrow cursor doesn't replace the
    // new one's cursor.
    if (former)
        _viewer->EndPreactivate(former, this);
    if (_pointed)
        _viewer->Preactivate(_pointed, this);
}

void QRTMouseDevice::ElectionManipulator(QRTPickPathList* hits, int mode)
{
    if (hits) {
        _hits = *hits;
        // Keeps Step from replacing the hits that were handed in.
        if (_viewer)
            _viewer->DontPickNextTime();
    }
    ElectionManipulator(mode);
}

void QRTMouseDevice::DoPick(int mode)
{
    Step(mode);
    // Step has already taken a hit for the cursor, so MoveToNextPickPath goes on with the second
    // one, at index 1, or 0 if there is none.
    _next = std::min(1, _hits.GetPathCount());
}

int QRTMouseDevice::StickToNextObject()
{
    if (!_viewer || _stick >= CountHits())
        return 0;
    Step(1);
    return 1;
}

int QRTMouseDevice::MoveToNextPickPath()
{
    const ::list<QRTPickPath>& hits = *_hits.GetPickPathList();
    if (hits.IsEmpty())
        return 0;
    // With 3 hits after DoPick, two calls give the second and third and answer 1. A further one
    // answers 0 and stays at the third.
    const bool hasNext = _next < hits.Size();
    _pathUnder = *hits[hasNext ? _next++ : hits.Size() - 1];
    return hasNext;
}

// --- Keys --------------------------------------------------------------------------------------------------------------

void QRTMouseDevice::SetArrow(std::uint32_t arrow)
{
    _mouse.combination = (_mouse.combination & ~Arrows) | arrow;
}

void QRTMouseDevice::ReceiveKeyEvent(QRTKeyboardEvent& event)
{
    const QRTRef<QRTVizViewer> viewer(_viewer);
    const auto key = static_cast<QRTDeviceKey>(event.key);
    _mouse.combination &= ~Arrows;
    if (_state == QRTMouseNavigates) {
        constexpr std::uint32_t Second = QRTMouseEvent::FirstOtherButton;
        // Control plays the second button of a navigation. This just sets the flag; the editor is
        // driven by the modifier callback that follows.
        if (key != QRTDeviceKey::Control) {
            if (_editor)
                _editor->Manipulate(&event);
        } else if (event.modifiers & QRTDeviceEvent::Control)
            _mouse.combination |= Second;
        else
            _mouse.combination &= ~Second;
        return;
    }

    const bool isDriving = _state == QRTMouseManipulates;
    // During a drag the keys are meant for what is dragged, otherwise for what is hovered.
    QRTManipulator* const manipulator = isDriving ? _driven : _pointed;
    switch (key) {
    case QRTDeviceKey::Left:
    case QRTDeviceKey::Right:
        if (!manipulator)
            return;
        SetArrow(key == QRTDeviceKey::Left ? QRTMouseEvent::LeftArrow : QRTMouseEvent::RightArrow);
        if (!isDriving && _event)
            manipulator->Move(_event, nullptr);
        break;
    case QRTDeviceKey::Up:
    case QRTDeviceKey::Down: {
        // Up goes one hit deeper, Down one back. While hovering this elects anew; in a drag it
        // changes what lies under the cursor, and the driven manipulator stays.
        const int mode = key == QRTDeviceKey::Up ? 1 : -1;
        if (!isDriving)
            ElectionManipulator(mode);
        else if (manipulator)
            DoPick(mode);
        break;
    }
    default:
        return;
    }
    // A drag gets a step for the key although the mouse rests, so the arrow or new pick takes
    // effect at once.
    if (isDriving && _driven && _viewer)
        _viewer->Manipulate(_driven, this);
}

void QRTMouseDevice::GeneralModifiersModified(const char*, void*, QRTNotification* event, void*, int)
{
    const QRTRef<QRTVizViewer> viewer(_viewer);
    // Brings the viewer event up to date before anyone is driven, since the manipulators read the
    // modifiers from there.
    if (event && event->IsAKindOf(QRTDeviceEvent::MetaObject()) && _event) {
        const auto& keys = *static_cast<const QRTDeviceEvent*>(event);
        if (_event->GetDeviceEvent())
            _event->GetDeviceEvent()->modifiers = keys.modifiers;
        _event->SetTimeStamp(keys.GetTimeStamp());
    }
    // Repeats the last step with the new modifiers, so that their effect shows before the mouse
    // moves.
    if (_button == NoButton) {
        if (_pointed && _viewer)
            _viewer->Move(_pointed, this);
    } else if (IsUsed() == InUse) {
        if (_button == LeftButton && _driven && _viewer)
            _viewer->Manipulate(_driven, this);
        else if (_button == MiddleButton && _editor)
            _editor->Manipulate(&_mouse);
    }
}

// --- Drilling --------------------------------------------------------------------------------------------------------------

void QRTMouseDevice::StartDrill()
{
    if (!_viewer)
        return;
    if (_isActivating) {
        _drillsSoon = true;
        return;
    }
    const QRTRef<QRTVizViewer> viewer(_viewer);
    // The drag is closed first, and the cursor elects anew without it. Only then does the viewer's
    // father hear of the drill.
    if (_driven) {
        _state = QRTMouseIdle;
        SetUseState(Unused);
        _viewer->EndManipulate(_driven, this);
        ElectionManipulator(0);
    }
    auto* const start = new QRTDrillStartNotif;
    // Registered before it is sent, so it is ended with the transaction whatever the receiver
    // does.
    QRTCleaner::DeleteOnTransactionEnd(start);
    _viewer->SendNotification(_viewer->GetFather(), start);
}
