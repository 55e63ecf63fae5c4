#pragma once

#include "frames/QRTThreadBehaviour.h"
#include "system/QRTRef.h"
#include "threads/QRTThreads.h"

#include <condition_variable>
#include <mutex>

class QRTThreadPool;
class QRTWaitingPoint;

/// A thread that does task after task. Where the system has no thread for it, Start does the task itself. A task that
/// throws is over, no more.
class QRTPooledThread : public QRTThreads
{
public:
    explicit QRTPooledThread(const char* name, QRTThreadPool* pool = nullptr) : QRTThreads(name), _pool(pool) {}
    ~QRTPooledThread() override; ///< a task that was started is done first

    void SetBehaviour(QRTThreadBehaviour* task); ///< what Start does; shares it
    void Start();
    void Stop(); ///< after the task under way; Join waits for it
    void WaitForEndOfTask();
    bool IsBusy() const;
    unsigned _thread_continue() const; ///< 0: stopped
    float GetTaskTime() const;         ///< of the last task, in seconds below 0

    void SetWaitingPoint(QRTWaitingPoint* point); ///< is opened after every task
    void SetAutoReleaseMode(int on);              ///< after a task it gives the task up and goes back to its pool

protected:
    int Begin(void*) override;

private:
    void DoTask();

    QRTThreadPool* const _pool;
    mutable std::mutex _mutex; // for all below
    std::condition_variable _changed;
    QRTRef<QRTThreadBehaviour> _task;
    QRTWaitingPoint* _afterTask = nullptr;
    bool _isBusy = false, _isStopped = false, _releasesItself = false;
    float _taskTime = 0;
};
