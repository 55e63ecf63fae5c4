/*
 * Keeps one shared list of work for the next frame, which lives as long as its user count is above
 * zero. One mutex guards the count, the pointer and the lists' contents. Flushing and clearing
 * first swap the entries out under the lock, then work on them without it, so an Update may
 * register new work.
 */
#include "clipping/QRTVisBeforeDrawData.h"

#include "clipping/QRTVisFilter.h"
#include "system/Lasting.h"

#include <memory>
#include <mutex>

namespace {

std::mutex& GetListLock()
{
    static QRTInternal::Lasting<std::mutex> lock;
    return *lock;
}

int userCount = 0;
std::unique_ptr<QRTVisBeforeDrawList> beforeDrawList;

QRTVisBeforeDrawList TakeAll(QRTVisBeforeDrawList* list)
{
    QRTVisBeforeDrawList taken;
    if (list) {
        const std::scoped_lock guard(GetListLock());
        taken.Swap(*list);
    }
    return taken;
}

} // namespace

void QRTVisFilterBeforeDrawData::Update()
{
    if (QRTVisFilter* const filter = _filter->GiveFilter())
        filter->Update();
}

QRTVisFilterBeforeDrawData::~QRTVisFilterBeforeDrawData()
{
    _filter->Release();
}

void QRTVisAcquireBeforeDrawList()
{
    const std::scoped_lock guard(GetListLock());
    if (userCount++ == 0)
        beforeDrawList = std::make_unique<QRTVisBeforeDrawList>();
}

void QRTVisReleaseBeforeDrawList()
{
    std::unique_ptr<QRTVisBeforeDrawList> ended;
    {
        const std::scoped_lock guard(GetListLock());
        // Only moved out here: clearing takes the same mutex again, which would deadlock inside
        // this block.
        if (--userCount == 0)
            ended = std::move(beforeDrawList);
    }
    QRTVisClearBeforeDrawList(ended.get());
}

QRTVisBeforeDrawList* QRTVisGetBeforeDrawList()
{
    const std::scoped_lock guard(GetListLock());
    return beforeDrawList.get();
}

void QRTVisRegisterBeforeDrawData(QRTVisBeforeDrawList* list, QRTVisBeforeDrawData* data)
{
    if (!list || !data)
        return;
    const std::scoped_lock guard(GetListLock());
    if (list->Contains(data))
        return;
    // The list holds its own reference, given back on flush or clear. Duplicates return earlier
    // and add none.
    data->AddRef();
    list->Append(data);
}

void QRTVisClearBeforeDrawList(QRTVisBeforeDrawList* list)
{
    for (QRTVisBeforeDrawData* data : TakeAll(list))
        data->Release();
}

void QRTVisFlushBeforeDrawList(QRTVisBeforeDrawList* list)
{
    for (QRTVisBeforeDrawData* data : TakeAll(list)) {
        data->Update();
        data->Release();
    }
}
