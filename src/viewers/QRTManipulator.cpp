/*
 * Runs the state machine of a gesture and tells the father command of the steps that fit. A step
 * usually checks the state, changes it, and then hands a new notification through Tell to Send, so
 * that a father who calls back meets the new state. Reps and viewers are linked by plain pointers,
 * which have to be cleared on both sides when one of them ends. Destroy does that, but between
 * Lock and the last Unlock it parks the manipulator in a list that all manipulators share.
 */
#include "viewers/QRTManipulator.h"

#include "command/QRTNotifierTransaction.h"
#include "foundation/QRTRep.h"
#include "foundation/QRTVizBaseAbstractManager.h"
#include "foundation/QRTVizBaseManipulatorMediator.h"
#include "input/QRTViewerEvent.h"
#include "picking/QRTPickPath.h"
#include "system/QRTCallbackManager.h"
#include "system/QRTTrace.h"
#include "viewers/QRT2DIndication.h"
#include "viewers/QRTContext.h"
#include "viewers/QRTDropNotification.h"
#include "viewers/QRTManipulatorNotification.h"
#include "viewers/QRTVizViewer.h"
#include "viewers/ViewerList.h"

#include <algorithm>
#include <numbers>

namespace {

// Shared by all manipulators, and counts nested locks: after two Lock calls the first Unlock
// leaves 1, and the second reaches 0 and ends those that wait.
int lockCount = 0;

/// Manipulators that asked for their end inside a step of the viewer.
std::vector<QRTRef<QRTManipulator>>& GetWaitingForUnlock()
{
    // Never deleted, so that manipulators which end while the program exits still find the list.
    static auto& waiting = *new std::vector<QRTRef<QRTManipulator>>;
    return waiting;
}

const QRTTrace& GetManipulatorTrace()
{
    static const QRTTrace& trace = *new QRTTrace("QRTManip", "Manipulator state machine");
    return trace;
}

} // namespace

// A sixteenth of a half turn, in radians: 180 / 16 = 11.25 degrees.
float QRTManipulator::_UsualRotationStep = std::numbers::pi_v<float> / 16;
const char* const QRTManipulator::PickAllUnder = "PickAllUnder";

// Takes over the mediator that it is given, or asks the application's factory for one. There may
// be none, which is why its uses test for null.
QRTManipulator::QRTManipulator(QRTCommand* father, const QRTString& name, QRTRep* rep,
                               QRTVizBaseManipulatorMediator* mediator)
    : QRTCommand(father, name),
      _rep(rep),
      _mediator(
          QRTRef<QRTVizBaseManipulatorMediator>::Take(mediator ? mediator : CreateMediator("QRTManipulatorMediator")))
{
    Trace("Create");
    if (rep) {
        rep->SetManipulator(this);
        // Comes after the rep knows its manipulator, as the viewer may make it the active one at
        // once.
        CheckAutomaticImplementationOn(*rep);
    }
    if (_mediator)
        _mediator->SetViewer(nullptr);
}

// Clears what still points here: the viewer's choice for activation, the reps, the viewers and the
// manager. It tells the father nothing; the closing steps are sent by Destroy.
QRTManipulator::~QRTManipulator()
{
    Trace("Delete");
    InhibAutomaticActivation();
    LeaveReps();
    LeaveViewers();
    if (QRTVizBaseAbstractManager* const manager = sGetVizBaseManager())
        manager->UnreferenceManipulator(this);
}

void QRTManipulator::Trace(const char* step) const
{
    GetManipulatorTrace().Print("(QRTManip) %s->%s\n", GetName().ConvertToChar(), step);
}

// --- Steps -----------------------------------------------------------------------------------------------------------

void QRTManipulator::RecordViewer(QRTNotification* event)
{
    // Another kind of event, or null as ResetState passes it, leaves the recorded viewer as it is.
    if (event && event->IsAKindOf(QRTViewerEvent::MetaObject()))
        SetViewer(static_cast<QRTViewerEvent*>(event)->GetVizViewer());
}

// Changes the viewer here and in the mediator together, so that the two never differ by this path.
void QRTManipulator::SetViewer(QRTVizViewer* viewer)
{
    _viewer = viewer;
    if (_mediator)
        _mediator->SetViewer(viewer);
}

