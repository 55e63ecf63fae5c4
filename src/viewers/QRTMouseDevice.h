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

/// Sees a window's mouse for a viewer. While no button is held, it finds the manipulator under the cursor, each time that
/// this has moved by 4 pixels, or by one where picks are accurate. A press looks again where it is. The left button drives what
/// was found, the middle button the viewpoint editor. The wheel goes towards what is under the cursor, as far as the depth
/// of the target, and straight back. A click of the middle button puts the target on a part.
///
/// Whatever it calls may end the viewer, and with it the device. So each entry holds the viewer.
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

    /// Finds the manipulator under the cursor anew. Mode 1 and −1 take the next and the previous hit, as the keys Up and Down
    /// do. A part's front and its back are two hits.
    void ElectionManipulator(int mode);
    void ElectionManipulator(QRTPickPathList* hits, int mode);
    void DoPick(int mode);   ///< refreshes what lies under the cursor, and elects nobody
    int StickToNextObject(); ///< 1: what lies behind is the one under the cursor now

    void ReceiveKeyEvent(QRTKeyboardEvent& event);
    void StartDrill();         ///< ends what is under way, and asks the father of the viewer for the drill
    void BreakOffNavigation(); ///< the button that is held moves no view any more

    // Called by the host
    void InterpretContextEvent(QRTCommand* command, QRTNotification* event, void* data, int isOpen);
    void DragAndDropInformation(QRTCommand* command, QRTNotification* event,
                                void* kind); ///< 1 starts, 2 moves, 3 leaves, 4 drop
    QRTManipulator* FindDraggedOverAgent(QRTNotification* event, int mode);
    QRTManipulator* GetDraggedOverManipulator() const { return _draggedOver; }
    void ForgetDraggedOver(const QRTManipulator* manipulator); ///< it ends

    void SetBusy(int on) { _isBusy = on & 1; } ///< 1: it ignores all input
    void SetPressedButton(int button) { _button = button & 7; }
    void SetState(MouseDeviceState state) { _state = state; }
    MouseDeviceState GetState() const { return _state; }
    void SetCurrentEventMousePoint(float x, float y) { _mouse.position = {x, y}; }

    static int _sModifier; ///< keys held when the mouse did something last, in any window: 1 Shift, 4 Control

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
