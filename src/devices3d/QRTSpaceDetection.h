#pragma once

#include "window/QRTMessage.h"

// Whether there is a 3D mouse and who drives it. Graphic windows ask before they look for a driver component.

int QRTSpaceIsDriverInstalled(void*); ///< 1: so say the user's variables, or its driver runs, or a device is attached
int QRTSpaceIs3DMouseAttached();
HWND QRTSpaceGetDriverWindow(); ///< 0: no driver runs
