/*
 * Each flag that is set clears its part of the data; the others leave the data as they find it.
 */
#include "environments/QRTVisInfiniteEnvDeactivationOverload.h"

#include "environments/QRTVisInfiniteEnvironmentExtendedData.h"

void QRTVisInfiniteEnvDeactivationOverload::Overload(QRTVisInfiniteEnvironmentExtendedData& data) const
{
    if (_hasNoGrid)
        data.plane._gridActivation = 0;
    if (_hasNoPlane)
        data.plane._activation = 0;
    // Emptying the list isn't enough: with replacesLights still set, no lights would stand in for
    // the support's.
    if (_hasNoLights) {
        data.lights.clear();
        data.replacesLights = false;
        data.illumination._activation = 0;
    }
    if (_hasNoBackground) {
        data.backgrounds.clear();
        data.replacesBackground = false;
    }
    if (_hasNoGlow)
        data.glow._activationOnBackground = data.glow._activationOnScene = 0;
}
