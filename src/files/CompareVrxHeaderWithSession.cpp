/*
 * Tells whether the accuracy recorded in a file's header agrees with the session's settings. A
 * null header, or one from before the sags were recorded, counts as different.
 */
#include "files/QRTVrxHeader.h"
#include "settings/QRTVisualizationSettings.h"
#include "system/QRTEnvironment.h"

#include <cmath>

namespace {

constexpr int KnowsSags = 1101220, KnowsGaps = 1101330;

// Modes other than 0 and 1 have no sag to compare and pass. In mode 0 a sag of 0.2 passes against
// a proportional 0.20005, but not against 0.201.
bool IsAsFine(int mode, float sag, float proportional, float fixed)
{
    constexpr float Tolerance = 1e-4f;
    return (mode != 0 && mode != 1) || std::abs(sag - (mode == 0 ? proportional : fixed)) <= Tolerance;
}

} // namespace

HRESULT CompareVrxHeaderWithSession(QRTVrxHeader* header)
{
    if (!header || header->GetVersionNumber() < KnowsSags)
        return E_FAIL;
    int mode3D = 0, mode2D = 0;
    float sag3D = 0, second = 0, sag2D = 0;
    header->Get3DSagInformations(mode3D, sag3D, second);
    header->Get2DSagInformations(mode2D, sag2D);
    // Versions from 1101220 to 1101329 are judged by modes and sags alone.
    const bool isSame = mode3D == QRTGet3DAccuracyMode() && mode2D == QRTGet2DAccuracyMode() &&
                        (header->GetVersionNumber() < KnowsGaps ||
                         (header->GetWireGaps() == (QRTGetEnv("QRTTessWYSIWYG") != nullptr) &&
                          header->GetEdgeSmoothness() == (QRTGetEnv("QRTVisEdgeSmoothness") != nullptr))) &&
                        IsAsFine(mode3D, sag3D, QRTGet3DProportionnalAccuracy(), QRTGet3DFixedAccuracy()) &&
                        IsAsFine(mode2D, sag2D, QRTGet2DProportionnalAccuracy(), QRTGet2DFixedAccuracy());
    return isSame ? S_OK : E_FAIL;
}
