/*
 * Does tasks one after another on a thread that sleeps in between. Start sets _isBusy and wakes
 * Begin, which calls DoTask; that clears the flag and wakes whoever is in WaitForEndOfTask. One
 * mutex guards the state and isn't held while a task runs. SetBehaviour must come before Start,
 * which otherwise repeats the former task if there still is one.
 */
#include "frames/QRTPooledThread.h"

#include "basics/GetTimeInMilliseconds.h"
#include "frames/QRTThreadPool.h"
#include "threads/QRTWaitingPoint.h"

QRTPooledThread::~QRTPooledThread()
{
    Stop();
    Join();
}

void QRTPooledThread::SetBehaviour(QRTThreadBehaviour* task)
{
    QRTRef<QRTThreadBehaviour> next(task); // the former one ends without the lock
    const std::lock_guard lock(_mutex);
    std::swap(_task, next);
}

void QRTPooledThread::Start()
{
    {
        const std::lock_guard lock(_mutex);
        // Set before the wake-up, so that a thread that isn't waiting yet finds the flag and
        // misses nothing.
        _isBusy = true;
    }
    if (IsRunning())
        _changed.notify_all();
    else
        DoTask();
}

void QRTPooledThread::Stop()
{
    const std::lock_guard lock(_mutex);
    _isStopped = true;
    _changed.notify_all();
}

void QRTPooledThread::WaitForEndOfTask()
{
    std::unique_lock lock(_mutex);
    _changed.wait(lock, [this] { return !_isBusy; });
}

bool QRTPooledThread::IsBusy() const
{
    const std::lock_guard lock(_mutex);
    return _isBusy;
}

unsigned QRTPooledThread::_thread_continue() const
{
    const std::lock_guard lock(_mutex);
    return !_isStopped;
}

float QRTPooledThread::GetTaskTime() const
{
    const std::lock_guard lock(_mutex);
    return _taskTime;
}

void QRTPooledThread::SetWaitingPoint(QRTWaitingPoint* point)
{
    const std::lock_guard lock(_mutex);
    _afterTask = point;
}

void QRTPooledThread::SetAutoReleaseMode(int on)
{
    const std::lock_guard lock(_mutex);
    // Without a pool the mode stays off, so DoTask never calls Release on a null pool.
    _releasesItself = on && _pool;
}

int QRTPooledThread::Begin(void*)
{
    std::unique_lock lock(_mutex);
    while (true) {
        _changed.wait(lock, [this] { return _isBusy || _isStopped; });
        // Busy goes before stopped: a task that was started before Stop is still done.
        if (!_isBusy)
            return 0;
        lock.unlock();
        DoTask();
        lock.lock();
    }
}

void QRTPooledThread::DoTask()
{
    std::unique_lock lock(_mutex);
    // This second reference keeps the task alive if SetBehaviour replaces it during the run.
    QRTRef<QRTThreadBehaviour> task = _task;
    lock.unlock();

    const std::uint64_t begin = GetTimeInMilliseconds();
    if (task)
        task->RunGuarded();
    const auto milliseconds = static_cast<float>(GetTimeInMilliseconds() - begin);

    lock.lock();
    const bool releasesItself = _releasesItself;
    if (releasesItself)
        _task = {};
    lock.unlock();
    task = {}; // whoever waits finds it given up
    lock.lock();
    // A task of 250 milliseconds gives -0.25.
    _taskTime = milliseconds / -1000;
    _isBusy = false;
    QRTWaitingPoint* const afterTask = _afterTask;
    _changed.notify_all();
    if (afterTask)
        afterTask->Broadcast();
    lock.unlock();
    if (releasesItself)
        _pool->Release(this);
}
