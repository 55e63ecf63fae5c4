#pragma once

// Timers in milliseconds. Each operation returns 0, and E_FAIL with zeroed outputs for an unknown identifier.

int QRTResetTimes(unsigned& identifier, const char* name = nullptr); ///< starts a timer; never 0xFFFFFFFF

/// The time since the start: `cpu` counts all threads of the process, `elapsed` never runs backwards.
int QRTGetTimes(unsigned identifier, unsigned& cpu, unsigned& elapsed);
int QRTReleaseTimes(unsigned identifier);

// Points of the performance monitor, which this system doesn't have: 0, nothing more.
int QRTMakeStartPoint(const void* owner, const char* name, int = 0);
int QRTMakeStopPoint(const void* owner, const char* name, int = 0);
