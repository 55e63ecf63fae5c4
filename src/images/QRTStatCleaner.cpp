/*
 * Holds what pixel images share in the process, in one state object behind an atomic pointer.
 * InitStatClean makes it when it is first needed, and FreeState deletes it at exit and bars a new
 * one. Error texts go in by SetError and out by GetLastError, both under the lock. The format
 * queries reach the table through GetFormats, and give an empty list or leave their targets alone
 * when there is no state.
 */
#include "images/QRTStatCleaner.h"

#include "images/QRTImageFormats.h"
#include "images/QRTPixelImage.h"
#include "system/QRTMsgCatalog.h"
#include "system/QRTProcess.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <utility>

struct QRTImageLibraryState
{
    explicit QRTImageLibraryState(const char* folder) : formats(std::make_unique<QRTImageFormats>(folder))
    {
        catalog.Load("QRTPixelImageErrorCatalog");
    }

    std::unique_ptr<QRTImageFormats> formats;
    QRTMsgCatalog catalog;
    // Two texts, because a caller of GetLastError holds a pointer to the second: a failure noted
    // meanwhile writes to the first and leaves the caller's text alone.
    QRTUnicodeString lastError, returnedError;
};

namespace {

std::atomic<QRTImageLibraryState*> State = nullptr;
std::mutex StateLock; // for making the state and for its error texts: images of several threads share them
// Read and written under StateLock. Without it, an image that outlives FreeState would make a new
// state that nobody frees.
bool Ended = false;

void FreeState()
{
    const std::lock_guard lock(StateLock);
    Ended = true;
    delete State.exchange(nullptr);
}

} // namespace

// Initialised at compile time, so it is ready before constructors of static objects run.
constinit QRTStatCleaner QRTPixelImage::StatClean;

void QRTStatCleaner::CallOnExit()
{
    QRTCallOnExit(FreeState, 3);
}

QRTImageLibraryState* QRTStatCleaner::InitStatClean(const char* folder)
{
    // The usual way takes no lock; acquire makes sure that a thread which sees the pointer also
    // sees the finished object. The test is repeated under the lock, as another thread may have
    // made the state in between. The folder counts just for the call that makes it.
    if (QRTImageLibraryState* const state = State.load(std::memory_order_acquire))
        return state;
    const std::lock_guard lock(StateLock);
    if (!State && !Ended)
        try {
            State = new QRTImageLibraryState(folder);
        } catch (const std::bad_alloc&) { // the next call may have more luck
        }
    return State;
}

void QRTStatCleaner::SetError(const char* key)
{
    const std::lock_guard lock(StateLock);
    // Makes no state of its own: before the first use, and after the end, the failure is dropped.
    if (QRTImageLibraryState* const state = State)
        try {
            state->lastError = state->catalog.GetMessage(key);
        } catch (const std::bad_alloc&) { // the operation's result has to do
        }
}

QRTUnicodeString* QRTStatCleaner::GetLastError()
{
    const std::lock_guard lock(StateLock);
    QRTImageLibraryState* const state = State;
    if (!state)
        return nullptr;
    state->returnedError = std::exchange(state->lastError, QRTUnicodeString());
    return &state->returnedError;
}

int QRTStatCleaner::GetFormatCount()
{
    const QRTImageLibraryState* const state = State;
    // Doesn't make the state either, so the count is 0 until something else has.
    return state ? state->formats->GetCount() : 0;
}

QRTImageFormats* QRTStatCleaner::GetFormats()
{
    QRTImageLibraryState* const state = InitStatClean();
    return state ? state->formats.get() : nullptr;
}

// ---- the table, as pixel images show it

void QRTPixelImage::UpdateAllList()
{
    // The new table is complete before the old one goes. Lists fetched earlier must be fetched
    // again, since they belong to the old table.
    if (QRTImageLibraryState* const state = QRTStatCleaner::InitStatClean())
        state->formats = std::make_unique<QRTImageFormats>(nullptr);
}

void QRTPixelImage::GetFileFormatProperties(const QRTString& name, const QRTString& flag, QRTString** extension,
                                            QRTString** handler, QRTString** options, QRTString** description) const
{
    const QRTImageFormats* const formats = QRTStatCleaner::GetFormats();
    const QRTImageFormats::Row* const row = formats ? formats->Find(name, flag) : nullptr;
    // Without a matching row the targets keep their values, so callers should set them beforehand.
    // A null target is skipped.
    if (!row)
        return;
    const auto give = [row](QRTString** target, QRTImageFormats::Column column) {
        if (target)
            *target = (*row)[column];
    };
    give(extension, QRTImageFormats::Extension);
    give(handler, QRTImageFormats::Handler);
    give(options, QRTImageFormats::Options);
    give(description, QRTImageFormats::Description);
}

namespace {

list<QRTString>& ColumnOf(QRTImageFormats* formats, QRTImageFormats::Column column)
{
    // Made by new and not deleted, so no destructor at exit takes it from a late caller.
    static list<QRTString>& none = *new list<QRTString>; // for callers that outlive the table
    return formats ? formats->GetColumn(column) : none;
}

} // namespace

list<QRTString>& QRTPixelImage::GetFileFormatList()
{
    return ColumnOf(QRTStatCleaner::GetFormats(), QRTImageFormats::Name);
}

list<QRTString>& QRTPixelImage::GetFileRWList()
{
    return ColumnOf(QRTStatCleaner::GetFormats(), QRTImageFormats::Flag);
}

list<QRTString>& QRTPixelImage::GetFileExtensionList()
{
    return ColumnOf(QRTStatCleaner::GetFormats(), QRTImageFormats::Extension);
}

list<QRTString>& QRTPixelImage::GetFileOptionsList()
{
    return ColumnOf(QRTStatCleaner::GetFormats(), QRTImageFormats::Options);
}

list<QRTString>& QRTPixelImage::GetFileCommentList()
{
    return ColumnOf(QRTStatCleaner::GetFormats(), QRTImageFormats::Description);
}
