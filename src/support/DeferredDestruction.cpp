/*
 * Collects elements that are given up in one cache for the whole process, so that they are
 * destroyed together when the cache ends. A cache comes either from nested locks or from
 * SetCacheOfDestroyedElements, and whichever is there first is kept: a lock makes none beside it,
 * and a set cache does not replace that of a lock. One mutex guards all of this.
 */
#include "foundation/QRTCacheOfDestroyedElements.h"
#include "support/QRTVisualizationScheduler.h"
#include "system/QRTRef.h"

#include <mutex>
#include <utility>

namespace {

struct Waiting
{
    std::mutex lock;
    QRTRef<QRTCacheOfDestroyedElements> cache; // empty: destructions are immediate
    // Above 0 only while the cache is one that LockCachedDestructions made; a cache set from
    // outside leaves it at 0.
    int lockCount = 0;
};

/// Objects with a static life are given up until the very end of the process, so this never ends.
Waiting& GetWaiting()
{
    static Waiting& waiting = *new Waiting;
    return waiting;
}

// Answers 1 when the cache took the element, and 0 when there is none or the element is null; the
// element is then untouched and still the caller's. The add function runs under the mutex, which
// is not recursive, so it must not come back here.
template <class T>
int Defer(void (QRTCacheOfDestroyedElements::*add)(T*), T* element)
{
    if (!element)
        return 0;
    Waiting& waiting = GetWaiting();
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
    if (waiting.lockCount > 0) {
        // Two locks count to 2, and only the second unlock ends the cache.
        ++waiting.lockCount;
    } else if (!waiting.cache) { // a cache of the frames under way serves as it is
        waiting.cache = QRTRef<QRTCacheOfDestroyedElements>::Take(new QRTCacheOfDestroyedElements);
        waiting.lockCount = 1;
    }
}

void QRTVisualizationScheduler::UnlockCachedDestructions()
{
    Waiting& waiting = GetWaiting();
    QRTRef<QRTCacheOfDestroyedElements> ended; // ends without the lock: what it destroys may give up more
    const std::scoped_lock guard(waiting.lock);
    // At 0 there is nothing to undo: the lock found a cache set from outside and did not count
    // itself.
    if (waiting.lockCount > 0 && --waiting.lockCount == 0)
        std::swap(ended, waiting.cache);
}

void QRTVisualizationScheduler::SetCacheOfDestroyedElements(QRTCacheOfDestroyedElements* cache)
{
    Waiting& waiting = GetWaiting();
    QRTRef<QRTCacheOfDestroyedElements> ended(cache);
    const std::scoped_lock guard(waiting.lock);
    // After the swap `ended` holds the former cache and, declared before the guard, releases it
    // once the mutex is free. A null cache makes destructions immediate again. While locks are
    // counted, the call changes nothing.
    if (waiting.lockCount == 0)
        std::swap(ended, waiting.cache);
}
