/*
 * Measures CPU and elapsed time between a start and a stop; the derived timer adds points of the
 * performance monitor to the same measurement. _identifier is the state: NotStarted, or the number
 * under which the times are kept. The derived methods hold the static mutex while they call the
 * base ones, which lock it again, so it has to let one thread lock it repeatedly.
 */
#include "frames/QRTVizTimerInteraction.h"

#include "frames/QRTVizPerfoInteraction.h"
#include "system/QRTProcess.h"
#include "system/QRTTimes.h"

#include <mutex>
#include <utility>

QRTMutex QRTVizTimerInteraction::_InteractionMutex;

QRTVizTimerInteraction::~QRTVizTimerInteraction()
{
    unsigned cpu, elapsed;
    // Ends a timer that still runs, so that its times are released; for one that doesn't run, the
    // E_FAIL is of no interest.
    QRTVizTimerInteraction::StopInteraction(&cpu, &elapsed);
}

HRESULT QRTVizTimerInteraction::StartInteraction(const char* name)
{
    const std::lock_guard lock(_InteractionMutex);
    if (_identifier != NotStarted)
        return E_FAIL;
    _name = name;
    return QRTResetTimes(_identifier, _name);
}

HRESULT QRTVizTimerInteraction::StopInteraction(unsigned* cpu, unsigned* elapsed)
{
    *cpu = *elapsed = 0;
    const std::lock_guard lock(_InteractionMutex);
    if (_identifier == NotStarted)
        return E_FAIL;
    // The timer is marked as stopped before its times are released, so it can start anew even if
    // the release fails.
    const unsigned identifier = std::exchange(_identifier, NotStarted);
    QRTGetTimes(identifier, *cpu, *elapsed);
    return QRTReleaseTimes(identifier);
}

// --- With points of the performance monitor --------------------------------------------------------------------------

QRTVizPerfoInteraction::~QRTVizPerfoInteraction()
{
    // Has to happen here, while the object is still a QRTVizPerfoInteraction: the base destructor
    // makes no stop point. If the point fails, that destructor still ends the timer.
    unsigned cpu, elapsed;
    QRTVizPerfoInteraction::StopInteraction(&cpu, &elapsed);
}

HRESULT QRTVizPerfoInteraction::StartInteraction(const char* name)
{
    const std::lock_guard lock(_InteractionMutex);
    // A refused start, for example of a timer that runs already, makes no start point.
    const HRESULT result = QRTVizTimerInteraction::StartInteraction(name);
    return FAILED(result) ? result : QRTMakeStartPoint(this, _name, 0);
}

HRESULT QRTVizPerfoInteraction::StopInteraction(unsigned* cpu, unsigned* elapsed)
{
    *cpu = *elapsed = 0;
    const std::lock_guard lock(_InteractionMutex);
    if (_identifier == NotStarted)
        return E_FAIL;
    const HRESULT result = QRTMakeStopPoint(this, _name, 0);
    return result ? result : QRTVizTimerInteraction::StopInteraction(cpu, elapsed);
}

HRESULT QRTVizPerfoInteraction::GetMemoryUsed(unsigned* used)
{
    std::uint64_t physical, allocated, peak, available, unused, swap, swapFree;
    const HRESULT result = QRTGetMemoryInfo(physical, allocated, peak, available, unused, swap, swapFree);
    // On failure the caller's value stays as it was.
    if (result == S_OK)
        *used = static_cast<unsigned>(allocated - unused);
    return result;
}
