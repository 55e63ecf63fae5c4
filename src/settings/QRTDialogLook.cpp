/*
 * Answers the look level through a hook that can be exchanged, or 2 while none is set.
 */
#include "settings/QRTDialogLook.h"

namespace {

int (*lookHook)(int* level) = nullptr;

} // namespace

int QRTSetDialogLookPtrFunc(int (*hook)(int* level))
{
    lookHook = hook;
    return 0;
}

int GetDialogLook(int* level)
{
    if (lookHook)
        return lookHook(level);
    constexpr int Usual = 2;
    if (level)
        *level = Usual;
    return Usual;
}
