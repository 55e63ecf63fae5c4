#pragma once

#include "system/QRTResult.h"
#include "system/QRTString.h"
#include "threads/QRTMutex.h"

/// Measures the time from a start to a stop. All timers of the process take turns.
class QRTVizTimerInteraction
{
public:
    QRTVizTimerInteraction() = default;
    QRTVizTimerInteraction(const QRTVizTimerInteraction&) = delete;
    QRTVizTimerInteraction& operator=(const QRTVizTimerInteraction&) = delete;
    virtual ~QRTVizTimerInteraction();

    virtual HRESULT StartInteraction(const char* name);                ///< E_FAIL: it runs already
    virtual HRESULT StopInteraction(unsigned* cpu, unsigned* elapsed); ///< E_FAIL and zeros: it doesn't run

    static QRTMutex _InteractionMutex;

protected:
    static constexpr unsigned NotStarted = 0xFFFFFFFF;

    unsigned _identifier = NotStarted;
    QRTString _name;
};