void QRTManipulator::SetCursor(QRTVizCursor::QRTVizStyle style)
{
    if (_viewer)
        _viewer->SetCursor(style);
}

// Answers 1 also without a father, as a step counts as taken once its state fitted. The
// notification belongs to Send from here on.
MInfo QRTManipulator::Tell(const char* step, QRTNotification* notification)
{
    Trace(step);
    Send(notification);
    return 1;
}

MInfo QRTManipulator::Preactivate(QRTNotification* event, QRTManipulator*)
{
    // DereferenceViewer clears the viewer but keeps the state. A manipulator left preactivated
    // that way would refuse the hover of its next viewer, so it first goes back to idle.
    if (!_viewer && _state != QRTManipIdle) // its viewer has ended meanwhile
        ResetState();
    RecordViewer(event);
    if (_state != QRTManipIdle)
        return 0;
    _state = QRTManipPreactivated;
    SetCursor(_preactivationCursor);
    return Tell("Preactivate", new QRTPreactivate(event));
}

// Lets a move stand in for a missing preactivation. After a drag the state is idle though the
// cursor is still there, so the next move tells the father Preactivate first and then Move.
// Without an event nothing happens.
bool QRTManipulator::IsReadyToMove(QRTNotification* event)
{
    if (event && _state == QRTManipIdle) {
        _state = QRTManipPreactivated;
        SetCursor(_preactivationCursor);
        Tell("Preactivate", new QRTPreactivate(event));
    }
    return event && _state == QRTManipPreactivated; // the father may have changed it
}

MInfo QRTManipulator::Move(QRTNotification* event, QRTManipulator*)
{
    return IsReadyToMove(event) ? Tell("Move", new QRTMove(event)) : 0;
}

MInfo QRTManipulator::MoveOver(QRTNotification* event, QRTManipulator*)
{
    return IsReadyToMove(event) ? Tell("MoveOver", new QRTMoveOver(event)) : 0;
}

MInfo QRTManipulator::EndPreactivate(QRTNotification* event, QRTManipulator*)
{
    if (_state != QRTManipPreactivated)
        return 0;
    _state = QRTManipIdle;
    // The cursor goes back before the viewer is forgotten, since SetCursor needs the viewer.
    SetCursor(QRTVizCursor::Arrow);
    SetViewer(nullptr);
    return Tell("EndPreactivate", new QRTEndPreactivate(event));
}

// Sets two states that end apart: EndManipulate brings _state back to idle, while _deviceState
// stays held until EndActivate. That is what lets Edit answer a double click after the first click
// is over.
bool QRTManipulator::TakeHold(QRTNotification* event)
{
    RecordViewer(event);
    if (_state != QRTManipPreactivated)
        return false;
    _state = QRTManipActivated;
    _deviceState = QRTManipHeld;
    return true;
}

MInfo QRTManipulator::Activate(QRTNotification* event, QRTManipulator*)
{
    return TakeHold(event) ? Tell("Activate", new QRTActivate(event)) : 0;
}

MInfo QRTManipulator::DrillActivate(QRTNotification* event, QRTManipulator*)
{
    // Differs from Activate in the notification alone. QRTDrillActivate derives from QRTActivate,
    // so a father who waits for an activation recognises it too.
    return TakeHold(event) ? Tell("Activate", new QRTDrillActivate(event)) : 0;
}

MInfo QRTManipulator::BeginManipulate(QRTNotification* event, QRTManipulator*)
{
    if (_state != QRTManipActivated)
        return 0;
    _state = QRTManipManipulating;
    SetCursor(QRTVizCursor::Grab);
    return Tell("BeginManipulate", new QRTBeginManipulate(event));
}

MInfo QRTManipulator::Manipulate(QRTNotification* event, QRTManipulator*)
{
    return _state == QRTManipManipulating ? Tell("Manipulate", new QRTManipulate(event)) : 0;
}

MInfo QRTManipulator::EndManipulate(QRTNotification* event, QRTManipulator*)
{
    // BeginManipulate has not come here, so the father has no drag to close. The step answers 1
    // without a notification.
    if (_state == QRTManipActivated) { // pressed and released without a move
        _state = QRTManipIdle;
        return 1;
    }
    if (_state != QRTManipManipulating)
        return 0;
    _state = QRTManipIdle;
    SetCursor(QRTVizCursor::Arrow);
    return Tell("EndManipulate", new QRTEndManipulate(event));
}

