/*
 * Sets up a reflecting, slightly yellow material without specular light. The picture comes last
 * and only if it could be made, so the other settings hold either way.
 */
#include "looks/QRTNeonMap.h"

#include "basics/InUse.h"
#include "images/QRTImagePaths.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTVisMaterialServices.h"

QRTNeonMap::QRTNeonMap()
{
    SetMappingFunction(QRTMappingReflection);
    SetTextureFunction(QRTTextureModulateAll);
    SetColor(QRTTextureColor, 0.9f, 0.9f, 0.8f);
    SetCoefficient(QRTSpecularCoefficient, 0);
    const auto tubes = QRTInternal::InUse<QRTTexturePixelImage>::Take(
        QRTVisMaterialServices::CreateTexture(QRTGetImagePathName("EnvMapNeons.bmp"), 0));
    if (tubes)
        SetTextureImage(tubes.Get());
}
