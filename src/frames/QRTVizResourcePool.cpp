/*
 * Keeps a table of locked resources, one entry for each thing, and the threads that contexts are
 * bound to, all under one mutex. LockAll tests the whole list before it enters anything, so a
 * refusal leaves nothing half locked; Unlock and UnlockFrame remove entries and then raise
 * _released for those in WaitForRelease. Find and IsFree don't lock: their callers hold the mutex.
 */
#include "frames/QRTVizResourcePool.h"

#include "frames/QRTPooledThread.h"
#include "frames/QRTVizMainThread.h"
#include "system/QRTEnvironment.h"

#include <algorithm>

// Both are defaulted here because the header only declares QRTPooledThread, and unique_ptr needs
// the whole type to delete it.
QRTVizResourcePool::QRTVizResourcePool() = default;
QRTVizResourcePool::~QRTVizResourcePool() = default;

QRTVizResourcePool::Held* QRTVizResourcePool::Find(const QRTVisualizationResource& resource)
{
    const auto held = std::ranges::find_if(_held, [&](const Held& h) { return h.resource.IsSameThing(resource); });
    return held == _held.end() ? nullptr : &*held;
}

bool QRTVizResourcePool::IsFree(const QRTVisualizationResource& resource, std::uint64_t frame)
{
    const Held* const held = Find(resource);
    if (!held)
        return true;
    // What counts is the sharing of the lock that is held, not the one asked for now. If frame 7
    // holds something with SHARE_IN_FRAME, frame 7 gets it again and frame 8 doesn't; NO_SHARE
    // refuses even the frame that holds it.
    switch (held->resource.sharing) {
    case QRTVisualizationResource::NO_SHARE:
        return false;
    case QRTVisualizationResource::SHARE_IN_FRAME:
        return held->frame == frame;
    default:
        return true;
    }
}

int QRTVizResourcePool::Lock(const QRTVisualizationResource& resource, std::uint64_t frame)
{
    QRTListValQRTVisualizationResource only;
    only.Append(resource);
    return LockAll(only, frame);
}

int QRTVizResourcePool::LockAll(const QRTListValQRTVisualizationResource& resources, std::uint64_t frame)
{
    const std::lock_guard lock(_mutex);
    const auto refused =
        std::ranges::find_if_not(resources, [&](const auto& resource) { return IsFree(resource, frame); });
    // What is held already gets no second entry: it keeps its first frame and sharing, and a
    // single Unlock frees it for all who share it.
    if (refused == resources.end())
        for (const QRTVisualizationResource& resource : resources)
            if (!Find(resource))
                _held.push_back({resource, frame});
    // If the second of three is refused, the answer is 1; if all are granted, 3. An empty list
    // gives 0 as well, though nothing was refused.
    return static_cast<int>(refused - resources.begin());
}

void QRTVizResourcePool::Unlock(const QRTVisualizationResource& resource)
{
    {
        const std::lock_guard lock(_mutex);
        std::erase_if(_held, [&](const Held& held) { return held.resource.IsSameThing(resource); });
    }
    _released.Broadcast();
}

void QRTVizResourcePool::UnlockFrame(std::uint64_t frame)
{
    {
        const std::lock_guard lock(_mutex);
        // Things that the frame merely shares stay locked if another frame locked them first,
        // since the entry bears that one's number.
        std::erase_if(_held, [&](const Held& held) { return held.frame == frame; });
    }
    _released.Broadcast();
}

void QRTVizResourcePool::WaitForRelease()
{
    _released.Wait();
    _released.Reset();
}

QRTPooledThread* QRTVizResourcePool::GetContextThread(const QRTVisualizationResource& key)
{
    if (key.kind != QRTVisualizationResource::GraphicsContext)
        return nullptr;
    const std::lock_guard lock(_mutex);
    // A new key puts in an empty pointer, so each context object gets its thread once and the same
    // one from then on.
    std::unique_ptr<QRTPooledThread>& thread = _contextThreads[key.object];
    if (!thread) {
        thread = std::make_unique<QRTPooledThread>("QRTOGLThread");
        thread->Run(QRTGetEnvNumber("QRTVisuThreadsStackSize"));
    }
    return thread.get();
}

QRTVizMainThread* QRTVizResourcePool::GetMainThread()
{
    const std::lock_guard lock(_mutex);
    if (!_mainThread)
        _mainThread = QRTMake<QRTVizMainThread>();
    return _mainThread.Get();
}
