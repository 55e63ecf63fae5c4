/*
 * Lets a thread that waits for a worker run requests of other threads meanwhile. A requester calls
 * SetBehaviour, Post and WaitDone in this order; Post raises _news, on which Serve takes the
 * request, runs it and raises _done.
 */
#include "frames/QRTVizMainThread.h"

#include "frames/QRTPooledThread.h"

#include <utility>

void QRTVizMainThread::Serve(QRTPooledThread* worker, QRTThreadBehaviour* task)
{
    if (!worker || !task)
        return;
    worker->SetBehaviour(task);
    // Set before the start, so that even a task that ends at once has a point to signal.
    worker->SetWaitingPoint(&_news);
    worker->Start();
    while (worker->IsBusy()) {
        _news.Wait();
        // Reset before the look at the request: a Post that comes later raises the signal again
        // and isn't lost.
        _news.Reset();
        if (QRTRef<QRTThreadBehaviour> request; TakeRequest(request)) {
            if (request)
                request->RunGuarded();
            // An empty request is answered too, or WaitDone would go on waiting.
            _done.Broadcast();
        }
    }
    worker->SetWaitingPoint(nullptr);
    worker->SetBehaviour(nullptr);
}

bool QRTVizMainThread::TakeRequest(QRTRef<QRTThreadBehaviour>& request)
{
    const std::lock_guard lock(_mutex);
    request = _request;
    return std::exchange(_isPosted, false);
}

void QRTVizMainThread::SetBehaviour(QRTThreadBehaviour* request)
{
    QRTRef<QRTThreadBehaviour> next(request); // the former one ends without the lock
    const std::lock_guard lock(_mutex);
    std::swap(_request, next);
}

void QRTVizMainThread::Post()
{
    // Has to come before the request can be seen; later it could wipe out the answer of a quick
    // Serve.
    _done.Reset();
    {
        const std::lock_guard lock(_mutex);
        _isPosted = true;
    }
    _news.Broadcast();
}

void QRTVizMainThread::WaitDone()
{
    _done.Wait();
    _done.Reset();
}
