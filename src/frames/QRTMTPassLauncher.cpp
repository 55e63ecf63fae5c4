/*
 * Takes the frames one step further per Launch. With worker threads, RunPipeline collects the
 * passes that come next in the frames under way, StartNext picks one whose resources it can lock,
 * and Start hands it to a worker, which runs it, gives back what it lists and counts itself out.
 * Frames advance, and PostRun is called, only when no started pass is running any more. The
 * running and done counts are shared with the workers; the lists of entries and runs belong to the
 * thread in RunPipeline.
 */
#include "frames/QRTMTPassLauncher.h"

#include "card/FrameTraces.h"
#include "command/QRTRecord.h"
#include "frames/QRTPooledThread.h"
#include "frames/QRTThreadPool.h"
#include "frames/QRTVisualizationScheduler.h"
#include "frames/QRTVizMainThread.h"
#include "frames/QRTVizResourcePool.h"
#include "system/QRTEnvironment.h"

#include <algorithm>
#include <utility>

using namespace QRTInternal;

namespace {

/// Runs one pass of one frame, on a worker or, while that waits, on the thread of the window system.
class QRTPassBehaviour : public QRTThreadBehaviour
{
public:
    QRTPassBehaviour(QRTPass& pass, QRTFrameData& frame, QRTVizMainThread* contextThread, std::atomic<int>& running)
        : _pass(&pass), _frame(&frame), _contextThread(contextThread), _running(running)
    {}

    // Called twice for a pass that needs the context: on the worker, which posts this same object
    // to the context thread, and there with the flag set, where it only runs the pass. Unlocking
    // and counting stay with the worker and happen once.
    void Run() override
    {
        if (_isOnContextThread) {
            QRTPassLauncher::RunPass(*_pass, *_frame);
            return;
        }
        if (_contextThread && NeedsContext())
            RunOnContextThread();
        else
            QRTPassLauncher::RunPass(*_pass, *_frame);
        // The running count goes down last: when RunPipeline sees 0, the unlocking and the done
        // counts are complete.
        _pass->UnlockResources();
        CountDone();
        --_running;
    }

private:
    bool NeedsContext() const
    {
        const auto isContext = [](const QRTVisualizationResource& resource) {
            return resource.kind == QRTVisualizationResource::GraphicsContext;
        };
        return std::ranges::any_of(_pass->GetPassResourcesToLock(), isContext);
    }
    void RunOnContextThread()
    {
        _isOnContextThread = true;
        _contextThread->SetBehaviour(this);
        _contextThread->Post();
        _contextThread->WaitDone();
        _contextThread->SetBehaviour(nullptr);
    }

    const QRTRef<QRTPass> _pass;
    const QRTRef<QRTFrameData> _frame;
    QRTVizMainThread* const _contextThread; // null: any thread serves
    bool _isOnContextThread = false;
    std::atomic<int>& _running;
};

} // namespace

class QRTMTPassLauncherThreadBehaviour : public QRTThreadBehaviour
{
    QRTDeclareClass(QRTMTPassLauncherThreadBehaviour, QRTVizBaseIUnknown)
public:
    explicit QRTMTPassLauncherThreadBehaviour(QRTMTPassLauncher& launcher) : _launcher(launcher) {}
    void Run() override { _launcher.RunPipeline(); }

private:
    QRTMTPassLauncher& _launcher;
};

QRTMTPassLauncher::QRTMTPassLauncher(QRTVisualizationScheduler& scheduler)
    : _scheduler(scheduler), _resources(*scheduler.GetResourcePool())
{
    // The variable, when set, wins over the recording: with 0, threads are used even while a
    // session is recorded.
    const bool isMono =
        QRTGetEnv("QRTVisuNoThread") ? QRTGetEnvNumber("QRTVisuNoThread") != 0 : QRTRecord::IsRecorded();
    if (isMono)
        return;
    if (!QRTGetEnv("QRTVisuAnyThreadForOGL")) {
        auto thread = std::make_unique<QRTPooledThread>("MTPassLauncherThread");
        if (FAILED(thread->Run()))
            return;
        _launcherThread = std::move(thread);
    }
    int workers = 1;
    if (scheduler.GetMultithreadFlag())
        workers = QRTGetEnvNumber("QRTVisuNbThread", QRTThreads::GetProcessorsNumber());
    _threads = std::make_unique<QRTThreadPool>(std::max(workers, 1), QRTGetEnvNumber("QRTVisuThreadsStackSize"));
}

QRTMTPassLauncher::~QRTMTPassLauncher() = default;

void QRTMTPassLauncher::Launch()
{
    if (_started.empty() && _waiting.empty())
        return;
    if (!_threads)
        LaunchHere("MTPL", "MTPLMono");
    else if (_launcherThread)
        _resources.GetMainThread()->Serve(_launcherThread.get(),
                                          QRTMake<QRTMTPassLauncherThreadBehaviour>(*this).Get());
    else
        RunPipeline();
}

