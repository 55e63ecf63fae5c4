/*
 * Defines members where the algorithm they own is a complete type, as unique_ptr needs.
 */
#include "picking/QRTVizPickOptions.h"

#include "support/QRTEPickingAlgo.h"

QRTVizPickOptions::QRTVizPickOptions() = default;
QRTVizPickOptions::~QRTVizPickOptions() = default;

void QRTVizPickOptions::SetPickingAlgo(QRTEPickingAlgo* algorithm)
{
    if (algorithm && algorithm != _algorithm.get())
        _algorithm.reset(algorithm);
}
