#pragma once

#include "frames/QRTThreadBehaviour.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTRef.h"
#include "threads/QRTWaitingPoint.h"

#include <mutex>

class QRTPooledThread;

/// Lends the thread that waits for a worker to whoever needs it: what touches windows and their rendering contexts is done
/// on the thread of the window system. One request at a time.
class QRTVizMainThread : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVizMainThread, QRTBaseUnknown)
public:
    /// Has the worker do the task. Until that is done the calling thread does what others post.
    void Serve(QRTPooledThread* worker, QRTThreadBehaviour* task);

    // On other threads, while it serves
    void SetBehaviour(QRTThreadBehaviour* request); ///< shares it
    void Post();
    void WaitDone();

private:
    bool TakeRequest(QRTRef<QRTThreadBehaviour>& request);

    std::mutex _mutex;
    QRTRef<QRTThreadBehaviour> _request;
    bool _isPosted = false;
    QRTWaitingPoint _news; // a request, or the end of the worker's task
    QRTWaitingPoint _done;
};
