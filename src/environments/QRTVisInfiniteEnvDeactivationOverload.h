/*
 * Keeps one flag for each part that can be left out. The public methods only set or clear a flag
 * and report the change; the data is altered later, when Overload reads the flags.
 */
#pragma once

#include "environments/QRTVisInfiniteEnvironmentOverload.h"

/// Leaves out parts of the present ambiance.
class QRTVisInfiniteEnvDeactivationOverload : public QRTVisInfiniteEnvironmentOverload
{
public:
    static QRTVisInfiniteEnvDeactivationOverload* Create() { return new QRTVisInfiniteEnvDeactivationOverload; }

    void DeactivateGrid() { Change(_hasNoGrid, true); }
    void DeactivatePlane() { Change(_hasNoPlane, true); }
    void DeactivateLighting() { Change(_hasNoLights, true); }       ///< the lights of the support fall on the scene
    void DeactivateBackground() { Change(_hasNoBackground, true); } ///< the background of the support is shown
    void DeactivateGlow() { Change(_hasNoGlow, true); }
    // Restoring takes back only this object's own flag: a grid that is off in the ambiance itself
    // stays off.
    void RestoreGridActivation() { Change(_hasNoGrid, false); }
    void RestorePlaneActivation() { Change(_hasNoPlane, false); }
    void RestoreLightingActivation() { Change(_hasNoLights, false); }
    void RestoreBackgroundActivation() { Change(_hasNoBackground, false); }
    void RestoreGlowActivation() { Change(_hasNoGlow, false); }

protected:
    void Overload(QRTVisInfiniteEnvironmentExtendedData& data) const override;

private:
    QRTVisInfiniteEnvDeactivationOverload() = default;
    void Change(bool& part, bool isLeftOut)
    {
        // The flag is stored before SetModify, so whatever that call sets off already finds the
        // new value.
        part = isLeftOut;
        SetModify();
    }

    // All are false at first, so a new overload changes nothing.
    bool _hasNoGrid = false, _hasNoPlane = false, _hasNoLights = false, _hasNoBackground = false, _hasNoGlow = false;
};
