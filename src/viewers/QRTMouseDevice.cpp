#include "viewers/QRTMouseDevice.h"

int QRTMouseDevice::_sModifier = 0;
