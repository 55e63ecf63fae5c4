/*
 * Holds back the destruction of graphic elements while a cache is installed. The Destroy methods
 * pass through Defer, which answers 1 when the cache has taken the element, and 0 for null or
 * without a cache, when the element stays with the caller. The cache comes either from counted
 * locks or from frames, and goes when neither needs it; one mutex guards it together with the
 * count and the flag.
 */
#include "basics/EndAfterFrames.h"
#include "frames/QRTCacheOfDestroyedElements.h"
#include "frames/QRTVisualizationScheduler.h"
#include "renders/QRTCullingRender.h"
#include "system/Lasting.h"
#include "system/QRTRef.h"

#include <mutex>
#include <utility>

namespace {

struct Waiting
{
    std::mutex lock;
    QRTRef<QRTCacheOfDestroyedElements> cache; // empty: destructions are immediate
    int lockCount = 0;
    bool isOfFrames = false; // the cache serves frames under way too: it stays when the last lock goes
};

/// Objects with a static life are given up until the very end of the process, so this never ends.
Waiting& GetWaiting()
{
    static QRTInternal::Lasting<Waiting> waiting;
    return *waiting;
}

template <class T>
int Defer(void (QRTCacheOfDestroyedElements::*add)(T*), T* element)
{
    if (!element)
        return 0;
    Waiting& waiting = GetWaiting();
    // Held while the element is added too, so that no other thread can take the cache out in
    // between.
    const std::scoped_lock guard(waiting.lock);
    if (!waiting.cache)
        return 0;
    ((*waiting.cache).*add)(element);
    return 1;
}

} // namespace

int QRTVisualizationScheduler::DestroyGP(QRTGraphicPrimitive* primitive)
{
    return Defer(&QRTCacheOfDestroyedElements::AddGP, primitive);
}

int QRTVisualizationScheduler::DestroyMaterial(QRTGraphicMaterial* material)
{
    return Defer(&QRTCacheOfDestroyedElements::AddMaterial, material);
}

int QRTVisualizationScheduler::DestroyVizPrimitive(QRTVizPrimitive* primitive)
{
    return Defer(&QRTCacheOfDestroyedElements::AddVizPrimitive, primitive);
}

int QRTVisualizationScheduler::DestroyPrimitiveSet(QRTVizPrimitiveSet* set)
{
    return Defer(&QRTCacheOfDestroyedElements::AddPrimitiveSet, set);
}

int QRTVisualizationScheduler::DestroyVertexBuffer(QRTVizVertexBuffer* buffer)
{
    return Defer(&QRTCacheOfDestroyedElements::AddVertexBuffer, buffer);
}

int QRTVisualizationScheduler::DestroyMallocedFloat(float* values)
{
    return Defer(&QRTCacheOfDestroyedElements::AddMallocedFloat, values);
}

int QRTVisualizationScheduler::DestroyNewedFloat(float* values)
{
    return Defer(&QRTCacheOfDestroyedElements::AddNewedFloat, values);
}

int QRTVisualizationScheduler::DestroyFilter(l_QRTVisFilter* filter)
{
    return Defer(&QRTCacheOfDestroyedElements::AddFilter, filter);
}

void QRTVisualizationScheduler::LockCachedDestructions()
{
    Waiting& waiting = GetWaiting();
    const std::scoped_lock guard(waiting.lock);
    // A cache that frames have installed is used as it is, so what it holds stays there.
    if (!waiting.cache)
        waiting.cache = QRTRef<QRTCacheOfDestroyedElements>::Take(new QRTCacheOfDestroyedElements);
    ++waiting.lockCount;
}

void QRTVisualizationScheduler::UnlockCachedDestructions()
{
    Waiting& waiting = GetWaiting();
    QRTRef<QRTCacheOfDestroyedElements> ended; // ends without the lock: what it destroys may give up more
    const std::scoped_lock guard(waiting.lock);
    // An unlock without a lock changes nothing. After two locks, the first unlock leaves a count
    // of 1 and the cache; the second takes the cache out, unless frames still use it.
    if (waiting.lockCount > 0 && --waiting.lockCount == 0 && !waiting.isOfFrames)
        std::swap(ended, waiting.cache);
}

void QRTVisualizationScheduler::SetCacheOfDestroyedElements(QRTCacheOfDestroyedElements* cache)
{
    Waiting& waiting = GetWaiting();
    QRTRef<QRTCacheOfDestroyedElements> ended(cache);
    const std::scoped_lock guard(waiting.lock);
    // While locks are held the cache is not exchanged, and one that is passed in is not installed.
    // With no locks, null makes destructions immediate again.
    if (waiting.lockCount == 0) {
        std::swap(ended, waiting.cache);
        waiting.isOfFrames = cache != nullptr;
    } else if (!cache) {
        // The frames are done with it, so the last unlock may now take the cache out.
        waiting.isOfFrames = false;
    }
}

/// A new one, or the one that somebody who draws meanwhile has locked: both then keep what is in it.
QRTRef<QRTCacheOfDestroyedElements> QRTVisualizationScheduler::GetCacheForFrames()
{
    Waiting& waiting = GetWaiting();
    auto cache = QRTMake<QRTCacheOfDestroyedElements>();
    const std::scoped_lock guard(waiting.lock);
    waiting.isOfFrames = true;
    // If locks are held, the new cache ends unused. Otherwise the former one ends through `cache`,
    // which is declared before the guard and so outlives it.
    if (waiting.lockCount == 0)
        std::swap(cache, waiting.cache);
    // Not empty: a lock count above 0 implies a cache, and without locks one has just been put in.
    return waiting.cache;
}

// --- For the rooms below ---------------------------------------------------------------------------------------------

namespace QRTInternal {

// The culling render is asked first, and if it keeps the primitive, the cache must not get it as
// well. Null is not dereferenced and ends as false.
bool EndAfterFrames(QRTGraphicPrimitive* primitive)
{
    return (primitive && QRTCullingRender::KeepForList(*primitive)) || QRTVisualizationScheduler::DestroyGP(primitive);
}

// True means that the element has been taken over; after false it is still the caller's to end.
// The same holds for the overloads below.
bool EndAfterFrames(QRTGraphicMaterial* material)
{
    return QRTVisualizationScheduler::DestroyMaterial(material);
}

bool EndAfterFrames(QRTVizPrimitive* primitive)
{
    return QRTVisualizationScheduler::DestroyVizPrimitive(primitive);
}

bool EndAfterFrames(QRTVizPrimitiveSet* set)
{
    return QRTVisualizationScheduler::DestroyPrimitiveSet(set);
}

bool EndAfterFrames(QRTVizVertexBuffer* buffer)
{
    return QRTVisualizationScheduler::DestroyVertexBuffer(buffer);
}

bool EndAfterFrames(l_QRTVisFilter* filter)
{
    return QRTVisualizationScheduler::DestroyFilter(filter);
}

bool FreeAfterFrames(float* values)
{
    return QRTVisualizationScheduler::DestroyMallocedFloat(values);
}

} // namespace QRTInternal
