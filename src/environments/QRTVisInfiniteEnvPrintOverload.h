#pragma once

#include "environments/QRTVisInfiniteEnvironmentOverload.h"
#include "looks/QRTVisColor.h"

/// Adapts an ambiance to paper, where one colour replaces its backgrounds, lights, ground and shadows, and to pictures that are
/// larger than the screen.
class QRTVisInfiniteEnvPrintOverload : public QRTVisInfiniteEnvironmentOverload
{
public:
    static QRTVisInfiniteEnvPrintOverload* Create(); ///< the new one changes nothing yet

    // Call these before it is pushed
    void SetBasicMode(); ///< it leaves the ambiance as it is
    /// For a picture that is larger than the screen.
    void SetTileMode(unsigned reference, unsigned width, unsigned height);
    void SetUniformBackgroundMode(int red, int green, int blue, int alpha);
    void SetWhiteBackgroundMode() { SetUniformBackgroundMode(255, 255, 255, 255); }

protected:
    QRTVisInfiniteEnvPrintOverload() = default;
    void Overload(QRTVisInfiniteEnvironmentExtendedData& data) const override;

private:
    bool _isUniform = false, _isTiled = false;
    QRTVisColor _color{255, 255, 255, 255};
    float _enlargement = 1; // of the picture against the screen
};
