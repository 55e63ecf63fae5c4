/*
 * Holds references to a frame's passes and caches, and on destruction frees the frame's resource
 * locks if LockIn named a pool.
 */
#include "frames/QRTPassIterator.h"

#include "frames/QRTVizResourcePool.h"

QRTPassIterator::QRTPassIterator(const list<QRTPass>& entries)
{
    _entries.reserve(entries.Size());
    for (QRTPass* entry : entries)
        _entries.emplace_back(entry);
}

QRTPassIterator::~QRTPassIterator()
{
    if (_pool)
        _pool->UnlockFrame(_frame->GetFrameID());
}

void QRTPassIterator::AddCache(QRTCacheOfDestroyedElements* cache)
{
    _caches.emplace_back(cache);
}
