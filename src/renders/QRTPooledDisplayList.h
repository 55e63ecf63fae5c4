#pragma once

#include "renders/QRTDisplayList.h"

class QRTDLPool;

/// A display list that a pool hands out and takes back.
class QRTPooledDisplayList : public QRTDisplayList
{
public:
    QRTPooledDisplayList(DisplayListType type, QRTDLPool* pool) : QRTDisplayList(type), _pool(pool) {}

    QRTDLPool* GetPool() const { return _pool; } ///< null: the pool is gone
    void SetPool(QRTDLPool* pool) { _pool = pool; }

    /// Empties a list that was played and returns it to its pool; without one it ends.
    static void GiveBack(QRTPooledDisplayList* displayList);

private:
    QRTDLPool* _pool;
};
