#pragma once

#include "window/QRTNativeDevice.h"

#include <vector>

/// What a user sees in a window: RGB, lowest row first.
std::vector<unsigned char> ReadScreen(const QRTNativeDevice& device, int width, int height);
