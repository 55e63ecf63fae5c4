/*
 * Runs one hidden line computation at a time on a low priority thread and reports back on the main
 * thread. Start wraps the task in a Work, which the handle, the thread and the posted closure
 * share, so it lives until the last of them lets go. The thread computes, drops the engine and its
 * input, marks the work done and posts whenDone. The lock keeps the view alive while GiveUp
 * changes its deadline.
 */
#include "hlr/LinesInBackground.h"

#include "command/QRTApplication.h"
#include "system/QRTProcess.h"
#include "threads/QRTThreads.h"

#include <mutex>
#include <string>
#include <sys/resource.h>
#include <utility>

namespace QRTInternal {

struct LinesInBackground::Work
{
    void Do();
    void GiveUp() ///< from any thread
    {
        // Do takes the view away under the same lock, so it can't end between this test and the
        // call. Once it is gone, giving up changes nothing.
        const std::lock_guard guard(lock);
        if (task.view)
            task.view->SetDeadline({});
    }

    std::mutex lock; // of the view, while it works
    LineTask task;
    double seconds = 0;
    std::atomic<bool> isDone = false;

    // The main thread's
    std::function<void()> whenDone;
    // Cleared by the destructor and read by the posted closure, both on the main thread, so it
    // needs no lock.
    bool isWanted = true;
};

/// All but the lines ends here, where nobody waits for it.
void LinesInBackground::Work::Do()
{
    const auto start = std::chrono::steady_clock::now();
    try {
        task.view->ComputeHLR();
        task.maker->StopCurrentResult();
    } catch (const std::exception& problem) {
        QRTSysLogAbend((std::string("Hidden lines are not computed: ") + problem.what()).c_str());
        task.maker = nullptr;
    }
    // Moving the view out under the lock lets its destructor run after the lock is free, so GiveUp
    // never waits for that.
    std::unique_ptr<QRTHLRPlaneView> view;
    {
        const std::lock_guard guard(lock);
        view = std::move(task.view);
    }
    view = nullptr;
    task.instances = nullptr;
    seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    // Comes last: who reads true from this atomic also sees the final maker and seconds.
    isDone = true;
}

class LinesInBackground::Worker : private QRTThreads
{
public:
    static Worker& Get()
    {
        // Never deleted, so no static destructor can end it while its thread still runs.
        static Worker& worker = *new Worker;
        return worker;
    }

    using QRTThreads::IsRunning;
    bool Start(const std::shared_ptr<Work>& work)
    {
        if (IsRunning())
            return false;
        _next = work;
        _last = work;
        return SUCCEEDED(Run());
    }

private:
    Worker() : QRTThreads("HiddenLines")
    {
        constexpr int First = 0;
        QRTCallOnExit([] { Get().End(); }, First); // engines end after that
    }
    void End()
    {
        if (const std::shared_ptr<Work> work = _last.lock())
            work->GiveUp();
        Join();
    }

    /// Threads that an engine starts from here have the same priority.
    int Begin(void*) override
    {
        constexpr int Low = 10;
        setpriority(PRIO_PROCESS, 0, Low); // of this thread
        const std::shared_ptr<Work> work = std::move(_next);
        work->Do();
        QRTApplication::MainApplication()->Post([work] {
            if (work->isWanted)
                work->whenDone();
        });
        return 0;
    }

    std::shared_ptr<Work> _next; // the thread takes it
    // Weak, so that finished lines aren't held in memory until the next start.
    std::weak_ptr<Work> _last;
};

bool LinesInBackground::IsBusy()
{
    return Worker::Get().IsRunning();
}

std::unique_ptr<LinesInBackground> LinesInBackground::Start(LineTask&& task, std::function<void()> whenDone)
{
    if (IsBusy())
        return nullptr;
    const auto work = std::make_shared<Work>();
    work->task = std::move(task);
    work->whenDone = std::move(whenDone);
    if (!Worker::Get().Start(work))
        return nullptr;
    return std::unique_ptr<LinesInBackground>(new LinesInBackground(work));
}

LinesInBackground::~LinesInBackground()
{
    _work->isWanted = false;
    _work->GiveUp();
}

bool LinesInBackground::IsDone() const
{
    return _work->isDone;
}

GatheredLines* LinesInBackground::GetLines() const
{
    return _work->task.maker.get();
}

double LinesInBackground::GetSeconds() const
{
    return _work->seconds;
}

} // namespace QRTInternal
