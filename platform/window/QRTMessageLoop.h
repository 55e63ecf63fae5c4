#pragma once

#include "window/QRTMessage.h"

/// Messages between windows. Each thread has a queue, which gives posted messages first, in their order, then input, due
/// timers, and painting.
namespace QRTMessageLoop {

/// Main thread: one turn of the application's loop, which waits at most so long (-1: without limit); others: of their own
/// queue. False after Quit.
bool RunOnce(int waitMs);
void Quit();

/// For hosts with a loop of their own: readable while anything waits for the main thread, events of the display, messages,
/// timers and painting. The host then calls RunOnce(0).
int GetFileDescriptor();

/// Main thread: the user has done something that nobody has handled yet. For who may let him wait no longer.
bool HasInput();

bool PostMessage(HWND window, std::uint32_t message, std::uint64_t wParam, std::int64_t lParam); ///< from any thread

/// Takes the first posted message of this window and number out of the calling thread's queue.
bool PeekMessage(QRTMessage& out, HWND window, std::uint32_t message);

/// Waits for the answer of a window of another thread; false when the time is over. To a window of the calling thread it
/// is a plain call.
bool SendMessageTimeout(HWND window, std::uint32_t message, std::uint64_t wParam, std::int64_t lParam, unsigned ms,
                        std::int64_t* answer);
void ReplyMessage(std::int64_t answer); ///< frees the waiting sender before the handler returns

HWND FindWindow(const char* className);                ///< 0: none has this class
std::uint32_t RegisterWindowMessage(const char* name); ///< one number a name in the whole process; 0: none is left
int GetKeyState(int virtualKey);                       ///< bit 15 down, bit 0 switched on, as of the message in hand
HWND GetActiveWindow();                                ///< of this application; 0: another one is in front
void SetDoubleClickTime(unsigned ms);                  ///< 500 at first

} // namespace QRTMessageLoop

void QRTSetWindowClass(HWND window, const char* className); ///< what FindWindow finds; for tests

/// A key that a device of another kind stands for: our own windows hear it, no other program. Main thread.
void QRTSendKey(int virtualKey, bool isDown);
