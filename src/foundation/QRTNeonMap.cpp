/*
 * Sets up a material whose texture is mapped by reflection; if the image cannot be had, the
 * colour, coefficient and functions set before it stay and no texture is set.
 */
#include "foundation/QRTNeonMap.h"

#include "foundation/InUse.h"
#include "foundation/QRTVisMaterialServices.h"
#include "images/QRTImagePaths.h"
#include "images/QRTTexturePixelImage.h"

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
