/*
 * Lends display lists out and takes them back for reuse, both under a lock, until the last Release
 * ends the pool.
 */
#include "renders/QRTDLPool.h"

#include "renders/QRTPooledDisplayList.h"

#include <algorithm>

QRTDLPool::~QRTDLPool()
{
    // Lists still in use must forget the pool before it goes: their later GiveBack then finds none
    // and deletes them.
    for (QRTPooledDisplayList* displayList : _all)
        displayList->SetPool(nullptr);
    for (QRTPooledDisplayList* displayList : _free)
        delete displayList;
}

int QRTDLPool::Release()
{
    // Kept in a local, since no member may be read after delete this.
    const int count = --_references;
    if (count == 0)
        delete this;
    return count;
}

QRTPooledDisplayList* QRTDLPool::Take(bool create, unsigned channelNumber)
{
    const std::scoped_lock guard(_lock);
    Channel& channel = _channels[std::min(channelNumber, 2u)];
    if (!_free.IsEmpty()) {
        const auto own = std::find_if(_free.begin(), _free.end(), [&](auto* free) { return channel.Has(free); });
        QRTPooledDisplayList* const taken = own != _free.end() ? *own : _free[_free.Size() - 1];
        _free.RemoveItem(taken);
        return taken;
    }
    if (!create)
        return nullptr;
    auto* const made = new QRTPooledDisplayList(_type, this);
    _all.Append(made);
    // The first list made for a channel fills slot 0, and later ones replace slot 1.
    channel.lists[channel.lists[0] ? 1 : 0] = made;
    return made;
}

void QRTDLPool::GiveBack(QRTPooledDisplayList* displayList)
{
    const std::scoped_lock guard(_lock);
    _free.AppendIfAbsent(displayList);
}

void QRTPooledDisplayList::GiveBack(QRTPooledDisplayList* displayList)
{
    displayList->Reset();
    if (QRTDLPool* const pool = displayList->GetPool())
        pool->GiveBack(displayList);
    else
        delete displayList;
}
