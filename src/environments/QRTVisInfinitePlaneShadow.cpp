/*
 * Copies a light's shadow settings and keeps a square picture, with its material, for that light's
 * shadow on the ground. The settings stay comparable with another light's, so that a shadow can be
 * matched to it. Update must succeed before the picture's pixels count as active.
 */
#include "environments/QRTVisInfinitePlaneShadow.h"

#include "card/QRTVisTexturesStorageManager.h"
#include "environments/QRTVisInfiniteLight.h"

QRTVisInfinitePlaneShadow* QRTVisInfinitePlaneShadow::Create(const QRTVisInfiniteLight& light)
{
    return new QRTVisInfinitePlaneShadow(light);
}

QRTVisInfinitePlaneShadow::QRTVisInfinitePlaneShadow(const QRTVisInfiniteLight& light)
    : _direction(light.GetDirection()),
      _color(light.GetShadowColor()),
      _blurType(light.GetShadowBlurType()),
      _blurSize(light.GetShadowBlurSize()),
      _mapSize(light.GetShadowMapSize())
{}

bool QRTVisInfinitePlaneShadow::IsCompatibleWith(const QRTVisInfiniteLight& light) const
{
    // Any difference counts, without tolerance. The picture's size plays no part, since Update
    // adapts it.
    return QRTMathVectorf(_direction) == QRTMathVectorf(light.GetDirection()) && _color == light.GetShadowColor() &&
           _blurType == light.GetShadowBlurType() && _blurSize == light.GetShadowBlurSize() &&
           _mapSize == light.GetShadowMapSize();
}

void QRTVisInfinitePlaneShadow::MakePicture(int size)
{
    _picture = QRTInternal::InUse(new QRTTexturePixelImage(size, size, QRTPixelsRGBA));
    auto* const material =
        new QRTGraphicMaterial(_picture.Get(), QRTTextureModulate, QRTTextureLinear, QRTTextureTrilinear,
                               QRTMappingInScene, QRTTextureClamp, QRTTextureClamp);
    // Each component takes one coordinate, as in an identity matrix: S gets (1, 0, 0, 0), T gets
    // (0, 1, 0, 0).
    for (const QRTComposanteName component : {QRTComponentS, QRTComponentT, QRTComponentR, QRTComponentQ})
        material->SetPlanar(component, component == QRTComponentS, component == QRTComponentT,
                            component == QRTComponentR, component == QRTComponentQ);
    _material = QRTInternal::HeldMaterial(material);
}

bool QRTVisInfinitePlaneShadow::Update(int size)
{
    int width = 0, height = 0;
    if (_picture)
        _picture->GetSize(width, height);
    // Without a picture both are still 0, so a size of 512 makes one; a second call with 512 keeps
    // it and only resets its storage, if it has an ID.
    if (width != size || height != size)
        MakePicture(size);
    else if (_picture->GetStorageID())
        QRTVisTexturesStorageManager::sResetStorageInAllManagers(_picture->GetStorageID());
    return _isActive = _picture->GetPixelsToRead() != nullptr;
}
