/*
 * Answers memory questions from a stored look at the process, which CheckMem renews after a number
 * of calls that depends on the class found. The sizes stay 0 until its first call.
 */
#include "card/MemoryStatus.h"

#include "card/QRTDriver.h"
#include "system/QRTProcess.h"

#include <algorithm>
#include <mutex>

using namespace QRTInternal;

namespace {

std::mutex mutex; // guards what follows
MemoryStatus status;
int questionsLeft = 0;                 // until the next look
std::int64_t inUse = 0, mostInUse = 0; // in KiB

MemoryStatus Look()
{
    std::uint64_t physical = 0, allocated, peak, available = 0, unused, swap, swapFree;
    QRTGetMemoryInfo(physical, allocated, peak, available, unused, swap, swapFree);
    return MemoryStatus::Fold(physical, available);
}

} // namespace

int CheckMem()
{
    // After a look that finds class 0, the next 1000 calls reuse it; after class 2 or 3, only 10
    // do.
    constexpr int QuestionsPerLook[] = {1000, 100, 10, 10};
    const std::lock_guard lock(mutex);
    if (questionsLeft > 0) {
        --questionsLeft;
    } else {
        status = Look();
        inUse = static_cast<std::int64_t>(status.GetInUse() >> 10);
        // Only looks are compared, so a peak between two of them goes unnoticed.
        mostInUse = std::max(mostInUse, inUse);
        questionsLeft = QuestionsPerLook[status.GetClass()];
    }
    return status.GetClass();
}

std::int64_t CheckMemAvail()
{
    const std::lock_guard lock(mutex);
    // A look taken here is not stored, so the class and the countdown change in CheckMem alone.
    return static_cast<std::int64_t>((questionsLeft > 0 ? status : Look()).available);
}

std::int64_t GetProcSize()
{
    const std::lock_guard lock(mutex);
    return inUse;
}

std::int64_t GetMaxProcSize()
{
    const std::lock_guard lock(mutex);
    return mostInUse;
}
