#pragma once

#include "basics/list.h"
#include "renders/QRTDisplayList.h"

#include <atomic>
#include <mutex>

class QRTPooledDisplayList;

/// Keeps the display lists of a view from frame to frame, so that their memory is there when the next one is filled.
class QRTDLPool
{
public:
    explicit QRTDLPool(DisplayListType type = QRTFullDisplayList) : _type(type) {}
    QRTDLPool(const QRTDLPool&) = delete;
    QRTDLPool& operator=(const QRTDLPool&) = delete;

    int AddRef() { return ++_references; }
    int Release(); ///< the last one ends the pool and its free lists; lists in use live on

    /// Answers a free list, if possible the one that the channel had before. If none is free, `create` makes a new one; otherwise
    /// the answer is null. Channels are 0 to 2.
    QRTPooledDisplayList* Take(bool create, unsigned channel);
    void GiveBack(QRTPooledDisplayList* displayList); ///< ignores null, and lists that are free already

    void SetType(DisplayListType type) { _type = type; } ///< the type of the lists that will be made

private:
    ~QRTDLPool();

    struct Channel
    {
        QRTPooledDisplayList* lists[2] = {};
        bool Has(const QRTPooledDisplayList* displayList) const
        {
            return lists[0] == displayList || lists[1] == displayList;
        }
    };

    std::mutex _lock;
    Channel _channels[3]; // the lists last made for each
    QRTList<QRTPooledDisplayList> _free, _all;
    DisplayListType _type;
    std::atomic<int> _references = 1;
};