MInfo QRTManipulator::EndActivate(QRTNotification* event, QRTManipulator*)
{
    // Asks the device state and not _state, which is usually idle again by now. A second call
    // finds it released and answers 0.
    if (_deviceState != QRTManipHeld)
        return 0;
    _deviceState = QRTManipReleased;
    SetCursor(QRTVizCursor::Arrow);
    SetViewer(nullptr);
    return Tell("EndActivate", new QRTEndActivate(event));
}

MInfo QRTManipulator::Edit(QRTNotification* event, QRTManipulator*)
{
    // Doesn't open the edition itself: _isEditing is left to a derived class, and while it is set
    // a further double click is refused.
    return _deviceState == QRTManipHeld && !_isEditing ? Tell("Edit", new QRTEdit(event, nullptr)) : 0;
}

MInfo QRTManipulator::EndEdit(QRTNotification* event, QRTManipulator*)
{
    if (!_isEditing)
        return 0;
    // Cleared before the father hears of it, so that an EndEdit from his handler answers 0 instead
    // of telling it twice.
    _isEditing = 0;
    return Tell("Edit", new QRTEndEdit(event));
}

MInfo QRTManipulator::Context(QRTNotification* event, QRTManipulator*)
{
    if (_state != QRTManipPreactivated)
        return 0;
    _state = QRTManipInContext;
    // With a viewer the step is handed to it, and nothing is sent to the father from here. Without
    // one the father is told directly, with null in place of what a viewer would add.
    if (!_viewer)
        return Tell("Context", new QRTContext(event, nullptr));
    Trace("Context");
    _viewer->SendQRTContext(this, event);
    return 1;
}

MInfo QRTManipulator::EndContext(QRTNotification* event, QRTManipulator*)
{
    if (_state != QRTManipInContext)
        return 0;
    _state = QRTManipIdle;
    SetCursor(QRTVizCursor::Arrow);
    SetViewer(nullptr);
    return Tell("EndContext", new QRTEndContext(event));
}

MInfo QRTManipulator::BeginPreDrop(QRTNotification* event, QRTNotification* drag, QRTManipulator*)
{
    // The pre-drop has a flag of its own, apart from _state: something can be dragged over a
    // manipulator whatever step its own gesture is in.
    if (_isInPreDrop)
        return 0;
    _isInPreDrop = true;
    return Tell("BeginPreDrop", new QRTBeginPreDrop(event, drag));
}

MInfo QRTManipulator::PreDrop(QRTNotification* event, QRTNotification* drag, QRTManipulator*)
{
    return _isInPreDrop ? Tell("PreDrop", new QRTPreDrop(event, drag)) : 0;
}

MInfo QRTManipulator::EndPreDrop(QRTNotification* event, QRTNotification* drag, QRTManipulator*)
{
    if (!_isInPreDrop)
        return 0;
    _isInPreDrop = false;
    return Tell("EndPreDrop", new QRTEndPreDrop(event, drag));
}

MInfo QRTManipulator::Drop(QRTNotification* event, QRTNotification* drag, QRTManipulator*)
{
    if (!_isInPreDrop)
        return 0;
    Tell("Drop", new QRTDrop(event, drag));
    // Closes the pre-drop without a notification of its own; an EndPreDrop that follows answers 0.
    _isInPreDrop = false;
    return 1;
}

void QRTManipulator::Send(QRTNotification* notification)
{
    if (!notification)
        return;
    // Nobody would get it, so it is released here. With a father the cleaner keeps it until the
    // transaction ends, and the caller must not release it in either case.
    if (!GetFather()) {
        notification->Release();
        return;
    }
    QRTCleaner::DeleteOnTransactionEnd(notification);
    SendNotification(GetFather(), notification);
}

