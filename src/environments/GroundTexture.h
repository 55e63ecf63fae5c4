#pragma once

#include "environments/QRTVisPlaneMultiTextureEnvData.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/HeldMaterial.h"

struct QRTVisPlaneEnvExtendedData;

namespace QRTInternal {

/// What a ground shows beside its colours: an image, or two that an effect mixes. It lies on the disc as that is, and grows
/// with it.
class GroundTexture
{
public:
    GroundTexture() = default; ///< plain
    explicit GroundTexture(const QRTVisPlaneEnvExtendedData& ground);

    QRTGraphicMaterial* GetMaterial() const { return _material.Get(); } ///< null: plain, also without the images
    void PrepareDraw() const;                                           ///< the effect is shared by all grounds

private:
    HeldMaterial _material;
    QRTVisPlaneMultiTextureEnvData _images;     // of the effect
    InUse<QRTTexturePixelImage> _heldImages[3]; // drivers find them by name
    float _mirrorCoefficient = 0;
};

} // namespace QRTInternal
