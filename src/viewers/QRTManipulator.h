#pragma once

#include "command/QRTCommand.h"
#include "system/QRTRef.h"
#include "viewers/QRTVizCursor.h"

class QRT2DIndication;
class QRTRep;
class QRTVizBaseManipulatorMediator;
class QRTVizViewer;

using MInfo = std::int32_t; ///< what a step answers: 1 if it was taken, 0 if not
enum MState : std::int32_t {
    QRTManipIdle,
    QRTManipPreactivated,
    QRTManipActivated,
    QRTManipManipulating,
    QRTManipInContext
};
enum MDeviceState : std::int32_t { QRTManipReleased, QRTManipHeld };

/// What the user drives with the mouse: it belongs to reps, and the viewer takes it through the steps of a gesture. Each
/// step that fits its state is told to its father command.
///
///                  Move, MoveOver                                     Manipulate
///                       ┌──┐                                             ┌──┐
///     idle ─Preactivate→ preactivated ─Activate→ activated ─BeginManipulate→ manipulating
///      ↑ ←EndPreactivate─┘   │ ↑ ←──────────EndManipulate──┘                     │
///      └────EndContext── in context ←Context        ←─────────EndManipulate──────┘
///
/// EndManipulate tells that the mouse button was released, also after a mere click, which has no Manipulate; EndActivate
/// comes only with the next click elsewhere, and until then its device state is held.
///
/// Where several reps on the way to what lies under the cursor have one, the topmost is meant. A handle within such a group
/// has its manipulator on a QRTVizBasePathElementRep of its path, which the viewer's AddManipOnRepPath makes known.
///
/// A part without one doesn't stop the hand: what has one behind it, at the same place of the window, is meant. A wall that
/// shall hold the hand back takes a QRTManipulator of its own.
class QRTManipulator : public QRTCommand
{
    QRTDeclareClass(QRTManipulator, QRTCommand)
public:
    QRTDeclareEvent(QRTManipulator, MANIPULATOR_DESTROYED) ///< sent by manipulators that end inside Lock

    QRTManipulator(QRTCommand* father, const QRTString& name, QRTRep* rep,
                   QRTVizBaseManipulatorMediator* mediator = nullptr); ///< it ends the mediator
    QRTManipulator(const QRTManipulator&) = delete;
    QRTManipulator& operator=(const QRTManipulator&) = delete;
    ~QRTManipulator() override;

    // Steps
    virtual MInfo Preactivate(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo MoveOver(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo Move(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo EndPreactivate(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo Activate(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo EndActivate(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo BeginManipulate(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo Manipulate(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo EndManipulate(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo Edit(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo EndEdit(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo Context(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo EndContext(QRTNotification* event, QRTManipulator* origin);
    virtual MInfo BeginPreDrop(QRTNotification* event, QRTNotification* drag, QRTManipulator* origin);
    virtual MInfo PreDrop(QRTNotification* event, QRTNotification* drag, QRTManipulator* origin);
    virtual MInfo EndPreDrop(QRTNotification* event, QRTNotification* drag, QRTManipulator* origin);
    virtual MInfo Drop(QRTNotification* event, QRTNotification* drag, QRTManipulator* origin);
    virtual void Send(QRTNotification* notification); ///< sends it to the father, and ends it

    // Who ends tells it
    virtual void DereferenceRep(QRTRep* rep);
    virtual void DereferenceManipulator(QRTManipulator*) {}
    virtual void DereferenceViewer(QRTVizViewer* viewer);

    void* SendCommandSpecificObject(const char* name, QRTNotification* notification) override; ///< asks the mediator

    // The reps that it hears the mouse for. They may end before it
    void AssociateToRep(QRTRep* rep); ///< it leaves all other reps
    void AddRepToManipulate(QRTRep* rep);
    void RemoveRepToManipulate(QRTRep* rep);
    void InhibAutomaticActivation();

    void ResetState();
    void Destroy(); ///< the only way to end a manipulator; inside Lock it waits for the last Unlock

    // The viewer's brackets around a step; they nest
    static void Lock();
    static void Unlock(QRTManipulator* manipulator);

    MState GetInteractiveState() const { return _state; }
    MDeviceState GetDeviceState() const { return _deviceState; }
    QRTVizBaseManipulatorMediator* GetMediator() const { return _mediator.Get(); }
    void SetFeedbackMode(int mode) { _feedbackMode = mode; }
    void SetRecursiveContextualMenu(int on) { _hasRecursiveMenu = on; }
    int IsRecursiveContextualMenu() const { return _hasRecursiveMenu; }
    void SetIndication2D(QRT2DIndication indication); ///< for the mediator
    QRT2DIndication* GetIndication2DPtr();            ///< the mediator's; may be null

    // The names of the steps, for IsAKindOf of the notification that the father gets
    static const char* GetQRTPreactivate();
    static const char* GetQRTMoveOver();
    static const char* GetQRTMove();
    static const char* GetQRTEndPreactivate();
    static const char* GetQRTActivate();
    static const char* GetQRTEndActivate();
    static const char* GetQRTBeginManipulate();
    static const char* GetQRTManipulate();
    static const char* GetQRTEndManipulate();
    static const char* GetQRTEdit();
    static const char* GetQRTEndEdit();
    static const char* GetQRTContext();
    static const char* GetQRTEndContext();
    static const char* GetQRTBeginPreDrop();
    static const char* GetQRTPreDrop();
    static const char* GetQRTEndPreDrop();
    static const char* GetQRTDrop();

    // For applications
    static float _UsualRotationStep;
    static const char* const PickAllUnder;

protected:
    static QRTVizBaseManipulatorMediator* CreateMediator(const char* name); ///< null: the host has no factory
    static void DestroyLockedManipulator(QRTManipulator* manipulator);
    void RecordViewer(QRTNotification* event); ///< that of a viewer event

    QRTVizViewer* _viewer = nullptr; // from preactivation on
    QRTRep* _rep = nullptr;
    MState _state = QRTManipIdle;
    MDeviceState _deviceState = QRTManipReleased;
    int _isEditing = 0; // a derived class opens an edition
    int _feedbackMode = 0;
    QRTVizCursor::QRTVizStyle _preactivationCursor = QRTVizCursor::Hand;

private:
    friend class QRTVizViewer;
    MInfo DrillActivate(QRTNotification* event, QRTManipulator* origin);

    void SetViewer(QRTVizViewer* viewer);
    void SetCursor(QRTVizCursor::QRTVizStyle style);
    bool IsReadyToMove(QRTNotification* event); // hovered from now on
    bool TakeHold(QRTNotification* event);
    MInfo Tell(const char* step, QRTNotification* notification); // takes it over
    void Trace(const char* step) const;
    void CheckAutomaticImplementationOn(QRTRep& rep); // made while its rep is being clicked: it is in force at once
    void LeaveReps();
    void LeaveViewers();

    std::vector<QRTRep*> _repsToManipulate;
    QRTRef<QRTVizBaseManipulatorMediator> _mediator;
    int _hasRecursiveMenu = 0;
    bool _isInPreDrop = false;
};
