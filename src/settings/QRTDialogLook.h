#pragma once

// The look level of the user interface, on which the furniture of the viewers depends. The dialog layer knows it.

int QRTSetDialogLookPtrFunc(int (*hook)(int* level)); ///< null removes the hook; answers 0
int GetDialogLook(int* level);                        ///< answers what the hook answers, and 2 without a hook
