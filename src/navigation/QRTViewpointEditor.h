#pragma once

#include "command/QRTCommand.h"
#include "input/QRTMouseEvent.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTMsgCatalog.h"
#include "viewers/QRTVizCursor.h"

class QRTKeyboardEvent;
class QRTViewer;
class QRTViewpoint;
class QRTVizViewer;

/// Base of the editors that move a viewpoint by mouse and keys. A derived editor tells which function does what, such as turning.
/// This class calls the function that is meant, shows its cursor, and tells in the status bar what the user can do next.
class QRTViewpointEditor : public QRTCommand
{
    QRTDeclareClass(QRTViewpointEditor, QRTCommand)
public:
    enum Lock : std::int32_t { LockZoom = 1, LockRotation = 4, LockTranslation = 16 }; ///< traps lock all of them

    QRTViewpointEditor(const QRTString& name, QRTViewpoint* viewpoint);
    ~QRTViewpointEditor() override;

    virtual void Activate(QRTNotification* event); ///< takes the viewer of a viewer event
    virtual void BeginManipulate(QRTNotification* event);
    virtual void Manipulate(QRTNotification* event);
    virtual void EndManipulate(QRTNotification* event);
    virtual void EndActivate(QRTNotification*) {}
    virtual void HandleKeyboardEvent(const QRTNotification*, QRTVizViewer*) {}
    virtual void SetMessage(float speed);
    virtual void SetMessage(int first, int second, int third, int fourth);        ///< numbers of texts; 0: none
    virtual QRTVizCursor::QRTVizStyle SetCursor(QRTVizCursor::QRTVizStyle style); ///< the former one
    virtual void InitActionPointers(); ///< drive and stop handlers stay, and are called by none
    virtual void BreakOff();           ///< a manipulation under way ends here, and clicks and areas come to nothing

    void SetTransformationsEventsLocks(int locks);
    int GetTransformationsEventsLocks() const { return _locks; }
    void SetVizViewer(QRTVizViewer* viewer) { _vizViewer = viewer; }
    QRTViewpoint* GetViewpoint() const { return _viewpoint; }

    static float _TurnAngle; ///< of one press of an arrow key

protected:
    enum ActionPlace : std::int32_t {
        ClickAction,         ///< press and release without a motion
        DragAction,          ///< with the main button
        SecondClickAction,   ///< of a second button, during a drag
        TwoButtonDragAction, ///< with both
        AlternateDragAction, ///< with Control, or after a second button was let go
        NoAction,            ///< free
        ControlClickAction,  ///< as the first, with Control
        ShiftDragAction,     ///< with Shift
        AnyButtonAction,     ///< sees every press and release
        ActionCount
    };
    enum State : std::int32_t {
        Idle,
        ClickPending,
        Drag,
        TwoButtonDrag,
        SecondClickPending,
        ControlClickPending,
        AlternateDrag,
        ShiftDrag = 8
    };
    /// Added to an action's message, the gesture that brings it.
    enum MessageOffset : std::int32_t {
        ForDrag = 100,
        ForRelease = 200,
        ForSecondDrag = 300,
        ForSecondClick = 400,
        ForSecondRelease = 500
    };
    /// What an action does, as the status bar says it.
    enum Message : int {
        CenterMessage = 1,
        StepBackMessage,
        ZoomAreaMessage,
        PanMessage,
        ZoomMessage,
        GoBackwardMessage,
        GoForwardMessage,
        TurnMessage,
        PlaceMessage,
        LookAroundMessage,
        WalkMessage,
        FlyMessage,
        ApproachMessage
    };
    static constexpr int ShiftDragText = 1; ///< without a gesture: how a viewpoint is placed
    using MouseHandler = void (QRTViewpointEditor::*)(QRTMouseEvent&);
    using KeyHandler = void (QRTViewpointEditor::*)(QRTKeyboardEvent&);

    /// An action without a start handler is not offered.
    struct Action
    {
        MouseHandler start = nullptr, drive = nullptr;
        KeyHandler key = nullptr;
        MouseHandler stop = nullptr;
        int message = 0;
        QRTVizCursor::QRTVizStyle cursor = QRTVizCursor::Arrow;
    };

    bool IsManipulating() const { return _manipulation == Manipulation::UnderWay; }
    int GetMessageOf(ActionPlace place, MessageOffset gesture) const; ///< 0: the action is not offered
    void Start(QRTMouseEvent& event);                                 ///< a continuous move begins: Stop ends it
    void Stop(QRTMouseEvent& event);
    void SetViewer(QRTViewer* viewer);

    Action _actions[ActionCount];
    QRTViewpoint* _viewpoint;
    QRTVizViewer* _vizViewer = nullptr;
    State _state = Idle;
    QRTMathPoint2Df _startPosition, _lastPosition; // of the move under way

private:
    enum class Manipulation { Over, UnderWay, BrokenOff }; // the last one until the button comes up

    bool IsOffered(ActionPlace place) const { return _actions[place].start != nullptr; }
    void Call(MouseHandler handler, QRTMouseEvent& event);
    void StartWith(ActionPlace place, State state, QRTMouseEvent& event);
    void ShowCursorOf(ActionPlace place) { SetCursor(_actions[place].cursor); }
    void PressButton(QRTMouseEvent& event);
    void Move(QRTMouseEvent& event);
    void PressKey(QRTKeyboardEvent& event);
    void PressSecondButton(QRTMouseEvent& event);
    void ReleaseSecondButton(QRTMouseEvent& event);
    void ReleaseButton(QRTMouseEvent& event);
    QRTUnicodeString GetText(int number) const;
    void ShowText(const QRTUnicodeString& text);

    Manipulation _manipulation = Manipulation::Over;
    std::int32_t _locks = 0;
    std::uint32_t _buttons = 0; // held beside the main one, as last seen
    QRTMouseEvent _press;
    QRTVizCursor::QRTVizStyle _savedCursor = QRTVizCursor::Arrow;
    QRTMsgCatalog _texts;
};
