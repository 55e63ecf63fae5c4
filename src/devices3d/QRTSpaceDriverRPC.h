#pragma once

#include "window/QRTMessage.h"

// Calls to the driver of a 3D mouse, which runs as a program of its own. They answer 0, or below 0 with zeroed outputs.

int cMGL3DOpenRPC(HWND* driverWindow); ///< −2: no driver, −3: it doesn't answer, −4: it has no window
int cMGL3DCloseRPC();
int cMGL3DDriverWindow(HWND* window);
int cMGL3DMotionData(std::int16_t* six); ///< translation x y z, rotation x y z
int cMGL3DProtection(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t* answer);
std::uint32_t cMGL3DGetUserMagicNumber(); ///< one for each user
