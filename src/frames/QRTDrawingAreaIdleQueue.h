#pragma once

#include "basics/list.h"
#include "command/QRTCommand.h"

class QRTWindowsDrawingArea;

/// The drawing areas that wait for a draw job until the application has nothing else to do. It listens to the application
/// only while there are any.
class QRTDrawingAreaIdleQueue : public QRTCommand
{
    QRTDeclareClass(QRTDrawingAreaIdleQueue, QRTCommand)
public:
    static void Enqueue(QRTWindowsDrawingArea* area); ///< null is ignored, as is one that waits already
    static void Remove(QRTWindowsDrawingArea* area);
    static void Dispose(); ///< with the scheduler

private:
    ~QRTDrawingAreaIdleQueue() override;
    void OnIdle(void*);
    void StopListening();

    QRTList<QRTWindowsDrawingArea> _areas;
    static QRTDrawingAreaIdleQueue* _queue; // made on first use
};
