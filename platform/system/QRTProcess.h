#pragma once

#include "system/QRTResult.h"

#include <cstdio>

extern const char* QRTVisLogFile; ///< path of the file for reports of leaks; null: standard output

void QRTSysLogAbend(const char* text);                               ///< writes the text as one line, and returns
void QRTSysCheckFailure(const char* expression, const char* source); ///< reports a check that failed, and returns
/// The hook gets all lines that would go to standard error; null: they go there again.
void QRTSetLogHook(void (*hook)(const char* kind, const char* text));
void QRTBasicStackTrace(std::FILE* to = stderr, int frames = 20); ///< writes which functions the calling thread is in

/// 0: interactive, 1: batch, 2: batch without graphics. The variable QRTBatchMode sets it at the start.
int QRTSysGetBatchMode();
void QRTSysSetBatchMode(int mode);

/// The function is called when the process ends, before the global objects of program and libraries end. Functions with a lower
/// level come first.
void QRTCallOnExit(void (*function)(), int level);
int QRTGetExitCode(int& code); ///< answers 0 while the process ends, and then tells the code with which it does
/// Writes what standard output still holds, and ends the process at once, also from functions that run at its end.
[[noreturn]] void QRTExit(int code);

int KORVADR6(); ///< 0: a view that has lost its scene doesn't show the way back
const char* QRTGetLoginName();

/// Tells the memory of the machine and of the process, in bytes. The process uses `allocated - unused`. 0: it went well.
int QRTGetMemoryInfo(std::uint64_t& physical, std::uint64_t& allocated, std::uint64_t& peak, std::uint64_t& available,
                     std::uint64_t& unused, std::uint64_t& swap, std::uint64_t& swapFree);
