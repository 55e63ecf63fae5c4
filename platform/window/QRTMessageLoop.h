#pragma once

#include "window/QRTMessage.h"

/// Messages between windows. Each thread has a queue, which gives posted messages first, in their order, then input, due
/// timers, and painting.
namespace QRTMessageLoop {

/// Handles what waits for this thread, or waits until something comes, for at most so many
/// milliseconds; -1: for as long as it takes. False: somebody has called Quit.
bool RunOnce(int waitMs);
void Quit();

/// For hosts with a loop of their own: readable while anything waits for the main thread, events of the display, messages,
/// timers and painting. The host then calls RunOnce(0).
int GetFileDescriptor();

/// Whether the user has done something that nobody has handled yet. A long computation on the main thread may ask, and stop.
bool HasInput();

bool PostMessage(HWND window, std::uint32_t message, std::uint64_t wParam, std::int64_t lParam); ///< from any thread

/// Takes the first posted message of this window and number out of the calling thread's queue.
bool PeekMessage(QRTMessage& out, HWND window, std::uint32_t message);

/// Waits for the answer of a window of another thread; false when the time is over. To a window of the calling thread it
/// is a plain call.
bool SendMessageTimeout(HWND window, std::uint32_t message, std::uint64_t wParam, std::int64_t lParam, unsigned ms,
                        std::int64_t* answer);
void ReplyMessage(std::int64_t answer); ///< the sender goes on, though the handler hasn't returned

HWND FindWindow(const char* className);                ///< 0: there is no window of this class
std::uint32_t RegisterWindowMessage(const char* name); ///< the same name gives the same number; 0: no number is left
int GetKeyState(int virtualKey);                       ///< 0x8000: it is held down; 1: it is switched on, as Caps Lock
HWND GetActiveWindow();                                ///< 0: another program is in front
void SetDoubleClickTime(unsigned ms);                  ///< 500 ms at first

} // namespace QRTMessageLoop

void QRTSetWindowClass(HWND window, const char* className); ///< what FindWindow finds; for tests

/// A key that a device of another kind stands for: our own windows hear it, no other program. Main thread.
void QRTSendKey(int virtualKey, bool isDown);
