/*
 * Lets drawing areas wait for the application's idle event and then calls OnIdle on each in turn.
 * Enqueue subscribes when the first area comes, and Remove unsubscribes when the last one goes.
 */
#include "frames/QRTDrawingAreaIdleQueue.h"

#include "command/QRTApplication.h"
#include "support/QRTWindowsDrawingArea.h"

#include <utility>

QRTDrawingAreaIdleQueue* QRTDrawingAreaIdleQueue::_queue = nullptr;

QRTDrawingAreaIdleQueue::~QRTDrawingAreaIdleQueue()
{
    StopListening();
}

void QRTDrawingAreaIdleQueue::StopListening()
{
    QRTApplication::MainApplication()->RemoveSubscribe(this, QRTApplication::Idle);
}

void QRTDrawingAreaIdleQueue::Enqueue(QRTWindowsDrawingArea* area)
{
    if (!area)
        return;
    if (!_queue)
        _queue = new QRTDrawingAreaIdleQueue;
    if (_queue->_areas.IsEmpty())
        QRTApplication::MainApplication()->Subscribe(_queue, QRTApplication::Idle, &QRTDrawingAreaIdleQueue::OnIdle);
    _queue->_areas.AppendIfAbsent(area);
}

void QRTDrawingAreaIdleQueue::Remove(QRTWindowsDrawingArea* area)
{
    if (!_queue || !_queue->_areas.Contains(area))
        return;
    _queue->_areas.RemoveItem(area);
    if (_queue->_areas.IsEmpty())
        _queue->StopListening();
}

void QRTDrawingAreaIdleQueue::Dispose()
{
    // The pointer is cleared first, so a later Enqueue makes a new queue instead of using the one
    // that is going.
    if (QRTDrawingAreaIdleQueue* const queue = std::exchange(_queue, nullptr))
        queue->RequestDelayedDestruction();
}

void QRTDrawingAreaIdleQueue::OnIdle(void*)
{
    while (!_areas.IsEmpty()) {
        QRTWindowsDrawingArea* const area = _areas[0];
        // Taken out before it is called, so that the area can enqueue itself again from its own
        // OnIdle.
        Remove(area);
        area->OnIdle();
    }
}
