/*
 * Keeps the single scheduler, counts its references and passes requests for frames on to the frame
 * manager. GetInstance makes the object with a count of zero, so its caller has to go on with
 * AddRef; the Release that brings the count back to zero deletes it, and a later GetInstance makes
 * a new one.
 */
#include "frames/QRTVisualizationScheduler.h"

#include "command/QRTRecord.h"
#include "frames/QRTDrawingAreaIdleQueue.h"
#include "frames/QRTFrameManager.h"
#include "frames/QRTVizResourcePool.h"
#include "system/QRTEnvironment.h"
#include "threads/QRTThreads.h"

#include <mutex>

// Deferred destructions stand in DeferredDestruction.cpp, rendering contexts in RenderingContexts.cpp.

namespace {

std::mutex instanceMutex;
QRTVisualizationScheduler* instance = nullptr;

/// A recorded session shows the same frames on every machine.
bool IsMultithreaded()
{
    // MulProcModOn wins over all the rest; without it, MulProcModOff, a recorded session or a
    // single processor is each enough to say no.
    if (QRTGetEnv("MulProcModOn"))
        return true;
    return !QRTGetEnv("MulProcModOff") && !QRTRecord::IsRecorded() && QRTThreads::GetProcessorsNumber() > 1;
}

} // namespace

QRTVisualizationScheduler::QRTVisualizationScheduler()
    : _isMultithreaded(IsMultithreaded()),
      _resourcePool(std::make_unique<QRTVizResourcePool>()),
      _frameManager(std::make_unique<QRTFrameManager>(*this))
{}

QRTVisualizationScheduler::~QRTVisualizationScheduler()
{
    SetCacheOfDestroyedElements(nullptr);
    QRTDrawingAreaIdleQueue::Dispose();
}

QRTVisualizationScheduler* QRTVisualizationScheduler::GetInstance()
{
    const std::lock_guard lock(instanceMutex);
    if (!instance)
        instance = new QRTVisualizationScheduler;
    return instance;
}

unsigned QRTVisualizationScheduler::AddRef()
{
    return ++_references;
}

unsigned QRTVisualizationScheduler::Release()
{
    {
        // The count falls and the pointer is cleared under one lock, so GetInstance can't return
        // the object once its count has reached zero here.
        const std::lock_guard lock(instanceMutex);
        if (const unsigned count = --_references)
            return count;
        instance = nullptr;
    }
    // The lock is given back first: a destructor that led to GetInstance would otherwise block on
    // a mutex of its own thread.
    delete this;
    return 0;
}

void QRTVisualizationScheduler::DrawRequest(QRTGraphicWindow* window)
{
    if (!_isDrawLocked)
        _frameManager->DrawRequest(window);
}

void QRTVisualizationScheduler::DoDrawJob()
{
    _frameManager->DoDrawJob();
}

void QRTVisualizationScheduler::SetNewAlgoOnGW(QRTGraphicWindow* window)
{
    if (window)
        _frameManager->SetNewAlgoOnGW(window);
}

void QRTVisualizationScheduler::ManageCurrentDestroyedCache()
{
    const list<QRTPassIterator> frames = _frameManager->GiveAllPassIterators();
    // Without frames nobody can still be reading, so nothing has to wait.
    if (frames.IsEmpty()) {
        SetCacheOfDestroyedElements(nullptr);
        return;
    }
    const QRTRef<QRTCacheOfDestroyedElements> cache = GetCacheForFrames();
    // A frame gets the cache if it has begun or is started; it is passed over only if neither
    // holds.
    for (QRTPassIterator* frame : frames)
        if (!frame->HasNotBegun() || frame->IsStarted())
            frame->AddCache(cache.Get());
}
