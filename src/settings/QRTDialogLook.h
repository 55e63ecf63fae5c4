#pragma once

// The look level of the user interface, on which the furniture of the viewers depends. The dialog layer knows it.

int QRTSetDialogLookPtrFunc(int (*hook)(int* level)); ///< null takes it out; 0
int GetDialogLook(int* level);                        ///< the hook's answer, else 2
