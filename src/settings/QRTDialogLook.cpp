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
    constexpr int usual = 2;
    if (level)
        *level = usual;
    return usual;
}
