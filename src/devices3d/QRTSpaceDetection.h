#pragma once

#include "window/QRTMessage.h"

struct QRTRawDevice;

// Whether there is a 3D mouse and who drives it. Graphic windows ask before they look for a driver component.

int QRTSpaceIsDriverInstalled(void*); ///< 1: so say the user's variables, or its driver runs, or a device is attached
int QRTSpaceIs3DMouseAttached();
bool QRTSpaceIsSupported(const QRTRawDevice& device); ///< a 3D mouse of a known maker
HWND QRTSpaceGetDriverWindow();                       ///< 0: no driver runs
