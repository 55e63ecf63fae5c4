#pragma once

#include "frames/QRTPassLauncher.h"

#include <atomic>

class QRTPooledThread;
class QRTThreadPool;
class QRTVisualizationScheduler;
class QRTVizResourcePool;

/// Draws all windows. Passes of different frames run side by side on worker threads, as far as the resources that they
/// lock allow; those that need the graphics context run on the calling thread, which is that of the window system.
///
/// With "QRTVisuNoThread", and while a session is captured or replayed, everything happens on the calling thread. With
/// "QRTVisuAnyThreadForOGL" contexts go with the passes.
class QRTMTPassLauncher : public QRTPassLauncher
{
public:
    explicit QRTMTPassLauncher(QRTVisualizationScheduler& scheduler);
    ~QRTMTPassLauncher() override;
    void Launch() override;

protected:
    void StartFrame(QRTPassIterator& frame) override;

private:
    struct Entry
    {
        QRTPass* pass;
        QRTPassIterator* frame;
        bool isAwaited; // its frame was under way when the step began
    };

    friend class QRTMTPassLauncherThreadBehaviour;
    void RunPipeline();
    void AddEntries(QRTPassIterator& frame, bool isAwaited);
    bool IsThereMoreToStart();
    bool StartNext();
    void Start(const Entry& entry);

    QRTVisualizationScheduler& _scheduler;
    QRTVizResourcePool& _resources;
    std::unique_ptr<QRTThreadPool> _threads;          // null: everything happens on the calling thread
    std::unique_ptr<QRTPooledThread> _launcherThread; // null: contexts go with the passes

    // One step
    std::vector<Entry> _entries;        // not started yet
    std::vector<QRTRef<QRTPass>> _runs; // started, or done
    std::atomic<int> _runningCount = 0;
    int _awaitedCount = 0, _doneCount = 0; // of the entries that are awaited
};
