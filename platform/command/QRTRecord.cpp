/*
 * Keeps the state of recording and replay for the whole program. Flags and folder pointers are
 * atomics, so the getters take no lock, while the table of levels and the folder texts share one
 * mutex. Setting a folder first stores its text for good and then publishes the pointer to it.
 */
#include "command/QRTRecord.h"

#include <atomic>
#include <limits>
#include <map>
#include <mutex>
#include <set>
#include <string>

namespace {

std::atomic<int> isCapture = 0, isReplay = 0, recordMode = 0;
std::atomic<const char*> inputFolder = "", recordFolder = "";

struct Tables
{
    std::mutex mutex;
    std::map<std::string, int, std::less<>> levels;
    std::set<std::string> folders; // every one ever set: callers may still hold its text

    static Tables& Get()
    {
        // Never destroyed, so threads and destructors that run at the end of the program can still
        // use it.
        static Tables& tables = *new Tables;
        return tables;
    }
};

} // namespace

QRTRecord* QRTRecord::GetMain()
{
    static QRTRecord record;
    return &record;
}

int QRTRecord::IsCapture()
{
    return isCapture;
}

int QRTRecord::IsReplay()
{
    return isReplay;
}

int QRTRecord::RecordMod()
{
    return recordMode;
}

HRESULT QRTRecord::SetSoftwareRecordLevel(const char* name, int level)
{
    if (!name || !*name)
        return E_INVALIDARG;
    Tables& tables = Tables::Get();
    std::lock_guard lock(tables.mutex);
    tables.levels[name] = level;
    return S_OK;
}

HRESULT QRTRecord::GetSoftwareRecordLevel(const char* name, int* level)
{
    Tables& tables = Tables::Get();
    std::lock_guard lock(tables.mutex);
    const auto recorded = tables.levels.find(name ? name : "");
    if (recorded == tables.levels.end())
        return S_FALSE;
    if (level)
        *level = recorded->second;
    return S_OK;
}

int QRTRecord::GetSoftwareRecordLevel(const char* name)
{
    // The lookup leaves this value alone when it finds no level, so the largest int remains as the
    // answer.
    int level = std::numeric_limits<int>::max();
    GetSoftwareRecordLevel(name, &level);
    return level;
}

const char* QRTRecord::GetInputFolder()
{
    return inputFolder;
}

const char* QRTRecord::GetRecordFolder()
{
    return recordFolder;
}

void QRTRecord::SetState(int capture, int replay, int mode)
{
    // Any value but 0 becomes 1, whereas the mode is kept as given.
    isCapture = capture != 0;
    isReplay = replay != 0;
    recordMode = mode;
}

void QRTRecord::SetFolders(const char* input, const char* record)
{
    Tables& tables = Tables::Get();
    std::lock_guard lock(tables.mutex);
    // A set never moves its elements, so the text stays put when more folders are added, and
    // setting the same folder twice yields the same pointer.
    inputFolder = tables.folders.insert(input ? input : "").first->c_str();
    recordFolder = tables.folders.insert(record ? record : "").first->c_str();
}
