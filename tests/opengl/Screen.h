#pragma once

#include "window/QRTNativeDevice.h"

#include <vector>

class QRTGraphicWindow;

/// What a user sees in a window: RGB, lowest row first.
std::vector<unsigned char> ReadScreen(const QRTNativeDevice& device, int width, int height);

/// Turns the loop until the window can be drawn into. A window manager takes its time, on a busy machine seconds.
void WaitUntilSeen(const QRTGraphicWindow& window);
