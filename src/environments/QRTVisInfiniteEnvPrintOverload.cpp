#include "environments/QRTVisInfiniteEnvPrintOverload.h"

#include "environments/QRTVisInfiniteEnvironment.h"

#include <algorithm>

QRTVisInfiniteEnvPrintOverload* QRTVisInfiniteEnvPrintOverload::Create()
{
    return new QRTVisInfiniteEnvPrintOverload;
}

void QRTVisInfiniteEnvPrintOverload::SetBasicMode()
{
    _isUniform = _isTiled = false;
}

void QRTVisInfiniteEnvPrintOverload::SetTileMode(unsigned reference, unsigned width, unsigned height)
{
    if (reference == 0 || (width < reference && height < reference))
        return;
    _isTiled = true;
    _enlargement = static_cast<float>(width) / static_cast<float>(reference);
}

void QRTVisInfiniteEnvPrintOverload::SetUniformBackgroundMode(int red, int green, int blue, int alpha)
{
    _isUniform = true;
    _color = QRTVisColor(red, green, blue, alpha);
}

void QRTVisInfiniteEnvPrintOverload::Overload(QRTVisInfiniteEnvironmentExtendedData& data) const
{
    if (_isUniform) {
        data.plane = QRTVisPlaneEnvData();
        data.plane._activation = 0;
        data.replacesLights = false;
        data.illumination._activation = 0;
        data.glow._activationOnBackground = data.glow._activationOnScene = 0;
    }
    if (_isTiled && data.illumination._activation == 1 && data.occlusion && data.occlusion->_adaptativeRadius == 1) {
        constexpr float LargestRadius = 0.33f;
        float& radius = data.occlusion->_adaptativeMaxRadius;
        radius = std::min(radius * _enlargement, LargestRadius);
    }
}
