/*
 * Asks the settings for the window size at each call.
 */
#include "picking/QRTPickOptions.h"

#include "settings/QRTVisualizationSettings.h"

void QRTPickOptions::GetSimplePickWindowSize(int& pixels) const
{
    pixels = QRTGetPickingWindowSize();
}