// Leaves the current step through its regular end, with null events, so the father hears of it and
// handlers must bear a null event. From a drag he gets EndManipulate and, as the button state is
// still held, then EndActivate.
void QRTManipulator::ResetState()
{
    Trace("ResetState");
    switch (_state) {
    case QRTManipIdle:
        break;
    case QRTManipPreactivated:
        EndPreactivate(nullptr, nullptr);
        break;
    case QRTManipActivated:
        EndActivate(nullptr, nullptr);
        break;
    case QRTManipManipulating:
        EndManipulate(nullptr, nullptr);
        break;
    case QRTManipInContext:
        EndContext(nullptr, nullptr);
        break;
    }
    if (_deviceState == QRTManipHeld)
        EndActivate(nullptr, nullptr);
    if (_isEditing)
        EndEdit(nullptr, nullptr);
    if (_isInPreDrop)
        EndPreDrop(nullptr, nullptr, nullptr);
}

// --- Reps ------------------------------------------------------------------------------------------------------------

void QRTManipulator::LeaveReps()
{
    // The list is emptied before the loop, because a rep that loses its manipulator may call
    // DereferenceRep, which erases from that list.
    for (QRTRep* const rep : std::exchange(_repsToManipulate, {}))
        rep->SetManipulator(nullptr);
    if (QRTRep* const rep = std::exchange(_rep, nullptr))
        rep->SetManipulator(nullptr);
}

// Null is allowed and just leaves the former reps.
void QRTManipulator::AssociateToRep(QRTRep* rep)
{
    LeaveReps();
    if (!rep)
        return;
    rep->SetManipulator(this);
    _rep = rep;
    CheckAutomaticImplementationOn(*rep);
}

void QRTManipulator::AddRepToManipulate(QRTRep* rep)
{
    if (!rep)
        return;
    rep->SetManipulator(this); // which takes it out of the list, were it there
    _repsToManipulate.push_back(rep);
    CheckAutomaticImplementationOn(*rep);
}

void QRTManipulator::RemoveRepToManipulate(QRTRep* rep)
{
    // Touches the rep only if it was listed, so the manipulator of a foreign rep stays. The rep of
    // AssociateToRep isn't in the list and isn't removed here.
    if (std::erase(_repsToManipulate, rep))
        rep->SetManipulator(nullptr);
}

// Called by a rep that ends or changes its manipulator. It forgets the pointer and doesn't call
// the rep back.
void QRTManipulator::DereferenceRep(QRTRep* rep)
{
    if (_rep == rep)
        _rep = nullptr;
    std::erase(_repsToManipulate, rep);
}

void QRTManipulator::DereferenceViewer(QRTVizViewer* viewer)
{
    // The end of another viewer changes nothing. The state is kept, and the next Preactivate puts
    // it right.
    if (_viewer == viewer)
        SetViewer(nullptr);
}

void QRTManipulator::CheckAutomaticImplementationOn(QRTRep& rep)
{
    QRTVizViewer* const viewer = QRTVizViewer::GetCurrentViewer();
    if (!viewer || viewer->GetInteractiveState() != QRTViewerActivation)
        return;
    // This is the viewer's own path and not a copy, so the walk moves its position. It has to
    // start from the top rep to meet each element.
    QRTPickPath& path = viewer->GetCurrentPath();
    path.InitToTopRep();
    while (const QRTRep* const element = path.NextChildRep())
        if (element == &rep) {
            viewer->SetManipulatorToActive(this);
            return;
        }
}

void QRTManipulator::InhibAutomaticActivation()
{
    QRTVizViewer* const viewer = QRTVizViewer::GetCurrentViewer();
    // Withdraws its own claim alone; another manipulator that waits to become active keeps its
    // place.
    if (viewer && viewer->GetManipulatorToActive() == this)
        viewer->RemoveManipulatorToActive();
}

// --- The end ---------------------------------------------------------------------------------------------------------

void QRTManipulator::LeaveViewers()
{
    // Asks all viewers and not just the recorded one, as others may still keep a pointer to it.
    for (QRTVizViewer* const viewer : QRTInternal::GetViewers())
        viewer->UnreferenceManipulator(this);
}

void QRTManipulator::Lock()
{
    ++lockCount;
}

// The manipulator given is the one whose listeners hear MANIPULATOR_DESTROYED, should it be among
// those that wait. An Unlock without a Lock does nothing.
void QRTManipulator::Unlock(QRTManipulator* manipulator)
{
    if (lockCount > 0 && --lockCount == 0)
        DestroyLockedManipulator(manipulator);
}

