#pragma once

#include "system/QRTResult.h"

#include <cstdio>

extern const char* QRTVisLogFile; ///< file for leak reports; null: standard output

void QRTSysLogAbend(const char* text);                                ///< one line, then returns
void QRTSysCheckFailure(const char* expression, const char* source);  ///< reports a failed check, then returns
void QRTSetLogHook(void (*hook)(const char* kind, const char* text)); ///< gets every line instead; null: standard error
void QRTBasicStackTrace(std::FILE* to = stderr, int frames = 20);     ///< the calling thread's

int QRTSysGetBatchMode(); ///< 0 interactive, 1 batch, 2 batch without graphics; preset by QRTBatchMode
void QRTSysSetBatchMode(int mode);

/// Calls a function at the end of the process, lower levels first, before the globals of program and libraries end.
void QRTCallOnExit(void (*function)(), int level);
int QRTGetExitCode(int& code);       ///< 0 while the process ends, with the code it ends with
[[noreturn]] void QRTExit(int code); ///< flushes the output and ends at once, also inside exit handlers

int KORVADR6(); ///< 0: the lost-in-space display is not allowed
const char* QRTGetLoginName();

/// The machine's memory and the process's, in bytes; `allocated - unused` is the memory in use, of which the kernel keeps
/// no part unused. 0 on success.
int QRTGetMemoryInfo(std::uint64_t& physical, std::uint64_t& allocated, std::uint64_t& peak, std::uint64_t& available,
                     std::uint64_t& unused, std::uint64_t& swap, std::uint64_t& swapFree);