void QRTMTPassLauncher::StartFrame(QRTPassIterator& frame)
{
    QRTPassLauncher::StartFrame(frame);
    frame.LockIn(_resources);
    _scheduler.ManageCurrentDestroyedCache();
}

// --- One step, side by side ------------------------------------------------------------------------------------------

void QRTMTPassLauncher::RunPipeline()
{
    SortWaiting("MTPL");
    for (QRTPassIterator* frame : _started)
        AddEntries(*frame, true);
    _awaitedCount = static_cast<int>(_entries.size());
    _doneCount = 0;
    // With nothing under way, the loop below would never try a waiting frame, so one begins here,
    // before its locks are tried.
    if (_entries.empty() && !_waiting.empty()) {
        QRTPassIterator& next = *_waiting.back();
        StartFrame(next);
        AddEntries(next, false);
    }

    while (IsThereMoreToStart()) {
        // Read before the attempt: a pass that ends during it may free what was just refused. Read
        // afterwards, 0 could end the loop although another attempt would succeed.
        const bool isAnyRunning = _runningCount > 0;
        if (StartNext())
            continue;
        if (!isAnyRunning)
            break; // what it needs is held by somebody who isn't waited for here
        _resources.WaitForRelease();
    }
    while (_runningCount > 0)
        _resources.WaitForRelease();

    const auto isLeft = [this](const QRTPassIterator* frame) {
        return std::ranges::any_of(_entries, [=](const Entry& entry) { return entry.frame == frame; });
    };
    for (QRTPassIterator* frame : _started)
        if (!isLeft(frame))
            frame->Advance();
    for (const QRTRef<QRTPass>& pass : _runs)
        pass->PostRun();
    _runs.clear();
    _entries.clear();
}

void QRTMTPassLauncher::AddEntries(QRTPassIterator& frame, bool isAwaited)
{
    if (QRTPass* const entry = frame.GetCurrentEntry())
        for (QRTPass* pass : entry->GetSubPasses())
            _entries.push_back({pass, &frame, isAwaited});
}

/// Frames that wait may use the time that those under way take anyway.
bool QRTMTPassLauncher::IsThereMoreToStart()
{
    // With 3 awaited entries, waiting frames are tried until the third is done; after that, only
    // entries already collected are started.
    return !_entries.empty() || (!_waiting.empty() && std::atomic_ref(_doneCount) < _awaitedCount);
}

bool QRTMTPassLauncher::StartNext()
{
    // More than a test: on success the pass holds its resources from here on, so whatever the
    // search finds must be started.
    const auto lock = [](const Entry& entry) {
        return entry.pass->TryLockResources(entry.frame->GetFrameData()->GetFrameID()) != 0;
    };
    auto next = std::ranges::find_if(_entries, lock);
    // The entries of a waiting frame are added on trial. With 2 refused entries at hand, own is 2
    // and the search begins at index 2; if these are refused too, the list shrinks back to 2. The
    // frame begins only once one of its passes has its locks.
    for (std::size_t i = 0; next == _entries.end() && i < _waiting.size(); ++i) {
        QRTPassIterator& frame = *_waiting[i];
        const std::size_t own = _entries.size();
        AddEntries(frame, false);
        next = std::find_if(_entries.begin() + own, _entries.end(), lock);
        if (next != _entries.end()) {
            StartFrame(frame);
            break;
        }
        _entries.resize(own);
        next = _entries.end();
    }
    if (next == _entries.end())
        return false;
    const Entry entry = *next;
    _entries.erase(next);
    Start(entry);
    return true;
}

void QRTMTPassLauncher::Start(const Entry& entry)
{
    QRTPass& pass = *entry.pass;
    QRTVizMainThread* const contextThread = _launcherThread ? _resources.GetMainThread() : nullptr;
    const auto task = QRTMake<QRTPassBehaviour>(pass, *entry.frame->GetFrameData(), contextThread, _runningCount);
    if (entry.isAwaited)
        task->SetDoneFlag(&_doneCount);
    QRTPooledThread* thread;
    while (!(thread = _threads->Acquire(task.Get())))
        _threads->WaitForAvailable();

    pass.PreRun();
    _runs.emplace_back(&pass);
    // Raised before the start, so that a quick worker can't take the count below 0.
    ++_runningCount;
    thread->SetAutoReleaseMode(1);
    thread->SetWaitingPoint(&_resources.GetReleaseSignal());
    GetSchedulerTrace().Print("MTPL Running Pass %s %p\n", pass.GetDescription().ConvertToChar(),
                              static_cast<void*>(&pass));
    thread->Start();
}
