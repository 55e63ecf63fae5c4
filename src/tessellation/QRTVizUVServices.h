#pragma once

#include "system/QRTResult.h"

// How far curves and surfaces may be off on the screen before they are refined, in pixels, for the whole process.
float QRTVizGetUVQuality(); ///< 4 at first
void QRTVizSetUVQuality(float pixels);
HRESULT QRTVizIncreaseUVQuality(); ///< half of it; E_FAIL: it is 1 or less
HRESULT QRTVizDecreaseUVQuality(); ///< twice; E_FAIL: it is 32 or more
