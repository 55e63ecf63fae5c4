#pragma once

#include "basics/QRTVizBaseIUnknown.h"

#include <atomic>

/// A task for a pooled thread.
class QRTThreadBehaviour : public QRTVizBaseIUnknown
{
public:
    virtual void Run() = 0;
    void RunGuarded() noexcept; ///< an exception ends the task, is logged and goes no further
    void SetDoneFlag(int* counter) { _doneCounter = counter; } ///< counts the tasks that are done; null: nobody counts

protected:
    void CountDone() const
    {
        if (_doneCounter)
            ++std::atomic_ref<int>(*_doneCounter);
    }

private:
    int* _doneCounter = nullptr;
};
