#pragma once

#include "hlr/GatheredLines.h"
#include "hlr/QRTHLRDisplayList.h"
#include "hlr/QRTHLRPlaneView.h"

#include <atomic>
#include <functional>
#include <memory>

namespace QRTInternal {

/// An engine, and what it works with.
struct LineTask
{
    std::unique_ptr<QRTHLRDisplayList> instances = std::make_unique<QRTHLRDisplayList>();
    std::unique_ptr<GatheredLines> maker = std::make_unique<GatheredLines>();
    std::unique_ptr<QRTHLRPlaneView> view{}; // null: there is no engine. It ends before what it was given
};

/// Lines that an engine finds on a thread of its own, once it has left the scene. There is one such thread in the process,
/// which bounds the memory, and it takes the time that drawing leaves. Main thread.
class LinesInBackground
{
public:
    static bool IsBusy(); ///< also for a moment after somebody gave up
    /// Null: it is busy, or there is no thread to be had. `whenDone` comes with the application's loop, unless this ended.
    static std::unique_ptr<LinesInBackground> Start(LineTask&& task, std::function<void()> whenDone);
    LinesInBackground(const LinesInBackground&) = delete;
    LinesInBackground& operator=(const LinesInBackground&) = delete;
    ~LinesInBackground(); ///< gives up what isn't done; nobody waits for that

    bool IsDone() const;
    GatheredLines* GetLines() const; ///< once it is done; null: the engine failed
    double GetSeconds() const;       ///< that it took

private:
    struct Work;
    class Worker;

    explicit LinesInBackground(std::shared_ptr<Work> work) : _work(std::move(work)) {}

    const std::shared_ptr<Work> _work; // shared with the thread
};

} // namespace QRTInternal
