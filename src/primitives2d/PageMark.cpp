/*
 * Keeps one list of changed primitives for the whole process, which only grows. Each caller of
 * GetChanged holds its own count and gets what was added behind it.
 */
#include "primitives2d/PageMark.h"

#include "threads/QRTMutex.h"

#include <atomic>
#include <mutex>

namespace QRTInternal {

namespace {

constinit QRTMutex mutex;
std::vector<const void*>& GetAll()
{
    static auto* const all = new std::vector<const void*>; // primitives may outlive static objects
    return *all;
}
std::atomic<std::size_t> total = 0;

} // namespace

void PageMark::Tell(const void* primitive)
{
    const std::lock_guard lock(mutex);
    GetAll().push_back(primitive);
    ++total;
}

void PageMark::GetChanged(std::size_t& count, std::vector<const void*>& primitives)
{
    // With nothing new, the caller's list stays as it was and is not emptied.
    if (count == total)
        return;
    const std::lock_guard lock(mutex);
    const std::vector<const void*>& all = GetAll();
    // With a count of 3 and 5 entries, the last two are given and the count becomes 5.
    primitives.assign(all.begin() + static_cast<std::ptrdiff_t>(count), all.end());
    count = all.size();
}

} // namespace QRTInternal
