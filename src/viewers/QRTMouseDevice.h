#pragma once

#include "input/QRTDevice.h"
#include "input/QRTMouseEvent.h"
#include "picking/QRTPickPath.h"
#include "picking/QRTPickPathList.h"

class QRTCommand;
class QRTKeyboardDevice;
class QRTKeyboardEvent;
class QRTMotionEvent;
class QRTPressEvent;
class QRTReleaseEvent;

enum MouseDeviceState : std::int32_t { QRTMouseNavigates, QRTMouseManipulates, QRTMouseIdle };

/// Handles the mouse of a viewer's window. While no button is held, it finds the manipulator under the cursor, each time that the
/// cursor has moved by 4 pixels, or by one where picks are accurate. It looks once more when a button is pressed. The left button
/// moves what was found, the middle button the view. The wheel goes towards the place under the cursor, as far as the target of the
/// camera, and straight back. A click of the middle button puts the target on a part.
class QRTMouseDevice : public QRTDevice
{
    QRTDeclareClass(QRTMouseDevice, QRTDevice)
public:
    QRTMouseDevice(QRTVizViewer* viewer, QRTViewerEvent* event, QRTKeyboardDevice* keyboard = nullptr);
    QRTMouseDevice(const QRTMouseDevice&) = delete;
    QRTMouseDevice& operator=(const QRTMouseDevice&) = delete;
    ~QRTMouseDevice() override;

    int InterpretDeviceEvent(QRTNotification* event, void* data) override; ///< 0
    int MoveToNextPickPath() override;
    void InitPickPathList() override { _next = 0; }

    /// Finds the manipulator under the cursor anew. Modes 1 and −1 take the next and the previous hit, as the keys Up and Down do.
    /// The front and the back of a part are two hits.
    void ElectionManipulator(int mode);
    void ElectionManipulator(QRTPickPathList* hits, int mode);
    void DoPick(int mode);   ///< finds what lies under the cursor, and tells no manipulator
    int StickToNextObject(); ///< takes the part behind the present one. 1: there is one

    void ReceiveKeyEvent(QRTKeyboardEvent& event);
    /// Ends what the user does, and tells the father of the viewer that he looks for parts behind others.
    void StartDrill();
    void BreakOffNavigation(); ///< the view doesn't follow the hand any more until a button is pressed again

    // Called by the host
    void InterpretContextEvent(QRTCommand* command, QRTNotification* event, void* data, int isOpen);
    /// 1: something is dragged over the window, 2: it moves, 3: it leaves, 4: it is dropped.
    void DragAndDropInformation(QRTCommand* command, QRTNotification* event, void* kind);
    QRTManipulator* FindDraggedOverAgent(QRTNotification* event, int mode);
    QRTManipulator* GetDraggedOverManipulator() const { return _draggedOver; }
    void ForgetDraggedOver(const QRTManipulator* manipulator); ///< call it before that manipulator ends

    void SetBusy(int on) { _isBusy = on & 1; } ///< 1: it ignores all input
    void SetPressedButton(int button) { _button = button & 7; }
    void SetState(MouseDeviceState state) { _state = state; }
    MouseDeviceState GetState() const { return _state; }
    void SetCurrentEventMousePoint(float x, float y) { _mouse.position = {x, y}; }

    /// The keys that were held when the mouse did something last, in any window. 1: Shift, 4: Control.
    static int _sModifier;

protected:
    void GeneralModifiersModified(const char*, void*, QRTNotification* event, void*, int);

private:
    static QRTMouseEvent& GetMouseEvent(const QRTViewerEvent* event, QRTMouseEvent& own);

    void OnPress(const QRTPressEvent& press);
    void PressLeft();
    void CheckPointed();
    void PressMiddle();
    void PressFourth();
    void OnMove(const QRTMotionEvent& motion);
    void MoveHeld(const QRTMotionEvent& motion);
    void Hover();
    void HoverSoon();
    void Leave();
    static void GoOnHovering(void* device);
    void OnRelease(const QRTReleaseEvent& release);
    void OnDoubleClick(const QRTPressEvent& second);
    void OnWheel(float notches);

    bool IsFarEnough(const QRTMotionEvent& motion);
    void FollowModifiers();
    void SetArrow(std::uint32_t arrow);
    void Drive();
    void DriveManipulator();
    void EndDrag();
    void EndNavigation(bool elects);
    void PointAnew();

    int CountHits() const;
    void Step(int mode);
    QRTManipulator* Choose(int mode);

    QRTMouseEvent _own; // where no viewer event brings one
    QRTMouseEvent& _mouse;
    QRTKeyboardDevice* const _keyboard;
    QRTManipulator* _draggedOver = nullptr;

    QRTPickPathList _hits;                // of the last pick, the nearest first
    int _next = 0;                        // where MoveToNextPickPath goes on
    int _stick = 1;                       // which hit stands for the cursor, from 1
    QRTPickPath _pointedPath, _pathUnder; // to the manipulator, and to that hit

    QRTMathPoint2Df _restInViewport; // of the last move, also of one that was too short to follow
    int _button = 0;                 // the one that is held
    MouseDeviceState _state = QRTMouseIdle;
    bool _isBusy = false;
    bool _isActivating = false, _drillsSoon = false;
    bool _isFirstMove = true;     // of a drag: a click's hand trembles
    bool _isOutside = false;      // of the window
    bool _hasMissedMove = false;  // a drag's, while the window drew
    bool _hasMissedHover = false; // the last move found nothing yet: the next one counts however short it is
    int _preparation = 0;         // the time-out after which a hover begins or goes on
    const bool _isRecorded;
};
