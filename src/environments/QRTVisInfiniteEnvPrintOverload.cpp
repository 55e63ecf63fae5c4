/*
 * Changes the data of an ambiance for printing, in two independent steps that the setters switch
 * on. The first puts one colour in place of the surroundings, and the second adapts the ground and
 * the occlusion radius to an enlarged picture.
 */
#include "environments/QRTVisInfiniteEnvPrintOverload.h"

#include "environments/QRTVisInfiniteEnvironmentExtendedData.h"

#include <algorithm>

QRTVisInfiniteEnvPrintOverload* QRTVisInfiniteEnvPrintOverload::Create()
{
    return new QRTVisInfiniteEnvPrintOverload;
}

void QRTVisInfiniteEnvPrintOverload::SetBasicMode()
{
    // The colour and the enlargement stay, but nothing reads them while both flags are off.
    _isUniform = _isTiled = false;
}

void QRTVisInfiniteEnvPrintOverload::SetTileMode(unsigned reference, unsigned width, unsigned height)
{
    // A refused call leaves an earlier tile mode as it was.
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
        QRTVisBackgroundEnvExtendedData paper;
        paper._color = _color;
        data.backgrounds = {paper};
        data.replacesBackground = true;
        // The cast resets the base part only.
        static_cast<QRTVisPlaneEnvData&>(data.plane) = QRTVisPlaneEnvData();
        data.plane._activation = 0;
        if (data.gridPlane)
            data.gridPlane->_activation = 0;
        data.lights.clear();
        data.replacesLights = false;
        data.illumination._activation = 0;
        data.glow._activationOnBackground = data.glow._activationOnScene = 0;
    }
    if (!_isTiled)
        return;
    data.plane.isTile = true;
    if (QRTVisSSAOGIEnvData& occlusion = data.illumination.occlusion;
        data.illumination.HasOcclusion() && occlusion._adaptativeRadius == 1) {
        constexpr float LargestRadius = 0.33f;
        // An enlargement of 4 turns 0.05 into 0.2, while 0.1 would give 0.4 and is held at 0.33.
        occlusion._adaptativeMaxRadius = std::min(occlusion._adaptativeMaxRadius * _enlargement, LargestRadius);
    }
}