void QRTManipulator::Destroy()
{
    LeaveReps(); // at once: nobody shall find it any more
    if (lockCount > 0) {
        auto& waiting = GetWaitingForUnlock();
        // Asked twice within one lock, it still waits once. The reference in the list keeps it
        // alive until its turn.
        if (std::find(waiting.begin(), waiting.end(), this) == waiting.end())
            waiting.emplace_back(this);
        return;
    }
    const QRTRef<QRTManipulator> held(this); // what it tells now may lead back here
    // Comes before ResetState, so that the closing steps tell the father but no longer change the
    // viewer's cursor.
    SetViewer(nullptr);
    ResetState();
    LeaveViewers();
    RequestDelayedDestruction();
}

void QRTManipulator::DestroyLockedManipulator(QRTManipulator* manipulator)
{
    for (const QRTRef<QRTManipulator>& waiting :
         std::exchange(GetWaitingForUnlock(), {})) { // others may join meanwhile
        // The others in the list end without this callback.
        if (waiting == manipulator && waiting->HasCallbackManager())
            waiting->GetCallbackManager()->DispatchCallbacks(MANIPULATOR_DESTROYED());
        // The count is 0 now, so this ends it for good. Had a callback locked anew, it would join
        // the fresh list and wait for that Unlock.
        waiting->Destroy();
    }
}

// --- The application's mediator --------------------------------------------------------------------------------------

QRTVizBaseManipulatorMediator* QRTManipulator::CreateMediator(const char* name)
{
    const QRTVizManipulatorMediatorAbstractFactory* const factory = fGetManipulatorMediatorFactory();
    return factory ? factory->CreateMediator(name) : nullptr;
}

void* QRTManipulator::SendCommandSpecificObject(const char* name, QRTNotification* notification)
{
    return _mediator ? _mediator->DecodeInfo(name, notification) : nullptr;
}

void QRTManipulator::SetIndication2D(QRT2DIndication indication)
{
    if (_mediator)
        _mediator->SetIndication2D(indication);
}

QRT2DIndication* QRTManipulator::GetIndication2DPtr()
{
    return _mediator ? _mediator->GetIndication2DPtr() : nullptr;
}

// --- Names -----------------------------------------------------------------------------------------------------------

// clang-format off
const char* QRTManipulator::GetQRTPreactivate() { return QRTPreactivate::ClassName(); }
// QRTMoveOver derives from QRTMove: to tell the two apart, a father tests for this name first.
const char* QRTManipulator::GetQRTMoveOver() { return QRTMoveOver::ClassName(); }
const char* QRTManipulator::GetQRTMove() { return QRTMove::ClassName(); }
const char* QRTManipulator::GetQRTEndPreactivate() { return QRTEndPreactivate::ClassName(); }
// Covers an activation by drilling too, which has no name of its own here.
const char* QRTManipulator::GetQRTActivate() { return QRTActivate::ClassName(); }
const char* QRTManipulator::GetQRTEndActivate() { return QRTEndActivate::ClassName(); }
const char* QRTManipulator::GetQRTBeginManipulate() { return QRTBeginManipulate::ClassName(); }
const char* QRTManipulator::GetQRTManipulate() { return QRTManipulate::ClassName(); }
const char* QRTManipulator::GetQRTEndManipulate() { return QRTEndManipulate::ClassName(); }
const char* QRTManipulator::GetQRTEdit() { return QRTEdit::ClassName(); }
const char* QRTManipulator::GetQRTEndEdit() { return QRTEndEdit::ClassName(); }
const char* QRTManipulator::GetQRTContext() { return QRTContext::ClassName(); }
const char* QRTManipulator::GetQRTEndContext() { return QRTEndContext::ClassName(); }
const char* QRTManipulator::GetQRTBeginPreDrop() { return QRTBeginPreDrop::ClassName(); }
const char* QRTManipulator::GetQRTPreDrop() { return QRTPreDrop::ClassName(); }
const char* QRTManipulator::GetQRTEndPreDrop() { return QRTEndPreDrop::ClassName(); }
const char* QRTManipulator::GetQRTDrop() { return QRTDrop::ClassName(); }
// clang-format on
