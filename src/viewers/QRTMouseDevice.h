#pragma once

#include "viewers/QRTDevice.h"

class QRTCommand;
class QRTKeyboardDevice;
class QRTKeyboardEvent;
class QRTPickPathList;

enum MouseDeviceState : std::int32_t { QRTMouseNavigates, QRTMouseManipulates, QRTMouseIdle };

/// Sees a window's mouse for a viewer. While no button is held, it finds the manipulator under the cursor; the left button
/// drives that one, the middle button the viewpoint editor.
class QRTMouseDevice : public QRTDevice
{
    QRTDeclareClass(QRTMouseDevice, QRTDevice)
public:
    QRTMouseDevice(QRTVizViewer* viewer, QRTViewerEvent* event, QRTKeyboardDevice* keyboard = nullptr);
    ~QRTMouseDevice() override;

    int InterpretDeviceEvent(QRTNotification* event, void* data) override; ///< 0
    int MoveToNextPickPath() override;
    void InitPickPathList() override;

    /// Finds the manipulator under the cursor anew. Mode 1 and −1 take the next and the previous hit, as arrow keys do.
    void ElectionManipulator(int mode);
    void ElectionManipulator(QRTPickPathList* hits, int mode);
    void DoPick(int mode);   ///< refreshes what lies under the cursor, and elects nobody
    int StickToNextObject(); ///< 1: what lies behind is the one under the cursor now

    void ReceiveKeyEvent(QRTKeyboardEvent& event);
    void StartDrill(); ///< ends what is under way, and asks the father of the viewer for the drill

    // Called by the host
    void InterpretContextEvent(QRTCommand* command, QRTNotification* event, void* data, int isOpen);
    void DragAndDropInformation(QRTCommand* command, QRTNotification* event,
                                void* kind); ///< 1 starts, 2 moves, 3 leaves, 4 drop
    QRTManipulator* FindDraggedOverAgent(QRTNotification* event, int mode);
    QRTManipulator* GetDraggedOverManipulator() const;

    void SetBusy(int on); ///< 1: it ignores all input
    void SetPressedButton(int button);
    void SetState(MouseDeviceState state);
    MouseDeviceState GetState() const;
    void SetCurrentEventMousePoint(float x, float y);

    static int _sModifier; ///< keys held at the last move of any window: 1 Shift, 4 Control

protected:
    void GeneralModifiersModified(const char*, void*, QRTNotification* event, void*, int);
};
