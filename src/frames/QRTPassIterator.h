#pragma once

#include "frames/QRTCacheOfDestroyedElements.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTPass.h"

class QRTVizResourcePool;

/// A frame on its way through the passes of a support, entry by entry. They stay as long as the frame, whatever becomes of
/// the support's tree.
class QRTPassIterator
{
public:
    explicit QRTPassIterator(const QRTList<QRTPass>& entries);
    QRTPassIterator(const QRTPassIterator&) = delete;
    QRTPassIterator& operator=(const QRTPassIterator&) = delete;
    virtual ~QRTPassIterator(); ///< what the frame still locks is free again

    QRTPass* GetCurrentEntry() const { return IsFinished() ? nullptr : _entries[_position].Get(); }
    bool IsFinished() const { return _position >= _entries.size() || _frame->IsDropped(); }
    bool HasNotBegun() const { return _position == 0 && !IsFinished(); }
    void Advance() { ++_position; }
    QRTFrameData* GetFrameData() const { return _frame.Get(); }

    unsigned GetWaitCount() const { return _waitCount; } ///< how often a launcher got it before it began
    void CountWait() { ++_waitCount; }
    bool IsStarted() const { return _isStarted; }
    void MarkStarted() { _isStarted = true; }
    void LockIn(QRTVizResourcePool& pool) { _pool = &pool; } ///< where its passes lock resources
    void AddCache(QRTCacheOfDestroyedElements* cache);       ///< what it holds lives as long as the frame

private:
    std::vector<QRTRef<QRTCacheOfDestroyedElements>> _caches; // the last to go
    std::vector<QRTRef<QRTPass>> _entries;
    std::size_t _position = 0;
    const QRTRef<QRTFrameData> _frame = QRTMake<QRTFrameData>();
    unsigned _waitCount = 0;
    bool _isStarted = false;
    QRTVizResourcePool* _pool = nullptr;
};
