#pragma once

#include "environments/QRTVisInfiniteEnvironmentOverload.h"
#include "looks/QRTVisColor.h"

/// Makes an ambiance fit for paper, with one colour in place of all it shows (also its lights, ground and shadows), and for
/// pictures that are drawn larger than the screen.
class QRTVisInfiniteEnvPrintOverload : public QRTVisInfiniteEnvironmentOverload
{
public:
    static QRTVisInfiniteEnvPrintOverload* Create(); ///< which changes nothing yet

    // Before it is pushed
    void SetBasicMode();                                                   ///< the ambiance stays as it is
    void SetTileMode(unsigned reference, unsigned width, unsigned height); ///< nothing when it isn't larger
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
